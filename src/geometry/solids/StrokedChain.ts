import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveChain } from "#geometry/curves/chains/CurveChain.ts";
import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { alignLoops, listEdges, listPlaces, untangleLoops } from "./alignLoops.ts";

/**
 * A chain of curves as a polyline along which strips of facets can run.
 *
 * The facets meet at corners. Where the chain bends sharply, two corners share a vertex: one with the direction in which
 * the chain arrives, one with that in which it goes on. So facets are shaded smoothly along curves, and edges stay sharp.
 */
export class StrokedChain {
  /** x, y and z of each vertex. A closed chain doesn't repeat the first one. */
  readonly coordinates: number[] = [];
  /** For each corner its vertex. A closed chain has a corner at its first vertex also at the end. */
  readonly corners: number[] = [];
  /** x, y and z of the direction at each corner, of any length; `undefined` when none were asked for. */
  readonly tangents: number[] | undefined;
  isClosed = false;

  constructor(needTangents: boolean) {
    this.tangents = needTangents ? [] : undefined;
  }

  get vertexCount(): number {
    return this.coordinates.length / 3;
  }

  /** The strokes that the options ask for. A loop is closed even if its curves leave a gap. */
  static create(chain: CurveChain, options?: StrokeOptions): StrokedChain {
    const strokes = new StrokedChain(options?.needNormals === true);
    for (const curve of listCurves(chain)) strokes.addCurve(curve, options);
    strokes.finish(chain instanceof Loop);
    return strokes;
  }

  /** A polyline with a bend at each point. */
  static createFromPolyline(points: LineString3d, needTangents: boolean): StrokedChain {
    const strokes = new StrokedChain(needTangents);
    strokes.addPolyline(points);
    strokes.finish(false);
    return strokes;
  }

  /** A closed polygon, whose first point may be repeated at the end. */
  static createFromPolygon(points: readonly XYAndZ[], needTangents: boolean): StrokedChain {
    const strokes = new StrokedChain(needTangents);
    strokes.addPolyline(LineString3d.createPoints(points));
    strokes.finish(true);
    return strokes;
  }

  /**
   * Strokes chains so that all have the same corners, as many as the finest of them needs. `undefined` when they are open and
   * their numbers of curves differ.
   */
  static createMatching(chains: readonly CurveChain[], options?: StrokeOptions): StrokedChain[] | undefined {
    const mustClose = chains.every((chain) => chain instanceof Loop || chain.isPhysicallyClosedCurve());
    let curves: (readonly CurvePrimitive[])[] = chains.map(listCurves);
    if (curves.some(({ length }) => length === 0)) return undefined;
    if (mustClose && !chains.every((chain) => chain.isPhysicallyClosedCurve())) curves = curves.map(closeGap);
    const areMatching = mustClose ? areAlike : haveFewCommonStrokes;
    if (!areMatching(curves)) curves = curves.map((list) => list.flatMap(listEdges));
    if (mustClose && areMatching(curves)) curves = untangleLoops(curves);
    if (mustClose && !areMatching(curves)) curves = cutAlike(alignLoops(curves));
    if (!haveSameLength(curves)) return undefined;
    const strokeCounts = curves[0].map((_, i) =>
      countMatchingStrokes(
        curves.map((list) => list[i]),
        options,
      ),
    );
    return curves.map((list) => {
      const strokes = new StrokedChain(options?.needNormals === true);
      for (const [i, curve] of list.entries()) strokes.addCurveAtFractions(curve, strokeCounts[i]);
      strokes.finish(mustClose, true);
      return strokes;
    });
  }

  private addCurve(curve: CurvePrimitive, options?: StrokeOptions): void {
    if (curve instanceof LineString3d && !options?.hasMaxEdgeLength) {
      this.addPolyline(curve);
      return;
    }
    const strokes = LineString3d.createForStrokes(0, this.tangents ? tangentOptions : undefined);
    curve.emitStrokes(strokes, options);
    const { packedPoints: points, packedDerivatives: derivatives } = strokes;
    if (isStraight(curve) || derivatives?.length !== points.length) {
      this.addPolyline(strokes);
      return;
    }
    const xyz = points.float64Data;
    const uvw = derivatives.float64Data;
    for (let i = 0; i < points.float64Length; i += 3) {
      const vertex =
        i === 0 ? this.findOrAddVertex(xyz[0], xyz[1], xyz[2]) : this.addVertex(xyz[i], xyz[i + 1], xyz[i + 2]);
      this.addCorner(vertex, uvw[i], uvw[i + 1], uvw[i + 2]);
    }
  }

