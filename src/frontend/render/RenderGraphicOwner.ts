import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { RenderGraphic } from "./RenderGraphic.ts";
import type { RenderMemoryStatistics } from "./RenderMemoryStatistics.ts";

/**
 * Draws another graphic without being its owner: disposing of this object leaves that graphic alone.
 * So a graphic that is kept can be added to scenes and branches that dispose of their entries.
 */
export class RenderGraphicOwner extends RenderGraphic {
  readonly graphic: RenderGraphic;

  constructor(graphic: RenderGraphic) {
    super();
    this.graphic = graphic;
  }

  override dispose(): void {}

  /** Disposes of the graphic itself. */
  disposeGraphic(): void {
    this.graphic.dispose();
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    this.graphic.collectStatistics(statistics);
  }

  override unionRange(range: Range3d): void {
    this.graphic.unionRange(range);
  }
}
