import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import {
  InputSource,
  type QoButtonEvent,
  QoModifierKeys,
  type QoWheelEvent,
} from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
import type { Animator } from "#frontend/viewport/Animator.ts";
import { CoordSystem } from "#frontend/viewport/CoordSystem.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { NavigateMotion } from "./NavigateMotion.ts";
import { ViewHandleType, ViewManipHandle } from "./ViewHandle.ts";
import type { ViewManip } from "./ViewManip.ts";

export const NavigateMode = { Pan: 0, Look: 1, Travel: 2 } as const;
export type NavigateMode = (typeof NavigateMode)[keyof typeof NavigateMode];

/** The farthest that the cursor counts from where it was pressed, and the nearest, in inches. */
const reachInches = 2;
const deadZoneInches = 0.1;
/** A frame that took longer, as when the page was hidden, counts as this many seconds. */
const longestFrame = 0.25;

/** Moves a camera on as long as a button is held, the faster the farther the cursor is from where it was pressed. */
export abstract class ViewNavigate extends ViewManipHandle implements Animator {
  protected readonly anchorPtView = Point3d.createZero();
  protected readonly lastPtView = Point3d.createZero();
  private lastTime = 0;

  override get handleCursor(): string {
    return "crosshair";
  }

  /** Returns where the view goes in a frame; `undefined` when it stays. */
  protected abstract getNavigateMotion(elapsedTime: number): NavigateMotion | undefined;

  // Velocities, in metres and radians a second

  getMaxLinearVelocity(): number {
    return ToolSettings.walkVelocity;
  }

  getMaxAngularVelocity(): number {
    return Math.PI / 4;
  }

  getMaxAngularVelocityX(): number {
    return this.getMaxAngularVelocity();
  }

  getMaxAngularVelocityY(): number {
    return this.getMaxAngularVelocity();
  }

  /** Shift moves the view sideways, Ctrl looks around. */
  getNavigateMode(): NavigateMode {
    const { qualifiers } = ToolServices.toolAdmin.currentInputState;
    if (qualifiers & QoModifierKeys.Shift) return NavigateMode.Pan;
    return qualifiers & QoModifierKeys.Control ? NavigateMode.Look : NavigateMode.Travel;
  }

  /** Returns how far the cursor is to the right of and below where it was pressed, from -1 to 1; `undefined` when near. */
  getInputVector(): Vector3d | undefined {
    const { viewport } = this.viewTool;
    if (!viewport) return undefined;
    const input = Vector3d.createStartEnd(this.anchorPtView, this.lastPtView);
    input.z = 0;
    const distance = input.magnitude();
    const [deadZone, reach] = [viewport.pixelsFromInches(deadZoneInches), viewport.pixelsFromInches(reachInches)];
    if (distance <= deadZone) return undefined;
    return input.scale(Math.min(1, (distance - deadZone) / (reach - deadZone)) / distance);
  }

  // Input

  override firstPoint(event: QoButtonEvent): boolean {
    const { viewport } = event;
    if (!viewport?.view.allow3dManipulations()) return false;
    if (!viewport.isCameraOn) viewport.turnCameraOn(ToolSettings.walkCameraAngle);
    this.anchorPtView.setFromPoint3d(event.viewPoint);
    this.lastPtView.setFromPoint3d(event.viewPoint);
    this.beginAnimation(viewport);
    return true;
  }

  protected beginAnimation(viewport: ScreenViewport): void {
    this.lastTime = performance.now();
    viewport.setAnimator(this);
    this.viewTool.beginDynamicUpdate();
  }

  override doManipulation(event: QoButtonEvent, inDynamics: boolean): boolean {
    this.lastPtView.setFromPoint3d(event.viewPoint);
    event.viewport?.invalidateDecorations();
    if (!inDynamics) this.viewTool.viewport?.setAnimator();
    return true;
  }

  override onWheel(event: QoWheelEvent): boolean {
    // The wheel would fight with the motion that is going on.
    return event.viewport === this.viewTool.viewport;
  }

  override onReinitialize(): void {
    this.stopAnimation();
  }

  override onCleanup(): void {
    this.stopAnimation();
  }

  private stopAnimation(): void {
    const { viewport, inHandleModify } = this.viewTool;
    if (viewport && !viewport.isDisposed && inHandleModify) viewport.setAnimator();
  }

