import { StandardViewId } from "#frontend/view/StandardView.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { accountForAuxRotationPlane, getStandardRotation } from "./rotations.ts";
import { ThreeAxes } from "./ThreeAxes.ts";
import type { Trivec } from "./Trivec.ts";
import { CompassMode, ContextMode, type Flags, RotationMode } from "./TrivecState.ts";

/** How long the compass takes to turn, in milliseconds. */
const turnTime = 250;
const smallOffset = 1e-12;

/** Where the compass lies, how it is turned, and how large it is drawn. */
export class TrivecCompass {
  mode: CompassMode = CompassMode.Polar;
  rotationMode: RotationMode = RotationMode.View;
  readonly axes = new ThreeAxes();
  readonly baseAxes = new ThreeAxes();
  /** The axes that are shown while the compass turns. */
  readonly lastAxes = new ThreeAxes();
  readonly origin = Point3d.createZero();
  readonly planePt = Point3d.createZero();
  sizeInches = 0.44;
  /** How far the compass has turned, from 0 to 1. */
  percentChanged = 0;
  private readonly trivec: Trivec;
  private readonly flags: Flags;
  private turn: { readonly from: ThreeAxes; readonly startTime: number } | undefined;

  constructor(trivec: Trivec) {
    this.trivec = trivec;
    this.flags = trivec.flags;
  }

  /** Completes axes whose x is given: y is chosen so that people look at the plane as squarely as possible. */
  completeFromX(axes: ThreeAxes, viewport: ScreenViewport): void {
    const base = this.baseAxes.toMatrix3d();
    const sight = viewport.rotation.rowZ();
    const candidates = [2, 1, 0].map((index) => {
      const across = base.getRow(index).crossProduct(axes.x);
      const isUsable = across.magnitude() > 1e-5 && across.normalizeInPlace();
      return { across, squareness: isUsable ? Math.abs(axes.x.crossProduct(across).dotProduct(sight)) : -1 };
    });
    const [first, second, third] = candidates;
    const best = Math.max(first.squareness, second.squareness, third.squareness);
    let chosen = third;
    if (Math.abs(first.squareness - second.squareness) <= 0.1 && best !== third.squareness) chosen = first;
    else if (best === first.squareness) chosen = first;
    else if (best === second.squareness) chosen = second;
    axes.y.setFromPoint3d(chosen.across);
    axes.x.crossProduct(axes.y, axes.z);
  }

  // Modes

  setMode(mode: CompassMode): void {
    if (mode !== this.mode) this.changeMode();
  }

  changeMode(): void {
    this.mode = this.mode === CompassMode.Polar ? CompassMode.Rectangular : CompassMode.Polar;
    this.flags.dialogNeedsUpdate = true;
    this.trivec.onCompassModeChange();
  }

  setRotationMode(mode: RotationMode): void {
    if (mode === this.rotationMode) return;
    this.rotationMode = mode;
    this.flags.rotationNeedsUpdate = true;
    this.trivec.onRotationModeChange();
  }

  /** Sets the mode that the compass goes back to after a tool. */
  changeBaseRotationMode(mode: RotationMode): void {
    if (mode > RotationMode.Context) return;
    const { flags, baseAxes, axes } = this;
    if (mode === RotationMode.Context) {
      const isParallel = Math.abs(baseAxes.z.dotProduct(axes.z)) > 1 - 1e-12;
      if (flags.baseRotation !== RotationMode.Context && isParallel) return;
      baseAxes.setFrom(axes);
      flags.auxRotationPlane = RotationMode.Top;
    }
    flags.baseRotation = mode;
  }

  /** Turns the compass to what its rotation mode says. Unless forced, it stays while a direction is locked. */
  updateRotation(isForced = false): void {
    const { flags, axes } = this;
    const { currentView } = this.trivec;
    if (!currentView?.hasView || (flags.lockedRotation && !isForced)) return;
    const before = axes.clone();
    this.computeAxes(currentView);
    flags.rotationNeedsUpdate = false;
    if (!axes.equals(before)) this.startTurn(before);
  }

