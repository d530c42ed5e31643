import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { type AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { MomentData } from "#geometry/frames/MomentData.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceBuilderBase } from "#geometry/mesh/PolyfaceBuilderBase.ts";
import type { HalfEdge } from "#geometry/topology/HalfEdge.ts";
import type { HalfEdgeGraph } from "#geometry/topology/HalfEdgeGraph.ts";
import { HalfEdgeGraphOps } from "#geometry/topology/HalfEdgeGraphOps.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import { directCreateFaceLoopFromCoordinates, type LoopData } from "#geometry/topology/loopsFromCoordinates.ts";
import { Triangulator } from "#geometry/topology/Triangulator.ts";
import { consolidateAdjacentPrimitives } from "./consolidateAdjacentPrimitives.ts";
import { constructCurveXYOffset } from "./constructCurveXYOffset.ts";
import { extractRegions } from "./extractRegions.ts";
import { areEdgesDiametric, getEdgeGeometry, healSplitEdgeAndCurve, isHealableEdgeOrNullFace } from "./healEdges.ts";
import { joinNestedComponents } from "./joinNestedComponents.ts";
import { type LoopSet, listLoops } from "./listLoops.ts";
import { RegionMomentsXY } from "./RegionMomentsXY.ts";
import { type ClassifiedGraph, type RegionInput, RegionOpsFaceToFaceSearch } from "./RegionOpsFaceToFaceSearch.ts";
import { RegionBinaryOpType, RegionGroupOpType } from "./RegionOpTypes.ts";
import { cloneCurvesWithXYSplits, splitToPathsBetweenBreaks } from "./splitCurves.ts";
import type { AnyRegion } from "./uniteRegions.ts";

/** Curves, points and arrays of them at any depth. */
export type CurvesAndPoints = GeometryQuery | Point3d | GrowableXYZArray | readonly CurvesAndPoints[];

/**
 * Operations on planar regions as seen in the xy plane. Heights go along, but decide nothing. Move regions of another plane
 * there first.
 */
export const RegionOps = {
  /** Called with the graphs between the steps of polygon booleans. For debugging. */
  _graphCheckPointFunction: undefined as ((name: string, graph: HalfEdgeGraph) => void) | undefined,

  // Areas

  /** Positive for a counterclockwise loop. Holes are taken off, and what parts of a union share counts once. */
  computeXYArea(region: AnyRegion): number | undefined {
    return measureRegion(region)?.sums.weight();
  },

  /** The sums about the centroid, with the signed area as their weight. */
  computeXYAreaMoments(region: AnyRegion): MomentData | undefined {
    const moments = measureRegion(region);
    moments?.shiftOriginAndSumsToCentroidOfSums();
    return moments;
  },

  /** Returns how much the area of a box changes when its sides are off by half the distance. Never zero. */
  computeXYAreaTolerance(range: Range3d, distanceTolerance: number = Geometry.smallMetricDistance): number {
    if (distanceTolerance === 0) return smallestArea;
    const half = 0.5 * Math.abs(distanceTolerance);
    return half * (range.xLength() + range.yLength() + half);
  },

  /** The area below which a region is degenerate, whatever its size. Never zero. */
  computeMinimumArea(distanceTolerance: number = Geometry.smallMetricDistance): number {
    return Math.max(smallestArea, Math.PI * distanceTolerance * distanceTolerance);
  },

  // Booleans. The inside of a set of loops is what lies in an odd number of them.

  /** @param triangulate whether to divide the facets, which else may have any shape */
  polygonXYAreaIntersectLoopsToPolyface(
    loopsA: LoopSet,
    loopsB: LoopSet,
    triangulate: boolean = false,
  ): IndexedPolyface | undefined {
    return combinePolygons(loopsA, loopsB, (isInA, isInB) => isInA && isInB, triangulate);
  },

  polygonXYAreaUnionLoopsToPolyface(
    loopsA: LoopSet,
    loopsB: LoopSet,
    triangulate: boolean = false,
  ): IndexedPolyface | undefined {
    return combinePolygons(loopsA, loopsB, (isInA, isInB) => isInA || isInB, triangulate);
  },

  polygonXYAreaDifferenceLoopsToPolyface(
    loopsA: LoopSet,
    loopsB: LoopSet,
    triangulate: boolean = false,
  ): IndexedPolyface | undefined {
    return combinePolygons(loopsA, loopsB, (isInA, isInB) => isInA && !isInB, triangulate);
  },

  /**
   * Each operand is the union of its entries: regions, or sets of loops. Curves are stroked.
   * @returns `undefined` when nothing is left
   */
  polygonBooleanXYToPolyface(
    inputA: readonly RegionInput[],
    operation: RegionBinaryOpType,
    inputB: readonly RegionInput[],
    triangulate: boolean = false,
  ): IndexedPolyface | undefined {
    const result = combine(inputA.flatMap(strokeInput), operation, inputB.flatMap(strokeInput));
    if (!result) return undefined;
    joinNestedComponents(result.graph, result.nestedComponents);
    return RegionOps.finishGraphToPolyface(result.graph, triangulate);
  },

  /**
   * Like `polygonBooleanXYToPolyface`, with regions as the result. Curves stay curves.
   * @param inputB may be empty: then the union joins the entries of A
   */
  polygonBooleanXYToLoops(
    inputA: readonly RegionInput[],
    operation: RegionBinaryOpType,
    inputB: readonly RegionInput[],
  ): AnyRegion | undefined {
    const result = combine(inputA, operation, inputB);
    return result && extractRegions(result.graph, result);
  },

  /** A facet for each face that isn't `EXTERIOR`, or its triangles. `undefined` when there is none. */
  finishGraphToPolyface(graph: HalfEdgeGraph | undefined, triangulate: boolean): IndexedPolyface | undefined {
    if (!graph) return undefined;
    removeNullFaces(graph);
    if (triangulate) {
      Triangulator.triangulateAllPositiveAreaFaces(graph);
      Triangulator.flipTriangles(graph);
    }
    const mesh = PolyfaceBuilderBase.graphToPolyface(graph);
    return mesh.facetCount > 0 ? mesh : undefined;
  },

  /** Adds each loop of a set to a graph, and announces one of its half-edges. */
  addLoopsToGraph(graph: HalfEdgeGraph, data: LoopSet, announce: (graph: HalfEdgeGraph, seed: HalfEdge) => void): void {
    for (const loop of listLoops(data)) {
      const seed = directCreateFaceLoopFromCoordinates(graph, loop);
      if (seed) announce(graph, seed);
    }
  },

  /** Like `addLoopsToGraph`, with a mask and a tag on both sides of all edges. `undefined` when there is no loop. */
  addLoopsWithEdgeTagToGraph(
    graph: HalfEdgeGraph,
    data: LoopSet,
    mask: number,
    edgeTag: unknown,
  ): HalfEdge[] | undefined {
    const seeds: HalfEdge[] = [];
    RegionOps.addLoopsToGraph(graph, data, (_, seed) => {
      seed.setMaskAndEdgeTagAroundFace(mask, edgeTag, true);
      seeds.push(seed);
    });
    return seeds.length > 0 ? seeds : undefined;
  },

  /** How the members of a group combine for an operation. */
  convertToRegionGroupOpType(operation: RegionBinaryOpType): RegionGroupOpType {
    if (operation === RegionBinaryOpType.Parity) return RegionGroupOpType.Parity;
    return operation === RegionBinaryOpType.Intersection ? RegionGroupOpType.Intersection : RegionGroupOpType.Union;
  },

  // Edges of planar subdivisions, which follow curves

  getEdgeGeometry,
  areEdgesDiametric,
  isHealableEdgeOrNullFace,
  healSplitEdgeAndCurve,

  // Structure

  /** The only loop or region in a region that holds just one; else the region itself. */
  simplifyRegionType(region: AnyRegion): AnyRegion {
    if (region instanceof UnionRegion && region.children.length === 1) {
      return RegionOps.simplifyRegionType(region.children[0]);
    }
    return region instanceof ParityRegion && region.children.length === 1 ? region.children[0] : region;
  },

  /** Removes empty parts in place, and levels of the structure that hold a single part. `undefined` when all is empty. */
  simplifyRegion(region: AnyRegion): AnyRegion | undefined {
    if (region instanceof Loop) return region.children.length > 0 ? region : undefined;
    const children: AnyRegion[] = [];
    for (const child of region.children) {
      const simple = RegionOps.simplifyRegion(child);
      if (simple) children.push(simple);
    }
    region.children.length = 0;
    if (children.length < 2) return children.at(0);
    for (const child of children) region.tryAddChild(child);
    return region;
  },

  /**
   * Regions as they are, and a loop for each path or curve that closes. It shares their curves.
   * @param openCurves receives everything else
   */
  collectRegionsAndClosedPrimitives(
    curves: AnyCurve | readonly AnyCurve[],
    openCurves?: AnyCurve[],
    tolerance: number = Geometry.smallMetricDistance,
  ): AnyRegion[] {
    const regions: AnyRegion[] = [];
    const isClosed = (start: CurvePrimitive | undefined, end: CurvePrimitive | undefined) =>
      start !== undefined && end !== undefined && start.startPoint().isAlmostEqual(end.endPoint(), tolerance);
    for (const curve of curves instanceof GeometryQuery ? [curves] : curves) {
      if (curve instanceof Loop || curve instanceof ParityRegion || curve instanceof UnionRegion) regions.push(curve);
      else if (curve instanceof Path && isClosed(curve.children.at(0), curve.children.at(-1))) {
        regions.push(Loop.createArray([...curve.children]));
      } else if (curve instanceof CurvePrimitive && isClosed(curve, curve)) regions.push(Loop.create(curve));
      else openCurves?.push(curve);
    }
    return regions;
  },

  /** The box around everything, or around its image. */
  curveArrayRange(data: CurvesAndPoints, worldToLocal?: Transform): Range3d {
    const range = Range3d.createNull();
    if (data instanceof GeometryQuery) data.extendRange(range, worldToLocal);
    else if (data instanceof Point3d) range.extendPoint(data, worldToLocal);
    else if (data instanceof GrowableXYZArray) data.extendRange(range, worldToLocal);
    else if (Array.isArray(data)) {
      for (const item of data) range.extendRange(RegionOps.curveArrayRange(item, worldToLocal));
    }
    return range;
  },

  // Facets

  /**
   * The facets of a region in the xy plane: triangles, or convex facets as large as possible if the options want these.
   * `undefined` for a region without area.
   */
  facetRegionXY(region: AnyRegion, options?: StrokeOptions): IndexedPolyface | undefined {
    const inputs = strokeInput(region, options);
    const result = combine(inputs, RegionBinaryOpType.Union, []);
    if (!result) return undefined;
    const { graph } = result;
    joinNestedComponents(graph, result.nestedComponents);
    removeNullFaces(graph);
    // Where parts overlap, the edges of one are inside the other.
    for (const node of graph.allHalfEdges) {
      const isInside = !node.isMaskSet(HalfEdgeMask.EXTERIOR) && !node.edgeMate.isMaskSet(HalfEdgeMask.EXTERIOR);
      if (isInside) node.clearMask(HalfEdgeMask.BOUNDARY_EDGE);
    }
    Triangulator.triangulateAllPositiveAreaFaces(graph);
    Triangulator.flipTriangles(graph);
    if (options?.maximizeConvexFacets) HalfEdgeGraphOps.expandConvexFaces(graph, HalfEdgeMask.BOUNDARY_EDGE);
    const mesh = PolyfaceBuilderBase.graphToPolyface(graph, options);
    return mesh.facetCount > 0 ? mesh : undefined;
  },

  /** The points of each loop, stroked. The caller owns them. */
  strokeRegionComponent(component: Loop | ParityRegion, options?: StrokeOptions): GrowableXYZArray[] {
    const stroked = component.cloneStroked(options);
    return (stroked instanceof Loop ? [stroked] : stroked.children).flatMap(({ children: [curve] }) =>
      curve instanceof LineString3d ? curve.packedPoints : [],
    );
  },

  /**
   * Triangulates a polygon with its holes. Faces outside and in holes are `EXTERIOR`, and the polygon's own edges have
   * `BOUNDARY_EDGE`. `undefined` for one without area.
   */
  triangulateStrokedRegionComponent(polygon: readonly LoopData[]): HalfEdgeGraph | undefined {
    return Triangulator.createTriangulatedGraphFromLoops(polygon);
  },

  /**
   * Divides a polygon with its holes into convex polygons.
   * @param maximize false for triangles
   */
  convexDecomposePolygonXY(polygon: readonly LoopData[], maximize: boolean = true): GrowableXYZArray[] | undefined {
    const graph = RegionOps.triangulateStrokedRegionComponent(polygon);
    if (!graph) return undefined;
    if (maximize) HalfEdgeGraphOps.expandConvexFaces(graph);
    const pieces: GrowableXYZArray[] = [];
    graph.announceFaceLoops((_, face) => {
      if (face.isMaskSet(HalfEdgeMask.EXTERIOR)) return true;
      const points = new GrowableXYZArray();
      face.announceEdgesInFace(({ x, y, z }) => points.pushXYZ(x, y, z));
      pieces.push(points);
      return true;
    });
    return pieces;
  },

  // Curves

  cloneCurvesWithXYSplits,
  splitToPathsBetweenBreaks,
  consolidateAdjacentPrimitives,
  constructCurveXYOffset,

  /** The curves with segments in place of line strings. Others are not copied. */
  expandLineStrings(candidates: readonly CurvePrimitive[]): CurvePrimitive[] {
    return candidates.flatMap((curve) =>
      curve instanceof LineString3d ? curve.collectCurvePrimitives(undefined, true, true) : curve,
    );
  },

  /** Appends all curves of the candidates. For the options see `CurvePrimitive`. */
  collectCurvePrimitives(
    candidates: AnyCurve | readonly AnyCurve[],
    collectorArray: CurvePrimitive[] = [],
    smallestPossiblePrimitives: boolean = false,
    explodeLinestrings: boolean = false,
  ): CurvePrimitive[] {
    for (const candidate of candidates instanceof GeometryQuery ? [candidates] : candidates) {
      candidate.collectCurvePrimitives(collectorArray, smallestPossiblePrimitives, explodeLinestrings);
    }
    return collectorArray;
  },
};

/** What rounding makes of an area of zero stays below this. */
const smallestArea = 10 * Geometry.smallFloatingPoint;

function measureRegion(region: AnyRegion): MomentData | undefined {
  const overlaps =
    region instanceof UnionRegion &&
    region.children.some((child, i) => {
      const range = child.range();
      return region.children.some((other, k) => k > i && other.range().intersectsRangeXY(range));
    });
  const exact = overlaps ? RegionOps.polygonBooleanXYToLoops([region], RegionBinaryOpType.Union, []) : region;
  // Nothing is left of very narrow parts.
  return (exact ?? region).dispatchToGeometryHandler(new RegionMomentsXY());
}

function combinePolygons(
  loopsA: LoopSet,
  loopsB: LoopSet,
  isSelected: (isInA: boolean, isInB: boolean) => boolean,
  triangulate: boolean,
): IndexedPolyface | undefined {
  const graph = RegionOpsFaceToFaceSearch.doPolygonBoolean(
    loopsA,
    loopsB,
    isSelected,
    RegionOps._graphCheckPointFunction,
  );
  return RegionOps.finishGraphToPolyface(graph, triangulate);
}

function combine(
  inputA: readonly RegionInput[],
  operation: RegionBinaryOpType,
  inputB: readonly RegionInput[],
): ClassifiedGraph | undefined {
  return RegionOpsFaceToFaceSearch.doBinaryBooleanBetweenMultiLoopInputs(
    inputA,
    RegionGroupOpType.Union,
    operation,
    inputB,
    RegionGroupOpType.Union,
  );
}

/** Points in place of curves. A union becomes several members. */
function strokeInput(input: RegionInput, options?: StrokeOptions | number): RegionInput[] {
  if (!(input instanceof CurveCollection)) return [input];
  if (input instanceof UnionRegion) return input.children.flatMap((child) => strokeInput(child, options));
  return [RegionOps.strokeRegionComponent(input, typeof options === "object" ? options : undefined)];
}

/** Faces between edges on each other are no facets. */
function removeNullFaces(graph: HalfEdgeGraph): void {
  for (const node of graph.allHalfEdges) {
    if (node.isMaskSet(HalfEdgeMask.NULL_FACE)) node.setMask(HalfEdgeMask.EXTERIOR);
  }
}
