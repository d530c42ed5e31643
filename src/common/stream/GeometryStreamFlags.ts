/** Flags of a whole geometry stream. The numbers are stored in models. */
export const GeometryStreamFlags = { None: 0, ViewIndependent: 1 } as const;
export type GeometryStreamFlags = number;
