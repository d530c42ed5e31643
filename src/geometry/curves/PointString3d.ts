/*
 * Keeps an ordered list of points as a piece of geometry that can be transformed, compared and
 * handed to a handler. Points from callers are copied on the way in, by `create` and `addPoint`
 * alike, so transforming in place changes only the string's own points. `points` itself is the
 * live array.
 */
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { GeometryHandler } from "./GeometryHandler.ts";
import { GeometryQuery } from "./GeometryQuery.ts";

/** Separate points, with nothing between them. */
export class PointString3d extends GeometryQuery {
  readonly points: Point3d[];

  private constructor(points: Point3d[]) {
    super();
    this.points = points;
  }

  get geometryCategory(): "pointCollection" {
    return "pointCollection";
  }

  /** Copies the points. */
  static create(...points: readonly (XYAndZ | readonly XYAndZ[])[]): PointString3d {
    // `flat` takes off one level of nesting, so `create(a, [b, c])` gives a, b, c in that order.
    return new PointString3d(points.flat().map((point) => Point3d.create(point.x, point.y, point.z)));
  }

  addPoint(point: XYAndZ): void {
    this.points.push(Point3d.create(point.x, point.y, point.z));
  }

  numPoints(): number {
    return this.points.length;
  }

  extendRange(range: Range3d, transform?: Transform): void {
    range.extendArray(this.points, transform);
  }

  tryTransformInPlace(transform: Transform): boolean {
    transform.multiplyPoint3dArrayInPlace(this.points);
    return true;
  }

  clone(): PointString3d {
    // The whole array goes in as one argument, which `create` flattens and copies point by point.
    return PointString3d.create(this.points);
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    // Order counts. Lengths come first because `every` walks only this string's points and would
    // miss extra ones in the other.
    return (
      other instanceof PointString3d &&
      this.points.length === other.points.length &&
      this.points.every((point, i) => point.isAlmostEqual(other.points[i]))
    );
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handlePointString3d(this);
  }
}
