import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import {
  InputSource,
  QoButton,
  QoButtonEvent,
  type QoTouchEvent,
  type QoWheelEvent,
} from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { NavigateMotion } from "./NavigateMotion.ts";
import {
  drawTouchControl,
  getTouchControlRadius,
  getTouchOffset,
  getTouchStartPosition,
  getTouchZoneLowerLeft,
  getTouchZoneLowerRight,
} from "./TouchControls.ts";
import { ViewHandleType } from "./ViewHandle.ts";
import { getViewCenter, ViewNavigate } from "./ViewNavigate.ts";
import { WalkedGround } from "./WalkedGround.ts";

/** The keys that move, by how: to the right, up and forward. */
const navigationKeys: Readonly<Record<string, readonly [number, number, number]>> = {
  arrowright: [1, 0, 0],
  d: [1, 0, 0],
  arrowleft: [-1, 0, 0],
  a: [-1, 0, 0],
  arrowup: [0, 0, 1],
  w: [0, 0, 1],
  arrowdown: [0, 0, -1],
  s: [0, 0, -1],
  pageup: [0, 1, 0],
  e: [0, 1, 0],
  pagedown: [0, -1, 0],
  q: [0, -1, 0],
};

const maxVelocityChange = 9;

/**
 * Moves like the player of a game: the mouse looks around, keys walk. On a touch screen, a control at the left moves and
 * one at the right looks.
 */
export class ViewLookAndMove extends ViewNavigate {
  private readonly ground = new WalkedGround();
  private readonly downKeys = new Set<string>();
  /** How far the mouse has moved, and how much of that the view has taken in, in pixels. */
  private readonly mouseMovement = { x: 0, y: 0 };
  private readonly mouseAccumulator = { x: 0, y: 0 };
  private isPointerLocked = false;
  private isStartedByKey = false;
  /** Whether the next frame looks straight ahead again. */
  private isLevelWanted = false;
  /** The square of how near the cursor counts as not moved, in pixels. */
  private deadZone = 0;
  private touchControlLeft: QoTouchEvent | undefined;
  private touchControlRight: QoTouchEvent | undefined;
  private lastTouch: QoTouchEvent | undefined;
  private isTouchElevate = false;
  private isTouchSpeedUp = false;
  private isTouchLook = false;

  override get handleType(): ViewHandleType {
    return ViewHandleType.LookAndMove;
  }

  // From start to end

  override onReinitialize(): void {
    super.onReinitialize();
    this.touchControlLeft = this.touchControlRight = this.lastTouch = undefined;
    this.isTouchElevate = this.isTouchSpeedUp = this.isTouchLook = false;
    if (this.viewTool.viewHandles.testHit(this.anchorPtView, ViewHandleType.LookAndMove))
      this.viewTool.viewHandles.focusHitHandle();
    this.clearInput();
    addEventListener("blur", this.forgetKeys);
    this.requestPointerLock();
  }

  override onCleanup(): void {
    super.onCleanup();
    this.clearInput();
    removeEventListener("blur", this.forgetKeys);
    this.releasePointerLock();
  }

  /** Another window has the keyboard: this one gets no event when keys are released. */
  private readonly forgetKeys = (): void => this.downKeys.clear();

  private clearInput(): void {
    this.ground.clear();
    this.downKeys.clear();
    this.isStartedByKey = this.isLevelWanted = false;
    Object.assign(this.mouseMovement, { x: 0, y: 0 });
    Object.assign(this.mouseAccumulator, { x: 0, y: 0 });
  }

  private requestPointerLock(): void {
    const { viewport } = this.viewTool;
    if (!viewport || document.pointerLockElement) return;
    document.addEventListener("pointerlockchange", this.pointerLockChangeEvent);
    // The browser refuses without a click; then the cursor steers as it is.
    Promise.resolve(viewport.canvas.requestPointerLock()).catch(() => {});
  }

  readonly pointerLockChangeEvent = (): void => {
    const { viewport, inDynamicUpdate } = this.viewTool;
    if (viewport && document.pointerLockElement === viewport.canvas) {
      this.anchorPtView.setFromPoint3d(getViewCenter(viewport));
      this.lastPtView.setFromPoint3d(this.anchorPtView);
      this.isPointerLocked = true;
      viewport.invalidateDecorations();
      // The mouse looks around from now on, without a press.
      this.enableDynamicUpdate(viewport);
    } else if (this.isPointerLocked && inDynamicUpdate) {
      this.isPointerLocked = false;
      // Escape has given the mouse back. The view stays where it is.
      this.viewTool.endDynamicUpdate();
      void this.viewTool.exitTool();
    } else this.isPointerLocked = false;
  };

