/** The equatorial radius of the earth, in metres. */
const radius = 6_378_137;
const degreesPerRadian = 180 / Math.PI;

/** Coordinates of EPSG:3857, in metres, and longitudes and latitudes of EPSG:4326, in degrees. */
export const WebMercator = {
  getEPSG4326Lon(x3857: number): number {
    return (x3857 / radius) * degreesPerRadian;
  },

  getEPSG4326Lat(y3857: number): number {
    return (2 * Math.atan(Math.exp(y3857 / radius)) - Math.PI / 2) * degreesPerRadian;
  },

  getEPSG3857X(longitudeDegrees: number): number {
    return (longitudeDegrees / degreesPerRadian) * radius;
  },

  getEPSG3857Y(latitudeDegrees: number): number {
    return Math.log(Math.tan(Math.PI / 4 + latitudeDegrees / degreesPerRadian / 2)) * radius;
  },
};
