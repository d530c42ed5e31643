/** An arrow beside the cube. */
export const Pointer = { Up: 0, Down: 1, Left: 2, Right: 3 } as const;
export type Pointer = (typeof Pointer)[keyof typeof Pointer];
