import type { IDisposable } from "#core/disposal/dispose.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { RenderMemoryStatistics } from "./RenderMemoryStatistics.ts";

/** Something that the render system can draw. Made by a `RenderSystem`; its owner disposes of it. */
export abstract class RenderGraphic implements IDisposable {
  /** Frees the graphic's GPU resources. Drawing it afterwards is an error. */
  abstract dispose(): void;

  /** Adds the bytes that the graphic holds. */
  abstract collectStatistics(statistics: RenderMemoryStatistics): void;

  /** Extends the range by everything that the graphic draws. */
  abstract unionRange(range: Range3d): void;
}

/** Graphics that are drawn in this order. */
export type GraphicList = RenderGraphic[];
