import { endOfPolyline, VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { NumberList } from "./NumberList.ts";
import type { LineShape, LineStart, Matrix3x4, Shape } from "./Shape.ts";
import { cofactorsOf, transformPoints } from "./Shape.ts";
import { briefArrays } from "./ShortArrays.ts";

/** Nearer to a side of a tile than this is on it, in metres: neighbours must agree who draws what lies there. */
export const tileSideSlack = 1e-6;

type Center = readonly [x: number, y: number, z: number];

/** One side of a tile that a shape reaches across. Inside is where sign × coordinate ≤ limit. */
interface Side {
  readonly axis: number;
  readonly sign: 1 | -1;
  readonly limit: number;
  /** How much farther cuts lie. */
  readonly overlap: number;
  /** Whether facets that lie in the side belong to the neighbour. */
  readonly dropsOwn: boolean;
}

// What `cutShape` has made so far.
const cutTriangles = new NumberList();
const cutEdges = new NumberList();
const cutSilhouettes = new NumberList();
/** The vertices that the triangles use. */
const usedVertices = new NumberList();

/**
 * The part of a shape that lies in a tile, placed in its coordinates. Cuts have no facets and no edges.
 * @param matrix from the shape's coordinates to those relative to `center`
 * @param elementRange around the whole element, which says who draws a facet that lies in a side
 * @param hem how far a hem reaches out and down from cuts, in metres: it covers gaps to a neighbour with other detail
 * @param overlap how far what is cut reaches into the next tile, in sizes of this one
 */
export function cutShape(
  shape: Shape,
  matrix: Matrix3x4,
  tileRange: Range3d,
  elementRange: Range3d,
  center: Center,
  hem = 0,
  overlap = 0,
): Shape {
  const placed = transformPoints(shape.points, matrix);
  const sides = findSides(placed, tileRange, elementRange, center, overlap);
  const { triangles, edges, silhouettes, normalOfVertex } = shape;
  const cutter = new Cutter(placed, sides);
  const turnedNormals = transformNormals(shape.normals, matrix);
  /** Below the surface, and as far outside. `along` is the side that the cut runs along. */
  const hangDown = (vertex: number, [alongX, alongY, alongZ]: readonly number[]) => {
    const at = 3 * normalOfVertex[cutter.sourceOf(vertex)];
    const [x, y, z] = [turnedNormals[at], turnedNormals[at + 1], turnedNormals[at + 2]];
    const down = -hem / (Math.hypot(x, y, z) || 1);
    const [outX, outY, outZ] = [alongY * z - alongZ * y, alongZ * x - alongX * z, alongX * y - alongY * x];
    const out = hem / (Math.hypot(outX, outY, outZ) || 1);
    return cutter.addBeside(vertex, x * down + outX * out, y * down + outY * out, z * down + outZ * out);
  };
  for (const list of [cutTriangles, cutEdges, cutSilhouettes]) list.clear();
  let silhouette = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const firstSilhouette = silhouette;
    for (let corner = 0; corner < 3; corner++) if (edges[i + corner] === VxtlEdgeVisibility.Silhouette) silhouette++;
    const [a, b, c] = [triangles[i], triangles[i + 1], triangles[i + 2]];
    const place = cutter.classify(a, b, c);
    if (place === "outside") continue;
    if (place === "inside") {
      cutTriangles.push(a);
      cutTriangles.push(b);
      cutTriangles.push(c);
      cutEdges.push(edges[i]);
      cutEdges.push(edges[i + 1]);
      cutEdges.push(edges[i + 2]);
      for (let pair = 2 * firstSilhouette; pair < 2 * silhouette; pair++) cutSilhouettes.push(silhouettes[pair]);
      continue;
    }
    const polygon = cutter.cut(a, b, c);
    if (!polygon) continue;
    if (hem > 0)
      for (const [corner, edge] of polygon.edges.entries()) {
        if (edge >= 0) continue;
        const [a, b] = [polygon.vertices[corner], polygon.vertices[(corner + 1) % polygon.vertices.length]];
        const along = cutter.getVector(a, b);
        const [c, d] = [hangDown(a, along), hangDown(b, along)];
        for (const vertex of [a, c, d, a, d, b]) {
          cutTriangles.push(vertex);
          cutEdges.push(VxtlEdgeVisibility.Hidden);
        }
      }
    // From the first corner to all others. Its edges know which one of the triangle they were part of.
    for (let corner = 1; corner + 1 < polygon.vertices.length; corner++) {
      cutTriangles.push(polygon.vertices[0]);
      cutTriangles.push(polygon.vertices[corner]);
      cutTriangles.push(polygon.vertices[corner + 1]);
      const isLast = corner + 2 === polygon.vertices.length;
      const sources = [
        corner === 1 ? polygon.edges[0] : -1,
        polygon.edges[corner],
        isLast ? polygon.edges[corner + 1] : -1,
      ];
      for (const source of sources) {
        const edge = source < 0 ? VxtlEdgeVisibility.Hidden : edges[i + source];
        cutEdges.push(edge);
        if (edge !== VxtlEdgeVisibility.Silhouette) continue;
        let pair = firstSilhouette;
        for (let before = 0; before < source; before++) if (edges[i + before] === VxtlEdgeVisibility.Silhouette) pair++;
        cutSilhouettes.push(silhouettes[2 * pair]);
        cutSilhouettes.push(silhouettes[2 * pair + 1]);
      }
    }
  }
  return {
    ...cutter.takeVertices(cutTriangles, normalOfVertex),
    normals: turnedNormals,
    edges: cutEdges.copyBytes(),
    silhouettes: cutSilhouettes.copyIndices(),
    // The neighbour shows what lies behind the cut.
    isClosed: shape.isClosed,
  };
}

