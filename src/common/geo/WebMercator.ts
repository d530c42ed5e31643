/*
 * Converts between degrees and metres on a sphere with the equatorial radius, each axis by itself.
 */
import { Angle } from "#geometry/foundation/Angle.ts";
import { Constant } from "#geometry/foundation/Constant.ts";

const radius = Constant.earthRadiusWGS84.equator;

/** Coordinates of EPSG:3857, in metres, and longitudes and latitudes of EPSG:4326, in degrees. */
export const WebMercator = {
  getEPSG4326Lon(x3857: number): number {
    return (x3857 / radius) * Angle.degreesPerRadian;
  },

  getEPSG4326Lat(y3857: number): number {
    return (2 * Math.atan(Math.exp(y3857 / radius)) - Math.PI / 2) * Angle.degreesPerRadian;
  },

  getEPSG3857X(longitudeDegrees: number): number {
    return (longitudeDegrees / Angle.degreesPerRadian) * radius;
  },

  // Latitudes aren't clamped here, unlike in `WebMercatorProjection`: y is about π radii at
  // 85.05°, and grows ever faster towards the pole.
  getEPSG3857Y(latitudeDegrees: number): number {
    return Math.log(Math.tan(Math.PI / 4 + latitudeDegrees / Angle.degreesPerRadian / 2)) * radius;
  },
};
