/**
 * The length of the ellipse (r0 cos θ, r90 sin θ) from one angle to a larger one, exact except for rounding: by Carlson's
 * forms of the elliptic integral of the second kind, as in "Numerical computation of real or complex elliptic integrals"
 * (1995).
 */
export function ellipseArcLength(r0: number, r90: number, radians0: number, radians1: number): number {
  const major = Math.max(r0, r90);
  if (!(major > 0)) return 0;
  const ratio = Math.min(r0, r90) / major;
  // The integral counts angles from the minor axis.
  const shift = r0 > r90 ? Math.PI / 2 : 0;
  return major * (integral(radians1 - shift, ratio) - integral(radians0 - shift, ratio));
}

/** The integral from 0 to the angle of sqrt(cos² + ratio² sin²). */
function integral(radians: number, ratio: number): number {
  const numHalfTurns = Math.round(radians / Math.PI);
  const rest = radians - numHalfTurns * Math.PI;
  const sum = integralInQuadrant(Math.sin(rest), Math.cos(rest), ratio);
  return numHalfTurns === 0 ? sum : sum + 2 * numHalfTurns * integralInQuadrant(1, 0, ratio);
}

function integralInQuadrant(s: number, c: number, ratio: number): number {
  const x = c * c;
  const y = x + ratio * ratio * s * s;
  // Flat ellipses are as long as the sine says.
  if (y === 0) return Math.sign(s);
  const m = (1 - ratio) * (1 + ratio);
  return s * (carlsonF(x, y, 1) - ((m * s * s) / 3) * carlsonD(x, y, 1));
}

/** How far apart the arguments may be, relative to their mean, for the series at the end to be exact. */
const spread = 0.0008;

function carlsonF(x: number, y: number, z: number): number {
  for (;;) {
    const mean = (x + y + z) / 3;
    const dx = (mean - x) / mean;
    const dy = (mean - y) / mean;
    const dz = -dx - dy;
    if (!(Math.max(Math.abs(dx), Math.abs(dy), Math.abs(dz)) >= spread)) {
      const e2 = dx * dy - dz * dz;
      const e3 = dx * dy * dz;
      return (1 - e2 / 10 + e3 / 14 + (e2 * e2) / 24 - (3 * e2 * e3) / 44) / Math.sqrt(mean);
    }
    const shift = Math.sqrt(x * y) + Math.sqrt(y * z) + Math.sqrt(z * x);
    x = (x + shift) / 4;
    y = (y + shift) / 4;
    z = (z + shift) / 4;
  }
}

function carlsonD(x: number, y: number, z: number): number {
  let sum = 0;
  let factor = 1;
  for (;;) {
    const mean = (x + y + 3 * z) / 5;
    const dx = (mean - x) / mean;
    const dy = (mean - y) / mean;
    const dz = (mean - z) / mean;
    if (!(Math.max(Math.abs(dx), Math.abs(dy), Math.abs(dz)) >= spread)) {
      const xy = dx * dy;
      const zz = dz * dz;
      const e2 = xy - 6 * zz;
      const e3 = (3 * xy - 8 * zz) * dz;
      const e4 = 3 * (xy - zz) * zz;
      const e5 = xy * zz * dz;
      const series =
        1 - (3 * e2) / 14 + e3 / 6 + (9 * e2 * e2) / 88 - (3 * e4) / 22 - (9 * e2 * e3) / 52 + (3 * e5) / 26;
      return 3 * sum + (factor * series) / (mean * Math.sqrt(mean));
    }
    const rootZ = Math.sqrt(z);
    const shift = Math.sqrt(x * y) + rootZ * (Math.sqrt(x) + Math.sqrt(y));
    sum += factor / (rootZ * (z + shift));
    factor /= 4;
    x = (x + shift) / 4;
    y = (y + shift) / 4;
    z = (z + shift) / 4;
  }
}