/** The part of lines or points that lies in a tile, placed in its coordinates. */
export function cutLines(
  shape: LineShape,
  matrix: Matrix3x4,
  tileRange: Range3d,
  center: Center,
  wantsStarts = false,
): LineShape {
  const points = transformPoints(shape.points, matrix);
  const low = [tileRange.low.x - center[0], tileRange.low.y - center[1], tileRange.low.z - center[2]];
  const high = [tileRange.high.x - center[0], tileRange.high.y - center[1], tileRange.high.z - center[2]];
  const cutPoints: number[] = [];
  const lines: number[] = [];
  const starts: LineStart[] = [];
  let distance = 0;
  const isInside = (at: number) =>
    [0, 1, 2].every((axis) => points[at + axis] >= low[axis] && points[at + axis] < high[axis] + tileSideSlack);
  if (shape.isPoints) {
    for (const index of shape.lines)
      if (isInside(3 * index)) lines.push(cutPoints.push(...points.subarray(3 * index, 3 * index + 3)) / 3 - 1);
    return { points: briefArrays.copyFloats(cutPoints), lines: briefArrays.copyIndices(lines), isPoints: true };
  }
  let isOpen = false;
  const finish = () => {
    if (isOpen) lines.push(endOfPolyline);
    isOpen = false;
  };
  const addPoint = (a: number, b: number, fraction: number) => {
    for (let axis = 0; axis < 3; axis++)
      cutPoints.push(points[a + axis] + fraction * (points[b + axis] - points[a + axis]));
    lines.push(cutPoints.length / 3 - 1);
  };
  for (let i = 0; i + 1 < shape.lines.length; i++) {
    if (shape.lines[i] === endOfPolyline || shape.lines[i + 1] === endOfPolyline) {
      finish();
      distance = 0;
      continue;
    }
    const [a, b] = [3 * shape.lines[i], 3 * shape.lines[i + 1]];
    const start = distance;
    const length = wantsStarts ? distanceBetween(points, a, b) : 0;
    distance += length;
    let [from, to] = [0, 1];
    for (let axis = 0; axis < 3; axis++) {
      const place = points[a + axis];
      const step = points[b + axis] - place;
      if (step === 0) {
        if (place < low[axis] || place > high[axis]) to = -1;
        continue;
      }
      const [one, other] = [(low[axis] - place) / step, (high[axis] - place) / step];
      from = Math.max(from, Math.min(one, other));
      to = Math.min(to, Math.max(one, other));
    }
    if (from >= to) {
      finish();
      continue;
    }
    if (!isOpen || from > 0) {
      finish();
      const along = start + from * length;
      if (along > 0) starts.push([cutPoints.length / 3, along]);
      addPoint(a, b, from);
    }
    isOpen = true;
    addPoint(a, b, to);
    if (to < 1) finish();
  }
  finish();
  return { points: briefArrays.copyFloats(cutPoints), lines: briefArrays.copyIndices(lines), isPoints: false, starts };
}

function distanceBetween(points: Float64Array, a: number, b: number): number {
  return Math.hypot(points[b] - points[a], points[b + 1] - points[a + 1], points[b + 2] - points[a + 2]);
}

