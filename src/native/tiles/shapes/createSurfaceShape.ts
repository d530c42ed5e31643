import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { computeFacetNormals } from "./computeFacetNormals.ts";
import { NumberList } from "./NumberList.ts";
import { netEdge, type Shape } from "./Shape.ts";
import { briefArrays, keptArrays } from "./ShortArrays.ts";
import type { Surface } from "./Surface.ts";

const noSilhouettes = new Uint32Array();

/** Facets that meet at less than this lie in one plane, in degrees. */
const flatAngle = 0.7;
/** The cosine of the angle from which on an edge is shown, where a surface doesn't say which ones are. */
const creaseCosine = Math.cos((40 * Math.PI) / 180);
/** The cosine of a hundredth of a degree: facets that turn less belong to one flat side of a body. */
export const planeCosine = 1 - 1.5e-8;
/**
 * The cosine of 150°: a facet of a simplified ground that turns more has come to lie upside down on others, and isn't seen.
 */
const foldCosine = Math.cos((150 * Math.PI) / 180);
/** An edge of a simplified surface is in a fan if it is this many times longer than both of its facets are broad. */
const fanLength = 6;
/** A facet of a simplified surface is thin if it is lower than this many times the surface's deviation. */
const thinDeviations = 4;
/** Where more facets meet in a point, such as the middle of a fan, each is flat: all pairs would take too long. */
const maxFacetsOfPoint = 64;

export interface SurfaceShapeOptions {
  /** Whether edges between facets that hardly turn are left out, although the surface shows them. */
  readonly hasCreasesOnly?: boolean;
  /** Whether the edges that are left out make up a net, see `netEdge`. */
  readonly hasNet?: boolean;
  /** Facets that are thinner look like their neighbours, in metres. */
  readonly thinHeight?: number;
}

/**
 * The shape of a surface, with normals and edges.
 * @param angle between facets that share their vertices at most, in degrees; 0 for those in one plane only
 */
export function createSurfaceShape(surface: Surface, angle: number, options: SurfaceShapeOptions = {}): Shape {
  const { points, triangles, isClosed, isRound, rise, deviation } = surface;
  // Closed bodies have thin sides that are seen.
  const { hasCreasesOnly = !surface.shownEdges, thinHeight = isClosed ? 0 : thinDeviations * (deviation ?? 0) } =
    options;
  const corners = findCorners(triangles, points.length / 3);
  const facets = computeFacetNormals(points, triangles);
  const areThin = thinHeight > 0 ? findThinFacets(points, triangles, facets, thinHeight) : undefined;
  const sharedAngle = isRound ? 180 : Math.max(angle, flatAngle);
  const vertices = joinCorners(corners, facets, (sharedAngle * Math.PI) / 180, areThin);
  const { pointOfVertex, normals, vertexOfCorner } = vertices;
  if (rise) raiseNormals(normals, rise);
  const placed = keptArrays.createFloats(3 * pointOfVertex.length);
  const normalOfVertex = keptArrays.createIndices(pointOfVertex.length);
  for (let i = 0; i < pointOfVertex.length; i++) {
    normalOfVertex[i] = i;
    for (let axis = 0; axis < 3; axis++) placed[3 * i + axis] = points[3 * pointOfVertex[i] + axis];
  }
  return {
    points: placed,
    normals,
    normalOfVertex,
    triangles: vertexOfCorner,
    edges: findEdges(surface, corners, facets, { ...options, hasCreasesOnly }, areThin),
    silhouettes: noSilhouettes,
    ...(isClosed && { isClosed }),
    ...(deviation && { deviation }),
  };
}

/**
 * How much the facets of a simpler surface may turn at an edge that looks round: the smaller the body, the more.
 * @param pixels the size of the body
 */
export function getSmoothAngle(pixels: number): number {
  if (pixels < 6) return 100;
  return pixels < 30 ? 60 : 40;
}

/** The entries of `triangles` that are each point: those of point p are `list` from `starts[p]` to `starts[p + 1]`. */
interface Corners {
  readonly starts: Uint32Array;
  readonly list: Uint32Array;
}

function findCorners(triangles: Uint32Array, pointCount: number): Corners {
  const starts = briefArrays.createIndices(pointCount + 1);
  for (let i = 0; i < triangles.length; i++) starts[triangles[i] + 1]++;
  for (let i = 0; i < pointCount; i++) starts[i + 1] += starts[i];
  const next = briefArrays.copyIndices(starts);
  const list = briefArrays.createIndices(triangles.length);
  for (let i = 0; i < triangles.length; i++) list[next[triangles[i]]++] = i;
  return { starts, list };
}

