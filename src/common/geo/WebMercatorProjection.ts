/**
 * The projection of most web maps. Its mercator angles go up from the equator, and reach ±π at `maximumLatitude`, where
 * the map ends as a square. All values are in radians.
 */
export const WebMercatorProjection = {
  maximumLatitude: Math.PI / 2 - 2 * Math.atan(Math.exp(-Math.PI)),

  mercatorAngleToGeodeticLatitude(angle: number): number {
    return Math.PI / 2 - 2 * Math.atan(Math.exp(-angle));
  },

  /** Latitudes beyond the map count as its edge. */
  geodeticLatitudeToMercatorAngle(latitude: number): number {
    const { maximumLatitude } = WebMercatorProjection;
    const sine = Math.sin(Math.min(Math.max(latitude, -maximumLatitude), maximumLatitude));
    return 0.5 * Math.log((1 + sine) / (1 - sine));
  },
};
