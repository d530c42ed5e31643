/** Which height a vertex takes when a point comes to lie on it. */
export const InsertedVertexZOptions = {
  /** It keeps its own. */
  Ignore: 0,
  /** The higher one. */
  ReplaceIfLarger: 1,
  /** The lower one. */
  ReplaceIfSmaller: 2,
} as const;
export type InsertedVertexZOptions = (typeof InsertedVertexZOptions)[keyof typeof InsertedVertexZOptions];

/** Whether a vertex at a height takes that of a point. */
export function isHeightReplaced(vertexZ: number, pointZ: number, option: InsertedVertexZOptions): boolean {
  if (option === InsertedVertexZOptions.ReplaceIfLarger) return pointZ > vertexZ;
  return option === InsertedVertexZOptions.ReplaceIfSmaller && pointZ < vertexZ;
}
