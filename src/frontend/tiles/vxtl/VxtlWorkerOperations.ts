import type { ModelTimelineProps } from "#common/schedule/RenderScheduleProps.ts";
import type { TileReadStatus } from "#common/tile/TileReadStatus.ts";
import type { VxtlParseOptions } from "./parseVxtlDocument.ts";
import type { VxtlDocument } from "./VxtlDocument.ts";

/** What the parse worker does for the page. */
export interface VxtlWorkerOperations {
  /** Parses a tile, whose buffer is handed over with the request and handed back in the document. */
  parse(
    options: Omit<VxtlParseOptions, "timeline">,
  ): Promise<{ result: VxtlDocument | TileReadStatus; transfer: Transferable[] }>;
  /** Called first. With a model's timeline, tiles are split by its animation nodes. */
  prepare(timeline?: ModelTimelineProps): void;
}
