/*
 * Turns indexed facet lists into shapes with shared vertices, normals and edge visibility. A
 * polyface is first rewritten as such lists, then `createMeshShape` splits them at the zeros,
 * triangulates facet by facet and collects the result in `ShapeParts`. If a facet can't be
 * triangulated and there is no analysis data, `uncrossFacets` rewrites the whole mesh and the work
 * starts again. The remaining functions thin out a finished shape and place single points.
 */
import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { PolyfaceAuxData } from "#geometry/mesh/PolyfaceAuxData.ts";
import { computeNormal, createFan, triangulateFacet } from "#geometry/mesh/triangulateFacet.ts";
import { uncrossFacet } from "#geometry/mesh/uncrossFacet.ts";
import { createSurfaceShape, getSmoothAngle } from "./createSurfaceShape.ts";
import { ShapeParts } from "./prismShapes.ts";
import type { Matrix3x4, Shape } from "./Shape.ts";
import { createSurface, enclosesBody, measureSize, simplifySurface } from "./Surface.ts";

/**
 * @param pointIndex one more than the index of each point, negative where the edge to the next is hidden; 0 ends a facet
 * @param normalIndex for each entry of `pointIndex`
 * @param auxData results of an analysis, with an index for each corner of the facets
 * @returns `undefined` for indices that lead nowhere
 */
export function createMeshShape(
  points: Float64Array,
  pointIndex: readonly unknown[],
  normals?: Float64Array,
  normalIndex?: readonly unknown[],
  auxData?: PolyfaceAuxData,
): Shape | undefined {
  const parts = new ShapeParts();
  const pointCount = points.length / 3;
  // Maps a point and its normal, plus the analysis index if there is one, to a vertex. A point on
  // a sharp edge thus becomes several vertices.
  const vertices = new Map<number | string, number>();
  const auxOfVertex: number[] = [];
  let cornerCount = 0;
  // These are added before the facet normals, so entry i of this list is the shape's index for
  // given normal i.
  const ownNormals =
    normals &&
    Array.from({ length: normals.length / 3 }, (_, i) =>
      parts.addNormal(normals[3 * i], normals[3 * i + 1], normals[3 * i + 2]),
    );
  const facetNormals = new Map<number, number>();
  // Facets in one plane share their vertices.
  const addFacetNormal = ([x, y, z]: readonly number[]) => {
    // Components from -1 to 1 become whole numbers from 0 to 65536, which fit in 17 bits, so the
    // combined key stays exact in a double. The normal (0, 0, 1) gives 32768, 32768 and 65536.
    // Nearly equal normals that round alike use the first one's index.
    const round = (value: number) => Math.round((value + 1) * 2 ** 15);
    const key = (round(x) * 2 ** 17 + round(y)) * 2 ** 17 + round(z);
    const index = facetNormals.get(key) ?? parts.addNormal(x, y, z);
    facetNormals.set(key, index);
    return index;
  };
  const seenEdges = new Set<number>();
  const pointTriangles: number[] = [];
  let start = 0;
  // Runs one step past the end, so that a last facet without a closing 0 is handled too.
  for (let end = 0; end <= pointIndex.length; end++) {
    if (end < pointIndex.length && pointIndex[end] !== 0) continue;
    const facet = pointIndex.slice(start, end).map(Number);
    // A normal index of 0 looks up entry -1, which is `undefined`, and the corner falls back to
    // the facet's flat normal.
    const normalsOfFacet = normalIndex?.slice(start, end).map((index) => ownNormals?.[Math.abs(Number(index)) - 1]);
    start = end + 1;
    const firstCorner = cornerCount;
    // Counted before short facets are skipped, because the analysis indices run over the corners
    // of those facets too.
    cornerCount += facet.length;
    if (facet.length < 3) continue;
    const corners = facet.map((index) => Math.abs(index) - 1);
    // NaN fails both comparisons, so an entry that isn't a number also rejects the whole mesh.
    if (!corners.every((corner) => corner >= 0 && corner < pointCount)) return undefined;
    const flatNormal = computeNormal(points, corners);
    const facetNormal = addFacetNormal(flatNormal);
    const indices = corners.map((corner, i) => {
      const normal = normalsOfFacet?.[i] ?? facetNormal;
      const aux = auxData?.indices[firstCorner + i];
      // The numeric key is unique while normal indices stay below 2 ** 26. With a third part it
      // wouldn't fit in a number, hence the string.
      const key = aux === undefined ? corner * 2 ** 26 + normal : `${corner} ${normal} ${aux}`;
      let vertex = vertices.get(key);
      if (vertex === undefined) {
        // Pushed only together with a new vertex, which keeps this list in step with the vertices.
        if (aux !== undefined) auxOfVertex.push(aux);
        vertex = parts.addVertex(points[3 * corner], points[3 * corner + 1], points[3 * corner + 2], normal);
        vertices.set(key, vertex);
      }
      return vertex;
    });
    const codeOf = (from: number, to: number) => {
      // An edge that doesn't lead to the next corner is a diagonal from the triangulation. Hidden
      // edges return before they are recorded, so a neighbouring facet can still show the same
      // edge.
      if (to !== (from + 1) % facet.length || facet[from] < 0) return VxtlEdgeVisibility.Hidden;
      const [a, b] = [corners[from], corners[to]];
      // The same number in both directions: with 8 points, the edge between 2 and 5 gives 2 * 8 +
      // 5 = 21 either way.
      const edge = Math.min(a, b) * pointCount + Math.max(a, b);
      if (seenEdges.has(edge)) return VxtlEdgeVisibility.VisibleDuplicate;
      seenEdges.add(edge);
      return VxtlEdgeVisibility.Visible;
    };
    // With analysis data a fan has to do, since uncrossing makes new points that have no analysis
    // index.
    const triangles = triangulateFacet(points, corners, flatNormal) ?? (auxData && createFan(corners));
    if (!triangles) {
      // Starts over with the whole mesh and drops the parts collected so far. The normals can be
      // passed unchanged, because the new normal index still refers to them.
      const uncrossed = uncrossFacets(points, pointIndex, normalIndex);
      return createMeshShape(uncrossed.points, uncrossed.pointIndex, normals, uncrossed.normalIndex);
    }
    for (let i = 0; i < triangles.length; i += 3) {
      const [a, b, c] = [triangles[i], triangles[i + 1], triangles[i + 2]];
      parts.addTriangle(indices[a], indices[b], indices[c], codeOf(a, b), codeOf(b, c), codeOf(c, a));
      pointTriangles.push(corners[a], corners[b], corners[c]);
    }
  }
  // Closedness is judged by points, not vertices, because vertices at one point are split by their
  // normals: a cube has 24 vertices but 8 points.
  const shape = parts.toShape(enclosesBody(points, pointTriangles));
  return auxData ? { ...shape, analysis: { channels: auxData.channels, indexOfVertex: auxOfVertex } } : shape;
}

