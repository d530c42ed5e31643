import type { Id64String } from "#core/ids/Id64.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { ThreeAxes } from "./ThreeAxes.ts";

/** In this order: each state can do what those before it can. */
export const CurrentState = {
  NotEnabled: 0,
  /** Switched off by a tool, until it or another one wants it again. */
  Deactivated: 1,
  /** Follows the points of the tool, without changing them. */
  Inactive: 2,
  /** Shows its compass and moves points. */
  Active: 3,
} as const;
export type CurrentState = (typeof CurrentState)[keyof typeof CurrentState];

/** Whether people enter a distance with an angle, or offsets along the axes. */
export const CompassMode = { Polar: 0, Rectangular: 1 } as const;
export type CompassMode = (typeof CompassMode)[keyof typeof CompassMode];

/** Where the compass takes its axes from. */
export const RotationMode = { Top: 0, Front: 1, Side: 2, View: 3, ACS: 4, Context: 5 } as const;
export type RotationMode = (typeof RotationMode)[keyof typeof RotationMode];

/** What defines a rotation of the mode `Context`. */
export const ContextMode = { XAxis: 0 } as const;
export type ContextMode = (typeof ContextMode)[keyof typeof ContextMode];

export const ItemField = { DIST_Item: 0, ANGLE_Item: 1, X_Item: 2, Y_Item: 3, Z_Item: 4 } as const;
export type ItemField = (typeof ItemField)[keyof typeof ItemField];

export const KeyinStatus = {
  /** The field shows where the cursor is. */
  Dynamic: 0,
  /** Somebody is typing. */
  Partial: 1,
} as const;
export type KeyinStatus = (typeof KeyinStatus)[keyof typeof KeyinStatus];

/**
 * What is fixed about a point: its offset along x or y, its direction from the origin, its distance. With x fixed at 0,
 * the point is on the y axis, and the other way round. The values are bits.
 */
export const LockedStates = {
  NONE_LOCKED: 0,
  X_BM: 1,
  Y_BM: 2,
  XY_BM: 3,
  VEC_BM: 4,
  /** All that fixes a direction. */
  ANGLE_BM: 7,
  DIST_BM: 8,
} as const;
export type LockedStates = number;

/** What a tool asks of the compass. The values are bits. */
export const TrivecFlags = {
  SetOrigin: 1,
  /** `SetOrigin`, even if people keep the compass from following their points. */
  AlwaysSetOrigin: 3,
  SetRMatrix: 4,
  Set3dMatrix: 8,
  SetXAxis: 0x10,
  Lock_X: 0x20,
  Lock_Y: 0x40,
  Lock_Z: 0x80,
  SetDistance: 0x100,
  SetAngle: 0x200,
  /** Takes the axes from what the cursor has snapped to. */
  SmartRotation: 0x400,
  SetFocus: 0x800,
  Disable: 0x1000,
  RedrawCompass: 0x2000,
  UpdateRotation: 0x4000,
  OrientACS: 0x8000,
  SetModePolar: 0x10000,
  SetModeRectangular: 0x20000,
} as const;
export type TrivecFlags = number;

/** The wishes of a tool that the compass hasn't met yet. */
export class TrivecData {
  /** Which of the other members count. */
  flags: TrivecFlags = 0;
  readonly origin = Point3d.createZero();
  readonly delta = Point3d.createZero();
  /** Its rows are the axes. */
  readonly rMatrix = Matrix3d.createIdentity();
  readonly vector = Vector3d.createZero();
  /** In metres. */
  distance = 0;
  /** In radians. */
  angle = 0;

  zero(): void {
    this.flags = this.distance = this.angle = 0;
    this.origin.setZero();
    this.delta.setZero();
    this.vector.setZero();
    this.rMatrix.setIdentity();
  }
}

export class Flags {
  redrawCompass = false;
  dialogNeedsUpdate = false;
  rotationNeedsUpdate = true;
  /** The axes stay as they are while a direction is locked. */
  lockedRotation = false;
  /** Points aren't drawn to axes and snaps any more. */
  indexLocked = false;
  /** The origin comes from a point or a tool. */
  haveValidOrigin = false;
  /** Points don't move the origin. */
  fixedOrg = false;
  /** Which plane of the coordinate system the compass lies in. */
  auxRotationPlane: RotationMode = RotationMode.Top;
  contextRotMode: ContextMode = ContextMode.XAxis;
  /** The modes to go back to for the next tool. */
  baseRotation: RotationMode = RotationMode.View;
  baseMode: CompassMode = CompassMode.Polar;
  pointIsOnPlane = false;
  /** The direction was locked by a key, not by a snap. */
  softAngleLock = false;
  bearingFixToPlane2D = false;
  inDataPoint = false;
  /** The next point belongs to another tool, and doesn't move the origin. */
  ignoreDataButton = false;
  /** The compass is turning to its new axes. */
  animateRotation = false;
}

/** The compass of a tool that waits for another one. */
export class SavedState {
  state: CurrentState = CurrentState.NotEnabled;
  mode: CompassMode = CompassMode.Polar;
  rotationMode: RotationMode = RotationMode.View;
  readonly axes = new ThreeAxes();
  readonly origin = Point3d.createZero();
  auxRotationPlane: RotationMode = RotationMode.Top;
  contextRotMode: ContextMode = ContextMode.XAxis;
  fixedOrg = false;
  ignoreDataButton = true;
  /** What isn't restored. */
  ignoreFlags: TrivecFlags = 0;
}

/** To which multiples values are rounded; of several, the one that suits the zoom of the view. */
export class RoundOff {
  active = false;
  /** In metres or radians. */
  readonly units = new Set<number>();
}

/** The last place that people have snapped to, which later points can line up with. */
export interface LastSnapDetail {
  readonly point: Point3d;
  readonly matrix: Matrix3d;
  readonly sourceId: Id64String;
  readonly isTentative: boolean;
  /** Whether it goes when the cursor leaves it again. */
  deselect?: boolean;
}
