import { Geometry } from "#geometry/foundation/Geometry.ts";
import { AnalyticRoots } from "./AnalyticRoots.ts";
import { quarticRoots } from "./quarticRoots.ts";

/**
 * Equations in the cosine and sine of one angle: where conics meet the unit circle. Angles are appended from -π to π. A
 * conic that touches the circle within a relative error of about 1e-12 gives one angle there; one that contains the whole
 * circle gives none.
 */
export const TrigPolynomial = {
  /** Appends the angles at which axx cos² + axy cos sin + ayy sin² + ax cos + ay sin + a = 0: at most four. */
  solveUnitCircleImplicitQuadricIntersection(
    axx: number,
    axy: number,
    ayy: number,
    ax: number,
    ay: number,
    a: number,
    radians: number[],
  ): void {
    // Seen from the point where the conic is farthest from the circle, no solution is far out.
    let farthest = 0;
    let c = 1;
    let s = 0;
    for (let i = 0; i < directions.length; i += 2) {
      const x = directions[i];
      const y = directions[i + 1];
      const value = axx * x * x + axy * x * y + ayy * y * y + ax * x + ay * y + a;
      if (!(Math.abs(value) > farthest)) continue;
      farthest = Math.abs(value);
      c = -x;
      s = -y;
    }
    const size = Math.abs(axx) + Math.abs(axy) + Math.abs(ayy) + Math.abs(ax) + Math.abs(ay) + Math.abs(a);
    if (!(size > 0) || AnalyticRoots.isZero(farthest / size)) return;
    // The conic in coordinates turned so that this point is at angle π
    const xx = axx * c * c + axy * c * s + ayy * s * s;
    const xy = 2 * (ayy - axx) * c * s + axy * (c * c - s * s);
    const yy = axx * s * s - axy * c * s + ayy * c * c;
    const x = ax * c + ay * s;
    const y = ay * c - ax * s;
    // With t the tangent of half the angle, the point is at (1 - t², 2 t) / (1 + t²).
    quartic[0] = xx + x + a;
    quartic[1] = 2 * (y + xy);
    quartic[2] = 2 * (2 * yy - xx + a);
    quartic[3] = 2 * (y - xy);
    quartic[4] = xx - x + a;
    const count = quarticRoots(quartic, tangents, Geometry.smallAngleRadians);
    for (let i = 0; i < count; i++) {
      const t = tangents[i];
      const cosine = 1 - t * t;
      const sine = 2 * t;
      radians.push(Math.atan2(s * cosine + c * sine, c * cosine - s * sine));
    }
  },

  /**
   * Appends the angles at which the ellipse C + U cos + V sin, made of weighted points (x, y, w), meets the unit circle,
   * and the angles of the same points on the circle.
   */
  solveUnitCircleHomogeneousEllipseIntersection(
    cx: number,
    cy: number,
    cw: number,
    ux: number,
    uy: number,
    uw: number,
    vx: number,
    vy: number,
    vw: number,
    ellipseRadians: number[],
    circleRadians: number[],
  ): void {
    const area = ux * vy - uy * vx;
    if (!(Math.abs(area) > cw * cw + uw * uw + vw * vw)) {
      appendPairs(cx, cy, cw, ux, uy, uw, vx, vy, vw, ellipseRadians, circleRadians);
      return;
    }
    // An ellipse larger than the circle loses digits. Seen the other way round, the circle is a small ellipse that meets a
    // unit circle: its weighted points, multiplied by the inverse of the matrix with the columns U, V and C.
    appendPairs(
      vx * cy - vy * cx,
      cx * uy - cy * ux,
      area,
      vy * cw - vw * cy,
      cy * uw - cw * uy,
      uy * vw - uw * vy,
      vw * cx - vx * cw,
      cw * ux - cx * uw,
      uw * vx - ux * vw,
      circleRadians,
      ellipseRadians,
    );
  },
};

/** Appends the angles at which an ellipse meets the unit circle, and those of the same points on the circle. */
function appendPairs(
  cx: number,
  cy: number,
  cw: number,
  ux: number,
  uy: number,
  uw: number,
  vx: number,
  vy: number,
  vw: number,
  ellipseRadians: number[],
  circleRadians: number[],
): void {
  const first = ellipseRadians.length;
  TrigPolynomial.solveUnitCircleImplicitQuadricIntersection(
    ux * ux + uy * uy - uw * uw,
    2 * (ux * vx + uy * vy - uw * vw),
    vx * vx + vy * vy - vw * vw,
    2 * (cx * ux + cy * uy - cw * uw),
    2 * (cx * vx + cy * vy - cw * vw),
    cx * cx + cy * cy - cw * cw,
    ellipseRadians,
  );
  for (let i = first; i < ellipseRadians.length; i++) {
    const cosine = Math.cos(ellipseRadians[i]);
    const sine = Math.sin(ellipseRadians[i]);
    const weight = cw + uw * cosine + vw * sine;
    const x = cx + ux * cosine + vx * sine;
    const y = cy + uy * cosine + vy * sine;
    circleRadians.push(weight < 0 ? Math.atan2(-y, -x) : Math.atan2(y, x));
  }
}

/** Cosines and sines of where to look for a point of the circle that is not on the conic, which has up to four. */
const directions = Float64Array.from({ length: 16 }, (_, i) =>
  Math.cos(((i >> 1) * Math.PI) / 4 - (i % 2) * (Math.PI / 2)),
);

// Scratch space: each call overwrites these.
const quartic = new Float64Array(5);
const tangents = new Float64Array(4);
