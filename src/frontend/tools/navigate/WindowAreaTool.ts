/*
 * Turns two points, or one press, drag and release, into a zoom. The first press stores a world
 * point, motion moves the second one, and the next press or the end of the drag comes back through
 * onDataButtonDown, which zooms and starts over, so the tool stays ready for another window. Both
 * the drawing and the zoom get their window from computeWindowCorners, so the dashed frame on the
 * screen is the area that the view goes to.
 */
import { AppServices } from "#frontend/AppServices.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
import { ViewTool } from "#frontend/tools/input/ViewTool.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";

/** Shows as large as possible what lies in a rectangle, which people draw by two points or a drag. */
export class WindowAreaTool extends ViewTool {
  static override toolId = "View.WindowArea";
  static override iconSpec = "icon-window-area";

  /**
   * Decides what a press, a reset, a drag and a motion mean. The two world points count only while
   * this is true.
   */
  private haveFirstPoint = false;
  /**
   * Kept in the world and not in pixels, so that the rectangle stays on the same things if the
   * view changes between the two points.
   */
  private readonly firstPtWorld = Point3d.createZero();
  private readonly secondPtWorld = Point3d.createZero();
  private readonly lastPtView = Point3d.createZero();
  /**
   * Filled again by each successful computeWindowCorners call, which returns this same pair: a
   * result holds only until the next call.
   */
  private readonly corners = [Point3d.createZero(), Point3d.createZero()] as const;

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.provideToolAssistance();
  }

  override async onReinitialize(): Promise<void> {
    this.haveFirstPoint = false;
    this.provideToolAssistance();
  }

  private provideToolAssistance(): void {
    ViewTool.showPrompt(`WindowArea.Prompts.${this.haveFirstPoint ? "NextPoint" : "FirstPoint"}`);
  }

  override async onResetButtonUp(event: QoButtonEvent): Promise<EventHandled> {
    // The first reset only takes back the first point; a reset without one goes to the base class.
    if (!this.haveFirstPoint) return super.onResetButtonUp(event);
    await this.onReinitialize();
    this.viewport?.invalidateDecorations();
    return EventHandled.Yes;
  }

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport } = event;
    if (!viewport) return EventHandled.Yes;
    this.viewport ??= viewport;
    // A press in a view with other coordinates can't complete a rectangle begun elsewhere, so it
    // is swallowed. Without a first point it only makes that viewport the tool's own, and the next
    // press there sets the point.
    if (viewport !== this.viewport && !viewport.view.hasSameCoordinates(this.viewport.view)) {
      if (this.haveFirstPoint) return EventHandled.Yes;
      this.viewport = viewport;
      this.lastPtView.setFromPoint3d(event.viewPoint);
      AppServices.viewManager.invalidateDecorationsAllViews();
      return EventHandled.Yes;
    }
    if (this.haveFirstPoint) {
      this.secondPtWorld.setFromPoint3d(event.rawPoint);
      this.doManipulation(viewport);
      await this.onReinitialize();
      AppServices.viewManager.invalidateDecorationsAllViews();
      return EventHandled.Yes;
    }
    this.firstPtWorld.setFromPoint3d(event.rawPoint);
    // Starts the rectangle with no size. Otherwise it would reach to the second point of the
    // window before until the mouse moves.
    this.secondPtWorld.setFromPoint3d(event.rawPoint);
    this.lastPtView.setFromPoint3d(event.viewPoint);
    this.haveFirstPoint = true;
    this.provideToolAssistance();
    return EventHandled.Yes;
  }

  override async onMouseStartDrag(_event: QoButtonEvent): Promise<EventHandled> {
    // A drag belongs to the tool only after a press has set the first point, which is then where
    // the drag starts.
    return this.haveFirstPoint ? EventHandled.Yes : EventHandled.No;
  }

  override async onMouseEndDrag(event: QoButtonEvent): Promise<EventHandled> {
    // The release counts as the second press, so a drag and two clicks take the same path.
    return this.haveFirstPoint ? this.onDataButtonDown(event) : EventHandled.No;
  }

  override async onMouseMotion(event: QoButtonEvent): Promise<void> {
    this.lastPtView.setFromPoint3d(event.viewPoint);
    if (!this.haveFirstPoint) return;
    this.secondPtWorld.setFromPoint3d(event.rawPoint);
    event.viewport?.invalidateDecorations();
  }

  /** Returns the corners of the window in pixels, in the form of the view; `undefined` for one that is too small. */
  private computeWindowCorners(viewport: ScreenViewport): readonly [Point3d, Point3d] | undefined {
    const [first, second] = [viewport.worldToView(this.firstPtWorld), viewport.worldToView(this.secondPtWorld)];
    const delta = first.vectorTo(second);
    const { viewDelta, view } = viewport;
    const smallest = viewport.pixelsFromInches(ToolSettings.startDragDistanceInches);
    // Both widths are divisors below. A line that is exactly upright therefore gives no window,
    // however long it is.
    if (delta.magnitudeXY() < smallest || viewDelta.x === 0 || delta.x === 0) return undefined;
    const viewAspect = (view.getAspectRatioSkew() * viewDelta.y) / viewDelta.x;
    let [halfWidth, halfHeight] = [0.5 * Math.abs(delta.x), 0.5 * Math.abs(delta.y)];
    // The drawn rectangle only grows, in one direction, to the shape of the view. With an aspect
    // of 0.5, 200 by 50 pixels has a slope of 0.25 and becomes 200 by 100; 100 by 100 has a slope
    // of 1 and becomes 200 by 100.
    if (Math.abs(delta.y / delta.x) < viewAspect) halfHeight = halfWidth * viewAspect;
    else halfWidth = halfHeight / viewAspect;
    const center = first.interpolate(0.5, second);
    // Built from the center and half sizes, so low is below high in x and y whichever way the
    // rectangle was drawn.
    const [low, high] = this.corners;
    low.set(center.x - halfWidth, center.y - halfHeight, center.z);
    high.set(center.x + halfWidth, center.y + halfHeight, center.z);
    return this.corners;
  }

  private doManipulation(viewport: ScreenViewport): void {
    const corners = this.computeWindowCorners(viewport);
    if (!corners) return;
    const [low, high] = corners;
    const center = viewport.viewToWorld(low.interpolate(0.5, high));
    const width = high.x - low.x;
    // A camera comes near to what is to be seen there.
    const seen = viewport.isCameraOn ? viewport.pickNearestVisibleGeometry(center, 0.5 * width) : undefined;
    // The factor is the part of the view's width that the window takes: 200 pixels of 1000 give
    // 0.2.
    viewport.zoom(seen ?? center, width / viewport.viewRect.width, { animateFrustumChange: true });
  }

  override decorate(context: DecorateContext): void {
    const { viewport } = context;
    if (viewport !== this.viewport || !this.haveFirstPoint) return;
    const [first, second] = [viewport.worldToView(this.firstPtWorld), viewport.worldToView(this.secondPtWorld)];
    // Undefined while the rectangle is too small: then only the drawn outline appears, without the
    // dashed one.
    const corners = this.computeWindowCorners(viewport);
    context.addCanvasDecoration({
      drawDecoration: (canvas) => {
        // Seen on white paper as well as in a dark view.
        canvas.shadowColor = "white";
        canvas.shadowBlur = 3;
        canvas.strokeStyle = "rgb(30,100,200)";
        // The sizes may be negative when people draw to the left or upwards; a canvas accepts
        // that.
        canvas.strokeRect(first.x, first.y, second.x - first.x, second.y - first.y);
        if (!corners) return;
        // What else will be seen.
        const [low, high] = corners;
        canvas.setLineDash([4, 4]);
        canvas.strokeRect(low.x, low.y, high.x - low.x, high.y - low.y);
      },
    });
  }
}
