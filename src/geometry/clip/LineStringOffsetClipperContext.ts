import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { ClipPlane } from "./ClipPlane.ts";
import { ConvexClipPlaneSet } from "./ConvexClipPlaneSet.ts";
import { UnionOfConvexClipPlaneSets } from "./UnionOfConvexClipPlaneSets.ts";

/** Makes the clip of a corridor: what is not farther than given distances from a path, as seen from above. */
export class LineStringOffsetClipperContext {
  private readonly positiveOffsetLeft: number;
  private readonly positiveOffsetRight: number;
  /** Where the path turns by more than this, the outer corner is cut off. */
  private readonly turnDegrees: number;

  constructor(positiveOffsetLeft: number, positiveOffsetRight: number, turnDegrees: number = 60) {
    this.positiveOffsetLeft = positiveOffsetLeft;
    this.positiveOffsetRight = positiveOffsetRight;
    this.turnDegrees = turnDegrees;
  }

  /**
   * One convex set for each segment of the path. They meet where the path turns, and don't overlap there.
   * @param points a closed path repeats its first point at the end
   * @param z0 where the corridor ends below; without a value, nowhere
   */
  static createClipBetweenOffsets(
    points: IndexedXYZCollection,
    positiveOffsetLeft: number,
    positiveOffsetRight: number,
    z0?: number,
    z1?: number,
  ): UnionOfConvexClipPlaneSets {
    const context = new LineStringOffsetClipperContext(positiveOffsetLeft, positiveOffsetRight);
    const union = UnionOfConvexClipPlaneSets.createEmpty();
    const path = withoutVerticalSteps(points);
    const last = path.length - 1;
    const isClosed = last > 2 && path.almostEqualXYIndexIndex(0, last) === true;
    for (let i = 0; i < last; i++) {
      const unit = LineStringOffsetClipperContext.createUnit(path, i, isClosed);
      if (!unit) continue;
      const previous = i > 0 || isClosed ? LineStringOffsetClipperContext.createUnit(path, i - 1, isClosed) : undefined;
      const next =
        i + 1 < last || isClosed ? LineStringOffsetClipperContext.createUnit(path, i + 1, isClosed) : undefined;
      const [start, end] = [path.getPoint3dAtUncheckedPointIndex(i), path.getPoint3dAtUncheckedPointIndex(i + 1)];
      const set = context.createSet(start, end, unit, previous, next);
      set.addZClipPlanes(false, z0, z1);
      union.addConvexSet(set);
    }
    return union;
  }

  private createSet(
    start: XYAndZ,
    end: XYAndZ,
    unit: Vector3d,
    previous: Vector3d | undefined,
    next: Vector3d | undefined,
  ): ConvexClipPlaneSet {
    const { createDirectedPlane } = LineStringOffsetClipperContext;
    const set = new ConvexClipPlaneSet();
    const left = unit.rotate90CCWXY();
    set.addPlaneToConvexSet(createDirectedPlane(start, left, this.positiveOffsetLeft, -1));
    set.addPlaneToConvexSet(createDirectedPlane(start, left, -this.positiveOffsetRight, 1));
    // Between two segments, a seam halves the corner.
    const startDirection = previous?.plus(unit).normalize() ?? unit;
    const endDirection = next?.plus(unit).normalize() ?? unit;
    set.addPlaneToConvexSet(createDirectedPlane(start, startDirection, 0, 1, previous !== undefined));
    set.addPlaneToConvexSet(createDirectedPlane(end, endDirection, 0, -1, next !== undefined));
    if (previous) this.createChamferCut(set, start, previous, unit);
    if (next) this.createChamferCut(set, end, unit, next);
    return set;
  }

  /**
   * The unit vector of a segment of a path; `undefined` for a segment without length.
   * @param index0 of its first point. Closed paths go on at the other end.
   * @param xyOnly take the direction as seen from above
   */
  static createUnit(
    points: IndexedXYZCollection,
    index0: number,
    closed: boolean,
    xyOnly: boolean = true,
  ): Vector3d | undefined {
    const last = points.length - 1;
    let start = index0;
    if (closed && index0 < 0) start = last - 1;
    else if (closed && index0 >= last) start = 0;
    else if (index0 + 1 > last) start = last - 1;
    const vector = points.vectorIndexIndex(start, start + 1);
    if (vector && xyOnly) vector.z = 0;
    return vector?.normalize(vector);
  }

  /**
   * A plane across a vector.
   * @param shift of the plane from the point, in lengths of the vector
   * @param normalScale negative to have the inside on the side from which the vector comes
   * @param interior whether the plane is `interior` and `invisible`
   */
  static createDirectedPlane(
    basePoint: XYAndZ,
    vector: XYAndZ,
    shift: number,
    normalScale: number,
    interior: boolean = false,
  ): ClipPlane | undefined {
    return ClipPlane.createNormalAndPointXYZXYZ(
      vector.x * normalScale,
      vector.y * normalScale,
      vector.z * normalScale,
      basePoint.x + vector.x * shift,
      basePoint.y + vector.y * shift,
      basePoint.z + vector.z * shift,
      interior,
      interior,
    );
  }

  /** Cuts off the outer corner at a sharp turn, at the offset distance. */
  createChamferCut(clipSet: ConvexClipPlaneSet, point: XYAndZ, unitA: Vector3d, unitB: Vector3d): void {
    const { degrees } = unitA.angleToXY(unitB);
    if (Math.abs(degrees) <= this.turnDegrees) return;
    const left = unitA.interpolate(0.5, unitB).rotate90CCWXY().normalize();
    if (!left) return;
    const { createDirectedPlane } = LineStringOffsetClipperContext;
    clipSet.addPlaneToConvexSet(
      degrees > 0
        ? createDirectedPlane(point, left, -this.positiveOffsetRight, 1)
        : createDirectedPlane(point, left, this.positiveOffsetLeft, -1),
    );
  }
}

/** The points of a path without those that, seen from above, repeat the one before. */
function withoutVerticalSteps(points: IndexedXYZCollection): GrowableXYZArray {
  const path = new GrowableXYZArray(points.length);
  for (let i = 0; i < points.length; i++) {
    path.push(points.getPoint3dAtUncheckedPointIndex(i));
    const last = path.length - 1;
    if (last > 0 && path.almostEqualXYUncheckedIndexIndex(last - 1, last)) path.pop();
  }
  return path;
}