/**
 * Returns a 1 for each facet that is so thin that small errors may have turned it, else a 0. The own normals of thin facets
 * would show as dark specks and lines.
 */
function findThinFacets(
  points: Float64Array,
  triangles: Uint32Array,
  facets: Float64Array,
  thinHeight: number,
): Uint8Array {
  const areThin = briefArrays.createBytes(triangles.length / 3);
  for (let i = 0; i < areThin.length; i++) {
    let longest = 0;
    for (let corner = 3 * i; corner < 3 * i + 3; corner++) {
      const a = 3 * triangles[corner];
      const b = 3 * triangles[corner % 3 === 2 ? corner - 2 : corner + 1];
      const x = points[b] - points[a];
      const y = points[b + 1] - points[a + 1];
      const z = points[b + 2] - points[a + 2];
      longest = Math.max(longest, x * x + y * y + z * z);
    }
    if (facets[4 * i + 3] < thinHeight * Math.sqrt(longest)) areThin[i] = 1;
  }
  return areThin;
}

// What `joinCorners` has made so far: the point of each vertex, and its normal.
const pointOfVertex = new NumberList();
const normals = new NumberList();

/**
 * Facets that meet in a point share a vertex there where the normal is the same.
 * @param angle between facets that share their normals at most, in radians
 */
function joinCorners({ starts, list }: Corners, facets: Float64Array, angle: number, areThin?: Uint8Array) {
  const leastCosine = Math.cos(angle) - 1e-9;
  const halfCosine = Math.cos(angle / 2);
  pointOfVertex.clear();
  normals.clear();
  const vertexOfCorner = keptArrays.createIndices(list.length);
  for (let point = 0; point + 1 < starts.length; point++) {
    const start = starts[point];
    const end = starts[point + 1];
    const isFan = end - start > maxFacetsOfPoint;
    const first = pointOfVertex.length;
    let sumX = 0;
    let sumY = 0;
    let sumZ = 0;
    for (let i = start; i < end; i++) {
      const facet = 4 * Math.floor(list[i] / 3);
      const area = facets[facet + 3];
      sumX += area * facets[facet];
      sumY += area * facets[facet + 1];
      sumZ += area * facets[facet + 2];
    }
    const sum = Math.sqrt(sumX * sumX + sumY * sumY + sumZ * sumZ) || 1;
    sumX /= sum;
    sumY /= sum;
    sumZ /= sum;
    let areAlike = !isFan && start < end;
    for (let i = start; areAlike && i < end; i++) {
      const facet = 4 * Math.floor(list[i] / 3);
      areAlike = sumX * facets[facet] + sumY * facets[facet + 1] + sumZ * facets[facet + 2] > halfCosine;
    }
    // No two of them can turn by more than the angle, as in most points of the ground.
    if (areAlike) {
      for (let i = start; i < end; i++) vertexOfCorner[list[i]] = first;
      pointOfVertex.push(point);
      normals.push(sumX);
      normals.push(sumY);
      normals.push(sumZ);
      continue;
    }
    for (let i = start; i < end; i++) {
      const own = 4 * Math.floor(list[i] / 3);
      let x = facets[own];
      let y = facets[own + 1];
      let z = facets[own + 2];
      if (!isFan) {
        const ownX = x;
        const ownY = y;
        const ownZ = z;
        const isThin = areThin !== undefined && areThin[own / 4] === 1;
        x = y = z = 0;
        for (let j = start; j < end; j++) {
          const other = 4 * Math.floor(list[j] / 3);
          if (!isThin && ownX * facets[other] + ownY * facets[other + 1] + ownZ * facets[other + 2] < leastCosine)
            continue;
          const area = facets[other + 3];
          x += area * facets[other];
          y += area * facets[other + 1];
          z += area * facets[other + 2];
        }
        const length = Math.sqrt(x * x + y * y + z * z) || 1;
        x /= length;
        y /= length;
        z /= length;
      }
      // Fans are in the order of their facets: only neighbours are alike.
      let vertex = isFan ? Math.max(first, pointOfVertex.length - 1) : first;
      for (; vertex < pointOfVertex.length; vertex++) if (isAlong(normals.values, 3 * vertex, x, y, z)) break;
      if (vertex === pointOfVertex.length) {
        pointOfVertex.push(point);
        normals.push(x);
        normals.push(y);
        normals.push(z);
      }
      vertexOfCorner[list[i]] = vertex;
    }
  }
  return { pointOfVertex: pointOfVertex.copyIndices(), normals: normals.copyFloats(keptArrays), vertexOfCorner };
}

