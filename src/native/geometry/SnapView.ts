import type { SnapRequestProps } from "#common/rpc/model/SnapRequestProps.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

/**
 * How much a pixel in depth counts compared with one across the screen: of two edges that cover each other, the nearer is
 * meant.
 */
const depthWeight = 0.2;
/** What is farther from the hit than this many times the hot distance isn't meant, in a mesh of very many facets. */
const meshReach = 6;
/** In how many pieces a curve is looked at first, at least. */
const minSamples = 48;
/** A curve that turns often is looked at in so many pieces for each of the strokes that it is usually drawn with. */
const samplesPerStroke = 3;

/** A box has the low and high x, low and high y, low and high z. */
export type BoxFilter = (box: readonly number[]) => boolean;

type Numbers16 = Parameters<typeof Matrix4d.createRowValues>;

/** Measures how near things are to the cursor, in CSS pixels. */
export class SnapView {
  readonly worldToView: Matrix4d;
  readonly hitPoint: Point3d;
  readonly hotDistance: number;
  private readonly x: number;
  private readonly y: number;
  /** How many pixels a metre takes at the hit. */
  readonly scale: number;
  /** From the hit towards the eye, a metre long. */
  readonly toEye: Vector3d;

  constructor({ worldToView, hitPoint, hotDistance }: SnapRequestProps) {
    if (worldToView.length !== 16 || !worldToView.every(Number.isFinite))
      throw new RangeError("A snap needs the 16 numbers of the map from the world to the view");
    this.worldToView = Matrix4d.createRowValues(...(worldToView as Numbers16));
    this.hitPoint = Point3d.fromJSON(hitPoint);
    this.hotDistance = hotDistance;
    const { x, y } = this.project(this.hitPoint);
    [this.x, this.y] = [x, y];
    const steps = [
      [1, 0, 0],
      [0, 1, 0],
      [0, 0, 1],
    ].map(([dx, dy, dz]) => this.distanceTo(this.hitPoint.plusXYZ(dx * 1e-3, dy * 1e-3, dz * 1e-3)) * 1e3);
    this.scale = Math.max(...steps, 1e-9);
    const seen = this.worldToView.multiplyPoint3d(this.hitPoint, 1).realPoint();
    const nearer =
      seen &&
      this.worldToView
        .createInverse()
        ?.multiplyPoint3d(seen.plusXYZ(0, 0, 1e-3), 1)
        .realPoint();
    this.toEye = (nearer && this.hitPoint.vectorTo(nearer).normalize()) ?? Vector3d.createZero();
  }

  /** Returns the axes of the screen as columns: to the right, upwards and towards the eye. */
  findScreenAxes(): Matrix3d {
    const [x, , z, w] = this.worldToView.rowArrays().map(([rowX, rowY, rowZ]) => Vector3d.create(rowX, rowY, rowZ));
    // Only with a camera things get smaller with their distance.
    const depth = w.magnitude() > 1e-12 ? w : z;
    const toEye = depth.dotProduct(this.toEye) < 0 ? depth.negate() : depth;
    return Matrix3d.createRigidFromColumns(toEye, x, AxisOrder.ZXY) ?? Matrix3d.createIdentity();
  }

  /** Returns where a point is seen, in pixels. */
  readonly project = (point: XYAndZ): XAndY => {
    const { x, y, w } = this.worldToView.multiplyPoint3d(point, 1);
    return { x: x / w, y: y / w };
  };

  distanceTo(point: XYAndZ): number {
    const { x, y } = this.project(point);
    return Math.hypot(x - this.x, y - this.y);
  }

  /** Like `distanceTo`, with some more for points that lie in front of or behind the hit. */
  weigh(point: Point3d): number {
    return this.distanceTo(point) + depthWeight * this.scale * point.distance(this.hitPoint);
  }

