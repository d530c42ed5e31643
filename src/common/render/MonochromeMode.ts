/** What monochrome surfaces look like. The numbers are stored in display styles. */
export const MonochromeMode = {
  /** All in the one colour, textures included. */
  Flat: 0,
  /** In the one colour, as bright as their own colours. */
  Scaled: 1,
} as const;
export type MonochromeMode = (typeof MonochromeMode)[keyof typeof MonochromeMode];