/** Edges are visible where the mesh says so. Without normals of its own, its facets are flat. */
export function createShapeOfPolyface(polyface: IndexedPolyface): Shape | undefined {
  const { data } = polyface;
  const pointIndex: number[] = [];
  const normalIndex: number[] = [];
  for (let facet = 0; facet < polyface.facetCount; facet++) {
    for (let i = polyface.facetIndex0(facet); i < polyface.facetIndex1(facet); i++) {
      // Adding one makes room for the sign: point 0 with a hidden edge becomes -1. A missing
      // normal becomes 0.
      pointIndex.push((data.pointIndex[i] + 1) * (data.edgeVisible[i] ? 1 : -1));
      normalIndex.push((data.normalIndex?.[i] ?? -1) + 1);
    }
    pointIndex.push(0);
    normalIndex.push(0);
  }
  // Cut to the points in use, since `createMeshShape` takes the number of points from the array's
  // length.
  const points = data.point.float64Data.slice(0, 3 * data.pointCount);
  const normals = data.normal?.float64Data.slice(0, 3 * data.normalCount);
  return createMeshShape(points, pointIndex, normals, data.normalIndex && normalIndex, data.auxData);
}

/**
 * The given points come first and unchanged, so old indices stay valid. Both index lists have the
 * same length, zeros included.
 */
interface FacetLists {
  readonly points: Float64Array;
  readonly pointIndex: readonly number[];
  readonly normalIndex: readonly number[] | undefined;
}

