import { HitGeomType } from "#common/rpc/model/SnapRequestProps.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { TentativeOrFerrix } from "#frontend/tools/locate/TentativeOrFerrix.ts";
import { StandardViewId } from "#frontend/view/StandardView.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { getBoresiteDirection } from "./getBoresiteDirection.ts";
import { readSurfaceNormal } from "./readSurfaceNormal.ts";
import { getSnapRotation, getStandardRotation } from "./rotations.ts";
import { Trivec } from "./Trivec.ts";
import { TrivecFlags } from "./TrivecState.ts";

/** The planes that people can choose to work in. */
export const ContextRotationId = {
  Top: 0,
  Front: 1,
  Left: 2,
  Bottom: 3,
  Back: 4,
  Right: 5,
  View: 6,
  /** The rotation of the face under the cursor. */
  Face: 7,
} as const;
export type ContextRotationId = (typeof ContextRotationId)[keyof typeof ContextRotationId];

const standardViews = new Map<ContextRotationId, StandardViewId>([
  [ContextRotationId.Top, StandardViewId.Top],
  [ContextRotationId.Front, StandardViewId.Front],
  [ContextRotationId.Left, StandardViewId.Left],
  [ContextRotationId.Bottom, StandardViewId.Bottom],
  [ContextRotationId.Back, StandardViewId.Back],
  [ContextRotationId.Right, StandardViewId.Right],
]);

/**
 * Tells the precision aid what suits the next point of a tool:
 *
 *     const hints = new TrivecHintBuilder();
 *     hints.setOrigin(lastPoint);
 *     hints.setModeRectangular();
 *     hints.sendHints();
 */
export class TrivecHintBuilder {
  /** Takes the axes from what the cursor has snapped to. */
  enableSmartRotation = false;
  /** Keeps the point in the plane of the compass. */
  setLockZ = false;
  /** Sets the origin even if people want it at their own last point. */
  setOriginAlways = false;
  private flags: TrivecFlags = 0;
  private origin: Point3d | undefined;
  private rotation: Matrix3d | undefined;

  /** Switches the aid off, until a tool sends hints again. */
  static deactivate(): void {
    ToolServices.trivec.setContext(TrivecFlags.Disable);
  }

  setOrigin(origin: Point3d): void {
    this.origin = origin.clone();
  }

  /** Sets the axes, which are the rows. */
  setMatrix(rotation: Matrix3d): void {
    this.rotation = rotation.clone();
  }

  /** Lets people enter offsets along the axes. */
  setModeRectangular(): void {
    this.flags = (this.flags & ~TrivecFlags.SetModePolar) | TrivecFlags.SetModeRectangular;
  }

  /** Lets people enter a distance and an angle. */
  setModePolar(): void {
    this.flags = (this.flags & ~TrivecFlags.SetModeRectangular) | TrivecFlags.SetModePolar;
  }

  /** Sends the hints; they hold from the next point. Without `activate`, the aid waits until people want it. */
  sendHints(activate = true): void {
    const { trivec } = ToolServices;
    if (!trivec.isEnabled) return;
    const { published } = trivec;
    published.flags |= this.flags;
    if (this.origin) {
      published.flags |= this.setOriginAlways ? TrivecFlags.AlwaysSetOrigin : TrivecFlags.SetOrigin;
      published.origin.setFromPoint3d(this.origin);
    }
    if (this.rotation) {
      published.flags |= TrivecFlags.SetRMatrix;
      published.rMatrix.setFrom(this.rotation);
    }
    if (this.enableSmartRotation) published.flags |= TrivecFlags.SmartRotation;
    if (this.setLockZ) {
      published.flags |= TrivecFlags.Lock_Z;
      published.delta.z = 0;
    }
    trivec.reactivate();
    if (activate) trivec.upgradeToActiveState();
    // The hints of a point that is being placed are for the one after it.
    if (!trivec.flags.inDataPoint) trivec.processHints();
  }

  /** Returns the axes of a plane to work in, as rows; `undefined` for a face while the cursor has snapped to none. */
  static getContextRotation(id: ContextRotationId, viewport: ScreenViewport): Matrix3d | undefined {
    if (id === ContextRotationId.View) return viewport.rotation.clone();
    if (id === ContextRotationId.Face) {
      const snap = TentativeOrFerrix.getCurrentSnap();
      if (!snap) return undefined;
      if (!snap.normal && snap.geomType === HitGeomType.Surface)
        snap.normal = readSurfaceNormal(viewport, snap.snapPoint);
      return getSnapRotation(snap, viewport);
    }
    const standardView = standardViews.get(id) ?? StandardViewId.Top;
    return getStandardRotation(standardView, viewport, viewport.isContextRotationRequired);
  }

  // Points in the view

  /** Returns the line of sight at a point, or across the plane of the compass or of the view's coordinate system. */
  static getBoresite(point: XYAndZ, viewport: ScreenViewport, checkTrivec = false, checkACS = false): Ray3d {
    const isPlaneKnown =
      (checkTrivec && ToolServices.trivec.isActive) || (checkACS && viewport.isContextRotationRequired);
    const direction = isPlaneKnown
      ? Trivec.getCurrentOrientation(viewport, checkTrivec, checkACS).rowZ().negate()
      : getBoresiteDirection(point, viewport);
    return Ray3d.create(point, direction);
  }

  /** Returns where people see a point on a plane; `undefined` when they see the plane from the side. */
  static projectPointToPlaneInView(
    point: XYAndZ,
    planePoint: Point3d,
    normal: Vector3d,
    viewport: ScreenViewport,
    checkTrivec = false,
    checkACS = false,
  ): Point3d | undefined {
    const plane = Plane3dByOriginAndUnitNormal.create(planePoint, normal);
    return plane && intersect(TrivecHintBuilder.getBoresite(point, viewport, checkTrivec, checkACS), plane);
  }

  /** Returns the point of a line that people see under a point. */
  static projectPointToLineInView(
    point: XYAndZ,
    linePoint: Point3d,
    direction: Vector3d,
    viewport: ScreenViewport,
    checkTrivec = false,
    checkACS = false,
  ): Point3d | undefined {
    const line = Ray3d.create(linePoint, direction);
    const sight = TrivecHintBuilder.getBoresite(point, viewport, checkTrivec, checkACS);
    if (sight.direction.isParallelTo(direction, true)) return line.projectPointToRay(sight.origin);
    const matrix = Matrix3d.createRigidFromColumns(direction, sight.direction, AxisOrder.XZY);
    // It holds the line and faces the eye.
    const plane = matrix && Plane3dByOriginAndUnitNormal.create(linePoint, matrix.columnZ());
    const met = plane && intersect(sight, plane);
    return met && line.projectPointToRay(met);
  }
}

function intersect(ray: Ray3d, plane: Plane3dByOriginAndUnitNormal): Point3d | undefined {
  const fraction = ray.intersectionWithPlane(plane);
  return fraction === undefined ? undefined : ray.fractionToPoint(fraction);
}
