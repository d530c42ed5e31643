import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { findSides, listNextVertices } from "#geometry/solids/RegionFacets.ts";
import { triangulateLoops } from "#geometry/topology/triangulateLoops.ts";
import type { Shape } from "./Shape.ts";
import { briefArrays, keptArrays } from "./ShortArrays.ts";

const { Hidden, Visible, Silhouette, VisibleDuplicate } = VxtlEdgeVisibility;

/** A closed outline in the plane z = 0. */
export interface Outline {
  /** x and y of each vertex; the first one isn't repeated. */
  readonly xy: ArrayLike<number>;
  /** For each vertex whether the outline goes on smoothly there; absent when it never does. */
  readonly isSmooth?: ArrayLike<number | boolean>;
}

/**
 * The body between outlines at z = 0 and the same ones at z = 1. A matrix gives it its height and direction.
 * @param outlines around the points inside an odd number of them, in any order and orientation
 * @param isCapped whether it has a bottom and a top
 * @param isClosed whether it counts as closed, as it does without a bottom and a top that are too small to be seen
 * @returns `undefined` when the outlines can't be filled, because they cross
 */
export function createPrismShape(
  outlines: readonly Outline[],
  isCapped: boolean,
  isClosed = isCapped,
): Shape | undefined {
  const loops = orientOutlines(outlines);
  const parts = new ShapeParts();
  if (loops.length === 1 && !isCapped) addSides(parts, loops[0], false);
  else {
    const area = fillLoops(loops);
    if (!area) return undefined;
    if (isCapped) {
      addCap(parts, area, 1, true);
      addCap(parts, area, 0, false);
    }
    const isLeft = findSides(area.triangles, area.starts, area.next);
    for (const [i, loop] of loops.entries()) addSides(parts, isLeft[i] ? loop : reverseOutline(loop), isCapped);
  }
  return parts.toShape(isClosed);
}

/** The area inside outlines at a height, which faces up. */
export function createSheetShape(outlines: readonly Outline[], z: number): Shape | undefined {
  const area = fillLoops(orientOutlines(outlines));
  if (!area) return undefined;
  const parts = new ShapeParts();
  addCap(parts, area, z, true);
  return parts.toShape();
}

/** Returns the outlines that have an area, counterclockwise. */
function orientOutlines(outlines: readonly Outline[]): Outline[] {
  return outlines
    .filter(({ xy }) => xy.length >= 6)
    .map((outline) => (isClockwise(outline) ? reverseOutline(outline) : outline));
}

function isClockwise({ xy }: Outline): boolean {
  let area = 0;
  for (let i = 0, last = xy.length - 2; i < xy.length; last = i, i += 2)
    area += xy[last] * xy[i + 1] - xy[i] * xy[last + 1];
  return area <= 0;
}

function reverseOutline({ xy, isSmooth }: Outline): Outline {
  const count = xy.length / 2;
  const turned = briefArrays.createFloats(xy.length);
  for (let i = 0; i < count; i++) {
    turned[2 * i] = xy[2 * (count - 1 - i)];
    turned[2 * i + 1] = xy[2 * (count - 1 - i) + 1];
  }
  return { xy: turned, isSmooth: isSmooth && Array.from(isSmooth).reverse() };
}

/** The points inside an odd number of loops, as triangles. */
interface FilledArea {
  readonly xy: Float64Array;
  /** The first vertex of each loop. */
  readonly starts: readonly number[];
  /** For each vertex the next one of its loop. */
  readonly next: readonly number[];
  readonly triangles: Uint32Array;
}

function fillLoops(loops: readonly Outline[]): FilledArea | undefined {
  const starts: number[] = [];
  let count = 0;
  for (const { xy } of loops) {
    starts.push(count);
    count += xy.length / 2;
  }
  const xy = briefArrays.createFloats(2 * count);
  for (const [i, loop] of loops.entries()) xy.set(loop.xy, 2 * starts[i]);
  // Loops that touch may cross a little, by rounding.
  const triangles = count > 0 ? triangulateLoops(xy, starts, 2, Geometry.smallMetricDistance) : undefined;
  return triangles && { xy, starts, next: listNextVertices(starts, count), triangles };
}

function addCap(parts: ShapeParts, { xy, next, triangles }: FilledArea, z: number, facesUp: boolean): void {
  const codeOf = (from: number, to: number) => (next[from] === to || next[to] === from ? Visible : Hidden);
  const normal = parts.addNormal(0, 0, facesUp ? 1 : -1);
  const first = parts.vertexCount;
  for (let i = 0; i < xy.length; i += 2) parts.addVertex(xy[i], xy[i + 1], z, normal);
  for (let i = 0; i < triangles.length; i += 3) {
    const [a, b, c] = [triangles[i], triangles[i + 1], triangles[i + 2]];
    const [ab, bc, ca] = [codeOf(a, b), codeOf(b, c), codeOf(c, a)];
    if (facesUp) parts.addTriangle(first + a, first + b, first + c, ab, bc, ca);
    else parts.addTriangle(first + a, first + c, first + b, ca, bc, ab);
  }
}

