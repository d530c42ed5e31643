import { Angle } from "#geometry/foundation/Angle.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import type { MapTilingScheme } from "./MapTilingScheme.ts";

/** A part of the earth between two longitudes, x, and two latitudes, y, in radians. */
export class MapCartoRectangle extends Range2d {
  static fromRadians(west: number, south: number, east: number, north: number): MapCartoRectangle {
    return new MapCartoRectangle(west, south, east, north);
  }

  /** An area across the date line, whose `east` is less than its `west`, goes on beyond 180°. */
  static fromDegrees(west: number, south: number, east: number, north: number): MapCartoRectangle {
    return new MapCartoRectangle(
      west * Angle.radiansPerDegree,
      south * Angle.radiansPerDegree,
      (east < west ? east + 360 : east) * Angle.radiansPerDegree,
      north * Angle.radiansPerDegree,
    );
  }

  /** Returns the whole earth. */
  static createMaximum(): MapCartoRectangle {
    return new MapCartoRectangle(-Math.PI, -Math.PI / 2, Math.PI, Math.PI / 2);
  }

  get west(): number {
    return this.low.x;
  }

  get south(): number {
    return this.low.y;
  }

  get east(): number {
    return this.high.x;
  }

  get north(): number {
    return this.high.y;
  }

  /**
   * Returns the rectangle in the fractions of a scheme. Where row 0 is at the north pole, the low y is the larger one.
   * The range is reused by the next call: copy it to keep it.
   */
  getTileFractionRange(scheme: MapTilingScheme): Range2d {
    fractions.low.set(scheme.longitudeToXFraction(this.west), scheme.latitudeToYFraction(this.south));
    fractions.high.set(scheme.longitudeToXFraction(this.east), scheme.latitudeToYFraction(this.north));
    return fractions;
  }
}

const fractions = new Range2d();