  releasePointerLock(): void {
    this.isPointerLocked = false;
    document.removeEventListener("pointerlockchange", this.pointerLockChangeEvent);
    if (document.pointerLockElement) document.exitPointerLock();
  }

  override firstPoint(event: QoButtonEvent): boolean {
    this.viewTool.provideToolAssistance("LookAndMove.Prompts.NextPoint");
    if (!super.firstPoint(event)) return false;
    const { viewport } = event;
    if (!viewport?.isCameraOn) return true;
    if (event.inputSource === InputSource.Mouse) this.deadZone = viewport.pixelsFromInches(0.5) ** 2;
    else {
      this.isTouchLook = true;
      this.anchorPtView.setFromPoint3d(getViewCenter(viewport));
    }
    return true;
  }

  /** Moves the view with each frame from now on. */
  enableDynamicUpdate(viewport: ScreenViewport): void {
    const { viewTool } = this;
    if (viewTool.inDynamicUpdate) return;
    viewTool.changeViewport(viewport);
    if (!viewport.isCameraOn) viewport.turnCameraOn(ToolSettings.walkCameraAngle);
    this.anchorPtView.setFromPoint3d(getViewCenter(viewport));
    this.lastPtView.setFromPoint3d(this.anchorPtView);
    viewTool.inHandleModify = true;
    this.beginAnimation(viewport);
  }

  // Velocities

  override getMaxLinearVelocity(): number {
    const velocity = super.getMaxLinearVelocity();
    const change = ToolSettings.walkVelocityChange;
    if (change === 0) return this.isTouchSpeedUp ? 2 * velocity : velocity;
    const factor = Math.min(10, Math.max(-10, change + Math.sign(change)));
    return factor >= 0 ? velocity * factor : velocity / -factor;
  }

  /** Returns the velocity to the right, up and forward. */
  getLinearVelocity(): Vector3d {
    const velocity = this.getMaxLinearVelocity();
    if (!this.touchControlLeft) return this.getPositionInput().scale(velocity);
    const { viewport } = this.viewTool;
    const radius = viewport ? getTouchControlRadius(viewport) : 1;
    const offset = getTouchOffset(this.touchControlLeft, this.lastTouch, radius);
    const [x, y] = [(offset.x / radius) * velocity, (-offset.y / radius) * velocity];
    return this.isTouchElevate ? Vector3d.create(x, y, 0) : Vector3d.create(x, 0, y);
  }

  private getPositionInput(): Vector3d {
    const input = Vector3d.createZero();
    for (const key of this.downKeys) {
      const [x, y, z] = navigationKeys[key];
      input.addInPlace({ x, y, z });
    }
    return input;
  }

  /** About the vertical, and up. */
  getAngularVelocity(): Vector3d {
    const [x, y] = [-this.getMaxAngularVelocityX(), -this.getMaxAngularVelocityY()];
    if (this.touchControlRight) {
      const { viewport } = this.viewTool;
      const radius = viewport ? getTouchControlRadius(viewport) : 1;
      const offset = getTouchOffset(this.touchControlRight, this.lastTouch, radius);
      return Vector3d.create((offset.x / radius) * x, (offset.y / radius) * y, 0);
    }
    if (this.isPointerLocked || this.isTouchLook || this.isStartedByKey) return Vector3d.createZero();
    const input = this.getInputVector();
    return input ? Vector3d.create(input.x * x, input.y * y, 0) : Vector3d.createZero();
  }

  override getInputVector(): Vector3d | undefined {
    const distance = this.anchorPtView.distanceSquaredXY(this.lastPtView);
    return distance < this.deadZone ? undefined : super.getInputVector();
  }

