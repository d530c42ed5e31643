import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { CurveChain } from "#geometry/curves/chains/CurveChain.ts";
import type { IStrokeHandler } from "#geometry/curves/strokes/IStrokeHandler.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { MomentData } from "#geometry/frames/MomentData.ts";
import { GaussMapper } from "#geometry/numerics/GaussMapper.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";

/** Two places between the center and a point, and their weights, that integrate products of coordinates over a triangle. */
const triangleRule = [
  [(6 - Math.sqrt(6)) / 10, 0.5 - Math.sqrt(6) / 18],
  [(6 + Math.sqrt(6)) / 10, 0.5 + Math.sqrt(6) / 18],
] as const;

/**
 * Adds up the area in the xy plane that the line from a center to a curve sweeps over: positive while it turns
 * counterclockwise. Round a loop, that is the area inside.
 */
export class SweptAreaContext implements IStrokeHandler {
  private readonly center: XAndY;
  private readonly moments: MomentData | undefined;
  private readonly mapper = new GaussMapper(5);
  private readonly ray = Ray3d.createZero();
  private readonly sign: 1 | -1;
  area = 0;

  /**
   * @param moments gets the sums of products too. Its origin is the center.
   * @param sign -1 to take areas off
   */
  constructor(center: XAndY, moments?: MomentData, sign: 1 | -1 = 1) {
    this.center = center;
    this.moments = moments;
    this.sign = sign;
  }

  /** Adds all curves of a loop, and the straight way back when it doesn't close. */
  addLoop({ children }: CurveChain): void {
    for (const curve of children) this.addCurve(curve);
    const end = children.at(-1)?.endPoint();
    if (end) this.addSegment(end, children[0].startPoint());
  }

  addCurve(curve: CurvePrimitive): void {
    if (curve instanceof Arc3d && !this.moments) {
      this.addSegment(curve.startPoint(pointA), curve.endPoint(pointB));
      this.area += this.sign * curve.areaToChordXY(0, 1);
    } else {
      curve.emitStrokableParts(this);
    }
  }

  addSegment(start: Point3d, end: Point3d): void {
    const { x, y } = this.center;
    this.area += 0.5 * this.sign * Geometry.crossProductXYXY(start.x - x, start.y - y, end.x - x, end.y - y);
    const [first, second] = this.sign > 0 ? [start, end] : [end, start];
    this.moments?.accumulateTriangleMomentsXY(this.moments.origin, first, second);
  }

  announceIntervalForUniformStepStrokes(
    curve: CurvePrimitive,
    numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    const count = Math.max(1, Math.floor(numStrokes));
    const { mapper, ray, center, moments, sign } = this;
    for (let i = 0; i < count; i++) {
      const start = Geometry.interpolate(fraction0, i / count, fraction1);
      const numPoints = mapper.mapXAndW(start, Geometry.interpolate(fraction0, (i + 1) / count, fraction1));
      for (let k = 0; k < numPoints; k++) {
        const { origin, direction } = curve.fractionToPointAndDerivative(mapper.gaussX[k], ray);
        const x = origin.x - center.x;
        const y = origin.y - center.y;
        const area = 0.5 * sign * mapper.gaussW[k] * Geometry.crossProductXYXY(x, y, direction.x, direction.y);
        this.area += area;
        if (!moments) continue;
        for (const [along, weight] of triangleRule) {
          pointA.set(center.x + along * x, center.y + along * y, moments.origin.z);
          moments.accumulateScaledOuterProduct(pointA, weight * area);
        }
      }
    }
  }

  announceSegmentInterval(_curve: CurvePrimitive, point0: Point3d, point1: Point3d): void {
    this.addSegment(point0, point1);
  }

  needPrimaryGeometryForStrokes(): boolean {
    return true;
  }

  startCurvePrimitive(): void {}
  endCurvePrimitive(): void {}
  startParentCurvePrimitive(): void {}
  endParentCurvePrimitive(): void {}
}

// Scratch space: each call overwrites these.
const pointA = new Point3d();
const pointB = new Point3d();
