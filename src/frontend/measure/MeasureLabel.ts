import type { CanvasDecoration } from "#frontend/render/Decorations.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** A text in a box above a point. */
export class MeasureLabel implements CanvasDecoration {
  readonly worldLocation: Point3d;
  /** In view coordinates, as of the last frame. */
  readonly position = Point3d.createZero();
  readonly label: string;

  constructor(worldLocation: XYAndZ, label: string) {
    this.worldLocation = Point3d.createFrom(worldLocation);
    this.label = label;
  }

  /** Returns whether the label lies in the view. */
  setPosition(viewport: ScreenViewport): boolean {
    viewport.worldToView(this.worldLocation, this.position);
    this.position.y -= Math.floor(viewport.pixelsFromInches(0.44)) + 0.5;
    return viewport.viewRect.containsPoint(this.position);
  }

  addDecoration(context: DecorateContext): void {
    if (this.setPosition(context.viewport)) context.addCanvasDecoration(this);
  }

  drawDecoration(canvas: CanvasRenderingContext2D): void {
    canvas.font = "16px sans-serif";
    const height = canvas.measureText("M").width;
    const width = canvas.measureText(this.label).width + height;
    canvas.lineWidth = 1;
    canvas.strokeStyle = "white";
    canvas.fillStyle = "rgba(0,0,0,.4)";
    canvas.shadowColor = "black";
    canvas.shadowBlur = 10;
    canvas.fillRect(-width / 2, -height, width, 2 * height);
    canvas.strokeRect(-width / 2, -height, width, 2 * height);
    canvas.fillStyle = "white";
    canvas.shadowBlur = 0;
    canvas.textAlign = "center";
    canvas.textBaseline = "middle";
    canvas.fillText(this.label, 0, 0);
  }
}
