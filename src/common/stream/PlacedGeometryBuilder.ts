import type { Id64String } from "#core/ids/Id64.ts";
import type { Angle } from "#geometry/foundation/Angle.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";

/** Puts geometry together that may be given in world coordinates, and is stored in those of its element. */
export abstract class PlacedGeometryBuilder {
  /** Absent when geometry is given in the element's own coordinates. */
  protected worldToLocal: Transform | undefined;

  /** Sets where the element will stand. What is appended from now on is in world coordinates. */
  setLocalToWorld(localToWorld?: Transform): void {
    const inverse = localToWorld?.inverse();
    if (localToWorld && !inverse) throw new RangeError("A place that flattens geometry can't be undone");
    this.worldToLocal = inverse?.isIdentity ? undefined : inverse;
  }

  setLocalToWorld3d(origin: XYAndZ, angles: YawPitchRollAngles = new YawPitchRollAngles()): void {
    this.setLocalToWorld(Transform.createOriginAndMatrix(origin, angles.toMatrix3d()));
  }

  setLocalToWorld2d({ x, y }: XAndY, angle?: Angle): void {
    this.setLocalToWorld3d({ x, y, z: 0 }, new YawPitchRollAngles(angle));
  }

  /** Shows a geometry part at a place of the element. Parts hold no other parts: this is for elements alone. */
  abstract appendGeometryPart3d(
    partId: Id64String,
    origin?: XYAndZ,
    angles?: YawPitchRollAngles,
    scale?: number,
  ): boolean;

  appendGeometryPart2d(partId: Id64String, origin?: XAndY, angle?: Angle, scale?: number): boolean {
    return this.appendGeometryPart3d(
      partId,
      origin && { x: origin.x, y: origin.y, z: 0 },
      angle && new YawPitchRollAngles(angle),
      scale,
    );
  }
}
