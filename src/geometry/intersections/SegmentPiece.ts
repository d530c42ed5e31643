/*
 * Holds the straight image of a line in the plane of the view, with the weights of its ends
 * divided out once. Parameters run evenly along this image, and `toCurveFraction` turns them back
 * into fractions of the curve. `sideOf` and `toParameter` work on the whole line, while `project`
 * stops at the ends.
 */
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { CurvePiece, type FootXY, type PlaceXY } from "./CurvePiece.ts";

/** A straight piece. */
export class SegmentPiece extends CurvePiece {
  readonly x0: number;
  readonly y0: number;
  readonly x1: number;
  readonly y1: number;
  readonly speed: number;
  /** The weight of the end over that of the start: not 1 when seen in perspective. */
  private readonly weightRatio: number;

  /** @param ends x, y and weight of both ends */
  constructor(
    curve: CurvePrimitive,
    chain: CurveChainWithDistanceIndex | undefined,
    fraction0: number,
    fraction1: number,
    extends0: boolean,
    extends1: boolean,
    ends: Float64Array,
  ) {
    super(curve, chain, fraction0, fraction1);
    this.extends0 = extends0;
    this.extends1 = extends1;
    // The numbers are read out here because `collectPieces` fills the same array again for the
    // next segment.
    this.x0 = ends[0] / ends[2];
    this.y0 = ends[1] / ends[2];
    this.x1 = ends[3] / ends[5];
    this.y1 = ends[4] / ends[5];
    this.weightRatio = ends[5] / ends[2];
    this.speed = Geometry.hypotenuseXY(this.x1 - this.x0, this.y1 - this.y0);
    // A box around the two ends would leave out places beyond them, so an extended piece doesn't
    // set it.
    if (extends0 || extends1) return;
    this.setBox(
      Math.min(this.x0, this.x1),
      Math.min(this.y0, this.y1),
      Math.max(this.x0, this.x1),
      Math.max(this.y0, this.y1),
    );
  }

  override get isClosed(): boolean {
    return false;
  }

  override toCurveFraction(parameter: number): number {
    const ratio = this.weightRatio;
    // Equal steps in perspective aren't equal steps on the curve. With a ratio of 3, the middle of
    // the image gives 0.5 / (0.5 * 3 + 0.5) = 0.25; 0 and 1 stay as they are.
    return super.toCurveFraction(ratio === 1 ? parameter : parameter / ((1 - parameter) * ratio + parameter));
  }

  evaluate(parameter: number, result: PlaceXY): PlaceXY {
    result.x = Geometry.interpolate(this.x0, parameter, this.x1);
    result.y = Geometry.interpolate(this.y0, parameter, this.y1);
    result.dx = this.x1 - this.x0;
    result.dy = this.y1 - this.y0;
    return result;
  }

  /** Zero on the whole line, above it to its left, and below it to its right. */
  sideOf(x: number, y: number): number {
    // This is the distance from the line times the length of the piece: from (0, 0) to (4, 0), the
    // point (1, 2) gives 8.
    return (this.x1 - this.x0) * (y - this.y0) - (this.y1 - this.y0) * (x - this.x0);
  }

  /** The parameter of the closest point of the whole line. */
  toParameter(x: number, y: number): number {
    const ux = this.x1 - this.x0;
    const uy = this.y1 - this.y0;
    return ((x - this.x0) * ux + (y - this.y0) * uy) / (ux * ux + uy * uy);
  }

  override project(x: number, y: number, result: FootXY): FootXY {
    const ux = this.x1 - this.x0;
    const uy = this.y1 - this.y0;
    const square = ux * ux + uy * uy;
    // A piece without length would divide by zero, so its start is taken. From (0, 0) to (4, 0),
    // the point (7, 4) gives 28 / 16, clamped to 1, and a distance of 5.
    const parameter = square > 0 ? Geometry.clamp(((x - this.x0) * ux + (y - this.y0) * uy) / square, 0, 1) : 0;
    result.parameter = parameter;
    result.distance = Geometry.hypotenuseXY(
      x - Geometry.interpolate(this.x0, parameter, this.x1),
      y - Geometry.interpolate(this.y0, parameter, this.y1),
    );
    return result;
  }
}