function transformNormals(normals: Float64Array, matrix: Matrix3x4): Float64Array {
  const c = cofactorsOf(matrix);
  const turned = briefArrays.createFloats(normals.length);
  for (let i = 0; i < normals.length; i += 3) {
    const [x, y, z] = [normals[i], normals[i + 1], normals[i + 2]];
    turned[i] = c[0] * x + c[1] * y + c[2] * z;
    turned[i + 1] = c[3] * x + c[4] * y + c[5] * z;
    turned[i + 2] = c[6] * x + c[7] * y + c[8] * z;
  }
  return turned;
}

function findSides(
  points: Float64Array,
  tile: Range3d,
  element: Range3d,
  center: Center,
  overlapShare: number,
): Side[] {
  const sides: Side[] = [];
  const tileEnds = [tile.low.x, tile.low.y, tile.low.z, tile.high.x, tile.high.y, tile.high.z];
  const elementHighs = [element.high.x, element.high.y, element.high.z];
  for (let axis = 0; axis < 3; axis++) {
    let low = Number.POSITIVE_INFINITY;
    let high = Number.NEGATIVE_INFINITY;
    for (let i = axis; i < points.length; i += 3) {
      if (points[i] < low) low = points[i];
      if (points[i] > high) high = points[i];
    }
    const start = tileEnds[axis] - center[axis];
    const end = tileEnds[axis + 3] - center[axis];
    const overlap = overlapShare * (end - start);
    if (low < start - tileSideSlack) sides.push({ axis, sign: -1, limit: -start, overlap, dropsOwn: false });
    const goesOn = elementHighs[axis] > tileEnds[axis + 3] + tileSideSlack;
    if (high > end + tileSideSlack || (goesOn && high > end - tileSideSlack))
      sides.push({ axis, sign: 1, limit: end, overlap, dropsOwn: goesOn });
  }
  return sides;
}

interface Polygon {
  readonly vertices: number[];
  /** For each vertex the edge of the triangle that the edge to the next vertex is part of; -1 for a cut. */
  readonly edges: number[];
}

/** Cuts triangles one by one, and keeps the points that cuts make. */
class Cutter {
  private readonly sides: readonly Side[];
  /** x, y, z of each, with room for more. */
  private points: Float64Array;
  private pointCount: number;
  /** For points that cuts made: the vertex whose normal they take. */
  private readonly normalSource: number[] = [];
  private readonly originalCount: number;
  /** Points on cut edges, by their two ends and the side: triangles that share the edge share the point. */
  private readonly cutPoints = new Map<number, number>();

  /** @param points may be changed */
  constructor(points: Float64Array, sides: readonly Side[]) {
    this.points = points;
    this.pointCount = points.length / 3;
    this.originalCount = this.pointCount;
    this.sides = sides;
  }

  /** Where a triangle lies, whose corners are no points that cuts made. */
  classify(a: number, b: number, c: number): "inside" | "outside" | "across" {
    const { points, sides } = this;
    let isCut = false;
    for (let i = 0; i < sides.length; i++) {
      const { axis, sign, limit, dropsOwn } = sides[i];
      const first = sign * points[3 * a + axis] - limit;
      const second = sign * points[3 * b + axis] - limit;
      const third = sign * points[3 * c + axis] - limit;
      const isBeyond = first > tileSideSlack || second > tileSideSlack || third > tileSideSlack;
      if (!isBeyond && !dropsOwn) continue;
      if (first >= -tileSideSlack && second >= -tileSideSlack && third >= -tileSideSlack) return "outside";
      isCut ||= isBeyond;
    }
    return isCut ? "across" : "inside";
  }

  /** `undefined` when nothing is left. */
  cut(a: number, b: number, c: number): Polygon | undefined {
    let polygon: Polygon = { vertices: [a, b, c], edges: [0, 1, 2] };
    for (const [index, side] of this.sides.entries()) {
      const cut = this.cutAt(polygon, side, index);
      if (!cut) return undefined;
      polygon = cut;
    }
    return polygon;
  }

