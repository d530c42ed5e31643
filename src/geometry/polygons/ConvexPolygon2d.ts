import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import { Ray2d } from "#geometry/planes/Ray2d.ts";

/** A convex polygon in the plane: its vertices counterclockwise, the first one not repeated at the end. */
export class ConvexPolygon2d {
  private hullPoints: Point2d[];

  /** Takes over the list, which must be as `computeConvexHull` gives it. */
  constructor(hullPoints: Point2d[]) {
    this.hullPoints = hullPoints;
  }

  get points(): readonly Point2d[] {
    return this.hullPoints;
  }

  /**
   * The corners of the smallest convex polygon around the points, counterclockwise from the leftmost. They are the
   * given objects. Points on a line give its two ends.
   * @returns nothing for fewer than three points
   */
  static computeConvexHull(points: readonly Point2d[]): Point2d[] | undefined {
    if (points.length < 3) return undefined;
    const sorted = [...points].sort(Geometry.lexicalXYLessThan);
    const hull: Point2d[] = [];
    for (const point of sorted) pushLeftTurn(hull, 0, point);
    const rightmost = hull.length - 1;
    for (let i = sorted.length - 2; i >= 0; i--) pushLeftTurn(hull, rightmost, sorted[i]);
    // The leftmost point again
    hull.pop();
    return hull;
  }

  /** Whether the path never turns right. It may run straight on and repeat points. */
  static isValidConvexHull(points: readonly Point2d[]): boolean {
    const count = points.length;
    if (count < 3) return false;
    return points.every(
      (point, i) => point.crossProductToPoints(points[(i + 1) % count], points[(i + 2) % count]) >= 0,
    );
  }

  /** Whether the point is inside or on the boundary. */
  containsPoint(point: Point2d): boolean {
    let start = this.hullPoints.at(-1);
    for (const end of this.hullPoints) {
      if (start && start.crossProductToPoints(end, point) < 0) return false;
      start = end;
    }
    return true;
  }

  /** The largest distance to an edge that the point is outside of; 0 if there is none. */
  distanceOutside(xy: Point2d): number {
    let distance = 0;
    let start = this.hullPoints.at(-1);
    for (const end of this.hullPoints) {
      if (start && start.crossProductToPoints(end, xy) < 0) {
        Ray2d.createOriginAndTarget(start, end, edgeRay);
        const fraction = Geometry.clamp(edgeRay.projectionFraction(xy), 0, 1);
        distance = Math.max(distance, xy.distance(edgeRay.fractionToPoint(fraction, edgePoint)));
      }
      start = end;
    }
    return distance;
  }

  /**
   * Moves all edges outward by the distance, or inward by a negative one.
   * @returns false, and nothing changes, when an edge has no length or would lose it
   */
  offsetInPlace(distance: number): boolean {
    const corners = this.hullPoints;
    const count = corners.length;
    if (count < 3) return true;
    const moved: Point2d[] = [];
    let incoming = outwardNormal(corners[count - 1], corners[0]);
    for (let i = 0; i < count; i++) {
      const outgoing = outwardNormal(corners[i], corners[(i + 1) % count]);
      const shift = incoming && outgoing && Vector2d.createOffsetBisector(incoming, outgoing, distance);
      if (!shift) return false;
      moved.push(corners[i].plus(shift));
      incoming = outgoing;
    }
    // Edges that are shorter than the inward move allows come out reversed.
    const isTurnedOver = corners.some((corner, i) => {
      const next = (i + 1) % count;
      return !(corner.vectorTo(corners[next]).dotProduct(moved[i].vectorTo(moved[next])) > 0);
    });
    if (isTurnedOver) return false;
    this.hullPoints = moved;
    return true;
  }
}

/** Appends a point after dropping those that keep the path from turning left there, back to a corner that stays. */
function pushLeftTurn(hull: Point2d[], firstIndex: number, point: Point2d): void {
  while (
    hull.length - firstIndex >= 2 &&
    hull[hull.length - 2].crossProductToPoints(hull[hull.length - 1], point) <= 0
  ) {
    hull.pop();
  }
  hull.push(point);
}

/** Returns the normal to the right of the edge; `undefined` for one without length. */
function outwardNormal(start: Point2d, end: Point2d): Vector2d | undefined {
  return start.vectorTo(end).normalize()?.rotate90CWXY();
}

// Scratch space: each call overwrites these.
const edgeRay = Ray2d.createOriginAndTarget(Point2d.createZero(), Point2d.createZero());
const edgePoint = Point2d.createZero();
