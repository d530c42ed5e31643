const oneKilometer: number = 1000;

/** Lengths in metres, the unit of model coordinates. */
export const Constant = {
  oneMillimeter: 0.001,
  oneCentimeter: 0.01,
  oneMeter: 1,
  oneKilometer,
  diameterOfEarth: 12742 * oneKilometer,
  circumferenceOfEarth: 40075 * oneKilometer,
  earthRadiusWGS84: { polar: 6356752.3142, equator: 6378137 },
};