  protected override getNavigateMotion(elapsedTime: number): NavigateMotion | undefined {
    const { viewport } = this.viewTool;
    if (!viewport) return undefined;
    if (this.isLevelWanted) {
      this.isLevelWanted = false;
      const level = new NavigateMotion(viewport);
      level.resetToLevel();
      return level;
    }
    const [linear, angular] = [this.getLinearVelocity(), this.getAngularVelocity()];
    const { mouseMovement, mouseAccumulator } = this;
    const isLooking = mouseMovement.x !== mouseAccumulator.x || mouseMovement.y !== mouseAccumulator.y;
    const isWalking = ToolSettings.walkDetectFloor;
    if (linear.isZero && angular.isZero && !isLooking) return undefined;
    if (ToolSettings.walkCollisions && linear.z > 0 && this.ground.isBlocked(viewport, linear.z * elapsedTime))
      linear.z = 0;
    const motion = new NavigateMotion(viewport);
    motion.init(elapsedTime);
    // People who climb don't walk.
    const staysLevel = isWalking && linear.y === 0;
    if (isLooking) motion.moveAndMouseLook(mouseAccumulator, linear, mouseMovement, staysLevel);
    else motion.moveAndLook(linear, angular.x, angular.y, staysLevel);
    if (linear.y !== 0) this.ground.clear();
    else if (isWalking && !linear.isZero) this.followGround(viewport, motion, elapsedTime);
    return motion;
  }

  /** Goes up and down with the ground, softly. */
  private followGround(viewport: ScreenViewport, motion: NavigateMotion, elapsedTime: number): void {
    const rise = this.ground.findRise(viewport);
    if (rise === 0) return;
    const step = Transform.createTranslationXYZ(0, 0, rise * Math.min(1, 8 * elapsedTime));
    step.multiplyTransformTransform(motion.transform, motion.transform);
  }

  toggleDetectFloor(): void {
    const { walkDetectFloor, walkCollisions } = ToolSettings;
    ToolSettings.walkDetectFloor = !walkDetectFloor;
    // People who want to stand on the floor don't want to go through walls.
    if (!walkDetectFloor && !walkCollisions) this.toggleCollisions();
    else this.clearGround();
  }

  toggleCollisions(): void {
    ToolSettings.walkCollisions = !ToolSettings.walkCollisions;
    this.clearGround();
  }

  private clearGround(): void {
    this.ground.clear();
    this.viewTool.viewport?.invalidateDecorations();
  }

  /** Walks faster or slower; without a direction at the normal speed. */
  changeWalkVelocity(increase?: boolean): void {
    const change = increase === undefined ? 0 : ToolSettings.walkVelocityChange + (increase ? 1 : -1);
    ToolSettings.walkVelocityChange = Math.min(maxVelocityChange, Math.max(-maxVelocityChange, change));
    this.viewTool.viewport?.invalidateDecorations();
  }

  // The mouse and keys

  override motion(event: QoButtonEvent): void {
    if (!this.isPointerLocked || !event.movement) return;
    this.mouseMovement.x += event.movement.x;
    this.mouseMovement.y += event.movement.y;
  }

  override onWheel(event: QoWheelEvent): boolean {
    const { viewport, inHandleModify, viewHandles } = this.viewTool;
    if (!viewport || !inHandleModify || viewHandles.focusHandle !== this) return super.onWheel(event);
    this.changeWalkVelocity(event.wheelDelta > 0);
    // Input stops animators.
    viewport.setAnimator(this);
    return true;
  }

  isNavigationKey(event: KeyboardEvent): boolean {
    if (event.repeat || event.ctrlKey || event.altKey) return false;
    return Object.hasOwn(navigationKeys, event.key.toLowerCase());
  }

  override onKeyTransition(wentDown: boolean, event: KeyboardEvent): boolean {
    const key = event.key.toLowerCase();
    // The view stays where it is, unlike with a drag that is given up.
    if (key === "escape") this.viewTool.endDynamicUpdate();
    if (!wentDown) return this.downKeys.delete(key);
    if (this.isNavigationKey(event)) {
      if (!this.viewTool.inDynamicUpdate) this.enableKeyStart();
      this.downKeys.add(key);
      return true;
    }
    const actions: Readonly<Record<string, () => void>> = {
      "+": () => this.changeWalkVelocity(true),
      "=": () => this.changeWalkVelocity(true),
      "-": () => this.changeWalkVelocity(false),
      "0": () => this.changeWalkVelocity(),
      z: () => this.toggleDetectFloor(),
      c: () => this.toggleCollisions(),
      home: () => this.lookStraightAhead(),
    };
    if (event.ctrlKey || !Object.hasOwn(actions, key)) return false;
    actions[key]();
    return true;
  }

  private lookStraightAhead(): void {
    if (!this.viewTool.inDynamicUpdate) this.enableKeyStart();
    this.isLevelWanted = true;
  }