function addSides(parts: ShapeParts, { xy, isSmooth }: Outline, isCapped: boolean): void {
  const count = xy.length / 2;
  // The normal of the side from each vertex to the next.
  const sideNormals = briefArrays.createIndices(count);
  const directions = briefArrays.createFloats(2 * count);
  for (let i = 0; i < count; i++) {
    const next = i + 1 < count ? i + 1 : 0;
    const dx = xy[2 * next] - xy[2 * i];
    const dy = xy[2 * next + 1] - xy[2 * i + 1];
    const length = Math.hypot(dx, dy) || 1;
    directions[2 * i] = dy / length;
    directions[2 * i + 1] = -dx / length;
    sideNormals[i] = parts.addNormal(directions[2 * i], directions[2 * i + 1], 0);
  }
  const vertexNormals = new Int32Array(count).fill(-1);
  if (isSmooth)
    for (let i = 0, before = count - 1; i < count; before = i, i++) {
      if (!isSmooth[i]) continue;
      const x = directions[2 * i] + directions[2 * before];
      const y = directions[2 * i + 1] + directions[2 * before + 1];
      const length = Math.hypot(x, y) || 1;
      vertexNormals[i] = parts.addNormal(x / length, y / length, 0);
    }
  const rim = isCapped ? VisibleDuplicate : Visible;
  // Sides share the vertices between them where the outline is smooth.
  let first = -1;
  let shared = -1;
  for (let i = 0; i < count; i++) {
    const next = i + 1 < count ? i + 1 : 0;
    const addPair = (vertex: number) => {
      const normal = vertexNormals[vertex] >= 0 ? vertexNormals[vertex] : sideNormals[i];
      parts.addVertex(xy[2 * vertex], xy[2 * vertex + 1], 0, normal);
      return parts.addVertex(xy[2 * vertex], xy[2 * vertex + 1], 1, normal) - 1;
    };
    const left = vertexNormals[i] >= 0 && shared >= 0 ? shared : addPair(i);
    if (i === 0) first = left;
    const right = next === 0 && vertexNormals[0] >= 0 ? first : addPair(next);
    shared = right;
    const isSilhouette = vertexNormals[next] >= 0;
    // Bottom left, bottom right, top right, top left. The edge on the left belongs to the side before.
    parts.addTriangle(left, right, right + 1, rim, isSilhouette ? Silhouette : Visible, Hidden);
    if (isSilhouette) parts.addSilhouette(sideNormals[i], sideNormals[next]);
    parts.addTriangle(left, right + 1, left + 1, Hidden, rim, VisibleDuplicate);
  }
}

/** Collects a shape piece by piece. */
export class ShapeParts {
  vertexCount = 0;
  private readonly points: number[] = [];
  private readonly normals: number[] = [];
  private readonly normalOfVertex: number[] = [];
  private readonly triangles: number[] = [];
  private readonly edges: number[] = [];
  private readonly silhouettes: number[] = [];

  /** Returns its index. */
  addNormal(x: number, y: number, z: number): number {
    return this.normals.push(x, y, z) / 3 - 1;
  }

  /** Returns its index. */
  addVertex(x: number, y: number, z: number, normal: number): number {
    this.points.push(x, y, z);
    this.normalOfVertex.push(normal);
    return this.vertexCount++;
  }

  /** Each silhouette among the edges needs an `addSilhouette`, in their order. */
  addTriangle(
    a: number,
    b: number,
    c: number,
    ab: VxtlEdgeVisibility,
    bc: VxtlEdgeVisibility,
    ca: VxtlEdgeVisibility,
  ): void {
    this.triangles.push(a, b, c);
    this.edges.push(ab, bc, ca);
  }

  /** The normals of the two facets at an edge. */
  addSilhouette(normal: number, other: number): void {
    this.silhouettes.push(normal, other);
  }

  toShape(isClosed = false): Shape {
    return {
      ...(isClosed && { isClosed }),
      points: keptArrays.copyFloats(this.points),
      normals: keptArrays.copyFloats(this.normals),
      normalOfVertex: keptArrays.copyIndices(this.normalOfVertex),
      triangles: keptArrays.copyIndices(this.triangles),
      edges: keptArrays.copyBytes(this.edges),
      silhouettes: keptArrays.copyIndices(this.silhouettes),
    };
  }
}

const square: readonly Outline[] = [{ xy: [0, 0, 1, 0, 1, 1, 0, 1] }];
const openBox = createPrismShape(square, false) as Shape;
const closedBoxes = [createPrismShape(square, false, true), createPrismShape(square, true)] as [Shape, Shape];

/** The cube from 0 to 1. See `createPrismShape` for what it may lack. */
export function getBoxShape(isCapped: boolean, isClosed = isCapped): Shape {
  return isClosed ? closedBoxes[isCapped ? 1 : 0] : openBox;
}

const cylinders = new Map<number, Shape>();

/** The cylinder around z from 0 to 1. Its section has the area of a circle of radius 1, so that few sides don't thin it. */
export function getCylinderShape(sides: number, isCapped: boolean, isClosed = isCapped): Shape {
  const key = 3 * sides + (isCapped ? 2 : isClosed ? 1 : 0);
  let shape = cylinders.get(key);
  if (!shape) {
    const xy = createCircle(sides);
    const isSmooth = new Uint8Array(sides).fill(1);
    shape = createPrismShape([{ xy, isSmooth }], isCapped, isClosed) as Shape;
    cylinders.set(key, shape);
  }
  return shape;
}

/** x and y of the corners of a polygon with the area of the unit circle. */
export function createCircle(sides: number): Float64Array {
  const radius = Math.sqrt((2 * Math.PI) / (sides * Math.sin((2 * Math.PI) / sides)));
  const xy = new Float64Array(2 * sides);
  for (let i = 0; i < sides; i++) {
    const angle = (2 * Math.PI * (i + 0.5)) / sides;
    xy[2 * i] = radius * Math.cos(angle);
    xy[2 * i + 1] = radius * Math.sin(angle);
  }
  return xy;
}
