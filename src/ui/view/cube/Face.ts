/** A side of the cube that shows from where a view looks. */
export const Face = { None: 0, Front: 1, Back: 2, Right: 3, Left: 4, Top: 5, Bottom: 6 } as const;
export type Face = (typeof Face)[keyof typeof Face];
