import { easeInOut } from "#frontend/viewport/Animator.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { requestFrame } from "#ui/kit/foundation/requestFrame.ts";
import { ViewportComponentEvents } from "#ui/view/ViewportComponentEvents.ts";
import { getFace, interpolateRotations, toPlanRotation } from "./cubeRotations.ts";
import { Face } from "./Face.ts";

export interface CubeTurnOptions {
  readonly viewport: ScreenViewport | undefined;
  /** In seconds. */
  readonly animationTime: number;
  readonly onAnimationEnd: (() => void) | undefined;
}

/** In radians a pixel. */
const dragSpeed = 0.05;

/** Turns the cube and the view together: by itself after a click, with the pointer, or after the view. */
export class CubeTurn {
  /** May change at any time. */
  options: CubeTurnOptions;
  private readonly show: (rotation: Matrix3d) => void;
  private start = Matrix3d.createIdentity();
  private end = this.start;
  private face: Face = Face.None;
  /** How much of the way from `start` to `end` is behind; 1 when nothing moves. */
  private fraction = 1;
  private lastStepTime: number | undefined;
  private cancelFrame: (() => void) | undefined;
  private isDragged = false;

  /** @param show draws the cube under a rotation */
  constructor(options: CubeTurnOptions, show: (rotation: Matrix3d) => void) {
    this.options = options;
    this.show = show;
  }

  dispose(): void {
    this.cancelFrame?.();
    this.fraction = 1;
    this.cancelFrame = this.lastStepTime = undefined;
  }

  /** The rotation that the view has, or is about to have. */
  get rotation(): Matrix3d {
    return this.end;
  }

  /** Shows the cube as the viewport shows the world, unless that follows the cube just now. */
  follow(viewport: Viewport | undefined): void {
    // A view that can't be drawn has no directions.
    if (!viewport?.hasViewingSpace || viewport !== this.options.viewport) return;
    if (this.fraction < 1 || this.isDragged) return;
    const { rotation } = viewport;
    if (rotation.isAlmostEqual(this.end)) return;
    this.start = this.end = rotation.clone();
    this.face = Face.None;
    this.show(this.end);
  }

  /** Turns until a rotation is reached. */
  animateTo(rotation: Matrix3d, face: Face): void {
    this.start = this.getShownRotation();
    this.end = this.limit(rotation);
    this.face = face;
    this.fraction = 0;
    this.lastStepTime = undefined;
    if (!this.cancelFrame) this.step();
  }

  private getShownRotation(): Matrix3d {
    return interpolateRotations(this.start, this.end, easeInOut(this.fraction));
  }

  private limit(rotation: Matrix3d): Matrix3d {
    return this.options.viewport?.view.allow3dManipulations() === false ? toPlanRotation(rotation) : rotation;
  }

  private step(): void {
    this.cancelFrame = undefined;
    const now = performance.now();
    const elapsed = this.lastStepTime === undefined ? 16 : now - this.lastStepTime;
    this.lastStepTime = now;
    this.fraction = Math.min(this.fraction + elapsed / (1000 * this.options.animationTime), 1);
    const shown = this.getShownRotation();
    this.show(shown);
    if (this.fraction < 1) {
      ViewportComponentEvents.setCubeMatrix(shown, Face.None, false);
      this.cancelFrame = requestFrame(getWindow(this.options.viewport?.vpDiv), () => this.step());
      return;
    }
    this.lastStepTime = undefined;
    this.start = this.end;
    ViewportComponentEvents.setCubeMatrix(this.end, this.face, true);
    this.options.onAnimationEnd?.();
  }

  /** Turns with the pointer, by pixels since the last call: up and down about the screen's x axis, else about the world's z axis. */
  drag({ x, y }: XAndY): void {
    this.dispose();
    this.isDragged = true;
    const pitch = Matrix3d.createRotationAroundVector(Vector3d.unitX(), Angle.createRadians(dragSpeed * y));
    const yaw = Matrix3d.createRotationAroundVector(Vector3d.unitZ(), Angle.createRadians(dragSpeed * x));
    if (!pitch || !yaw) return;
    const rotation = this.limit(pitch.multiplyMatrixMatrix(this.start).multiplyMatrixMatrix(yaw));
    this.start = this.end = rotation;
    this.face = getFace(rotation);
    this.show(rotation);
    ViewportComponentEvents.setCubeMatrix(rotation, this.face, false);
  }

  finishDrag(): void {
    this.isDragged = false;
    ViewportComponentEvents.setCubeMatrix(this.end, this.face, true);
  }
}
