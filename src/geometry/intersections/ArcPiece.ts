import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import type { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { CurvePiece, type FootXY, type PlaceXY } from "./CurvePiece.ts";
import type { ViewXY } from "./ViewXY.ts";

/** A part of an ellipse: the weighted points C + U cos + V sin. In perspective the weight changes along it. */
export class ArcPiece extends CurvePiece {
  /** x, y and weight of U, V and C. */
  readonly columns = new Float64Array(9);
  readonly speed: number;
  /** The longest of the vectors to the curve, roughly. */
  readonly size: number;
  private readonly sweep: AngleSweep;

  constructor(
    curve: CurvePrimitive,
    arc: Arc3d,
    chain: CurveChainWithDistanceIndex | undefined,
    extends0: boolean,
    extends1: boolean,
    view: ViewXY,
  ) {
    super(curve, chain, 0, 1);
    this.extends0 = extends0;
    this.extends1 = extends1;
    this.sweep = arc.sweep;
    const { center, vector0, vector90 } = arc.toVectors();
    const { columns } = this;
    view.project(vector0.x, vector0.y, vector0.z, 0, columns, 0);
    view.project(vector90.x, vector90.y, vector90.z, 0, columns, 3);
    view.project(center.x, center.y, center.z, 1, columns, 6);
    const weight = Math.abs(columns[8]);
    this.size = Geometry.hypotenuseXYZ(columns[0], columns[1], Geometry.hypotenuseXY(columns[3], columns[4])) / weight;
    this.speed = this.size * Math.abs(this.sweep.sweepRadians);
    if (this.hasEvenWeight) this.findBox();
  }

  /** Whether the arc is an ellipse in the plane, with C as its center. */
  get hasEvenWeight(): boolean {
    return this.columns[2] === 0 && this.columns[5] === 0;
  }

  get isFullEllipse(): boolean {
    return this.sweep.isFullCircle;
  }

  override get isClosed(): boolean {
    return this.isFullEllipse;
  }

  /** The radius when the arc is part of a circle in the plane. */
  get circleRadius(): number | undefined {
    const { columns } = this;
    if (!this.hasEvenWeight) return undefined;
    const uu = columns[0] * columns[0] + columns[1] * columns[1];
    const vv = columns[3] * columns[3] + columns[4] * columns[4];
    const uv = columns[0] * columns[3] + columns[1] * columns[4];
    const isCircle = Math.abs(uu - vv) <= 1e-11 * uu && Math.abs(uv) <= 1e-11 * uu;
    return isCircle ? Math.sqrt(0.5 * (uu + vv)) / Math.abs(columns[8]) : undefined;
  }

  private findBox(): void {
    const { columns } = this;
    const weight = columns[8];
    const extent = (axis: 0 | 1): [number, number] => {
      const center = columns[6 + axis] / weight;
      const u = columns[axis] / weight;
      const v = columns[3 + axis] / weight;
      const reach = Geometry.hypotenuseXY(u, v);
      if (this.extends0 || this.extends1 || this.isFullEllipse) return [center - reach, center + reach];
      const at = (radians: number) => center + u * Math.cos(radians) + v * Math.sin(radians);
      const start = at(this.sweep.startRadians);
      const end = at(this.sweep.endRadians);
      const highest = Math.atan2(v, u);
      return [
        this.sweep.isRadiansInSweep(highest + Math.PI) ? center - reach : Math.min(start, end),
        this.sweep.isRadiansInSweep(highest) ? center + reach : Math.max(start, end),
      ];
    };
    const [lowX, highX] = extent(0);
    const [lowY, highY] = extent(1);
    this.setBox(lowX, lowY, highX, highY);
  }

  evaluate(parameter: number, result: PlaceXY): PlaceXY {
    const { columns, sweep } = this;
    const radians = sweep.fractionToRadians(parameter);
    const c = Math.cos(radians);
    const s = Math.sin(radians);
    const weight = columns[8] + c * columns[2] + s * columns[5];
    const x = (columns[6] + c * columns[0] + s * columns[3]) / weight;
    const y = (columns[7] + c * columns[1] + s * columns[4]) / weight;
    const scale = sweep.sweepRadians / weight;
    const weightChange = c * columns[5] - s * columns[2];
    result.x = x;
    result.y = y;
    result.dx = scale * (c * columns[3] - s * columns[0] - x * weightChange);
    result.dy = scale * (c * columns[4] - s * columns[1] - y * weightChange);
    return result;
  }

  /** The parameter of an angle, on the side on which the arc is extended. */
  radiansToParameter(radians: number): number {
    const fraction = this.sweep.radiansToSignedPeriodicFraction(radians);
    const turn = (2 * Math.PI) / Math.abs(this.sweep.sweepRadians);
    if (fraction > 1 && !this.extends1 && this.extends0) return fraction - turn;
    if (fraction < 0 && !this.extends0 && this.extends1) return fraction + turn;
    return fraction;
  }

  /** Zero on the whole ellipse, above it outside, and below it inside. Not a number for an arc without area. */
  sideOf(x: number, y: number): number {
    if (!this.toCircleFrame(x, y, 1, local, 0)) return Number.NaN;
    return local[0] * local[0] + local[1] * local[1] - local[2] * local[2];
  }

  /** The parameter of a point on the whole ellipse. */
  toParameter(x: number, y: number): number {
    this.toCircleFrame(x, y, 1, local, 0);
    return this.radiansToParameter(Math.atan2(local[1] / local[2], local[0] / local[2]));
  }

  /** Exact only for points near the arc. */
  override project(x: number, y: number, result: FootXY): FootXY {
    if (!this.toCircleFrame(x, y, 1, local, 0)) return super.project(x, y, result);
    const parameter = this.sweep.radiansToSignedPeriodicFraction(Math.atan2(local[1] / local[2], local[0] / local[2]));
    return this.refineFoot(Geometry.clamp(parameter, 0, 1), x, y, result);
  }

  parameterToRadians(parameter: number): number {
    return this.sweep.fractionToRadians(parameter);
  }

  /**
   * Writes the weighted point in the coordinates in which the ellipse is the unit circle round the origin. False for an
   * arc without area.
   */
  toCircleFrame(x: number, y: number, w: number, result: Float64Array, index: number): boolean {
    const [ux, uy, uw, vx, vy, vw, cx, cy, cw] = this.columns;
    const determinant = ux * (vy * cw - vw * cy) - vx * (uy * cw - uw * cy) + cx * (uy * vw - uw * vy);
    if (!(Math.abs(determinant) > 1e-14 * this.size * this.size * Math.abs(cw * cw * cw))) return false;
    result[index] = (x * (vy * cw - vw * cy) - vx * (y * cw - w * cy) + cx * (y * vw - w * vy)) / determinant;
    result[index + 1] = (ux * (y * cw - w * cy) - x * (uy * cw - uw * cy) + cx * (uy * w - uw * y)) / determinant;
    result[index + 2] = (ux * (vy * w - vw * y) - vx * (uy * w - uw * y) + x * (uy * vw - uw * vy)) / determinant;
    return true;
  }
}

/** Scratch space: each call overwrites it. */
const local = new Float64Array(3);