  /**
   * Tells which of the boxes in a mesh come near the hit.
   * @param toWorld from the mesh's coordinates
   */
  createBoxFilter(toWorld: Transform): BoxFilter {
    const center = toWorld.multiplyInversePoint3d(this.hitPoint);
    if (!center) return () => true;
    const radius = (meshReach * this.hotDistance) / this.scale / toWorld.matrix.columnXMagnitude();
    const { x, y, z } = center;
    return ([lowX, highX, lowY, highY, lowZ, highZ]) => {
      const [dx, dy, dz] = [
        Math.max(lowX - x, x - highX, 0),
        Math.max(lowY - y, y - highY, 0),
        Math.max(lowZ - z, z - highZ, 0),
      ];
      return dx * dx + dy * dy + dz * dz <= radius * radius;
    };
  }

  /** Whether a straight edge may come near the cursor. */
  isEdgeNear(start: XYAndZ, end: XYAndZ): boolean {
    const [a, b] = [this.project(start), this.project(end)];
    const margin = 4 * this.hotDistance;
    return (
      Math.min(a.x, b.x) - margin <= this.x &&
      Math.max(a.x, b.x) + margin >= this.x &&
      Math.min(a.y, b.y) - margin <= this.y &&
      Math.max(a.y, b.y) + margin >= this.y
    );
  }

  /** The point of a curve that is seen nearest to the cursor. */
  findNearest(curve: CurvePrimitive): Point3d {
    if (curve instanceof LineSegment3d) return curve.fractionToPoint(this.findOnSegment(curve));
    const strokes = curve.computeStrokeCountForOptions();
    const count = Math.max(minSamples, Number.isFinite(strokes) ? samplesPerStroke * strokes : 0);
    const seen = new Float64Array(2 * count + 2);
    for (let i = 0; i <= count; i++) {
      const { x, y } = this.project(curve.fractionToPoint(i / count, scratch));
      seen[2 * i] = x - this.x;
      seen[2 * i + 1] = y - this.y;
    }
    const distanceOf = (i: number) => Math.hypot(seen[2 * i], seen[2 * i + 1]);
    const distanceAt = (fraction: number) => this.distanceTo(curve.fractionToPoint(fraction, scratch));
    let best = 0;
    let bestDistance = Infinity;
    for (let i = 0; i <= count; i++) {
      const [before, after] = [Math.max(0, i - 1), Math.min(count, i + 1)];
      const distance = distanceOf(i);
      if (!(distance <= distanceOf(before) && distance <= distanceOf(after))) continue;
      // Between its neighbours the curve may come nearer, by about half the way between them.
      const step = Math.hypot(seen[2 * after] - seen[2 * before], seen[2 * after + 1] - seen[2 * before + 1]);
      if (distance - step >= bestDistance) continue;
      let [low, high] = [before / count, after / count];
      for (let k = 0; k < 40; k++) {
        const third = (high - low) / 3;
        if (distanceAt(low + third) < distanceAt(high - third)) high -= third;
        else low += third;
      }
      const fraction = (low + high) / 2;
      const refined = distanceAt(fraction);
      if (refined >= bestDistance) continue;
      best = fraction;
      bestDistance = refined;
    }
    return curve.fractionToPoint(best);
  }

  private findOnSegment(segment: LineSegment3d): number {
    const start = this.worldToView.multiplyPoint3d(segment.point0Ref, 1);
    const end = this.worldToView.multiplyPoint3d(segment.point1Ref, 1);
    const [x0, y0] = [start.x / start.w, start.y / start.w];
    const [dx, dy] = [end.x / end.w - x0, end.y / end.w - y0];
    const length = dx * dx + dy * dy;
    const seen = length > 0 ? ((this.x - x0) * dx + (this.y - y0) * dy) / length : 0;
    const clamped = Math.min(Math.max(seen, 0), 1);
    // With perspective, half the way on the screen isn't half the way in the world.
    return (clamped * start.w) / (end.w - clamped * (end.w - start.w));
  }
}

/** Each call overwrites this. */
const scratch = new Point3d();
