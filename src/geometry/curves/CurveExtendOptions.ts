import { Geometry } from "#geometry/foundation/Geometry.ts";

/** How a curve goes on beyond one of its ends. */
export const CurveExtendMode = {
  None: 0,
  /** Along the curve's own law: a line stays a line, an arc goes on round its ellipse. */
  OnCurve: 1,
} as const;
export type CurveExtendMode = (typeof CurveExtendMode)[keyof typeof CurveExtendMode];

/** One value for both ends, or first the start's and then the end's. `true` means `OnCurve`. */
export type VariantCurveExtendParameter =
  boolean | CurveExtendMode | readonly [start: CurveExtendMode, end: CurveExtendMode];

export const CurveExtendOptions = {
  /** The mode at the start (`endIndex` 0) or at the end (1). */
  resolveVariantCurveExtendParameterToCurveExtendMode(
    extend: VariantCurveExtendParameter,
    endIndex: 0 | 1,
  ): CurveExtendMode {
    if (typeof extend === "boolean") return extend ? CurveExtendMode.OnCurve : CurveExtendMode.None;
    return typeof extend === "number" ? extend : extend[endIndex];
  },

  /** Limits a fraction to 0..1 at each end that may not be extended. */
  correctFraction(extend: VariantCurveExtendParameter, fraction: number): number {
    if (Geometry.isIn01(fraction) || Number.isNaN(fraction)) return fraction;
    const end = fraction < 0 ? 0 : 1;
    const mode = CurveExtendOptions.resolveVariantCurveExtendParameterToCurveExtendMode(extend, end);
    return mode === CurveExtendMode.None ? end : fraction;
  },
};