/** Replaces facets that cross themselves by triangles that cover what they enclose. The lists are those of `createMeshShape`. */
export function uncrossFacets(
  points: Float64Array,
  pointIndex: ArrayLike<unknown>,
  normalIndex?: ArrayLike<unknown>,
): FacetLists {
  const added: number[] = [];
  const newIndex: number[] = [];
  const newNormals: number[] = [];
  const addFacet = (facet: readonly number[], getNormal: (corner: number) => unknown) => {
    for (const [corner, index] of facet.entries()) {
      newIndex.push(index);
      // Without a normal index this pushes NaN, but then the list isn't returned.
      newNormals.push(Number(getNormal(corner)));
    }
    newIndex.push(0);
    newNormals.push(0);
  };
  let start = 0;
  for (let end = 0; end <= pointIndex.length; end++) {
    if (end < pointIndex.length && pointIndex[end] !== 0) continue;
    const first = start;
    start = end + 1;
    const facet = Array.from({ length: end - first }, (_, i) => Number(pointIndex[first + i]));
    const corners = facet.map((index) => Math.abs(index) - 1);
    // Facets that can be triangulated, and those with fewer than four corners, are kept with their
    // signs and normals. An empty one only adds another 0, which `createMeshShape` skips.
    if (facet.length < 4 || triangulateFacet(points, corners)) {
      addFacet(facet, (corner) => normalIndex?.[first + corner]);
      continue;
    }
    const polygons = uncrossFacet(points, corners)?.map((polygon) => polygon.flatMap((point) => point.toArray()));
    // If uncrossing gives no result, the facet's own corners are copied as a single polygon.
    for (const own of polygons ?? [corners.flatMap((corner) => [...points.subarray(3 * corner, 3 * corner + 3)])]) {
      const ownCorners = Array.from({ length: own.length / 3 }, (_, i) => i);
      // The one-based index of the polygon's first point, taken before its points are added. After
      // 8 given points and none added, it is 9.
      const offset = (points.length + added.length) / 3 + 1;
      added.push(...own);
      const place = Float64Array.from(own);
      const triangles = triangulateFacet(place, ownCorners) ?? createFan(ownCorners);
      for (let i = 0; i < triangles.length; i += 3) {
        const [a, b, c] = [triangles[i], triangles[i + 1], triangles[i + 2]];
        // Sides of the polygon are positive and diagonals negative. With four corners from 9 on, 3
        // to 0 gives 12, while 0 to 2 gives -9.
        const codeOf = (from: number, to: number) =>
          to === (from + 1) % ownCorners.length ? offset + from : -(offset + from);
        // New points don't match the old corners, so the whole facet takes the normal of its first
        // corner.
        addFacet([codeOf(a, b), codeOf(b, c), codeOf(c, a)], () => normalIndex?.[first]);
      }
    }
  }
  const all = new Float64Array(points.length + added.length);
  all.set(points);
  all.set(added, points.length);
  return { points: all, pointIndex: newIndex, normalIndex: normalIndex && newNormals };
}

/** The same shape with fewer triangles, off by at most the tolerance. */
export function simplifyShape(shape: Shape, tolerance: number): Shape {
  // The analysis refers to vertices by their position, which a simplified surface wouldn't keep.
  if (shape.analysis) return shape;
  const surface = createSurface(shape.points, shape.triangles);
  const fewer = simplifySurface(surface, tolerance);
  // Getting the same object back means that nothing was simplified, so the shape keeps its own
  // normals and edges.
  return fewer === surface ? shape : createSurfaceShape(fewer, getSmoothAngle(measureSize(shape.points) / tolerance));
}

/** One of the points, placed by a matrix. */
export function placePoint(points: Float64Array, index: number, m: Matrix3x4): Point3d {
  // The matrix is stored row by row, with the shift as the fourth number of each row.
  const [x, y, z] = [points[3 * index], points[3 * index + 1], points[3 * index + 2]];
  return Point3d.create(
    m[0] * x + m[1] * y + m[2] * z + m[3],
    m[4] * x + m[5] * y + m[6] * z + m[7],
    m[8] * x + m[9] * y + m[10] * z + m[11],
  );
}
