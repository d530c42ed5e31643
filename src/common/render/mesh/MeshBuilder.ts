import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import { type TextureMapping, TextureMappingMode } from "#common/render/TextureMapping.ts";
import { compareBooleans, compareNumbers } from "#core/collections/compare.ts";
import { Dictionary } from "#core/collections/Dictionary.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { PolyfaceVisitor } from "#geometry/mesh/PolyfaceVisitor.ts";
import { triangulateLoops } from "#geometry/topology/triangulateLoops.ts";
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

  /** Adds the facet that a visitor is at. One without three corners, or without the normals that it should have, is left out. */
  addFromPolyfaceVisitor(visitor: PolyfaceVisitor, options: FacetOptions): void {
    const count = visitor.numEdgesThisFacet;
    if (count < 3 || (visitor.requireNormals && visitor.normalCount < count)) return;
    const uvs = getTextureCoordinates(visitor, options.textureMapping);
    const corners = Array.from({ length: count }, (_, corner) =>
      this.addCorner(visitor, corner, uvs?.[corner], options),
    );
    const { triangle } = this;
    triangle.singleSided = !visitor.twoSided;
    const triangles = count > 3 ? triangulateFacet(visitor, count) : triangleCorners;
    for (let i = 0; i < triangles.length; i += 3) {
      const [a, b, c] = [triangles[i], triangles[i + 1], triangles[i + 2]];
      triangle.setIndices(corners[a], corners[b], corners[c]);
      if (triangle.isDegenerate) continue;
      // Only edges of the facet are seen, not those between its triangles.
      const isVisible = (from: number, to: number) =>
        !options.hidesEdges && to === (from + 1) % count && visitor.edgeVisible[from];
      triangle.setEdgeVisibility(isVisible(a, b), isVisible(b, c), isVisible(c, a));
      this.mesh.triangles.addTriangle(triangle);
    }
  }

  private addCorner(visitor: PolyfaceVisitor, corner: number, uv: XAndY | undefined, options: FacetOptions): number {
    const { mesh } = this;
    const position = visitor.point.getPoint3dAtUncheckedPointIndex(corner);
    const vector = options.includeNormals ? visitor.normal?.getVector3dAtCheckedVectorIndex(corner) : undefined;
    const normal = vector && OctEncodedNormal.encode(vector);
    const color = mesh.colorMap.insert(options.fillColor);
    const { feature } = options;
    if (visitor.auxData) {
      // Vertices at one place may move apart.
      const vertex = mesh.addVertex({ position, normal, uv, color, feature });
      mesh.addAuxValues(visitor.auxData.channels, corner);
      return vertex;
    }
    const key = { position, normal, u: uv?.x, v: uv?.y, color, feature };
    return this.vertexMap.insertKey(key, () => mesh.addVertex({ position, normal, uv, color, feature }));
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
function getTextureCoordinates(visitor: PolyfaceVisitor, mapping: TextureMapping | undefined): XAndY[] | undefined {
  if (!mapping) return undefined;
  const { Planar, ElevationDrape } = TextureMappingMode;
  const { mode } = mapping.params;
  return visitor.param || mode === Planar || mode === ElevationDrape
    ? mapping.params.computeUVParams(visitor)
    : undefined;
}

const triangleCorners = [0, 1, 2];

/** Returns the corners of the triangles of a facet, which may be concave. */
function triangulateFacet({ point }: PolyfaceVisitor, count: number): ArrayLike<number> {
  const normal = Vector3d.createZero();
  const [origin, a, b] = [Point3d.createZero(), Point3d.createZero(), Point3d.createZero()];
  point.getPoint3dAtUncheckedPointIndex(0, origin);
  for (let i = 2; i < count; i++) {
    point.getPoint3dAtUncheckedPointIndex(i - 1, a);
    point.getPoint3dAtUncheckedPointIndex(i, b);
    normal.addInPlace(origin.crossProductToPoints(a, b));
  }
  // Seen along its largest coordinate, the facet keeps its shape well enough, and its orientation.
  const [x, y, z] = [Math.abs(normal.x), Math.abs(normal.y), Math.abs(normal.z)];
  const axis = x > y && x > z ? 0 : y > z ? 1 : 2;
  const [u, v] = [(axis + 1) % 3, (axis + 2) % 3];
  const isReversed = normal.at(axis) < 0;
  const coordinates = new Float64Array(count * 2);
  for (let i = 0; i < count; i++) {
    point.getPoint3dAtUncheckedPointIndex(i, a);
    coordinates[i * 2] = isReversed ? -a.at(u) : a.at(u);
    coordinates[i * 2 + 1] = a.at(v);
  }
  return triangulateLoops(coordinates) ?? createFan(count);
}

function createFan(count: number): number[] {
  return Array.from({ length: count - 2 }, (_, i) => [0, i + 1, i + 2]).flat();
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
