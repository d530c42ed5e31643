/** Statuses of the geographic coordinate service. */
export const GeoServiceStatus = {
  Success: 0,
  GEOSERVICESTATUS_BASE: 0x24000,
  /** The model has no place on the earth. The value is that of the same member of `VarnixStatus`. */
  NoGeoLocation: 0x10042,
  OutOfUsefulRange: 0x24001,
  OutOfMathematicalDomain: 0x24002,
  NoDatumConverter: 0x24003,
  VerticalDatumConvertError: 0x24004,
  CSMapError: 0x24005,
  /** Kept for compatibility; never returned. */
  Pending: 0x24006,
} as const;
export type GeoServiceStatus = (typeof GeoServiceStatus)[keyof typeof GeoServiceStatus];
