import type { CanvasDecoration } from "#frontend/render/Decorations.ts";
import { InputSource, QoButton, type QoTouchEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/** The parts of the cursor, in inches. */
const radiusInches = 0.25;
const offsetInches = 0.75;

/**
 * A cursor that people drag with a finger beside it, so that they see the point. A tap on its handle is a click at the
 * point.
 */
export class TouchCursor implements CanvasDecoration {
  readonly viewport: ScreenViewport;
  /** The point that the cursor means, in view coordinates. */
  readonly position: Point3d;
  private readonly radius: number;
  private readonly offset: number;
  /** From the finger to the point, while the cursor is dragged. */
  private grip: Point2d | undefined;

  private constructor(viewport: ScreenViewport, position: XAndY) {
    this.viewport = viewport;
    this.position = Point3d.create(position.x, position.y);
    this.radius = viewport.pixelsFromInches(radiusInches);
    this.offset = viewport.pixelsFromInches(offsetInches);
  }

  /** `undefined` for what isn't a single tap. */
  static createFromTouchTap(event: QoTouchEvent): TouchCursor | undefined {
    const { viewport, viewPoint } = event;
    return viewport && event.isSingleTap ? new TouchCursor(viewport, viewPoint) : undefined;
  }

  /** Whether a point of the view lies on the handle. */
  isSelected(point: XAndY): boolean {
    const [x, y] = [point.x - this.position.x, point.y - this.position.y - this.offset];
    return Math.hypot(x, y) <= 2 * this.radius;
  }

  /** Takes the drag that begins on the handle. */
  startDrag(startEvent: QoTouchEvent): boolean {
    const isOnHandle = startEvent.isSingleTouch && startEvent.viewport === this.viewport;
    if (!isOnHandle || !this.isSelected(startEvent.viewPoint)) return false;
    this.grip = Point2d.create(this.position.x - startEvent.viewPoint.x, this.position.y - startEvent.viewPoint.y);
    return true;
  }

  get isDragged(): boolean {
    return this.grip !== undefined;
  }

  async drag(event: QoTouchEvent): Promise<void> {
    if (!this.grip) return;
    const { width, height } = this.viewport.viewRect;
    this.position.x = Math.min(width - 1, Math.max(0, event.viewPoint.x + this.grip.x));
    this.position.y = Math.min(height - 1, Math.max(0, event.viewPoint.y + this.grip.y));
    await ToolServices.toolAdmin.onMotion(this.viewport, this.position, InputSource.Touch);
    this.viewport.invalidateDecorations();
  }

  endDrag(): void {
    this.grip = undefined;
  }

  /** A tap on the handle clicks at the point; one elsewhere moves the cursor there. */
  async onTouchTap(event: QoTouchEvent): Promise<boolean> {
    if (event.viewport !== this.viewport || !event.isSingleTap) return false;
    const { toolAdmin } = ToolServices;
    if (this.isSelected(event.viewPoint)) {
      await toolAdmin.onButtonDown(this.viewport, this.position, QoButton.Data, InputSource.Touch);
      await toolAdmin.onButtonUp(this.viewport, this.position, QoButton.Data, InputSource.Touch);
      return true;
    }
    this.position.set(event.viewPoint.x, event.viewPoint.y);
    await toolAdmin.onMotion(this.viewport, this.position, InputSource.Touch);
    this.viewport.invalidateDecorations();
    return true;
  }

  drawDecoration(context: CanvasRenderingContext2D): void {
    context.strokeStyle = "white";
    context.shadowColor = "black";
    context.shadowBlur = 5;
    context.lineWidth = 2;
    context.beginPath();
    context.arc(0, 0, 0.5 * this.radius, 0, 2 * Math.PI);
    context.moveTo(0, 0.5 * this.radius);
    context.lineTo(0, this.offset - this.radius);
    context.stroke();
    context.beginPath();
    context.arc(0, this.offset, this.radius, 0, 2 * Math.PI);
    context.fillStyle = this.grip ? "rgba(255,255,255,.5)" : "rgba(255,255,255,.2)";
    context.fill();
    context.stroke();
  }
}
