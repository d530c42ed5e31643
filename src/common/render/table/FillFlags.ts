/** When a region is filled in views that don't show surfaces. The values are bits. */
export const FillFlags = {
  /** Never. */
  None: 0,
  /** When the view's fill flag is on. */
  ByView: 1,
  Always: 2,
  /** The fill lies behind the other geometry of its element. */
  Behind: 4,
  /** `Always` and `Behind`. */
  Blanking: 6,
  /** The fill has the colour of the view's background. */
  Background: 8,
} as const;
export type FillFlags = number;
