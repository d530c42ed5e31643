import type { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Range1d } from "#geometry/foundation/Range1d.ts";

/** The function a + u cos(angle) + v sin(angle): for example a coordinate along an arc. */
export class SineCosinePolynomial {
  // First values keep the engine from boxing the numbers.
  a = 0;
  u = 0;
  v = 0;

  constructor(a: number, u: number, v: number) {
    this.set(a, u, v);
  }

  set(a: number, u: number, v: number): void {
    this.a = a;
    this.u = u;
    this.v = v;
  }

  private evaluate(radians: number): number {
    return this.a + this.u * Math.cos(radians) + this.v * Math.sin(radians);
  }

  /** The angle of the largest value. That of the smallest is opposite. */
  referenceMinMaxRadians(): number {
    return Math.atan2(this.v, this.u);
  }

  /** Sets the range to the values that the function has over a sweep. */
  rangeInSweep(sweep: AngleSweep, result: Range1d): Range1d {
    const start = this.evaluate(sweep.startRadians);
    const end = this.evaluate(sweep.endRadians);
    const amplitude = Geometry.hypotenuseXY(this.u, this.v);
    const radians = this.referenceMinMaxRadians();
    result.low = sweep.isRadiansInSweep(radians + Math.PI) ? this.a - amplitude : Math.min(start, end);
    result.high = sweep.isRadiansInSweep(radians) ? this.a + amplitude : Math.max(start, end);
    return result;
  }
}
