import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import { type TextureMapping, TextureMappingMode } from "#common/render/TextureMapping.ts";
import { compareBooleans, compareNumbers } from "#core/collections/compare.ts";
import { Dictionary } from "#core/collections/Dictionary.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { PolyfaceAuxData } from "#geometry/mesh/PolyfaceAuxData.ts";
import type { PolyfaceVisitor } from "#geometry/mesh/PolyfaceVisitor.ts";
import { createFan, triangulateFacet } from "#geometry/mesh/triangulateFacet.ts";
import { uncrossFacet } from "#geometry/mesh/uncrossFacet.ts";
import type { DisplayParams } from "./DisplayParams.ts";
import { Mesh, type MeshPrimitiveType } from "./Mesh.ts";
import { Triangle } from "./TriangleList.ts";
import { VertexMap } from "./VertexMap.ts";

export interface FacetOptions {
  /** A `ColorDef.tbgr` number. */
  readonly fillColor: number;
  /** The index of the feature that the facets belong to. */
  readonly feature?: number;
  /** Gives the vertices their texture coordinates. */
  readonly textureMapping?: TextureMapping;
  /** All facets of a mesh must have normals, or none. */
  readonly includeNormals?: boolean;
  /** Whether the facets have no edges that are drawn. */
  readonly hidesEdges?: boolean;
}

/** Adds facets and lines to a mesh. Vertices that are the same are shared. */
export class MeshBuilder {
  readonly mesh: Mesh;
  private readonly vertexMap: VertexMap;
  private readonly triangle = new Triangle();

  /** Positions closer than `tolerance` may count as one. */
  constructor(mesh: Mesh, tolerance: number) {
    this.mesh = mesh;
    this.vertexMap = new VertexMap({ x: tolerance, y: tolerance, z: tolerance });
  }

  /** Adds all facets of a polyface. */
  addFromPolyface(visitor: PolyfaceVisitor, options: FacetOptions): void {
    visitor.reset();
    while (visitor.moveToNextFacet()) this.addFromPolyfaceVisitor(visitor, options);
  }

  /**
   * Adds the facet that a visitor is at; of one that crosses itself, what it encloses. One without three corners, or without
   * the normals that it should have, is left out.
   */
  addFromPolyfaceVisitor(visitor: PolyfaceVisitor, options: FacetOptions): void {
    const count = visitor.numEdgesThisFacet;
    if (count < 3 || (visitor.requireNormals && visitor.normalCount < count)) return;
    const { auxData, twoSided, point } = visitor;
    this.triangle.singleSided = !twoSided;
    const corners = readCorners(visitor, count, options);
    const numbers = Array.from(corners.keys());
    const triangles = triangulateFacet(point.float64Data, numbers);
    const polygons = triangles || auxData ? undefined : uncrossFacet(point.float64Data, numbers);
    if (!polygons) this.addFacet(corners, triangles ?? createFan(corners), options, auxData);
    for (const polygon of polygons ?? []) {
      const own = findOnBorder(corners, polygon);
      const points = Float64Array.from(polygon.flatMap((position) => position.toArray()));
      this.addFacet(own, triangulateFacet(points, Array.from(own.keys())) ?? createFan(own), options);
    }
  }

  private addFacet(
    corners: readonly FacetCorner[],
    triangles: ArrayLike<number>,
    options: FacetOptions,
    auxData?: PolyfaceAuxData,
  ): void {
    const { mesh, triangle } = this;
    const color = mesh.colorMap.insert(options.fillColor);
    const { feature } = options;
    const vertices = corners.map(({ position, normal: vector, uv }, corner) => {
      const normal = vector && OctEncodedNormal.encode(vector);
      const addVertex = () => mesh.addVertex({ position, normal, uv, color, feature });
      if (!auxData)
        return this.vertexMap.insertKey({ position, normal, u: uv?.x, v: uv?.y, color, feature }, addVertex);
      // Vertices at one place may move apart.
      const vertex = addVertex();
      mesh.addAuxValues(auxData.channels, corner);
      return vertex;
    });
    for (let i = 0; i < triangles.length; i += 3) {
      const [a, b, c] = [triangles[i], triangles[i + 1], triangles[i + 2]];
      triangle.setIndices(vertices[a], vertices[b], vertices[c]);
      if (triangle.isDegenerate) continue;
      // Only edges of the facet are seen, not those between its triangles.
      const isVisible = (from: number, to: number) =>
        !options.hidesEdges && to === (from + 1) % corners.length && corners[from].hasVisibleEdge;
      triangle.setEdgeVisibility(isVisible(a, b), isVisible(b, c), isVisible(c, a));
      mesh.triangles.addTriangle(triangle);
    }
  }

