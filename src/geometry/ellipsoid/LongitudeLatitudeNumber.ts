/** A position on an ellipsoid, and a number that goes with it. */
export class LongitudeLatitudeNumber {
  // First values keep the engine from boxing the numbers.
  longitudeRadians = 0;
  latitudeRadians = 0;
  /** In most uses the height above the surface. */
  altitude = 0;

  static createRadians(
    longitudeRadians: number,
    latitudeRadians: number,
    altitude: number = 0,
    result: LongitudeLatitudeNumber = new LongitudeLatitudeNumber(),
  ): LongitudeLatitudeNumber {
    result.longitudeRadians = longitudeRadians;
    result.latitudeRadians = latitudeRadians;
    result.altitude = altitude;
    return result;
  }
}

/** The two angles alone. */
export interface LongitudeAndLatitude {
  readonly longitudeRadians: number;
  readonly latitudeRadians: number;
}
