import type { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import type { Ellipsoid } from "./Ellipsoid.ts";
import { LongitudeLatitudeNumber } from "./LongitudeLatitudeNumber.ts";

/** The part of an ellipsoid between two longitudes and two latitudes, such as a tile of a globe's map. */
export class EllipsoidPatch {
  readonly ellipsoid: Ellipsoid;
  readonly longitudeSweep: AngleSweep;
  readonly latitudeSweep: AngleSweep;

  private constructor(ellipsoid: Ellipsoid, longitudeSweep: AngleSweep, latitudeSweep: AngleSweep) {
    this.ellipsoid = ellipsoid;
    this.longitudeSweep = longitudeSweep;
    this.latitudeSweep = latitudeSweep;
  }

  /** Keeps the objects without copying. */
  static createCapture(ellipsoid: Ellipsoid, longitudeSweep: AngleSweep, latitudeSweep: AngleSweep): EllipsoidPatch {
    return new EllipsoidPatch(ellipsoid, longitudeSweep, latitudeSweep);
  }

  /** The smallest box around the patch. */
  range(result?: Range3d): Range3d {
    const { ellipsoid, longitudeSweep, latitudeSweep } = this;
    const range = Range3d.createNull(result);
    const point = Point3d.createZero();
    const { matrix } = ellipsoid.transformRef;
    for (let axis = 0; axis < 3; axis++) {
      // Along a parallel a coordinate is extreme at these longitudes, whatever the latitude.
      const x = matrix.at(axis, 0);
      const y = matrix.at(axis, 1);
      const z = matrix.at(axis, 2);
      for (const theta of extremes(longitudeSweep, Math.atan2(y, x))) {
        const level = x * Math.cos(theta) + y * Math.sin(theta);
        for (const phi of extremes(latitudeSweep, Math.atan2(z, level))) {
          range.extendPoint(ellipsoid.radiansToPoint(theta, phi, point));
        }
      }
    }
    return range;
  }

  /** The position at fractions of both sweeps. */
  uvFractionToAngles(
    u: number,
    v: number,
    height: number = 0,
    result?: LongitudeLatitudeNumber,
  ): LongitudeLatitudeNumber {
    const longitude = this.longitudeSweep.fractionToRadians(u);
    return LongitudeLatitudeNumber.createRadians(longitude, this.latitudeSweep.fractionToRadians(v), height, result);
  }

  /** The point at the altitude above the surface, with the unit normal there; `undefined` when the ellipsoid is flat. */
  anglesToUnitNormalRay(angles: LongitudeLatitudeNumber, result?: Ray3d): Ray3d | undefined {
    const ray = this.ellipsoid.radiansToUnitNormalRay(angles.longitudeRadians, angles.latitudeRadians, result);
    ray?.origin.addScaledInPlace(ray.direction, angles.altitude);
    return ray;
  }
}

/** The ends of a sweep, and the angle and its opposite if they are in between. */
function extremes(sweep: AngleSweep, radians: number): number[] {
  const inside = [radians, radians + Math.PI].filter((angle) => sweep.isRadiansInSweep(angle));
  return [sweep.startRadians, sweep.endRadians, ...inside];
}
