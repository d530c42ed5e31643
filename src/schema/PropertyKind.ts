/** The kinds of properties, as the schema tables of a model and views of its schemas number them. */
export const PropertyKind = { Primitive: 0, Struct: 1, PrimitiveArray: 2, StructArray: 3, Navigation: 4 } as const;
export type PropertyKind = (typeof PropertyKind)[keyof typeof PropertyKind];
