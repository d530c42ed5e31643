import type { ModelTimeline } from "#common/schedule/timelines.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { BatchOptions } from "#frontend/render/RenderSystem.ts";
import { acquireVxtlDecoder } from "./VxtlDecoder.ts";

export interface ElementGraphicsOptions extends BatchOptions {
  /** The timeline whose nodes split the graphic, so that the animation moves it. */
  readonly timeline?: ModelTimeline;
}

/**
 * Makes a graphic of what `TileAdmin.requestElementGraphics` has answered; `undefined` if there is nothing to see.
 * The caller owns the graphic. Throws a `TileReadError` if the bytes can't be read.
 */
export async function readElementGraphics(
  bytes: Uint8Array,
  varnix: VarnixConnection,
  modelId: string,
  { timeline, ...options }: ElementGraphicsOptions = {},
): Promise<RenderGraphic | undefined> {
  // So little that a worker would only take longer.
  const decoder = acquireVxtlDecoder({ varnix, batchModelId: modelId, noWorker: true, timeline });
  const { renderSystem: system } = AppServices;
  const { graphic } = await decoder.decode({ tile: decoder.parse({ data: bytes, system }), system, options });
  decoder.release();
  return graphic;
}
