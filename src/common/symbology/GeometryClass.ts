/**
 * What a piece of geometry is for. Views can hide all but `Primary`. The numbers are stored in models and in tiles, where
 * each takes one byte.
 */
export const GeometryClass = { Primary: 0, Construction: 1, Dimension: 2, Pattern: 3 } as const;
export type GeometryClass = (typeof GeometryClass)[keyof typeof GeometryClass];

/** In some tiles, this bit is set in the class of faces that close bodies where a clip cuts them. */
export const cutFaceFlag = 0x80;

/** The class of geometry in a tile, whether a clip has cut it or not. */
export function withoutCutFaceFlag(geometryClass: number): GeometryClass {
  return (geometryClass & ~cutFaceFlag) as GeometryClass;
}