  /** Begins to move without a press of the mouse. */
  enableKeyStart(): void {
    const { viewTool } = this;
    const { viewport } = viewTool;
    if (!viewport || viewTool.nPts > 0) return;
    const point = viewport.view.getTargetPoint();
    const event = new QoButtonEvent({
      point,
      rawPoint: point,
      viewPoint: viewport.worldToView(point),
      viewport,
      button: QoButton.Data,
      isDown: true,
      inputSource: InputSource.Mouse,
    });
    viewTool.forcedHandle = ViewHandleType.LookAndMove;
    if (!viewTool.processFirstPoint(event)) return;
    viewTool.nPts = 1;
    this.isStartedByKey = true;
  }

  // Touch

  override onTouchStart(event: QoTouchEvent): boolean {
    const { viewport } = event;
    if (!viewport?.isCameraOn || event.touchEvent.changedTouches.length !== 1)
      return this.touchControlLeft !== undefined || this.touchControlRight === undefined;
    const position = getTouchStartPosition(event);
    if (!position) return false;
    if (!this.touchControlLeft && getTouchZoneLowerLeft(viewport).containsPoint(position))
      this.touchControlLeft = event;
    else if (!this.touchControlRight && getTouchZoneLowerRight(viewport).containsPoint(position))
      this.touchControlRight = event;
    else return false;
    this.lastTouch = event;
    viewport.invalidateDecorations();
    return true;
  }

  override onTouchMoveStart(event: QoTouchEvent): boolean {
    if (!event.viewport || (!this.touchControlLeft && !this.touchControlRight)) return false;
    this.enableDynamicUpdate(event.viewport);
    return this.onTouchMove(event);
  }

  override onTouchMove(event: QoTouchEvent): boolean {
    const { viewport } = event;
    const controls = [this.touchControlLeft, this.touchControlRight].filter((control) => control !== undefined);
    if (!viewport || !this.viewTool.inDynamicUpdate || controls.length === 0) return false;
    const moved = new Set(Array.from(event.touchEvent.changedTouches, ({ identifier }) => identifier));
    if (controls.some((control) => moved.has(control.touchEvent.changedTouches[0].identifier))) {
      this.lastTouch = event;
      viewport.invalidateDecorations();
    }
    return true;
  }

  override onTouchEnd(event: QoTouchEvent): boolean {
    const ended = new Set(Array.from(event.touchEvent.changedTouches, ({ identifier }) => identifier));
    const isOver = (control: QoTouchEvent | undefined) =>
      control !== undefined && ended.has(control.touchEvent.changedTouches[0].identifier);
    const [isLeftOver, isRightOver] = [isOver(this.touchControlLeft), isOver(this.touchControlRight)];
    if (isLeftOver) this.touchControlLeft = undefined;
    if (isRightOver) this.touchControlRight = undefined;
    if (isLeftOver || isRightOver) event.viewport?.invalidateDecorations();
    return isLeftOver || isRightOver;
  }

  override onTouchTap(event: QoTouchEvent): boolean {
    const { viewport } = event;
    if (!viewport || !event.isSingleTap || this.viewTool.inDynamicUpdate) return false;
    if (getTouchZoneLowerLeft(viewport).containsPoint(event.viewPoint)) this.isTouchElevate = !this.isTouchElevate;
    else if (getTouchZoneLowerRight(viewport).containsPoint(event.viewPoint))
      this.isTouchSpeedUp = !this.isTouchSpeedUp;
    viewport.invalidateDecorations();
    return false;
  }

  // Drawing

  override drawHandle(context: DecorateContext, hasFocus: boolean): void {
    const { viewport } = this.viewTool;
    if (context.viewport !== viewport) return;
    if (this.lastTouch || navigator.maxTouchPoints > 0) {
      const radius = getTouchControlRadius(viewport);
      const [left, right] = [this.touchControlLeft, this.touchControlRight];
      const offsetOf = (control: QoTouchEvent | undefined) => getTouchOffset(control, this.lastTouch, radius);
      drawTouchControl(context, getTouchZoneLowerLeft(viewport), left, offsetOf(left), this.isTouchElevate);
      drawTouchControl(context, getTouchZoneLowerRight(viewport), right, offsetOf(right), this.isTouchSpeedUp);
    }
    if (!this.isPointerLocked) super.drawHandle(context, hasFocus);
  }
}
