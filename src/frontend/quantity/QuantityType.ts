/** What is measured. The numbers are stored in settings. */
export const QuantityType = {
  Length: 1,
  Angle: 2,
  Area: 3,
  Volume: 4,
  LatLong: 5,
  Coordinate: 6,
  Stationing: 7,
  LengthSurvey: 8,
  LengthEngineering: 9,
} as const;
export type QuantityType = (typeof QuantityType)[keyof typeof QuantityType];

/** A built-in type, or the key of a registered one. */
export type QuantityTypeArg = QuantityType | string;
/** What a type is registered under. */
export type QuantityTypeKey = string;

export function getQuantityTypeKey(type: QuantityTypeArg): QuantityTypeKey {
  return typeof type === "string" ? type : `QuantityTypeEnumValue-${type}`;
}
