/** When a closed region is filled, as bits. */
export const FillFlags = {
  None: 0,
  /** In wireframe views, only where the view's flag `fill` is on. */
  ByView: 1,
  /** In all views. */
  Always: 2,
  /** In all views, and behind other geometry of the element, so that it hides what lies below it. */
  Blanking: 4,
  /** In the background colour of the view. */
  Background: 8,
} as const;
/** A sum of `FillFlags`. */
export type FillFlags = number;
