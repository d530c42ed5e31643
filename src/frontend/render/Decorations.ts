import type { IDisposable } from "#core/disposal/dispose.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { GraphicList, RenderGraphic } from "./RenderGraphic.ts";

/** A drawing on the viewport's 2D canvas. */
export interface CanvasDecoration {
  /** Where the drawing's origin lies, in view coordinates. */
  readonly position?: XAndY;
  /** Draws on a context whose origin is `position`. */
  drawDecoration(context: CanvasRenderingContext2D): void;
  /** True when the drawing lies at the point, in view coordinates. */
  pick?(point: XAndY): boolean;
}

/** What is drawn in addition to the model in one frame. The creator of the graphics disposes of them through `dispose`. */
export class Decorations implements IDisposable {
  /** Drawn behind everything, in view coordinates. */
  viewBackground?: RenderGraphic;
  /** Drawn behind the model, far away. */
  skyBox?: RenderGraphic;
  /** Drawn with the scene. */
  normal?: GraphicList;
  /** Drawn with the scene, lit and coloured without regard to the view's settings. */
  world?: GraphicList;
  /** Drawn over the scene, in world coordinates. */
  worldOverlay?: GraphicList;
  /** Drawn over everything, in view coordinates. */
  viewOverlay?: GraphicList;
  canvasDecorations?: CanvasDecoration[];

  dispose(): void {
    this.viewBackground?.dispose();
    this.skyBox?.dispose();
    for (const list of [this.normal, this.world, this.worldOverlay, this.viewOverlay]) {
      for (const graphic of list ?? []) graphic.dispose();
    }
    this.viewBackground = this.skyBox = undefined;
    this.normal = this.world = this.worldOverlay = this.viewOverlay = this.canvasDecorations = undefined;
  }
}
