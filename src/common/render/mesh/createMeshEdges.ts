import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import type { EdgeLists } from "#common/render/table/edgeTable.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { TriangleList } from "./TriangleList.ts";
import { VertexMap } from "./VertexMap.ts";

/** Which edges of meshes are drawn, as bits. */
export const MeshEdgeType = {
  NoEdges: 0,
  /** Where the surface ends. */
  SheetEdges: 1,
  /** Where facets meet at an angle. Without it, all edges that the facets say are visible. */
  CreaseEdges: 2,
  /** Where a smooth surface turns away from the viewer. */
  SmoothEdges: 4,
  /** Lines along edges for meshes that have none. */
  CreateChains: 8,
  AllEdges: 7,
} as const;

export class MeshEdgeCreationOptions {
  /** A sum of `MeshEdgeType`. */
  readonly type: number;
  /** From which angle between two facets on their common edge is a crease. */
  readonly minCreaseAngle: number = Angle.createDegrees(20).radians;

  constructor(type: number = MeshEdgeType.NoEdges) {
    this.type = type;
  }

  get generateAllEdges(): boolean {
    return this.type === MeshEdgeType.AllEdges;
  }

  get generateNoEdges(): boolean {
    return this.type === MeshEdgeType.NoEdges;
  }

  get generateCreaseEdges(): boolean {
    return (this.type & MeshEdgeType.CreaseEdges) !== 0;
  }

  get createEdgeChains(): boolean {
    return (this.type & MeshEdgeType.CreateChains) !== 0;
  }
}

/** An edge, and the one or two triangles that it belongs to. */
class EdgeInfo {
  isVisible: boolean;
  readonly start: number;
  readonly end: number;
  readonly faceIndex0: number;
  faceIndex1: number | undefined;

  constructor(isVisible: boolean, start: number, end: number, faceIndex: number) {
    this.isVisible = isVisible;
    this.start = start;
    this.end = end;
    this.faceIndex0 = faceIndex;
  }

  /** The edge is visible if either face says so. A third face changes nothing. */
  addFace(isVisible: boolean, faceIndex: number): void {
    if (this.faceIndex1 !== undefined) return;
    this.isVisible ||= isVisible;
    this.faceIndex1 = faceIndex;
  }
}

/** Returns the edges of a mesh that are drawn; `undefined` if there are none. */
export function createMeshEdges(
  { points, triangles }: { readonly points: readonly XYAndZ[]; readonly triangles: TriangleList },
  options: MeshEdgeCreationOptions,
): EdgeLists | undefined {
  if (options.generateNoEdges) return undefined;
  const faceNormals = triangles.flags.map((_, index) => getFaceNormal(points, triangles.indices, index * 3));
  const minCreaseCosine = Math.cos(options.minCreaseAngle);
  const segments: number[] = [];
  const silhouettes: number[] = [];
  const normalPairs: number[] = [];
  for (const { isVisible, start, end, faceIndex0, faceIndex1 } of findEdges(points, triangles)) {
    const normal0 = faceNormals[faceIndex0];
    const normal1 = faceIndex1 === undefined ? undefined : faceNormals[faceIndex1];
    const cosine = normal1 ? dot(normal0, normal1) : -1;
    if (isVisible && (!normal1 || !options.generateCreaseEdges || cosine < minCreaseCosine)) segments.push(start, end);
    else if (normal1 && cosine < flatCosine) {
      silhouettes.push(start, end);
      normalPairs.push((OctEncodedNormal.encode(normal0) | (OctEncodedNormal.encode(normal1) << 16)) >>> 0);
    }
  }
  return segments.length + silhouettes.length > 0 ? { segments, silhouettes, normalPairs } : undefined;
}

/** Above this cosine of the angle between them, two facets lie in one plane. */
const flatCosine = 0.99999;

function findEdges(points: readonly XYAndZ[], { indices, flags }: TriangleList): Iterable<EdgeInfo> {
  // Vertices at one place may differ in their normals and colours: edges are told apart by places.
  const places = new VertexMap({ x: 0, y: 0, z: 0 });
  const placeOfVertex = points.map((position) => places.insertKey({ position }));
  const edges = new Map<number, EdgeInfo>();
  for (let i = 0; i < indices.length; i++) {
    const triangle = Math.floor(i / 3);
    const corner = i % 3;
    const start = indices[i];
    const end = indices[corner === 2 ? i - 2 : i + 1];
    const isVisible = (flags[triangle] & (2 << corner)) !== 0;
    const [a, b] = [placeOfVertex[start], placeOfVertex[end]];
    if (a === b) continue;
    const key = Math.min(a, b) * places.length + Math.max(a, b);
    const edge = edges.get(key);
    if (edge) edge.addFace(isVisible, triangle);
    else edges.set(key, new EdgeInfo(isVisible, start, end, triangle));
  }
  return edges.values();
}

/** The unit normal of a triangle; zero for one without area. */
function getFaceNormal(points: readonly XYAndZ[], indices: readonly number[], at: number): XYAndZ {
  const [a, b, c] = [points[indices[at]], points[indices[at + 1]], points[indices[at + 2]]];
  const [ux, uy, uz] = [b.x - a.x, b.y - a.y, b.z - a.z];
  const [vx, vy, vz] = [c.x - a.x, c.y - a.y, c.z - a.z];
  const [x, y, z] = [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx];
  const length = Math.hypot(x, y, z) || 1;
  return { x: x / length, y: y / length, z: z / length };
}

function dot(a: XYAndZ, b: XYAndZ): number {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}
