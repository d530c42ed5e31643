/** Whether the pixels of a texture can be seen through. */
export const TextureTransparency = {
  Opaque: 0,
  Translucent: 1,
  /** Some can, some can't: surfaces are drawn both ways. */
  Mixed: 2,
} as const;
export type TextureTransparency = (typeof TextureTransparency)[keyof typeof TextureTransparency];