  private cutAt(polygon: Polygon, side: Side, sideIndex: number): Polygon | undefined {
    const { vertices, edges } = polygon;
    const { points } = this;
    const { axis, sign, limit, overlap, dropsOwn } = side;
    const excess: number[] = [];
    let [least, most] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (let i = 0; i < vertices.length; i++) {
      const value = sign * points[3 * vertices[i] + axis] - limit;
      excess.push(value - overlap);
      if (value < least) least = value;
      if (value > most) most = value;
    }
    if (dropsOwn && least > -tileSideSlack) return undefined;
    if (most <= tileSideSlack) return polygon;
    if (least >= -tileSideSlack) return undefined;
    if (most <= overlap) return polygon;
    const result: Polygon = { vertices: [], edges: [] };
    for (let i = 0; i < vertices.length; i++) {
      const next = i + 1 < vertices.length ? i + 1 : 0;
      const isInside = excess[i] <= 0;
      if (isInside) {
        result.vertices.push(vertices[i]);
        // What leaves at the very vertex leaves along the cut.
        result.edges.push(excess[next] > 0 && excess[i] === 0 ? -1 : edges[i]);
      }
      if (excess[i] * excess[next] >= 0) continue;
      result.vertices.push(
        this.addPoint(vertices[i], vertices[next], excess[i] / (excess[i] - excess[next]), sideIndex),
      );
      result.edges.push(isInside ? -1 : edges[i]);
    }
    return result.vertices.length < 3 ? undefined : result;
  }

  private addPoint(a: number, b: number, fraction: number, sideIndex: number): number {
    const [first, second, along] = a < b ? [a, b, fraction] : [b, a, 1 - fraction];
    const key = (first * 2 ** 24 + second) * 8 + sideIndex;
    let index = this.cutPoints.get(key);
    if (index !== undefined) return index;
    const { points } = this;
    const from = 3 * first;
    const to = 3 * second;
    index = this.push(
      points[from] + along * (points[to] - points[from]),
      points[from + 1] + along * (points[to + 1] - points[from + 1]),
      points[from + 2] + along * (points[to + 2] - points[from + 2]),
    );
    const { axis, sign, limit, overlap } = this.sides[sideIndex];
    this.points[3 * index + axis] = sign * (limit + overlap);
    this.normalSource.push(this.sourceOf(along < 0.5 ? first : second));
    this.cutPoints.set(key, index);
    return index;
  }

  getVector(from: number, to: number): readonly [x: number, y: number, z: number] {
    const { points } = this;
    const [a, b] = [3 * from, 3 * to];
    return [points[b] - points[a], points[b + 1] - points[a + 1], points[b + 2] - points[a + 2]];
  }

  /** Returns a new point with the normal of another. */
  addBeside(vertex: number, x: number, y: number, z: number): number {
    const { points } = this;
    const at = 3 * vertex;
    this.normalSource.push(this.sourceOf(vertex));
    return this.push(points[at] + x, points[at + 1] + y, points[at + 2] + z);
  }

  private push(x: number, y: number, z: number): number {
    const index = this.pointCount++;
    if (3 * index === this.points.length) {
      const more = briefArrays.createFloats(2 * this.points.length);
      more.set(this.points);
      this.points = more;
    }
    this.points[3 * index] = x;
    this.points[3 * index + 1] = y;
    this.points[3 * index + 2] = z;
    return index;
  }

  sourceOf(vertex: number): number {
    return vertex < this.originalCount ? vertex : this.normalSource[vertex - this.originalCount];
  }

  /** Only the vertices that the triangles use, which get new indices. */
  takeVertices(
    triangles: NumberList,
    normalOfVertex: Uint32Array,
  ): Pick<Shape, "points" | "triangles" | "normalOfVertex"> {
    /** One more than the new index of each. */
    const numbers = briefArrays.createIndices(this.pointCount);
    usedVertices.clear();
    const renumbered = briefArrays.createIndices(triangles.length);
    for (let i = 0; i < renumbered.length; i++) {
      const vertex = triangles.values[i];
      if (numbers[vertex] === 0) numbers[vertex] = usedVertices.push(vertex);
      renumbered[i] = numbers[vertex] - 1;
    }
    const points = briefArrays.createFloats(3 * usedVertices.length);
    const usedNormals = briefArrays.createIndices(usedVertices.length);
    for (let i = 0; i < usedNormals.length; i++) {
      const vertex = usedVertices.values[i];
      const from = 3 * vertex;
      points[3 * i] = this.points[from];
      points[3 * i + 1] = this.points[from + 1];
      points[3 * i + 2] = this.points[from + 2];
      usedNormals[i] = normalOfVertex[this.sourceOf(vertex)];
    }
    return { points, triangles: renumbered, normalOfVertex: usedNormals };
  }
}