  private addPolyline(points: LineString3d): void {
    const { float64Data: xyz, float64Length: end } = points.packedPoints;
    if (end === 0) return;
    let vertex = this.findOrAddVertex(xyz[0], xyz[1], xyz[2]);
    if (!this.tangents && this.corners.at(-1) !== vertex) this.corners.push(vertex);
    for (let i = 3; i < end; i += 3) {
      const next = this.findOrAddVertex(xyz[i], xyz[i + 1], xyz[i + 2]);
      if (next === vertex) continue;
      this.addStraightEdge(vertex, next);
      vertex = next;
    }
  }

  private addStraightEdge(from: number, to: number): void {
    if (!this.tangents) {
      this.corners.push(to);
      return;
    }
    const xyz = this.coordinates;
    const x = xyz[3 * to] - xyz[3 * from];
    const y = xyz[3 * to + 1] - xyz[3 * from + 1];
    const z = xyz[3 * to + 2] - xyz[3 * from + 2];
    this.pushCorner(from, x, y, z);
    this.pushCorner(to, x, y, z);
  }

  /** Adds two corners for each stroke, and vertices even where they coincide: so their numbers depend on nothing else. */
  private addCurveAtFractions(curve: CurvePrimitive, strokeCount: number): void {
    const ray = Ray3d.createZero();
    const { origin, direction } = ray;
    const isPolyline = isStraight(curve);
    curve.fractionToPointAndDerivative(0, ray);
    let vertex = this.vertexCount > 0 ? this.vertexCount - 1 : this.addVertex(origin.x, origin.y, origin.z);
    if (!this.tangents && this.corners.length === 0) this.corners.push(vertex);
    for (let i = 1; i <= strokeCount; i++) {
      const start = vertex;
      const { x, y, z } = direction;
      curve.fractionToPointAndDerivative(i / strokeCount, ray);
      vertex = this.addVertex(origin.x, origin.y, origin.z);
      if (isPolyline || !this.tangents) {
        this.addStraightEdge(start, vertex);
      } else {
        this.pushCorner(start, x, y, z);
        this.pushCorner(vertex, direction.x, direction.y, direction.z);
      }
    }
  }

  private addVertex(x: number, y: number, z: number): number {
    this.coordinates.push(x, y, z);
    return this.vertexCount - 1;
  }

  /** The last vertex if the point is there. */
  private findOrAddVertex(x: number, y: number, z: number): number {
    const { coordinates } = this;
    const end = coordinates.length;
    if (end > 0 && isSamePoint(coordinates, end - 3, x, y, z)) return end / 3 - 1;
    return this.addVertex(x, y, z);
  }

  /** One corner is enough where the chain goes on in the same direction. */
  private addCorner(vertex: number, x: number, y: number, z: number): void {
    const { corners, tangents } = this;
    if (corners.at(-1) === vertex && (!tangents || isSameDirection(tangents, x, y, z))) return;
    this.pushCorner(vertex, x, y, z);
  }

  private pushCorner(vertex: number, x: number, y: number, z: number): void {
    this.corners.push(vertex);
    this.tangents?.push(x, y, z);
  }

  private finish(mustClose: boolean, keepAll: boolean = false): void {
    const { coordinates, corners, tangents } = this;
    const last = this.vertexCount - 1;
    if (last < 1) return;
    if (keepAll ? mustClose : isSamePoint(coordinates, 3 * last, coordinates[0], coordinates[1], coordinates[2])) {
      coordinates.length -= 3;
      for (let i = corners.length - 1; corners[i] === last; i--) corners[i] = 0;
      this.isClosed = true;
    } else if (mustClose) {
      this.addStraightEdge(last, 0);
      this.isClosed = true;
    }
    if (tangents) tangents.length = 3 * corners.length;
  }

  /** The points of the polyline; of a closed one also the first at the end. */
  getClosedPoints(): GrowableXYZArray {
    const points = new GrowableXYZArray(this.vertexCount + 1);
    points.pushFrom(this.coordinates);
    if (this.isClosed) points.pushWrap(1);
    return points;
  }

  /** The length of the polyline up to each corner. */
  getCornerDistances(): number[] {
    const { coordinates: xyz, corners } = this;
    const distances = [0];
    for (let i = 1; i < corners.length; i++) {
      const a = 3 * corners[i - 1];
      const b = 3 * corners[i];
      const length = Geometry.distanceXYZXYZ(xyz[a], xyz[a + 1], xyz[a + 2], xyz[b], xyz[b + 1], xyz[b + 2]);
      distances.push(distances[i - 1] + length);
    }
    return distances;
  }
}

/**
 * The chains of a curve or collection, those that bound one region together in one list. Curves that belong to no chain
 * count as paths.
 */
export function listChains(curves: AnyCurve): CurveChain[][] {
  if (curves instanceof CurvePrimitive) return [[wrapCurve(curves)]];
  if (curves instanceof CurveChain) return [[curves]];
  if (curves.curveCollectionType === "parityRegion")
    return [curves.children.flatMap((loop) => listChains(loop).flat())];
  return curves.children.flatMap(listChains);
}

