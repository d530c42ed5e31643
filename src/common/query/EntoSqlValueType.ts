/** What the values of a query's column are. */
export const EntoSqlValueType = {
  Blob: 1,
  Boolean: 2,
  DateTime: 3,
  Double: 4,
  Geometry: 5,
  Id: 6,
  Int: 7,
  Int64: 8,
  Point2d: 9,
  Point3d: 10,
  String: 11,
  Navigation: 12,
  Struct: 13,
  PrimitiveArray: 14,
  StructArray: 15,
  Guid: 16,
} as const;
export type EntoSqlValueType = (typeof EntoSqlValueType)[keyof typeof EntoSqlValueType];