  // Frames

  animate(): boolean {
    const { viewport, inHandleModify } = this.viewTool;
    if (!viewport || !inHandleModify) return true;
    const now = performance.now();
    const elapsed = Math.min(longestFrame, (now - this.lastTime) / 1000);
    this.lastTime = now;
    const motion = this.getNavigateMotion(elapsed);
    if (!motion || motion.transform.isIdentity) return false;
    const frustum = viewport.getFrustum(CoordSystem.World, false);
    frustum.multiply(motion.transform);
    viewport.setupViewFromFrustum(frustum);
    return false;
  }

  interrupt(): void {}

  override drawHandle(context: DecorateContext, hasFocus: boolean): void {
    const { viewport, inHandleModify } = this.viewTool;
    const isMouse = ToolServices.toolAdmin.currentInputState.inputSource === InputSource.Mouse;
    if (context.viewport !== viewport || !hasFocus || !inHandleModify || !isMouse) return;
    const { anchorPtView: anchor, lastPtView: last } = this;
    const radius = viewport.pixelsFromInches(deadZoneInches);
    context.addCanvasDecoration({
      position: { x: Math.floor(anchor.x) + 0.5, y: Math.floor(anchor.y) + 0.5 },
      drawDecoration: (canvas) => {
        canvas.strokeStyle = "white";
        canvas.shadowColor = "black";
        canvas.shadowBlur = 5;
        canvas.beginPath();
        canvas.arc(0, 0, radius, 0, 2 * Math.PI);
        canvas.moveTo(0, 0);
        canvas.lineTo(last.x - anchor.x, last.y - anchor.y);
        canvas.stroke();
      },
    });
  }
}

/** Navigates with the drag of a mouse alone. */
abstract class DragNavigate extends ViewNavigate {
  private readonly navigateMotion: NavigateMotion | undefined;

  constructor(viewManip: ViewManip) {
    super(viewManip);
    const { viewport } = viewManip;
    this.navigateMotion = viewport && new NavigateMotion(viewport);
  }

  /** The key of the text that says how to go on. */
  protected abstract readonly nextPrompt: string;
  protected abstract travel(motion: NavigateMotion, input: Vector3d): void;

  override firstPoint(event: QoButtonEvent): boolean {
    if (!super.firstPoint(event)) return false;
    this.viewTool.provideToolAssistance(this.nextPrompt);
    return true;
  }

  protected override getNavigateMotion(elapsedTime: number): NavigateMotion | undefined {
    const input = this.getInputVector();
    const motion = this.navigateMotion;
    if (!input || !motion) return undefined;
    motion.init(elapsedTime);
    const mode = this.getNavigateMode();
    const linear = this.getMaxLinearVelocity();
    const angular = -this.getMaxAngularVelocity();
    // The input counts downwards, as pixels do.
    if (mode === NavigateMode.Pan) motion.pan(input.x * linear, -input.y * linear);
    else if (mode === NavigateMode.Look) motion.look(input.x * angular, input.y * angular);
    else this.travel(motion, input);
    return motion;
  }
}

/** Walks: up goes on, left and right turn, and the eye keeps its height. */
export class ViewWalk extends DragNavigate {
  override get handleType(): ViewHandleType {
    return ViewHandleType.Walk;
  }

  protected override get nextPrompt(): string {
    return "Walk.Prompts.NextPoint";
  }

  protected override travel(motion: NavigateMotion, input: Vector3d): void {
    motion.travel(-input.x * this.getMaxAngularVelocity(), 0, -input.y * this.getMaxLinearVelocity(), true);
  }
}

/** Flies on and on: the cursor steers. */
export class ViewFly extends DragNavigate {
  override get handleType(): ViewHandleType {
    return ViewHandleType.Fly;
  }

  protected override get nextPrompt(): string {
    return "Fly.Prompts.NextPoint";
  }

  protected override travel(motion: NavigateMotion, input: Vector3d): void {
    const angular = -2 * this.getMaxAngularVelocity();
    motion.travel(input.x * angular, input.y * angular, this.getMaxLinearVelocity(), false);
  }
}

/** The middle of a view, in pixels. */
export function getViewCenter(viewport: ScreenViewport): Point3d {
  return viewport.npcToView({ x: 0.5, y: 0.5, z: 0.5 });
}
