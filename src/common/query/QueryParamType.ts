/** What a parameter of a query is bound as. */
export const QueryParamType = {
  Boolean: 0,
  Double: 1,
  Id: 2,
  IdSet: 3,
  Integer: 4,
  Long: 5,
  Null: 6,
  Point2d: 7,
  Point3d: 8,
  String: 9,
  Blob: 10,
  Struct: 11,
} as const;
export type QueryParamType = (typeof QueryParamType)[keyof typeof QueryParamType];
