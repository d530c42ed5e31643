import { AppServices } from "#frontend/AppServices.ts";
import type { SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import type { ViewState3d } from "#frontend/view/ViewState3d.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Angle } from "#geometry/foundation/Angle.ts";

import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { ThreeAxes } from "./ThreeAxes.ts";
import { CompassMode, ContextMode, CurrentState, Flags, RotationMode } from "./TrivecState.ts";

/** In milliseconds. */
const turnTime = 250;
const smallOffset = 1e-12;

/** The part of the aid that knows where its compass lies and how it is turned. */
export abstract class TrivecCompass {
  currentState: CurrentState = CurrentState.Inactive;
  compassMode: CompassMode = CompassMode.Polar;
  rotationMode: RotationMode = RotationMode.View;
  /** The viewport that the compass belongs to. */
  currentView: ScreenViewport | undefined;
  readonly flags = new Flags();
  readonly axes = new ThreeAxes();
  /** The axes that the rotation mode `Context` goes back to. */
  readonly baseAxes = new ThreeAxes();
  /** The axes that are shown while the compass turns. */
  readonly lastAxes = new ThreeAxes();
  readonly origin = Point3d.createZero();
  readonly planePt = Point3d.createZero();
  /** Of the point from the origin, along the axes. */
  readonly delta = Point3d.createZero();
  _compassSizeInches = 0.44;
  /** How far the compass has turned, from 0 to 1. */
  _percentChanged = 0;
  private turn: { readonly from: ThreeAxes; readonly startTime: number } | undefined;

  /** Whether any offset, direction or distance is fixed. */
  protected abstract get isAnythingLocked(): boolean;
  abstract get isZLocked(): boolean;
  protected abstract onCompassModeChange(): void;
  protected abstract onRotationModeChange(): void;

  /** Even while a tool has switched it off. */
  get isEnabled(): boolean {
    return this.currentState > CurrentState.NotEnabled;
  }

  get isActive(): boolean {
    return this.currentState === CurrentState.Active;
  }

  get isInactive(): boolean {
    return this.currentState === CurrentState.Inactive;
  }

  // Rotations of views and snaps

  /** Returns the axes of a standard view as rows. With `useACS` they are those of the view's coordinate system. */
  static getStandardRotation(
    id: StandardViewId,
    viewport: ScreenViewport | undefined,
    useACS: boolean,
    result?: Matrix3d,
  ): Matrix3d {
    const rotation = StandardView.getStandardRotation(id);
    const shown = viewport ?? AppServices.viewManager.selectedView;
    if (useACS && shown) return rotation.multiplyMatrixMatrix(shown.getAuxCoordRotation(), result);
    const globe = !useACS && shown?.view.is3d() ? (shown.view as ViewState3d).getGlobeRotation() : undefined;
    return globe ? rotation.multiplyMatrixMatrix(globe, result) : rotation.clone(result);
  }

  /** Returns a rotation whose x axis runs along the curve of a snap and whose z axis faces the eye. */
  static getSnapRotation(snap: SnapDetail, viewport?: ScreenViewport, result?: Matrix3d): Matrix3d | undefined {
    const shown = viewport ?? snap.viewport;
    const curve = snap.getCurvePrimitive();
    const closest = curve?.closestPoint(snap.snapPoint, false);
    const frame = closest && curve?.fractionToFrenetFrame(closest.fraction)?.matrix;
    if (!frame && !snap.normal) return undefined;
    const z = shown.view.allow3dManipulations() ? (snap.normal?.clone() ?? frame?.columnZ()) : Vector3d.unitZ();
    if (!z?.normalizeInPlace()) return undefined;
    if (z.dotProduct(shown.rotation.rowZ()) < 0) z.scaleInPlace(-1);
    const x = frame?.columnX();
    const y = x?.normalizeInPlace() ? z.unitCrossProduct(x) : undefined;
    const columns = x && y ? Matrix3d.createColumns(x, y, z) : undefined;
    const rigid = (columns && Matrix3d.createRigidFromMatrix3d(columns)) ?? Matrix3d.createRigidHeadsUp(z);
    return rigid.transpose(result);
  }

  /** Returns the rotation of the compass, as rows. */
  getRotation(result?: Matrix3d): Matrix3d {
    return this.axes.toMatrix3d(result);
  }

  getBaseRotation(): Matrix3d {
    return this.baseAxes.toMatrix3d();
  }

  /** Completes axes whose x is given: y is chosen so that people look at the plane as squarely as possible. */
  getBestViewedRotationFromXVector(axes: ThreeAxes, viewport: ScreenViewport): void {
    const base = this.getBaseRotation();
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

  /** Turns axes to one of the planes of their coordinate system. */
  accountForAuxRotationPlane(axes: ThreeAxes, plane: RotationMode): void {
    const { x, y, z } = axes.clone();
    if (plane === RotationMode.Front) {
      axes.y.setFromPoint3d(z);
      y.negate(axes.z);
    } else if (plane === RotationMode.Side) {
      axes.x.setFromPoint3d(y);
      axes.y.setFromPoint3d(z);
      axes.z.setFromPoint3d(x);
    }
  }

  /**
   * Writes the normal of the plane through a vector that faces the eye most. Returns `false` when all such planes are
   * seen from the side.
   */
  planeByVectorAndView(normal: Vector3d, vector: Vector3d, viewport: ScreenViewport): boolean {
    if (!viewport.view.is3d()) {
      normal.set(0, 0, 1);
      return true;
    }
    const sight = viewport.rotation.rowZ();
    const across = sight.crossProduct(vector);
    if (!across.normalizeInPlace()) {
      normal.setFromPoint3d(sight);
      return false;
    }
    vector.crossProduct(across, normal);
    return true;
  }

  // Modes

  setCompassMode(mode: CompassMode): void {
    if (mode !== this.compassMode) this.changeCompassMode();
  }

  changeCompassMode(): void {
    this.compassMode = this.compassMode === CompassMode.Polar ? CompassMode.Rectangular : CompassMode.Polar;
    this.flags.dialogNeedsUpdate = true;
    this.onCompassModeChange();
  }

  setRotationMode(mode: RotationMode): void {
    if (mode === this.rotationMode) return;
    this.rotationMode = mode;
    this.flags.rotationNeedsUpdate = true;
    this.onRotationModeChange();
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
    const { currentView, flags, axes } = this;
    if (!currentView || (flags.lockedRotation && !isForced)) return;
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
      if (Math.abs(axes.x.dotProduct(axes.z)) > 1e-6) this.getBestViewedRotationFromXVector(axes, viewport);
      else axes.z.crossProduct(axes.x, axes.y);
      return;
    }
    if (rotationMode === RotationMode.ACS) {
      axes.fromMatrix3d(viewport.getAuxCoordRotation());
      this.accountForAuxRotationPlane(axes, flags.auxRotationPlane);
    } else if (rotationMode === RotationMode.View) axes.fromMatrix3d(viewport.rotation);
    else {
      const ids = [StandardViewId.Top, StandardViewId.Front, StandardViewId.Right];
      axes.fromMatrix3d(TrivecCompass.getStandardRotation(ids[rotationMode], viewport, useACS));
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
    this.currentView?.invalidateDecorations();
    if (!this.isActive) return;
    this.turn = { from, startTime: performance.now() };
    this.flags.animateRotation = true;
    this._percentChanged = 0;
  }

  /** Turns the compass that is shown a little further. Called with each frame. */
  protected advanceTurn(viewport: ScreenViewport): void {
    const { turn, axes, lastAxes, flags } = this;
    if (!turn) return;
    const fraction = Math.min(1, (performance.now() - turn.startTime) / turnTime);
    const change = axes.toMatrix3d().multiplyMatrixTransposeMatrix(turn.from.toMatrix3d());
    const { ok, axis, angle } = change.getAxisAndAngleOfRotation();
    const part = ok && Matrix3d.createRotationAroundVector(axis, Angle.createRadians(fraction * angle.radians));
    if (fraction === 1 || !part) {
      this.turn = undefined;
      flags.animateRotation = false;
      this._percentChanged = 0;
      return;
    }
    this._percentChanged = fraction;
    lastAxes.fromMatrix3d(turn.from.toMatrix3d().multiplyMatrixMatrixTranspose(part));
    requestAnimationFrame(() => viewport.isDisposed || viewport.invalidateDecorations());
  }

  // The place

  /** Puts the compass into the middle of a view, unless something is locked to where it is. */
  setDefaultOrigin(viewport: ScreenViewport | undefined): void {
    if (!viewport || this.isAnythingLocked || this.isZLocked) return;
    const { rotation } = viewport;
    const center = rotation.multiplyPoint(viewport.view.getCenter());
    center.z = rotation.multiplyPoint(viewport.getAuxCoordOrigin()).z;
    rotation.multiplyTransposeVectorInPlace(center);
    this.origin.setFromPoint3d(center);
    this.planePt.setFromPoint3d(center);
  }

  /** Writes a point of the plane that points lie on. Returns whether a locked height lifts it off the origin. */
  getCompassPlanePoint(point: Point3d, viewport: ScreenViewport): boolean {
    point.setFromPoint3d(this.origin);
    if (!this.isZLocked || !viewport.view.is3d() || Math.abs(this.delta.z) <= smallOffset) return false;
    point.addScaledInPlace(this.axes.z, this.delta.z);
    return true;
  }

  /** From the compass, whose radius is 1, to the world. It is as large in the view whatever the zoom. */
  getDisplayTransform(viewport: ScreenViewport): Transform {
    const isTurning = this.flags.animateRotation && this._percentChanged !== 0;
    const axes = isTurning ? this.lastAxes : this.axes;
    const origin = Point3d.createZero();
    this.getCompassPlanePoint(origin, viewport);
    const scale = viewport.pixelsFromInches(this._compassSizeInches) * viewport.getPixelSizeAtPoint(origin);
    const matrix = axes.toMatrix3d().transpose().scaleColumns(scale, scale, scale);
    return Transform.createOriginAndMatrix(origin, matrix);
  }
}
