/*
 * Turns button, wheel, key and touch input into view movement by passing it to a list of handles.
 * The first data point picks a handle and raises `nPts` to 1, motion then drives that handle, and
 * a second press or the end of a drag makes the last step, after which the tool exits or
 * reinitializes. While `nPts` is 0, motion only shifts the focus between handles and may keep a
 * depth preview under the cursor. Handles work on the tool's `viewport` and `inHandleModify`, so
 * both must be right before a handle is called. A tool cut off in mid-movement puts back the pose
 * saved at the first point.
 */
import type { Id64String } from "#core/ids/Id64.ts";
import type { ToolAssistanceSection } from "#frontend/services/ToolAssistance.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import {
  EventHandled,
  QoButton,
  QoButtonEvent,
  type QoTouchEvent,
  type QoWheelEvent,
} from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
import { getDefaultTargetPointWorld, getFocusPlaneNpc } from "#frontend/tools/input/targetPoints.ts";
import { ViewTool } from "#frontend/tools/input/ViewTool.ts";
import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import type { ViewPose } from "#frontend/view/ViewPose.ts";
import { ViewStatus } from "#frontend/view/ViewStatus.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { createHandles } from "./createHandles.ts";
import { computeFitRange, fitViewWithGlobeAnimation } from "./fitView.ts";
import { ViewHandleList, ViewHandleType } from "./ViewHandle.ts";

/** What lies under the cursor, for a point with the right depth. */
interface DepthPreview {
  /**
   * Has the cursor's x and y and only the depth of the hit, so it can differ from the hit point
   * itself.
   */
  readonly point: Point3d;
  readonly viewport: ScreenViewport;
  /** Whether there was nothing, so that the depth is only a guess. */
  readonly isDefaultDepth: boolean;
  /**
   * Undefined when nothing was hit; `onMouseMotion` flashes the element with this id.
   */
  readonly sourceId?: Id64String;
}

/** Base of the view tools with which people move the view by hand: each has handles that do the moving. */
export abstract class ViewManip extends ViewTool {
  static readonly getDefaultTargetPointWorld = getDefaultTargetPointWorld;
  static readonly getFocusPlaneNpc = getFocusPlaneNpc;
  static readonly computeFitRange = computeFitRange;
  static readonly fitViewWithGlobeAnimation = fitViewWithGlobeAnimation;

  /**
   * Emptied and filled again by `changeViewport`, so a handle should not be held on to across a
   * change of view.
   */
  readonly viewHandles = new ViewHandleList();
  /**
   * A set of bits. It decides whether a target center is worked out for a new view and whether
   * depth is picked at all.
   */
  readonly handleMask: ViewHandleType;
  /** Whether the tool ends after it has moved the view once. */
  readonly oneShot: boolean;
  /** Whether it moves the view only while a button is held. */
  readonly isDraggingRequired: boolean;
  isDragging = false;
  /** How many points people have given, from 0 to 2. */
  nPts = 0;
  /**
   * True from the moment a handle is hit at the first point until the tool reinitializes, or until
   * the handle refuses that point.
   */
  inHandleModify = false;
  /** The handle that the next first point is for. */
  forcedHandle: ViewHandleType = ViewHandleType.None;
  /** What the view turns about. */
  readonly targetCenterWorld = Point3d.createZero();
  /**
   * While false, `updateTargetCenter` chooses a new center; while true, only an active tentative
   * point can replace it.
   */
  targetCenterValid = false;
  targetCenterLocked = false;
  /**
   * Saved at the end of an accepted first point and applied by `onCleanup` if the movement never
   * finished.
   */
  private startPose: ViewPose | undefined;
  private depthPreview: DepthPreview | undefined;

  constructor(
    viewport: ScreenViewport | undefined,
    handleMask: ViewHandleType,
    oneShot: boolean,
    isDraggingRequired: boolean,
  ) {
    super(viewport);
    this.handleMask = handleMask;
    this.oneShot = oneShot;
    this.isDraggingRequired = isDraggingRequired;
    // Comes last because making the handles needs the mask and flags above. Fields that a subclass
    // initializes itself are not set yet when its handles are made here.
    if (viewport) this.changeViewport(viewport);
  }

