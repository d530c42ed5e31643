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
  /** Splits all later tiles by the animation nodes of a model's timeline. */
  setTimeline(timeline: ModelTimelineProps): void;
}
