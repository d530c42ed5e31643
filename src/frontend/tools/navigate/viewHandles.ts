/*
 * Turns presses, motions and wheel steps that a view tool passes on into movements of its
 * viewport. The drag handles share one pattern: firstPoint remembers the cursor, the pose and the
 * point below the cursor, and each motion calls the handle's own move. Scrolling instead records
 * the cursor and moves in animation frames, and the target center handle changes the tool's
 * turning point and not the view. They all rely on the tool for its viewport, its target center
 * and whether a manipulation is going on.
 */
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { CoordinateLockOverrides } from "#frontend/tools/input/InteractiveTool.ts";
import type { QoButtonEvent, QoWheelEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import type { ViewPose } from "#frontend/view/ViewPose.ts";
import type { ViewState3d } from "#frontend/view/ViewState3d.ts";
import type { Animator } from "#frontend/viewport/Animator.ts";
import { CoordSystem } from "#frontend/viewport/CoordSystem.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { createOrbit } from "./createOrbit.ts";
import { HitPriority, ViewHandleType, ViewManipHandle } from "./ViewHandle.ts";
import { zoomByWheel } from "./zoomByWheel.ts";

/** A handle that follows the cursor from where it was pressed. */
abstract class DragHandle extends ViewManipHandle {
  protected readonly startPoint = Point3d.createZero();
  /**
   * Undefined until the first press; doManipulation moves nothing before that.
   */
  protected startPose: ViewPose | undefined;
  /** What lay under the cursor. */
  protected readonly anchor = Point3d.createZero();

  override firstPoint(event: QoButtonEvent): boolean {
    const { viewport } = event;
    if (!viewport) return false;
    // Without anything to pick at the cursor, the raw point of the event serves as the anchor.
    this.anchor.setFromPoint3d(this.viewTool.pickDepthPoint(event) ?? event.rawPoint);
    this.begin(event, viewport);
    this.viewTool.beginDynamicUpdate();
    return true;
  }

  private begin(event: QoButtonEvent, viewport: ScreenViewport): void {
    this.startPoint.setFromPoint3d(event.viewPoint);
    this.startPose = viewport.view.savePose();
  }

  override doManipulation(event: QoButtonEvent, _inDynamics: boolean): boolean {
    const { viewport } = event;
    // Motion over another viewport is ignored, as the start point and pose belong to the tool's
    // own.
    if (!viewport || viewport !== this.viewTool.viewport || !this.startPose) return true;
    this.move(viewport, event.viewPoint, this.startPose);
    return true;
  }

  /**
   * Gets the cursor's present place, not the step since the last call. Handles that measure from
   * the start point must therefore apply the start pose first, or the turns would add up.
   */
  protected abstract move(viewport: ScreenViewport, point: XAndY, startPose: ViewPose): void;

  /** People zoom while they drag. The drag goes on from there. */
  override onWheel(event: QoWheelEvent): boolean {
    if (!event.viewport) return false;
    zoomByWheel(event, this.anchor);
    // Takes the zoomed pose as the new start. Without this the next motion would go back to the
    // pose before the wheel. The anchor stays.
    this.begin(event, event.viewport);
    return true;
  }
}

/** Turns the view about what lies under the cursor. */
export class ViewRotate extends DragHandle {
  override get handleType(): ViewHandleType {
    return ViewHandleType.Rotate;
  }

  override get handleCursor(): string {
    return "grabbing";
  }

  override firstPoint(event: QoButtonEvent): boolean {
    const { viewTool } = this;
    if (!super.firstPoint(event)) return false;
    // A point that people have chosen stays.
    if (!viewTool.targetCenterLocked) viewTool.setTargetCenterWorld(this.anchor, false, false);
    return true;
  }

  protected override move(viewport: ScreenViewport, point: XAndY, startPose: ViewPose): void {
    const { view, viewRect } = viewport;
    // This isn't the anchor when people have locked a target center somewhere else.
    const center = this.viewTool.targetCenterWorld;
    view.applyPose(startPose);
    const frustum = view.calculateFrustum();
    if (!frustum) return;
    // A drag across the shorter side of the view is half a turn: in 1000 by 500 pixels, 250 pixels
    // turn it by 90 degrees.
    const radiansPerPixel = Math.PI / Math.min(viewRect.width, viewRect.height);
    const yaw = (this.startPoint.x - point.x) * radiansPerPixel;
    const pitch = (this.startPoint.y - point.y) * radiansPerPixel;
    // The rotation from the start goes with the total path of the cursor, so returning to the
    // start point brings back the first view.
    const orbit = createOrbit(startPose.rotation, view.getUpVector(center), yaw, pitch);
    // The center is the fixed point of the turn, so it keeps its place on the screen.
    frustum.multiply(Transform.createFixedPointAndMatrix(center, orbit));
    viewport.setupViewFromFrustum(frustum);
  }
}

/** Moves the view so that what lies under the cursor stays there. */
export class ViewPan extends DragHandle {
  override get handleType(): ViewHandleType {
    return ViewHandleType.Pan;
  }

  override get handleCursor(): string {
    return "move";
  }

  override testHandleForHit(): HitPriority {
    // Answers wherever the cursor is, but only with low priority, while the target center answers
    // High when the cursor is near it.
    return HitPriority.Low;
  }

  protected override move(viewport: ScreenViewport, point: XAndY): void {
    const { view } = viewport;
    // The cursor is taken at the depth of the anchor. With a camera, a pixel covers more of the
    // world farther away, so another depth would let the anchor slip from the cursor.
    const now = viewport.viewToWorld({ x: point.x, y: point.y, z: viewport.worldToView(this.anchor).z });
    if (viewport.viewingGlobe) {
      (view as ViewState3d).moveCameraGlobal(this.anchor, now);
      viewport.setupFromView();
      return;
    }
    const frustum = viewport.getFrustum(CoordSystem.World, false);
    // The frustum goes against the hand. Afterwards the anchor is below the cursor again, so the
    // next motion can start from the present view and no start pose is needed.
    frustum.translate(now.vectorTo(this.anchor));
    viewport.setupViewFromFrustum(frustum);
  }
}

/** Comes nearer to what lies under the cursor while the hand moves up. */
export class ViewZoom extends DragHandle {
  override get handleType(): ViewHandleType {
    return ViewHandleType.Zoom;
  }

  override get handleCursor(): string {
    return "zoom-in";
  }

  protected override move(viewport: ScreenViewport, point: XAndY, startPose: ViewPose): void {
    // Half the height of the view makes everything four times as large, or as small.
    const factor = 4 ** ((2 * (point.y - this.startPoint.y)) / viewport.viewRect.height);
    viewport.view.applyPose(startPose);
    // Brings the viewport in line with the restored pose before it zooms; the factor stands for
    // the whole drag, not for the last step.
    viewport.setupFromView();
    viewport.zoomAbout(factor, this.anchor, { noSaveInUndo: true });
  }
}

/** Looks around from where the camera is. */
export class ViewLook extends DragHandle {
  override get handleType(): ViewHandleType {
    return ViewHandleType.Look;
  }

  override get handleCursor(): string {
    return "all-scroll";
  }

  override firstPoint(event: QoButtonEvent): boolean {
    const { viewport } = event;
    if (!viewport?.view.allow3dManipulations()) return false;
    // Has to come before the base class saves the pose, so that the pose each motion returns to
    // has a camera.
    if (!viewport.isCameraOn) viewport.turnCameraOn();
    return super.firstPoint(event);
  }

  protected override move(viewport: ScreenViewport, point: XAndY, startPose: ViewPose): void {
    const view = viewport.view as CameraViewState;
    view.applyPose(startPose);
    const frustum = view.calculateFrustum();
    if (!frustum) return;
    // What is seen moves with the hand.
    const radiansPerPixel = view.getLensAngle().radians / viewport.viewRect.width;
    const yaw = (point.x - this.startPoint.x) * radiansPerPixel;
    const pitch = (point.y - this.startPoint.y) * radiansPerPixel;
    const eye = view.getEyePoint().clone();
    const turn = createOrbit(startPose.rotation, view.getUpVector(eye), yaw, pitch);
    // Turning about the eye changes where it looks and leaves the eye where it is.
    frustum.multiply(Transform.createFixedPointAndMatrix(eye, turn));
    viewport.setupViewFromFrustum(frustum);
  }
}

/** Moves the view on, the faster the farther the cursor is from where it was pressed. */
export class ViewScroll extends ViewManipHandle implements Animator {
  private readonly startPoint = Point3d.createZero();
  private readonly lastPoint = Point3d.createZero();
  private lastTime = 0;

  override get handleType(): ViewHandleType {
    return ViewHandleType.Scroll;
  }

  override get handleCursor(): string {
    return "all-scroll";
  }

  override firstPoint(event: QoButtonEvent): boolean {
    const { viewport } = event;
    if (!viewport) return false;
    this.startPoint.setFromPoint3d(event.viewPoint);
    this.lastPoint.setFromPoint3d(event.viewPoint);
    // Without this, the first frame would count the time since an earlier scroll.
    this.lastTime = performance.now();
    this.viewTool.beginDynamicUpdate();
    viewport.setAnimator(this);
    return true;
  }

  override doManipulation(event: QoButtonEvent, inDynamics: boolean): boolean {
    // Only records the cursor; animate does the moving, so the view goes on while the hand rests.
    this.lastPoint.setFromPoint3d(event.viewPoint);
    // The last call takes the animator away and so ends the movement.
    if (!inDynamics) this.viewTool.viewport?.setAnimator();
    return true;
  }

  animate(): boolean {
    const { viewport, inHandleModify } = this.viewTool;
    // True ends the animation, false asks for another frame.
    if (!viewport || !inHandleModify) return true;
    const now = performance.now();
    // After a long frame at most a tenth of a second counts, so that the view doesn't jump.
    const seconds = Math.min(0.1, (now - this.lastTime) / 1000);
    this.lastTime = now;
    const distance = Vector3d.createStartEnd(this.startPoint, this.lastPoint);
    distance.z = 0;
    // Close to the start point the view rests. Beyond that it moves by three times the distance
    // each second: 100 pixels and a frame of 0.02 seconds give 6 pixels.
    if (distance.magnitude() > viewport.pixelsFromInches(0.1))
      viewport.scroll(distance.scale(3 * seconds), { noSaveInUndo: true });
    return false;
  }

  interrupt(): void {}

  override onCleanup(): void {
    // Stops the movement when the handle goes away before the last doManipulation call could do
    // it.
    if (this.viewTool.inHandleModify) this.viewTool.viewport?.setAnimator();
  }
}

/** The point that the view turns about, which can be put somewhere else. */
export class ViewTargetCenter extends ViewManipHandle {
  override get handleType(): ViewHandleType {
    return ViewHandleType.TargetCenter;
  }

  override get handleCursor(): string {
    return "move";
  }

  override testHandleForHit(viewPoint: XAndY): HitPriority | undefined {
    const { viewport, targetCenterLocked, targetCenterWorld } = this.viewTool;
    // Only a locked center can be grabbed; one that follows the cursor's presses is no target.
    if (!viewport || !targetCenterLocked) return undefined;
    const distance = viewport.worldToView(targetCenterWorld).distanceXY(viewPoint);
    return distance < viewport.pixelsFromInches(0.15) ? HitPriority.High : undefined;
  }

  override firstPoint(event: QoButtonEvent): boolean {
    if (!event.viewport) return false;
    // This state lasts until the last doManipulation call sets CoordinateLockOverrides.All.
    this.viewTool.changeLocateState(false, true, undefined, CoordinateLockOverrides.None);
    return true;
  }

  override doManipulation(event: QoButtonEvent, inDynamics: boolean): boolean {
    // The last argument is true only for the final call, when the point has been put down.
    this.viewTool.setTargetCenterWorld(event.point, true, !inDynamics);
    event.viewport?.invalidateDecorations();
    if (!inDynamics) this.viewTool.changeLocateState(false, false, undefined, CoordinateLockOverrides.All);
    // The view itself hasn't moved: the tool goes on.
    return false;
  }

  override drawHandle(context: DecorateContext, hasFocus: boolean): void {
    const { viewport, targetCenterWorld, targetCenterValid, targetCenterLocked, inHandleModify } = this.viewTool;
    // Drawn only in the tool's own viewport, and only for a valid center that is locked or being
    // used in a manipulation.
    if (context.viewport !== viewport || !targetCenterValid || (!targetCenterLocked && !inHandleModify)) return;
    const { x, y } = viewport.worldToView(targetCenterWorld);
    const radius = viewport.pixelsFromInches(hasFocus ? 0.1 : 0.07);
    context.addCanvasDecoration({
      position: { x: Math.floor(x) + 0.5, y: Math.floor(y) + 0.5 },
      drawDecoration: (canvas) => {
        canvas.beginPath();
        // Drawn around zero, since the decoration's position already places it.
        canvas.arc(0, 0, radius, 0, 2 * Math.PI);
        canvas.fillStyle = "rgba(255,255,255,.5)";
        canvas.strokeStyle = "rgba(0,0,0,.8)";
        canvas.fill();
        canvas.stroke();
      },
    });
  }

  override onCleanup(): void {
    // Snapping may still be on if the manipulation ended without its final call.
    if (ToolServices.ferrix.isSnapEnabled) ToolServices.ferrix.enableSnap(false);
  }
}