function wrapCurve(curve: CurvePrimitive): CurveChain {
  return curve.isPhysicallyClosedCurve() ? Loop.create(curve) : Path.create(curve);
}

function haveSameLength(lists: readonly (readonly unknown[])[]): boolean {
  return lists.every(({ length }) => length === lists[0].length);
}

/** Adds the edge from the end to the start, whether it has a length or not. */
function closeGap(curves: readonly CurvePrimitive[]): CurvePrimitive[] {
  return [...curves, LineSegment3d.create(curves[curves.length - 1].endPoint(), curves[0].startPoint())];
}

/** Line strings get up to so many times as many strokes as they have edges. */
const maxMultiple = 8;
/** Fractions of lengths that differ by less are the same. */
const fractionTolerance = 1e-6;

/** Cuts the curves of all lists where one of any list ends, by fractions of the lengths of the lists. */
function cutAlike(lists: readonly (readonly CurvePrimitive[])[]): CurvePrimitive[][] {
  const places = lists.map(listPlaces);
  const cuts: number[] = [];
  for (const place of places.flat().sort((a, b) => a - b))
    if (!(place - cuts[cuts.length - 1] <= fractionTolerance)) cuts.push(place);
  return lists.map((curves, list) => {
    const starts = places[list];
    let i = 0;
    return cuts.slice(1).map((end, k) => {
      const middle = (cuts[k] + end) / 2;
      while (i + 1 < curves.length && starts[i + 1] < middle) i++;
      const toFraction = (cut: number) => {
        if (cut - starts[i] <= fractionTolerance) return 0;
        return starts[i + 1] - cut <= fractionTolerance ? 1 : (cut - starts[i]) / (starts[i + 1] - starts[i]);
      };
      return curves[i].clonePartialCurve(toFraction(cuts[k]), toFraction(end)) ?? curves[i];
    });
  });
}

function listCurves(chain: CurveChain): CurvePrimitive[] {
  return chain.collectCurvePrimitives([], true);
}

function isStraight(curve: CurvePrimitive): curve is LineSegment3d | LineString3d {
  return curve instanceof LineSegment3d || curve instanceof LineString3d;
}

/** As many strokes as the finest curve needs, and a multiple of the segments of each line string. */
function countMatchingStrokes(curves: readonly CurvePrimitive[], options?: StrokeOptions): number {
  let unit = 1;
  let count = 1;
  for (const curve of curves) {
    if (isStraight(curve)) unit = leastCommonMultiple(unit, curve instanceof LineString3d ? curve.numEdges() : 1);
    count = Math.max(count, curve.computeStrokeCountForOptions(options));
  }
  return unit * Math.ceil(count / unit);
}

/** Whether lists have as many curves, of which those that correspond are curved or have as many edges. */
function areAlike(lists: readonly (readonly CurvePrimitive[])[]): boolean {
  return (
    haveSameLength(lists) &&
    lists.every((list) => list.every((curve, i) => countEdges(curve) === countEdges(lists[0][i])))
  );
}

/** Whether lists have as many curves, and line strings needn't be divided into many more strokes than they have edges. */
function haveFewCommonStrokes(lists: readonly (readonly CurvePrimitive[])[]): boolean {
  if (!haveSameLength(lists)) return false;
  return lists[0].every((_, i) => {
    const counts = lists.map((list) => countEdges(list[i]) || 1);
    return counts.reduce(leastCommonMultiple) <= maxMultiple * Math.max(...counts);
  });
}

/** 0 for what isn't straight. */
function countEdges(curve: CurvePrimitive): number {
  return curve instanceof LineString3d ? curve.numEdges() : curve instanceof LineSegment3d ? 1 : 0;
}

function leastCommonMultiple(a: number, b: number): number {
  let divisor = Math.max(1, a);
  let rest = Math.max(1, b);
  const product = divisor * rest;
  while (rest > 0) [divisor, rest] = [rest, divisor % rest];
  return product / divisor;
}

function isSamePoint(xyz: readonly number[], i: number, x: number, y: number, z: number): boolean {
  return (
    Geometry.isSameCoordinate(xyz[i], x) &&
    Geometry.isSameCoordinate(xyz[i + 1], y) &&
    Geometry.isSameCoordinate(xyz[i + 2], z)
  );
}

/** Whether the last tangent has the same direction, within a hundredth of a degree. */
function isSameDirection(tangents: readonly number[], x: number, y: number, z: number): boolean {
  const [u, v, w] = tangents.slice(-3);
  const dot = u * x + v * y + w * z;
  return dot > 0 && dot * dot >= (1 - 3e-8) * (u * u + v * v + w * w) * (x * x + y * y + z * z);
}

const tangentOptions = StrokeOptions.createForCurves();
tangentOptions.needNormals = true;