  private computeAxes(viewport: ScreenViewport): void {
    const { axes, rotationMode, flags } = this;
    const useACS = viewport.isContextRotationRequired;
    if (rotationMode === RotationMode.Context) {
      // The x axis is given. The plane stays unless the axis leaves it.
      if (Math.abs(axes.x.dotProduct(axes.z)) > 1e-6) this.completeFromX(axes, viewport);
      else axes.z.crossProduct(axes.x, axes.y);
      return;
    }
    if (rotationMode === RotationMode.ACS) {
      axes.fromMatrix3d(viewport.getAuxCoordRotation());
      accountForAuxRotationPlane(axes, flags.auxRotationPlane);
    } else if (rotationMode === RotationMode.View) axes.fromMatrix3d(viewport.rotation);
    else {
      const ids = [StandardViewId.Top, StandardViewId.Front, StandardViewId.Right];
      axes.fromMatrix3d(getStandardRotation(ids[rotationMode], viewport, useACS));
    }
    this.baseAxes.setFrom(axes);
  }

  /** Updates the rotation if something has changed since, such as the view that it follows. */
  checkRotation(): void {
    if (this.flags.rotationNeedsUpdate || this.rotationMode === RotationMode.View) this.updateRotation();
  }

  /** Turns the compass to axes of its own, which are the rows of a matrix. */
  setContextRotation(rotation: Matrix3d, isLocked: boolean, animate: boolean): void {
    const before = this.axes.clone();
    this.axes.fromMatrix3d(rotation);
    this.setRotationMode(RotationMode.Context);
    const { flags } = this;
    flags.contextRotMode = ContextMode.XAxis;
    flags.lockedRotation = isLocked;
    flags.rotationNeedsUpdate = false;
    if (animate) this.startTurn(before);
  }

  private startTurn(from: ThreeAxes): void {
    const { trivec } = this;
    trivec.currentView?.invalidateDecorations();
    if (!trivec.isActive) return;
    this.turn = { from, startTime: performance.now() };
    this.flags.animateRotation = true;
    this.percentChanged = 0;
  }

  /** Turns the compass that is shown a little further. Called with each frame. */
  advanceTurn(viewport: ScreenViewport): void {
    const { turn, axes, lastAxes, flags } = this;
    if (!turn) return;
    const fraction = Math.min(1, (performance.now() - turn.startTime) / turnTime);
    const change = axes.toMatrix3d().multiplyMatrixTransposeMatrix(turn.from.toMatrix3d());
    const { ok, axis, angle } = change.getAxisAndAngleOfRotation();
    const part = ok && Matrix3d.createRotationAroundVector(axis, Angle.createRadians(fraction * angle.radians));
    if (fraction === 1 || !part) {
      this.turn = undefined;
      flags.animateRotation = false;
      this.percentChanged = 0;
      return;
    }
    this.percentChanged = fraction;
    lastAxes.fromMatrix3d(turn.from.toMatrix3d().multiplyMatrixMatrixTranspose(part));
    requestAnimationFrame(() => viewport.isDisposed || viewport.invalidateDecorations());
  }

  // The place

  /** Puts the compass into the middle of a view, unless something is locked to where it is. */
  setDefaultOrigin(viewport: ScreenViewport | undefined): void {
    const { trivec } = this;
    if (!viewport || trivec.locked || trivec.isZLocked) return;
    const { rotation } = viewport;
    const center = rotation.multiplyPoint(viewport.view.getCenter());
    center.z = rotation.multiplyPoint(viewport.getAuxCoordOrigin()).z;
    rotation.multiplyTransposeVectorInPlace(center);
    this.origin.setFromPoint3d(center);
    this.planePt.setFromPoint3d(center);
  }

  /** Writes a point of the plane that points lie on. Returns whether a locked height lifts it off the origin. */
  getPlanePoint(point: Point3d, viewport: ScreenViewport): boolean {
    point.setFromPoint3d(this.origin);
    const { isZLocked, delta } = this.trivec;
    if (!isZLocked || !viewport.view.is3d() || Math.abs(delta.z) <= smallOffset) return false;
    point.addScaledInPlace(this.axes.z, delta.z);
    return true;
  }

  /** From the compass, whose radius is 1, to the world. It is as large in the view whatever the zoom. */
  getDisplayTransform(viewport: ScreenViewport): Transform {
    const isTurning = this.flags.animateRotation && this.percentChanged !== 0;
    const axes = isTurning ? this.lastAxes : this.axes;
    const origin = Point3d.createZero();
    this.getPlanePoint(origin, viewport);
    const scale = viewport.pixelsFromInches(this.sizeInches) * viewport.getPixelSizeAtPoint(origin);
    const matrix = axes.toMatrix3d().transpose().scaleColumns(scale, scale, scale);
    return Transform.createOriginAndMatrix(origin, matrix);
  }
}
