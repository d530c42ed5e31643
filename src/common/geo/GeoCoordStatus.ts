/** What became of one point that was to be converted between the earth and a model. */
export const GeoCoordStatus = {
  Success: 0,
  NoGCSDefined: 1,
  OutOfUsefulRange: 2,
  OutOfMathematicalDomain: 3,
  NoDatumConverter: 4,
  VerticalDatumConvertError: 5,
  CSMapError: 6,
  Pending: 7,
} as const;
export type GeoCoordStatus = (typeof GeoCoordStatus)[keyof typeof GeoCoordStatus];
