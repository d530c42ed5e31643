/** The vertex attributes of all programs. Their places are their locations, in buffers and in shaders. */
export const vertexAttributes = [
  "a_instanceMatrixRow0",
  "a_instanceMatrixRow1",
  "a_instanceMatrixRow2",
  "a_featureId",
  "a_instanceOverrides",
  "a_instanceRgba",
  "a_corner",
  "a_distance",
  "a_position",
  "a_normal",
  "a_color",
  "a_uv",
  "a_vertexFeature",
  "a_layer",
  "a_point",
] as const;
export type VertexAttribute = (typeof vertexAttributes)[number];

/** Attributes that shaders read as whole numbers. */
export const integerAttributes: readonly VertexAttribute[] = [
  "a_featureId",
  "a_instanceOverrides",
  "a_instanceRgba",
  "a_corner",
  "a_position",
  "a_vertexFeature",
  "a_layer",
];

export function findAttribute(name: VertexAttribute): number {
  return vertexAttributes.indexOf(name);
}
