/**
 * What a piece of geometry is for. Views can hide all but `Primary`. The numbers are stored in models and in tiles, where
 * each takes one byte.
 */
export const GeometryClass = { Primary: 0, Construction: 1, Dimension: 2, Pattern: 3 } as const;
export type GeometryClass = (typeof GeometryClass)[keyof typeof GeometryClass];
