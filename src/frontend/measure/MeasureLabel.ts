import type { CanvasDecoration } from "#frontend/render/Decorations.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { findWayOut } from "./findWayOut.ts";
import { keepApart } from "./keepApart.ts";
import {
  drawPill,
  getMeasureColors,
  getMeasureFont,
  getTextWidth,
  type MeasureColors,
  pillHeight,
} from "./measureColors.ts";

/** A text in a box above a point. */
export class MeasureLabel implements CanvasDecoration {
  readonly worldLocation: Point3d;
  /** In view coordinates, as of the last frame. */
  readonly position = Point3d.createZero();
  private readonly text: string | (() => string);
  private colors: MeasureColors | undefined;
  private readonly lift: number;

  /**
   * @param label a function is called whenever the label is drawn, as people may choose other units meanwhile
   * @param lift how far above the point, in inches
   */
  constructor(worldLocation: XYAndZ, label: string | (() => string), lift = 0.44) {
    this.worldLocation = Point3d.createFrom(worldLocation);
    this.text = label;
    this.lift = lift;
  }

  get label(): string {
    return typeof this.text === "function" ? this.text() : this.text;
  }

  private get width(): number {
    return getTextWidth(this.label) + 20;
  }

  /** Returns whether the labelled point lies in the view. */
  setPosition(viewport: ScreenViewport): boolean {
    viewport.worldToView(this.worldLocation, this.position);
    const isInView = viewport.viewRect.containsPoint(this.position);
    this.position.y -= Math.floor(viewport.pixelsFromInches(this.lift)) + 0.5;
    return isInView;
  }

  addDecoration(context: DecorateContext): void {
    if (!this.setPosition(context.viewport)) return;
    this.colors = getMeasureColors(context.viewport);
    const { x, y } = this.position;
    const [halfWidth, halfHeight] = [this.width / 2, pillHeight / 2];
    const box = new ViewRect(x - halfWidth, y - halfHeight, x + halfWidth, y + halfHeight);
    const way = findWayOut(context.viewport, box);
    box.init(box.left + way.x, box.top + way.y, box.right + way.x, box.bottom + way.y);
    this.position.set(x + way.x, y + way.y + keepApart(context, box), this.position.z);
    // Several views may show the label at the same time.
    const position = this.position.clone();
    context.addCanvasDecoration({ position, drawDecoration: (canvas) => this.drawDecoration(canvas) });
  }

  drawDecoration(canvas: CanvasRenderingContext2D): void {
    if (!this.colors) return;
    drawPill(canvas, this.width, this.colors);
    canvas.font = getMeasureFont();
    canvas.fillStyle = this.colors.text.toHexString();
    canvas.textAlign = "center";
    canvas.textBaseline = "middle";
    canvas.fillText(this.label, 0, 0.5);
  }
}