function isAlong(normals: Float64Array, at: number, x: number, y: number, z: number): boolean {
  return normals[at] * x + normals[at + 1] * y + normals[at + 2] * z > 0.9999;
}

function raiseNormals(normals: Float64Array, rise: number): void {
  for (let i = 0; i < normals.length; i += 3) {
    normals[i + 2] += rise;
    const length = Math.hypot(normals[i], normals[i + 1], normals[i + 2]);
    for (let axis = 0; axis < 3; axis++) normals[i + axis] /= length;
  }
}

function findEdges(
  { points, triangles, shownEdges, areSeams, isClosed, deviation, firstBareCorner = triangles.length }: Surface,
  corners: Corners,
  facets: Float64Array,
  { hasCreasesOnly, hasNet }: SurfaceShapeOptions,
  areThin: Uint8Array | undefined,
): Uint8Array {
  const edges = keptArrays.createBytes(triangles.length);
  for (let i = 0; i < firstBareCorner; i++) {
    const isHidden = shownEdges?.[i] === 0;
    if (isHidden && !hasNet) continue;
    const facet = Math.floor(i / 3);
    const from = triangles[i];
    const to = triangles[i % 3 === 2 ? i - 2 : i + 1];
    const neighbour = findNeighbour(triangles, corners, facet, from, to);
    if (neighbour < 0 && hasCreasesOnly && areSeams?.[from] && areSeams[to]) {
      // What lies beyond isn't known: flat ground goes on.
      if (hasNet && !isInPlane(triangles, corners, facets, facet)) edges[i] = netEdge;
      continue;
    }
    if (neighbour >= 0 && (isHidden || hasCreasesOnly)) {
      const cosine = getCosine(facets, facet, neighbour);
      if (cosine < foldCosine && deviation && !isClosed) continue;
      if (isHidden || cosine > creaseCosine || (areThin && areThin[facet] + areThin[neighbour] > 0)) {
        const isInNet = hasNet && neighbour > facet && cosine < planeCosine;
        if (!isInNet) continue;
        const area = facets[4 * facet + 3];
        const other = facets[4 * neighbour + 3];
        if (!deviation || !isInFan(points, from, to, area, other)) edges[i] = netEdge;
        continue;
      }
    }
    if (isHidden) continue;
    edges[i] = neighbour >= 0 && neighbour < facet ? VxtlEdgeVisibility.VisibleDuplicate : VxtlEdgeVisibility.Visible;
  }
  return edges;
}

/**
 * Whether an edge belongs to a fan between the few points that are left of a surface and the border, which keeps all of its own.
 * @param a twice the area of a facet at the edge
 * @param b the same at the other side
 */
export function isInFan(points: Float64Array, from: number, to: number, a: number, b: number): boolean {
  const x = points[3 * to] - points[3 * from];
  const y = points[3 * to + 1] - points[3 * from + 1];
  const z = points[3 * to + 2] - points[3 * from + 2];
  return x * x + y * y + z * z > fanLength * Math.max(a, b);
}

/** Whether a facet lies in one plane with all of its neighbours. */
function isInPlane(triangles: Uint32Array, corners: Corners, facets: Float64Array, facet: number): boolean {
  for (let i = 3 * facet; i < 3 * facet + 3; i++) {
    const neighbour = findNeighbour(triangles, corners, facet, triangles[i], triangles[i % 3 === 2 ? i - 2 : i + 1]);
    if (neighbour >= 0 && getCosine(facets, facet, neighbour) < planeCosine) return false;
  }
  return true;
}

/** Returns the cosine of the angle by which two facets turn. */
export function getCosine(facets: Float64Array, facet: number, other: number): number {
  const a = 4 * facet;
  const b = 4 * other;
  return facets[a] * facets[b] + facets[a + 1] * facets[b + 1] + facets[a + 2] * facets[b + 2];
}

/** Returns another facet at the edge between two points; -1 for none. */
function findNeighbour(triangles: Uint32Array, { starts, list }: Corners, facet: number, a: number, b: number): number {
  // Where fewer facets meet.
  const isFirst = starts[a + 1] - starts[a] <= starts[b + 1] - starts[b];
  const near = isFirst ? a : b;
  const far = isFirst ? b : a;
  for (let i = starts[near]; i < starts[near + 1]; i++) {
    const other = Math.floor(list[i] / 3);
    if (other === facet) continue;
    const at = 3 * other;
    if (triangles[at] === far || triangles[at + 1] === far || triangles[at + 2] === far) return other;
  }
  return -1;
}
