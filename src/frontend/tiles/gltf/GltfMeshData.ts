import type { FeatureIndex } from "#common/render/FeatureIndex.ts";
import type { ColorMap } from "#common/render/mesh/ColorMap.ts";
import type { DisplayParams } from "#common/render/mesh/DisplayParams.ts";
import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import type { QParams3d } from "#common/render/QPoint3d.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { InstancePropsBuilder } from "#frontend/render/builder/InstancePropsBuilder.ts";
import type { InstancedGraphicParams } from "#frontend/render/RenderSystem.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";

/** A primitive of a mesh, as the reader hands it on. */
export interface GltfMeshData {
  readonly type: "mesh" | "polyline" | "point";
  readonly displayParams: DisplayParams;
  readonly hasBakedLighting: boolean;
  readonly texture: RenderTexture | undefined;
  /** What the numbers in `points` mean. */
  readonly pointQParams: QParams3d;
  readonly pointRange: Range3d;
  /** Three for each vertex. */
  points: Uint16Array<ArrayBuffer>;
  /** An `OctEncodedNormal` for each vertex. */
  normals: Uint16Array | undefined;
  /** Two for each vertex. */
  uvs: Float32Array | undefined;
  /** Three for each triangle, or the vertices of one line after the other, as `lines` tells. */
  indices: Uint8Array | Uint16Array | Uint32Array;
  readonly lines: readonly ArrayLike<number>[] | undefined;
  readonly colorMap: ColorMap;
  /** The index of each vertex's colour; empty for a mesh of one colour. */
  colors: number[];
  readonly features: FeatureIndex;
  readonly instances: InstancedGraphicParams | undefined;
}

/** Returns where each instance is placed; one `undefined` for a mesh without instances. */
export function* getInstanceTransforms(instances: InstancedGraphicParams | undefined): Iterable<Transform | undefined> {
  if (!instances) {
    yield undefined;
    return;
  }
  const { count, transforms, transformCenter: center } = instances;
  for (let i = 0; i < count; i++) {
    const [a, b, c, x, d, e, f, y, g, h, k, z] = transforms.subarray(12 * i, 12 * i + 12);
    yield Transform.createRowValues(a, b, c, x + center.x, d, e, f, y + center.y, g, h, k, z + center.z);
  }
}

/** Returns the box around a mesh, with all its instances. */
export function getMeshRange({ pointRange, instances }: GltfMeshData): Range3d {
  const range = Range3d.createNull();
  for (const placement of getInstanceTransforms(instances))
    range.extendRange(placement?.multiplyRange(pointRange) ?? pointRange);
  return range;
}

/** Makes an instance for each transform. `undefined` means identity. */
export function createInstances(transforms: readonly (Transform | undefined)[]): InstancedGraphicParams {
  const builder = new InstancePropsBuilder();
  for (const transform of transforms) builder.add({ transform: transform ?? Transform.createIdentity() });
  return builder.finish();
}

/** Applies the node's transform to its instances. */
export function applyNodeTransform(
  instances: InstancedGraphicParams,
  transform: Transform | undefined,
): InstancedGraphicParams {
  if (!transform) return instances;
  return createInstances(
    Array.from(getInstanceTransforms(instances), (own) => own && transform.multiplyTransformTransform(own)),
  );
}

/** Gives each corner of a triangle a vertex of its own. */
export function unshareVertices(
  mesh: Pick<GltfMeshData, "points" | "normals" | "uvs" | "indices" | "colors" | "features">,
): void {
  const { points, normals, uvs, indices, colors, features } = mesh;
  const count = indices.length;
  const pick = <T extends Uint16Array | Float32Array | Uint32Array>(source: T, result: T, size: number): T => {
    for (let i = 0; i < count; i++) for (let k = 0; k < size; k++) result[i * size + k] = source[indices[i] * size + k];
    return result;
  };
  mesh.points = pick(points, new Uint16Array(count * 3), 3);
  mesh.normals = normals && pick(normals, new Uint16Array(count), 1);
  mesh.uvs = uvs && pick(uvs, new Float32Array(count * 2), 2);
  if (colors.length > 0) mesh.colors = Array.from(indices, (index) => colors[index]);
  if (features.featureIDs) features.featureIDs = pick(features.featureIDs, new Uint32Array(count), 1);
  const isWide = count > 65535;
  const isNarrow = count <= 255 && indices instanceof Uint8Array;
  mesh.indices = isWide ? new Uint32Array(count) : isNarrow ? new Uint8Array(count) : new Uint16Array(count);
  for (let i = 0; i < count; i++) mesh.indices[i] = i;
}

/** Returns the normal of its triangle for each corner, as an `OctEncodedNormal`. `transform` is applied. */
export function computeFacetNormals(
  positions: Float32Array,
  indices: GltfMeshData["indices"],
  transform: Transform | undefined,
): Uint16Array {
  const normals = new Uint16Array(indices.length);
  const turn = transform?.matrix.inverse()?.transpose();
  const normal = Vector3d.create();
  for (let i = 0; i + 2 < indices.length; i += 3) {
    const a = indices[i] * 3;
    const b = indices[i + 1] * 3;
    const c = indices[i + 2] * 3;
    const ux = positions[b] - positions[a];
    const uy = positions[b + 1] - positions[a + 1];
    const uz = positions[b + 2] - positions[a + 2];
    const vx = positions[c] - positions[a];
    const vy = positions[c + 1] - positions[a + 1];
    const vz = positions[c + 2] - positions[a + 2];
    normal.set(uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx);
    turn?.multiplyVectorInPlace(normal);
    normals.fill(OctEncodedNormal.encode(normal), i, i + 3);
  }
  return normals;
}

/** Makes a polyface of a mesh; `undefined` without triangles. */
export function polyfaceFromQuantizedData(
  { type, points, normals, uvs, indices, pointQParams }: GltfMeshData,
  transform: Transform | undefined,
  needNormals: boolean,
  needParams: boolean,
): IndexedPolyface | undefined {
  if (type !== "mesh" || indices.length < 3) return undefined;
  const withNormals = needNormals && normals !== undefined;
  const withParams = needParams && uvs !== undefined;
  const polyface = IndexedPolyface.create(withNormals, withParams);
  const point = Point3d.create();
  for (let i = 0; i < points.length; i += 3) {
    pointQParams.unquantize(points[i], points[i + 1], points[i + 2], point);
    transform?.multiplyPoint3d(point, point);
    polyface.addPointXYZ(point.x, point.y, point.z);
  }
  if (withNormals) {
    for (const normal of normals) {
      const vector = OctEncodedNormal.decodeValue(normal);
      polyface.addNormal(transform ? transform.multiplyVector(vector).normalizeWithDefault(0, 0, 1) : vector);
    }
  }
  if (withParams) for (let i = 0; i < uvs.length; i += 2) polyface.addParamUV(uvs[i], uvs[i + 1]);
  for (let i = 0; i < indices.length; i++) {
    polyface.addPointIndex(indices[i]);
    if (withNormals) polyface.addNormalIndex(indices[i]);
    if (withParams) polyface.addParamIndex(indices[i]);
    if (i % 3 === 2) polyface.terminateFacet(false);
  }
  return polyface;
}