  /** Adds a line, or points that are drawn as dots. */
  addPolyline(points: readonly XYAndZ[], lineColor: number, feature?: number): void {
    if (points.length === 0) return;
    const { mesh } = this;
    const color = mesh.colorMap.insert(lineColor);
    mesh.polylines.push(points.map((position) => mesh.addVertex({ position, color, feature })));
  }
}

/** `undefined` when there is no texture, or the facet has no parameters that this one goes by. */
function getTextureCoordinates(visitor: PolyfaceVisitor, mapping: TextureMapping | undefined): Point2d[] | undefined {
  if (!mapping) return undefined;
  const { Planar, ElevationDrape } = TextureMappingMode;
  const { mode } = mapping.params;
  return visitor.param || mode === Planar || mode === ElevationDrape
    ? mapping.params.computeUVParams(visitor)
    : undefined;
}

interface FacetCorner {
  readonly position: Point3d;
  readonly normal?: Vector3d;
  readonly uv?: Point2d;
  /** Whether the edge to the next corner is drawn. */
  readonly hasVisibleEdge: boolean;
}

function readCorners(visitor: PolyfaceVisitor, count: number, options: FacetOptions): FacetCorner[] {
  const uvs = getTextureCoordinates(visitor, options.textureMapping);
  return Array.from({ length: count }, (_, corner) => ({
    position: visitor.point.getPoint3dAtUncheckedPointIndex(corner),
    normal: options.includeNormals ? visitor.normal?.getVector3dAtCheckedVectorIndex(corner) : undefined,
    uv: uvs?.[corner],
    hasVisibleEdge: visitor.edgeVisible[corner],
  }));
}

/** Returns the corners of a polygon whose edges lie on those of a facet. */
function findOnBorder(corners: readonly FacetCorner[], polygon: readonly Point3d[]): FacetCorner[] {
  return polygon.map((position, i) => {
    const middle = position.interpolate(0.5, polygon[(i + 1) % polygon.length]);
    const { hasVisibleEdge } = interpolateCorner(corners, middle);
    return { ...interpolateCorner(corners, position), hasVisibleEdge };
  });
}

/** Returns what lies between two corners of a facet, at a place on its border. */
function interpolateCorner(corners: readonly FacetCorner[], position: Point3d): FacetCorner {
  let [nearest, least] = [corners[0], Infinity];
  for (const [i, from] of corners.entries()) {
    const to = corners[(i + 1) % corners.length];
    const along = from.position.vectorTo(to.position);
    const fraction = Geometry.clamp(from.position.vectorTo(position).fractionOfProjectionToVector(along, 0), 0, 1);
    const distance = from.position.interpolate(fraction, to.position).distance(position);
    if (distance >= least) continue;
    least = distance;
    const normal = to.normal && from.normal?.interpolate(fraction, to.normal);
    const uv = to.uv && from.uv?.interpolate(fraction, to.uv);
    nearest = { position, normal, uv, hasVisibleEdge: from.hasVisibleEdge };
  }
  return nearest;
}

/** Geometry that can share a mesh has equal keys. */
export interface MeshBuilderKey {
  /** Geometry of a smaller number is drawn first. */
  readonly order: number;
  readonly params: DisplayParams;
  readonly type: MeshPrimitiveType;
  readonly hasNormals: boolean;
  readonly isPlanar: boolean;
}

function compareKeys(lhs: MeshBuilderKey, rhs: MeshBuilderKey): number {
  return (
    compareNumbers(lhs.order, rhs.order) ||
    compareNumbers(lhs.type, rhs.type) ||
    compareBooleans(lhs.isPlanar, rhs.isPlanar) ||
    compareBooleans(lhs.hasNormals, rhs.hasNormals) ||
    lhs.params.compareForMerge(rhs.params)
  );
}

/** A mesh for each kind of geometry. */
export class MeshBuilderMap {
  private readonly builders = new Dictionary<MeshBuilderKey, MeshBuilder>(compareKeys);
  /** Meshes that have no room for another colour. */
  private readonly fullMeshes: Mesh[] = [];
  private readonly tolerance: number;
  private readonly is2d: boolean;

  constructor(tolerance: number, is2d = false) {
    this.tolerance = tolerance;
    this.is2d = is2d;
  }

  /** Call this for each piece of geometry that has a colour of its own. */
  getBuilder(key: MeshBuilderKey): MeshBuilder {
    let builder = this.builders.get(key);
    if (!builder || builder.mesh.colorMap.isFull) {
      if (builder) this.fullMeshes.push(builder.mesh);
      builder = new MeshBuilder(new Mesh(key.type, key.params, key.isPlanar, this.is2d), this.tolerance);
      this.builders.set(key, builder);
    }
    return builder;
  }

  /** The meshes, in the order in which they are to be drawn. */
  get meshes(): Mesh[] {
    const meshes = Array.from(this.builders.values(), ({ mesh }) => mesh);
    return [...this.fullMeshes, ...meshes].filter((mesh) => !mesh.isEmpty);
  }
}
