/*
 * Clips a view to a shape drawn in a chosen plane. `ShapeByPoints` holds the points and the
 * plane's rotation and says when the outline is complete; each click adds to it, and the
 * completing click cuts and finishes. The preview takes its outline from the same object, with the
 * last cursor position as the next point. Points belong to one view and one plane, so changing
 * either clears them.
 */
import { AppServices } from "#frontend/AppServices.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { EventHandled, type QoButtonEvent, QoModifierKeys } from "#frontend/tools/input/QoButtonEvent.ts";
import { ShapeByPoints } from "#frontend/tools/trivec/ShapeByPoints.ts";
import { ContextRotationId, TrivecHintBuilder } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { drawNewClip } from "./drawClips.ts";
import { NewViewClipTool } from "./NewViewClipTool.ts";
import { type ViewClipEventHandler, ViewClipTool } from "./ViewClipTool.ts";

/** Shows only what lies over and under a flat shape that people draw point by point. */
export class ViewClipByShapeTool extends NewViewClipTool {
  static override toolId = "ViewClip.ByShape";
  static override iconSpec = "icon-section-shape";
  private readonly shape = new ShapeByPoints();
  private cursor: Point3d | undefined;

  constructor(clipEventHandler?: ViewClipEventHandler) {
    super(clipEventHandler, ContextRotationId.Top);
  }

  protected setupAndPromptForNextAction(): void {
    this.initLocateElements(false, true, AppServices.viewManager.crossHairCursor);
    this.shape.sendHints();
    // The prompt follows from the number of points, so it is also right after an undo or a cleared
    // shape.
    const { length } = this.shape.points;
    this.showPrompt(length === 0 ? "FirstPoint" : length === 1 ? "NextPoint" : "LastPoint");
  }

  protected override onOrientationChanged(): void {
    // The points lie in the old plane and can't be continued in the new one. The base class sets
    // up input again afterwards, and so asks for a first point.
    this.shape.clear();
    TrivecHintBuilder.deactivate();
  }

  /** Returns the outline that a click would close now. */
  getClipPoints({ point, viewport }: Pick<QoButtonEvent, "point" | "viewport">): Point3d[] {
    if (!this.targetView) return [];
    // Without a viewport there is no cursor to add, so the points placed so far are returned, as
    // copies that a caller may change.
    return viewport ? this.shape.getShapePoints(point, viewport) : this.shape.points.map((own) => own.clone());
  }

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport, point } = event;
    if (!viewport) return EventHandled.No;
    // Must precede `addPoint`, or the outline would mix points of two views.
    if (viewport !== this.targetView) this.shape.clear();
    this.targetView = viewport;
    // A point that the shape refuses changes neither the prompt nor the preview.
    if (!this.shape.addPoint(event, this.orientation)) return EventHandled.No;
    this.cursor = point.clone();
    if (!this.shape.isComplete) {
      this.setupAndPromptForNextAction();
      viewport.invalidateDecorations();
      return EventHandled.No;
    }
    // A completed outline may still give no valid clip. The tool then starts over instead of
    // finishing.
    if (this.clip(viewport)) await this.finish(viewport);
    else await this.onReinitialize();
    return EventHandled.Yes;
  }

  /** Cuts across the plane of the shape, without end. */
  private clip(viewport: ScreenViewport): boolean {
    const { points, rotation } = this.shape;
    // The rotation leads from the world into the plane. For a rotation the transpose is the
    // inverse, so its columns are the plane's axes in the world.
    const axes = rotation?.transpose();
    if (!axes) return false;
    const transform = Transform.createOriginAndMatrix(points[0], axes);
    // The clip wants its outline in the plane's own coordinates. With axes along the world's and a
    // first point at (10, 5, 2), that point becomes (0, 0, 0) and (14, 8, 2) becomes (4, 3, 0).
    // The transform passed along brings them back.
    const outline = points.map((point) => transform.multiplyInversePoint3d(point) ?? point);
    const shape = ClipShape.createShape(outline, undefined, undefined, transform);
    return shape !== undefined && ViewClipTool.doClipToShape(viewport, shape);
  }

  override async onMouseMotion({ point, viewport }: QoButtonEvent): Promise<void> {
    // Kept even before the first click, while redrawing only pays once there is a point to draw
    // from.
    this.cursor = point.clone();
    if (this.shape.points.length > 0) viewport?.invalidateDecorations();
  }

  /** Ctrl makes a polygon of the rectangle. */
  override async onModifierKeyTransition(_wentDown: boolean, modifier: QoModifierKeys): Promise<EventHandled> {
    return modifier === QoModifierKeys.Control && this.shape.points.length === 2 ? EventHandled.Yes : EventHandled.No;
  }

  protected override async onUndoPreviousStep(): Promise<boolean> {
    // With no points left there is nothing to take back, and `false` says so.
    if (this.shape.points.length === 0) return false;
    this.shape.removeLastPoint();
    this.setupAndPromptForNextAction();
    return true;
  }

  override decorate(context: DecorateContext): void {
    const { viewport } = context;
    if (viewport !== this.targetView || !this.cursor) return;
    const points = this.getClipPoints({ point: this.cursor, viewport });
    // A single point gives no line to draw.
    if (points.length > 1) drawNewClip(context, points);
  }
}
