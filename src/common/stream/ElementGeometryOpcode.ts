/** What an entry of element geometry holds. The numbers are stored in models. */
export const ElementGeometryOpcode = {
  /** Sets the sub-category that the entries after it look like, and what they override of it. */
  BasicSymbology: 1,
  Fill: 2,
  Pattern: 3,
  Material: 4,
  LineStyleModifiers: 5,
  /** The box around the geometry of the entry after it. */
  SubGraphicRange: 6,
  PartReference: 10,
  PointPrimitive: 11,
  PointPrimitive2d: 12,
  ArcPrimitive: 13,
  CurvePrimitive: 14,
  CurveCollection: 15,
  Polyface: 16,
  SolidPrimitive: 17,
  BsplineSurface: 18,
  BRep: 19,
  TextString: 20,
  Image: 21,
} as const;
export type ElementGeometryOpcode = (typeof ElementGeometryOpcode)[keyof typeof ElementGeometryOpcode];