  /**
   * With false, `onReinitialize` never ends the tool; a subclass that returns true lets a finished
   * one-shot drag exit there.
   */
  get isExitAllowedOnReinitialize(): boolean {
    return false;
  }

  /** Shows what the tool expects. */
  protected abstract provideInitialToolAssistance(): void;

  /**
   * Takes the key without its prefix: "Walk.Prompts.NextPoint" is looked up as
   * "View.Walk.Prompts.NextPoint".
   */
  provideToolAssistance(mainInstructionKey: string, additional?: readonly ToolAssistanceSection[]): void {
    coreToolTexts.outputPromptByKey(`View.${mainInstructionKey}`, additional, this.iconSpec);
  }

  // From start to end

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    await this.onReinitialize();
  }

  override async onReinitialize(): Promise<void> {
    // Worked out before the resets below, which clear `isDragging` and `nPts`.
    const shouldExit = this.oneShot && this.isDraggingRequired && this.isDragging && this.nPts !== 0;
    if (this.viewport && !this.viewport.isDisposed) {
      this.viewport.synchWithView();
      this.viewHandles.setFocus(-1);
    }
    this.nPts = 0;
    this.isDragging = false;
    this.inHandleModify = false;
    this.inDynamicUpdate = false;
    this.startPose = undefined;
    this.viewHandles.onReinitialize();
    if (shouldExit && this.isExitAllowedOnReinitialize) await this.exitTool();
    else this.provideInitialToolAssistance();
  }

  override async onCleanup(): Promise<void> {
    const { viewport } = this;
    if (viewport && !viewport.isDisposed) {
      // Still set only when the last point was not reached, since `onDataButtonDown` clears it
      // before the final step.
      if (this.inDynamicUpdate) {
        // The tool was cut off: back to where it began.
        this.endDynamicUpdate();
        if (this.startPose) {
          viewport.view.applyPose(this.startPose);
          viewport.synchWithView({ animateFrustumChange: true, noSaveInUndo: true });
        }
      } else viewport.synchWithView();
      // The flash is removed only if this tool had a preview.
      if (this.clearDepthPoint()) viewport.flashedId = undefined;
      viewport.invalidateDecorations();
    }
    // The handles must still be in the list to be told of the cleanup, so it is emptied
    // afterwards.
    this.viewHandles.onCleanup();
    this.viewHandles.empty();
  }

  /** Makes handles for another view, or for the first one. */
  changeViewport(viewport?: ScreenViewport): void {
    // The count lets the first call through even when `viewport` is set already but no handles
    // exist.
    if (viewport === this.viewport && this.viewHandles.count > 0) return;
    if (this.viewport && !this.viewport.isDisposed) this.viewport.invalidateDecorations();
    this.viewport = viewport;
    // A center chosen for the old view does not carry over. The new viewport has to be in place
    // first, as `updateTargetCenter` reads it.
    this.targetCenterValid = false;
    if (this.handleMask & (ViewHandleType.Rotate | ViewHandleType.TargetCenter)) this.updateTargetCenter();
    this.viewHandles.empty();
    for (const handle of createHandles(this)) this.viewHandles.add(handle);
  }

  override async onSelectedViewportChanged(_previous?: ScreenViewport, current?: ScreenViewport): Promise<void> {
    // A switch to another view keeps the tool alive; the next first point moves the handles there.
    if (!current) await this.exitTool();
  }

  // Buttons

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport } = event;
    // A tool that needs dragging declines a plain press. `startHandleDrag` gets through because it
    // sets `isDragging` beforehand.
    if (!viewport || (this.nPts === 0 && this.isDraggingRequired && !this.isDragging)) return EventHandled.No;
    if (this.nPts === 0) {
      this.changeViewport(viewport);
      // If the handle refuses the point, `nPts` stays 0 and the next press is a first point again,
      // though this press still counts as handled.
      if (this.processFirstPoint(event)) this.nPts = 1;
    } else if (this.nPts === 1) this.nPts = 2;
    if (this.nPts < 2) return EventHandled.Yes;
    // Cleared before the final step so that `onCleanup`, run by `exitTool`, keeps the new view
    // instead of restoring `startPose`.
    this.inDynamicUpdate = false;
    const isDone = this.processPoint(event, false);
    if (isDone && this.oneShot) {
      await this.exitTool();
      return EventHandled.Yes;
    }
    await this.onReinitialize();
    return EventHandled.Yes;
  }

  /**
   * Also accepts a point that hits no handle; only a handle that refuses makes it return false.
   */
  processFirstPoint(event: QoButtonEvent): boolean {
    const forced = this.forcedHandle;
    // Serves for one press only, so later presses are tested against all handles again.
    this.forcedHandle = ViewHandleType.None;
    if (this.viewHandles.testHit(event.viewPoint, forced)) {
      // Set before `firstPoint` so that the handle already counts as active while it starts up.
      this.inHandleModify = true;
      this.viewHandles.focusHitHandle();
      const handle = this.viewHandles.hitHandle;
      if (handle && !handle.firstPoint(event)) {
        this.inHandleModify = false;
        return false;
      }
    }
    // Taken after `firstPoint`, so whatever the handle changed there, such as a camera it turned
    // on, belongs to the pose that is restored.
    this.startPose = this.viewport?.view.savePose();
    return true;
  }

  processPoint(event: QoButtonEvent, inDynamics: boolean): boolean {
    // Without a hit handle there is nothing left to do, so the step counts as done.
    return this.viewHandles.hitHandle?.doManipulation(event, inDynamics) ?? true;
  }

  /** Begins to move the view with a press that another tool left, by one of the handles if one is given. */
  async startHandleDrag(event: QoButtonEvent, forcedHandle?: ViewHandleType): Promise<EventHandled> {
    if (this.inHandleModify) return EventHandled.No;
    if (forcedHandle !== undefined) {
      // Checked before any state changes, so a refusal leaves the tool as it was.
      if (!this.viewHandles.hasHandle(forcedHandle)) return EventHandled.No;
      this.forcedHandle = forcedHandle;
    }
    this.receivedDownEvent = true;
    // Must precede `onDataButtonDown`, which otherwise declines the first point of a tool that
    // requires dragging.
    this.isDragging = true;
    if (this.nPts === 0) await this.onDataButtonDown(event);
    return EventHandled.Yes;
  }

  override async onMouseStartDrag(event: QoButtonEvent): Promise<EventHandled> {
    // The press was the first point already.
    if (!this.inHandleModify || event.button !== QoButton.Data) return EventHandled.No;
    this.isDragging = true;
    return EventHandled.Yes;
  }

  override async onMouseEndDrag(event: QoButtonEvent): Promise<EventHandled> {
    if (!event.viewport || this.nPts !== 1) return EventHandled.No;
    // The release acts as the second press: `nPts` goes from 1 to 2 and the movement ends.
    await this.onDataButtonDown(event);
    return EventHandled.Yes;
  }

  override async onMouseMotion(event: QoButtonEvent): Promise<void> {
    const { viewHandles } = this;
    if (this.nPts === 0) {
      if (viewHandles.testHit(event.viewPoint)) viewHandles.focusHitHandle();
    } else this.processPoint(event, true);
    viewHandles.motion(event);

    // Read before the preview is replaced or cleared. The flash changes only when the id does:
    // moving within one element sets nothing, and moving off it sets undefined.
    const previousId = this.getDepthPointGeometryId();
    if (this.nPts === 0) this.pickDepthPoint(event, true);
    else this.clearDepthPoint();
    const id = this.getDepthPointGeometryId();
    if (event.viewport && id !== previousId) event.viewport.flashedId = id;
  }

  override async onMouseWheel(event: QoWheelEvent): Promise<EventHandled> {
    // Outside a movement the wheel is not taken. During one the handle decides; `ViewNavigate`,
    // for example, takes it in its own view.
    const isTaken = this.inHandleModify && this.viewHandles.focusHandle?.onWheel(event);
    return isTaken ? EventHandled.Yes : EventHandled.No;
  }

  override async onKeyTransition(wentDown: boolean, event: KeyboardEvent): Promise<EventHandled> {
    const { focusHandle } = this.viewHandles;
    return focusHandle?.onKeyTransition(wentDown, event) ? EventHandled.Yes : EventHandled.No;
  }

  // Touch

  override async onTouchMoveStart(event: QoTouchEvent, startEvent: QoTouchEvent): Promise<EventHandled> {
    // The focused handle may take the gesture itself; otherwise a single touch is turned into a
    // press and motion. That can start a handle, so `inHandleModify` is read again for the result.
    if (this.viewHandles.focusHandle?.onTouchMoveStart(event, startEvent)) return EventHandled.Yes;
    if (!this.inHandleModify && startEvent.isSingleTouch)
      await ToolServices.toolAdmin.convertTouchMoveStartToButtonDownAndMotion(startEvent, event);
    return this.inHandleModify ? EventHandled.Yes : EventHandled.No;
  }

  override async onTouchMove(event: QoTouchEvent): Promise<void> {
    if (this.viewHandles.focusHandle?.onTouchMove(event)) return;
    if (this.inHandleModify && event.viewport && event.isSingleTouch)
      await ToolServices.toolAdmin.onMotion(event.viewport, event.viewPoint, event.inputSource);
  }

  override async onTouchStart(event: QoTouchEvent): Promise<void> {
    this.viewHandles.focusHandle?.onTouchStart(event);
  }

  override async onTouchEnd(event: QoTouchEvent): Promise<void> {
    this.viewHandles.focusHandle?.onTouchEnd(event);
  }

  override async onTouchComplete(event: QoTouchEvent): Promise<void> {
    if (this.inHandleModify) await ToolServices.toolAdmin.convertTouchEndToButtonUp(event);
  }

  override async onTouchCancel(_event: QoTouchEvent): Promise<void> {
    // The view stays where the movement had brought it, because `onReinitialize` drops `startPose`
    // without applying it.
    if (this.inHandleModify) await this.onReinitialize();
  }

  override async onTouchTap(event: QoTouchEvent): Promise<EventHandled> {
    return this.viewHandles.focusHandle?.onTouchTap(event) ? EventHandled.Yes : EventHandled.No;
  }

  // Drawing

  override decorate(context: DecorateContext): void {
    if (context.viewport !== this.viewport) return;
    this.viewHandles.decorate(context);
  }

  // The depth under the cursor

  /**
   * Returns the point of the model under the cursor; where there is none, the one at the depth that the view turns
   * about. A preview is kept, to show it.
   */
  pickDepthPoint(event: QoButtonEvent, isPreview = false): Point3d | undefined {
    // Done before the early returns, so a call that picks nothing leaves no old preview behind.
    this.clearDepthPoint();
    const { viewport } = event;
    const needsDepth = this.handleMask & (ViewHandleType.Rotate | ViewHandleType.Pan | ViewHandleType.Zoom);
    if (!viewport || !needsDepth) return undefined;
    // While people only look where to press, a glance now and then is enough.
    if (isPreview && !(this.handleMask & ViewHandleType.TargetCenter)) return undefined;
    const { picker, options } = ToolServices.locateManager;
    const radius = viewport.pixelsFromInches(ToolSettings.viewToolPickRadiusInches);
    const isHit = picker.doPick(viewport, event.rawPoint, radius, options) > 0;
    const hit = isHit ? picker.getHitList(true).hits[0] : undefined;
    // Only the depth comes from the hit. With no hit, the depth of the focus plane at the middle
    // of the view is used.
    const depth = hit
      ? viewport.worldToView(hit.hitPoint).z
      : viewport.npcToView({ x: 0.5, y: 0.5, z: getFocusPlaneNpc(viewport) }).z;
    // Exactly under the cursor, which may only be near the hit.
    const point = viewport.viewToWorld({ x: event.viewPoint.x, y: event.viewPoint.y, z: depth });
    // A pick that is not a preview returns its point and leaves `depthPreview` empty.
    if (isPreview) this.depthPreview = { point, viewport, isDefaultDepth: !hit, sourceId: hit?.sourceId };
    return point;
  }

  /** Returns whether there was a preview. */
  clearDepthPoint(): boolean {
    const had = this.depthPreview !== undefined;
    this.depthPreview = undefined;
    return had;
  }

  getDepthPointGeometryId(): Id64String | undefined {
    return this.depthPreview?.sourceId;
  }

  // What the view turns about

  /** Sets the point to turn the view about. With `saveTarget`, the next tools use it too. */
  setTargetCenterWorld(point: Point3d, lockTarget: boolean, saveTarget: boolean): void {
    this.targetCenterWorld.setFromPoint3d(point);
    this.targetCenterValid = true;
    this.targetCenterLocked = lockTarget;
    const { viewport } = this;
    if (!viewport) return;
    // A view without 3D manipulation keeps its center in the plane z = 0.
    if (!viewport.view.allow3dManipulations()) this.targetCenterWorld.z = 0;
    // A clone, because `targetCenterWorld` is changed in place later. Without `saveTarget`, a
    // center saved earlier is erased.
    viewport.viewCmdTargetCenter = saveTarget ? this.targetCenterWorld.clone() : undefined;
  }

  updateTargetCenter(): void {
    const { viewport } = this;
    if (!viewport) return;
    const { tentativePoint, toolAdmin } = ToolServices;
    if (this.targetCenterValid) {
      // The center must not shift under a handle that is moving the view.
      if (this.inHandleModify || !tentativePoint.isActive) return;
      let point = tentativePoint.getPoint();
      if (!tentativePoint.isSnapped) {
        if (this.targetCenterLocked && !this.depthPreview) {
          const event = new QoButtonEvent();
          toolAdmin.fillEventFromCursorLocation(event);
          // Lifted only for the pick; `setTargetCenterWorld` below locks the center again.
          this.targetCenterLocked = false;
          this.pickDepthPoint(event, true);
        }
        // A real hit beats an unsnapped tentative point, but a guessed depth does not.
        if (this.depthPreview && !this.depthPreview.isDefaultDepth) point = this.depthPreview.point;
      }
      this.setTargetCenterWorld(point.clone(), true, false);
      tentativePoint.clear(true);
      return;
    }
    // The order of preference is the tentative point, then a saved center that is still visible,
    // then the default. The saved one is passed with `saveTarget` true, or setting it would erase
    // it.
    const saved = viewport.viewCmdTargetCenter;
    if (tentativePoint.isActive) this.setTargetCenterWorld(tentativePoint.getPoint(), true, false);
    else if (saved && this.isPointVisible(saved)) this.setTargetCenterWorld(saved, true, true);
    else this.setTargetCenterWorld(getDefaultTargetPointWorld(viewport), false, false);
  }

  isPointVisible(point: Point3d): boolean {
    return this.viewport?.isPointVisibleXY(point) ?? false;
  }

  // The camera

  setCameraLensAngle(lensAngle: Angle, retainEyePoint: boolean): ViewStatus {
    const { viewport } = this;
    if (!viewport?.view.is3d() || !viewport.view.allow3dManipulations()) return ViewStatus.InvalidViewport;
    const view = viewport.view as CameraViewState;
    // `retainEyePoint` counts only while the camera is on; otherwise `turnCameraOn` is called with
    // just the lens angle.
    const status =
      retainEyePoint && view.isCameraOn
        ? view.lookAt({
            eyePoint: view.getEyePoint().clone(),
            targetPoint: view.getTargetPoint(),
            upVector: view.getYVector(),
            lensAngle,
          })
        : view.turnCameraOn(lensAngle);
    if (status === ViewStatus.Success) viewport.setupFromView();
    return status;
  }

  /** Whether the view's vertical lines are vertical. */
  get isZUp(): boolean {
    const { viewport } = this;
    // The rows are the view's axes in world coordinates. A top view with x = (1, 0, 0) and y = (0,
    // 1, 0) passes, as x is level and y does not point down; a view whose x is (0, 0, 1) fails.
    return viewport !== undefined && Math.abs(viewport.rotation.rowX().z) < 1e-6 && viewport.rotation.rowY().z >= 0;
  }

  /** Turns the view about a point until its y axis is upright. Returns whether it had to. */
  enforceZUp(pivotPoint: Point3d): boolean {
    const { viewport } = this;
    // Stops a top view, which counts as upright, from being tipped over onto its side.
    if (!viewport || this.isZUp) return false;
    const rotation = Matrix3d.createRotationVectorToVector(viewport.view.getYVector(), Vector3d.unitZ());
    if (!rotation) return false;
    const frustum = viewport.getWorldFrustum();
    // The pivot is the fixed point of the turn, so it keeps its place in the world while the
    // frustum swings around it.
    frustum.multiply(Transform.createFixedPointAndMatrix(pivotPoint, rotation));
    return viewport.setupViewFromFrustum(frustum);
  }
}
