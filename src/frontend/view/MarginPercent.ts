import type { ViewMargin } from "./ViewVolume.ts";

/** What stays free at the sides of a view, as fractions of its width and height from 0 to 0.25. */
export class MarginPercent implements ViewMargin {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;

  constructor(left: number, top: number, right: number, bottom: number) {
    const clamp = (fraction: number) => Math.min(0.25, Math.max(0, fraction));
    this.left = clamp(left);
    this.top = clamp(top);
    this.right = clamp(right);
    this.bottom = clamp(bottom);
  }
}

/** The margin around what is fitted into a view, as parts of its size: nothing touches the window. */
export const defaultMargin: MarginPercent = new MarginPercent(0.02, 0.02, 0.02, 0.02);
