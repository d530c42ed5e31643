import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import type { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { ChainMergeContext } from "#geometry/topology/ChainMergeContext.ts";
import type { IndexedPolyface, Polyface } from "./IndexedPolyface.ts";
import { PolyfaceBuilderBase } from "./PolyfaceBuilderBase.ts";
import type { PolyfaceVisitor } from "./PolyfaceVisitor.ts";
import { RangeTree } from "./RangeTree.ts";

export type LineStringPoints = readonly XYAndZ[] | GrowableXYZArray;

/**
 * Takes a piece of a line string over a facet.
 * @param points the corners of the surface between the piece and the facet: four, or three where the two touch at one end.
 * They are lent.
 * @param indexA where the piece's shadow on the facet starts, among the points
 */
export type AnnounceDrapePanel = (
  lineString: GrowableXYZArray,
  segmentIndex: number,
  polyface: Polyface,
  facetIndex: number,
  points: readonly Point3d[],
  indexA: number,
  indexB: number,
) => void;

/** Drops a line string on facets, one at a time, straight down or up. Facets are taken to be flat and convex. */
export class SweepLineStringToFacetContext {
  private readonly points: GrowableXYZArray;
  /** The segments as seen from above */
  private readonly segments: RangeTree;

  private constructor(points: GrowableXYZArray) {
    this.points = points;
    const ranges = new Float64Array(6 * (points.length - 1));
    for (let i = 0; i + 1 < points.length; i++) {
      const [x0, x1] = [points.getXAtUncheckedPointIndex(i), points.getXAtUncheckedPointIndex(i + 1)];
      const [y0, y1] = [points.getYAtUncheckedPointIndex(i), points.getYAtUncheckedPointIndex(i + 1)];
      ranges.set([Math.min(x0, x1), Math.min(y0, y1), 0, Math.max(x0, x1), Math.max(y0, y1), 0], 6 * i);
    }
    this.segments = RangeTree.createPacked(ranges);
  }

  /** Copies the points. `undefined` for fewer than two. */
  static create(points: LineStringPoints): SweepLineStringToFacetContext | undefined {
    const copy = GrowableXYZArray.create(points);
    return copy.length < 2 ? undefined : new SweepLineStringToFacetContext(copy);
  }

  /** Announces the pieces over a facet. Returns how many pairs of segments and edges were looked at. */
  projectToPolygon(
    polygon: GrowableXYZArray,
    announce: AnnounceDrapePanel,
    polyface: Polyface,
    facetIndex: number,
  ): number {
    const { low, high } = polygon.getRange();
    low.z = 0;
    high.z = 0;
    const segments = this.segments.findOverlapping({ low, high });
    const normal = Vector3d.createZero();
    if (segments.length === 0 || !PolygonOps.unitNormal(polygon, normal)) return segments.length;
    // Nothing can be dropped on a vertical facet.
    if (Math.abs(normal.z) <= Geometry.smallAngleRadians) return segments.length;
    segments.sort((a, b) => a - b);
    for (const segment of segments) this.projectSegment(segment, polygon, normal, announce, polyface, facetIndex);
    return segments.length * polygon.length;
  }

  private projectSegment(
    segment: number,
    polygon: GrowableXYZArray,
    normal: Vector3d,
    announce: AnnounceDrapePanel,
    polyface: Polyface,
    facetIndex: number,
  ): void {
    const { points } = this;
    const start = points.getPoint3dAtUncheckedPointIndex(segment);
    const end = points.getPoint3dAtUncheckedPointIndex(segment + 1);
    const interval = clipToPolygonXY(start, end, polygon, Math.sign(normal.z));
    if (!interval) return;
    const base = polygon.getPoint3dAtUncheckedPointIndex(0);
    const drop = ({ x, y }: Point3d) =>
      base.plusXYZ(x - base.x, y - base.y, -((x - base.x) * normal.x + (y - base.y) * normal.y) / normal.z);
    const announcePanel = (fraction0: number, fraction1: number) => {
      const [a, b] = [start.interpolate(fraction0, end), start.interpolate(fraction1, end)];
      const [shadowA, shadowB] = [drop(a), drop(b)];
      const [touchesA, touchesB] = [a.isAlmostEqual(shadowA), b.isAlmostEqual(shadowB)];
      const args = [points, segment, polyface, facetIndex] as const;
      if (touchesA === touchesB) announce(...args, [a, b, shadowB, shadowA], 3, 2);
      else if (touchesA) announce(...args, [shadowA, b, shadowB], 0, 2);
      else announce(...args, [a, shadowB, shadowA], 2, 1);
    };
    const [fraction0, fraction1] = interval;
    const [height0, height1] = interval.map((fraction) => {
      const point = start.interpolate(fraction, end);
      return point.z - drop(point).z;
    });
    if (Math.min(Math.abs(height0), Math.abs(height1)) > Geometry.smallMetricDistance && height0 * height1 < 0) {
      // The segment passes through the facet.
      const crossing = Geometry.interpolate(fraction0, height0 / (height0 - height1), fraction1);
      announcePanel(fraction0, crossing);
      announcePanel(crossing, fraction1);
    } else {
      announcePanel(fraction0, fraction1);
    }
  }
}

/**
 * The fractions between which a segment is in a convex polygon, as seen from above.
 * @param direction 1 for a polygon that is counterclockwise from above, -1 for the others
 */
function clipToPolygonXY(
  start: Point3d,
  end: Point3d,
  polygon: GrowableXYZArray,
  direction: number,
): [number, number] | undefined {
  let low = 0;
  let high = 1;
  const count = polygon.length;
  for (let i = 0; i < count; i++) {
    const next = i + 1 < count ? i + 1 : 0;
    const [x, y] = [polygon.getXAtUncheckedPointIndex(i), polygon.getYAtUncheckedPointIndex(i)];
    const ux = polygon.getXAtUncheckedPointIndex(next) - x;
    const uy = polygon.getYAtUncheckedPointIndex(next) - y;
    const length = Geometry.hypotenuseXY(ux, uy);
    if (length === 0) continue;
    const scale = direction / length;
    const inside0 = scale * Geometry.crossProductXYXY(ux, uy, start.x - x, start.y - y);
    const inside1 = scale * Geometry.crossProductXYXY(ux, uy, end.x - x, end.y - y);
    if (Math.max(inside0, inside1) < -Geometry.smallMetricDistance) return undefined;
    if (Math.min(inside0, inside1) >= -Geometry.smallMetricDistance) continue;
    const crossing = inside0 / (inside0 - inside1);
    if (inside0 < inside1) low = Math.max(low, crossing);
    else high = Math.min(high, crossing);
  }
  return (high - low) * start.distanceXY(end) > Geometry.smallMetricDistance ? [low, high] : undefined;
}

// Whole meshes

/** Announces the pieces of a line string over each facet of a mesh, facet by facet. */
export function announceSweepLinestringToConvexPolyfaceXY(
  linestringPoints: LineStringPoints,
  polyface: Polyface,
  announce: AnnounceDrapePanel,
): void {
  const context = SweepLineStringToFacetContext.create(linestringPoints);
  if (!context) return;
  const visitor = polyface.createVisitor(0);
  while (visitor.moveToNextFacet()) {
    context.projectToPolygon(visitor.point, announce, polyface, visitor.currentReadIndex());
  }
}

/** How much work an asynchronous sweep does before it lets others go on, and how often the last one did. */
export const sweepProgress = { asyncWorkLimit: 100_000, awaitBlockCount: 0 };

/** Goes on with a sweep until it has done its share of work. Returns 0 when no facet is left that takes any. */
export async function continueAnnounceSweepLinestringToConvexPolyfaceXY(
  context: SweepLineStringToFacetContext,
  polyface: Polyface,
  visitor: PolyfaceVisitor,
  announce: AnnounceDrapePanel,
): Promise<number> {
  let work = 0;
  while (work < sweepProgress.asyncWorkLimit && visitor.moveToNextFacet()) {
    work += context.projectToPolygon(visitor.point, announce, polyface, visitor.currentReadIndex());
  }
  return work;
}

/** The same as `announceSweepLinestringToConvexPolyfaceXY`, in blocks between which others can go on. Returns the work. */
export async function asyncAnnounceSweepLinestringToConvexPolyfaceXY(
  linestringPoints: LineStringPoints,
  polyface: Polyface,
  announce: AnnounceDrapePanel,
): Promise<number> {
  const context = SweepLineStringToFacetContext.create(linestringPoints);
  sweepProgress.awaitBlockCount = 0;
  let total = 0;
  if (!context) return total;
  const visitor = polyface.createVisitor(0);
  for (;;) {
    const work = await continueAnnounceSweepLinestringToConvexPolyfaceXY(context, polyface, visitor, announce);
    if (work === 0) return total;
    total += work;
    sweepProgress.awaitBlockCount++;
    await new Promise((resolve) => setTimeout(resolve, 0));
  }
}

/** The surface between a line string and its shadow on a mesh. */
export function sweepLineStringToFacetsXYReturnSweptFacets(
  linestringPoints: LineStringPoints,
  polyface: Polyface,
): IndexedPolyface {
  const builder = PolyfaceBuilderBase.create();
  announceSweepLinestringToConvexPolyfaceXY(linestringPoints, polyface, (_line, _segment, _mesh, _facet, points) => {
    if (points.length === 4) builder.addQuadFacet(points);
    else if (points.length === 3) builder.addTriangleFacet(points);
  });
  return builder.claimPolyface(true);
}

/** The shadow of a line string on a mesh, joined to chains. */
export async function asyncSweepLinestringToFacetsXYReturnChains(
  linestringPoints: LineStringPoints,
  polyface: Polyface,
): Promise<LineString3d[]> {
  const pieces = new PieceSet();
  await asyncAnnounceSweepLinestringToConvexPolyfaceXY(
    linestringPoints,
    polyface,
    (_line, segment, _mesh, _facet, points, indexA, indexB) => pieces.add(segment, points[indexA], points[indexB]),
  );
  return pieces.joinToChains();
}

/** How to drop a line string on facets of any direction. */
export class SweepLineStringToFacetsOptions {
  /** The direction in which the line string moves, either way. */
  readonly vectorToEye: Vector3d;
  /** How far a facet seen from the side may be turned. */
  readonly sideAngle: Angle;
  /** Whether to join pieces to chains. */
  readonly assembleChains: boolean;
  readonly collectOnForwardFacets: boolean;
  readonly collectOnSideFacets: boolean;
  readonly collectOnRearFacets: boolean;

  private constructor(
    vectorToEye: Vector3d,
    sideAngle: Angle,
    assembleChains: boolean,
    collectOnForwardFacets: boolean,
    collectOnSideFacets: boolean,
    collectOnRearFacets: boolean,
  ) {
    this.vectorToEye = vectorToEye;
    this.sideAngle = sideAngle;
    this.assembleChains = assembleChains;
    this.collectOnForwardFacets = collectOnForwardFacets;
    this.collectOnSideFacets = collectOnSideFacets;
    this.collectOnRearFacets = collectOnRearFacets;
  }

  static create(
    vectorToEye: Vector3d = Vector3d.unitZ(),
    sideAngle: Angle = Angle.createSmallAngle(),
    assembleChains: boolean = true,
    collectOnForwardFacets: boolean = true,
    collectOnSideFacets: boolean = true,
    collectOnRearFacets: boolean = true,
  ): SweepLineStringToFacetsOptions {
    return new SweepLineStringToFacetsOptions(
      vectorToEye.clone(),
      sideAngle.clone(),
      assembleChains,
      collectOnForwardFacets,
      collectOnSideFacets,
      collectOnRearFacets,
    );
  }

  /** Whether facets with this unit normal are wanted. */
  collectFromThisFacetNormal(facetNormal: Vector3d): boolean {
    const sine = this.vectorToEye.normalize()?.dotProduct(facetNormal) ?? 0;
    if (Math.abs(sine) <= Math.sin(Math.abs(this.sideAngle.radians))) return this.collectOnSideFacets;
    return sine > 0 ? this.collectOnForwardFacets : this.collectOnRearFacets;
  }
}

/** The lines in which the surface that a moving line string leaves behind meets a mesh. */
export function sweepLineStringToFacets(
  linestringPoints: LineStringPoints,
  polyface: Polyface,
  options: SweepLineStringToFacetsOptions = SweepLineStringToFacetsOptions.create(),
): (LineSegment3d | LineString3d)[] {
  // In this frame, the line string moves along z.
  const frame = Transform.createOriginAndMatrix(
    undefined,
    Matrix3d.createRigidHeadsUp(options.vectorToEye, AxisOrder.ZXY),
  );
  const points = GrowableXYZArray.create(linestringPoints);
  points.tryTransformInverseInPlace(frame);
  const context = SweepLineStringToFacetContext.create(points);
  const pieces = new PieceSet();
  if (!context) return [];
  const visitor = polyface.createVisitor(0);
  const polygon = new GrowableXYZArray();
  const facetNormal = Vector3d.createZero();
  const add: AnnounceDrapePanel = (_line, segment, _mesh, _facet, panel, indexA, indexB) =>
    pieces.add(segment, frame.multiplyPoint3d(panel[indexA]), frame.multiplyPoint3d(panel[indexB]));
  while (visitor.moveToNextFacet()) {
    if (!PolygonOps.unitNormal(visitor.point, facetNormal)) continue;
    if (!options.collectFromThisFacetNormal(facetNormal)) continue;
    visitor.point.clone(polygon);
    polygon.tryTransformInverseInPlace(frame);
    if (Math.abs(frame.matrix.columnZ().dotProduct(facetNormal)) > Geometry.smallAngleRadians) {
      context.projectToPolygon(polygon, add, polyface, visitor.currentReadIndex());
    } else {
      addLinesOnSideFacet(points, polygon, (segment, start, end) =>
        pieces.add(segment, frame.multiplyPoint3d(start), frame.multiplyPoint3d(end)),
      );
    }
  }
  return options.assembleChains ? pieces.joinToChains() : pieces.toSegments();
}

/** The lines that a line string leaves on facets of every direction when it moves up and down. */
export function sweepLinestringToFacetsXYReturnLines(
  linestringPoints: LineStringPoints,
  polyface: Polyface,
): (LineSegment3d | LineString3d)[] {
  const sideAngle = Angle.createSmallAngle();
  const options = SweepLineStringToFacetsOptions.create(Vector3d.unitZ(), sideAngle, false, true, true, true);
  return sweepLineStringToFacets(linestringPoints, polyface, options);
}

/** On a vertical facet, a line string leaves a vertical line wherever it passes through. */
function addLinesOnSideFacet(
  points: GrowableXYZArray,
  polygon: GrowableXYZArray,
  add: (segment: number, start: Point3d, end: Point3d) => void,
): void {
  for (let segment = 0; segment + 1 < points.length; segment++) {
    const start = points.getPoint3dAtUncheckedPointIndex(segment);
    const end = points.getPoint3dAtUncheckedPointIndex(segment + 1);
    const [ux, uy] = [end.x - start.x, end.y - start.y];
    const length = Geometry.hypotenuseXY(ux, uy);
    if (length === 0) continue;
    const altitudes = Array.from(
      polygon,
      (corner) => Geometry.crossProductXYXY(ux, uy, corner.x - start.x, corner.y - start.y) / length,
    );
    const crossings: Point3d[] = [];
    for (let i = 0; i < polygon.length; i++) {
      const next = i + 1 < polygon.length ? i + 1 : 0;
      const [a, b] = [altitudes[i], altitudes[next]];
      if (a > 0 === b > 0) continue;
      crossings.push(polygon.interpolateUncheckedIndexIndex(i, a / (a - b), next));
    }
    const [first, last] = crossings;
    if (!first || !last || first.isAlmostEqual(last)) continue;
    const along = Geometry.dotProductXYXY(ux, uy, first.x - start.x, first.y - start.y) / length;
    if (along >= -Geometry.smallMetricDistance && along <= length + Geometry.smallMetricDistance) {
      add(segment, first, last);
    }
  }
}

/** Pieces of the shadow of a line string. One along the edge between two facets comes from both, and counts once. */
class PieceSet {
  private readonly pieces = new Map<number, { start: Point3d; end: Point3d }[]>();

  add(segment: number, start: Point3d, end: Point3d): void {
    const others = this.pieces.get(segment);
    if (!others) this.pieces.set(segment, [{ start, end }]);
    else if (!others.some((other) => other.start.isAlmostEqual(start) && other.end.isAlmostEqual(end))) {
      others.push({ start, end });
    }
  }

  toSegments(): LineSegment3d[] {
    return [...this.pieces.values()].flat().map(({ start, end }) => LineSegment3d.create(start, end));
  }

  joinToChains(): LineString3d[] {
    const chains = ChainMergeContext.create();
    for (const { start, end } of [...this.pieces.values()].flat()) chains.addSegment(start, end);
    chains.clusterAndMergeVerticesXYZ();
    return chains.collectMaximalChains();
  }
}
