import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import { WebMercatorProjection } from "#common/geo/WebMercatorProjection.ts";
import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import { QParams2d } from "#common/render/QPoint2d.ts";
import { QParams3d } from "#common/render/QPoint3d.ts";
import type { MapTileProjection } from "#frontend/maps/ground/MapTileProjection.ts";
import type { TerrainMesh } from "#frontend/maps/terrain/TerrainSource.ts";
import type { RealityMeshParams } from "#frontend/render/RealityMeshParams.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

export interface TileMeshOptions {
  readonly rectangle: MapCartoRectangle;
  readonly projection: MapTileProjection;
  /**
   * How far the slopes at the sides reach down and outwards, below the neighbours, in metres; 0 for none. They hide the
   * cracks between tiles.
   */
  readonly skirtHeight: number;
  /** In metres. */
  readonly width: number;
  /** How many times the real heights are shown. */
  readonly exaggeration: number;
  /** From the coordinates of the earth, in which normals are given. Without it the surface isn't lit. */
  readonly normalTransform?: Matrix3d | undefined;
}

export interface TileMesh {
  /** Relative to `origin`. */
  readonly params: RealityMeshParams;
  /** In the coordinates of the model. */
  readonly origin: Point3d;
}

const uvParams = QParams2d.fromRange({ low: { x: 0, y: 0 }, high: { x: 1, y: 1 } });

/** Puts the surface of a tile where the tile is. Its texture coordinates go by the web-mercator map, as pictures do. */
export function createTileMesh(mesh: TerrainMesh, options: TileMeshOptions): TileMesh {
  const { projection, skirtHeight, width, exaggeration, normalTransform } = options;
  const sourceNormals = normalTransform && mesh.normals && transformNormals(mesh.normals, normalTransform);
  const { minimumHeight, maximumHeight } = mesh;
  const numVertices = mesh.u.length;
  const edges = skirtHeight > 0 ? mesh.edges : [];
  const numSkirtVertices = edges.reduce((sum, edge) => sum + edge.length, 0);
  const numSkirtTriangles = edges.reduce((sum, edge) => sum + 2 * Math.max(0, edge.length - 1), 0);
  const count = numVertices + numSkirtVertices;
  const points = new Float64Array(count * 3);
  const uvs = new Uint16Array(count * 2);
  const normals = sourceNormals && new Uint16Array(count);
  const indices = new (count > 65_536 ? Uint32Array : Uint16Array)(mesh.indices.length + numSkirtTriangles * 3);
  const toPictureV = createPictureScale(options.rectangle);
  const origin = projection.getPoint(0.5, 0.5, exaggeration * minimumHeight);
  const point = Point3d.createZero();
  const range = Range3d.createNull();
  const add = (to: number, from: number, drop: number) => {
    const [u, v] = [mesh.u[from] / 32767, mesh.v[from] / 32767];
    const height = minimumHeight + (mesh.heights[from] / 32767) * (maximumHeight - minimumHeight);
    const reach = drop / width;
    projection.getPoint(moveOutwards(u, reach), moveOutwards(v, reach), exaggeration * height - drop, point);
    const [x, y, z] = [point.x - origin.x, point.y - origin.y, point.z - origin.z];
    points[3 * to] = x;
    points[3 * to + 1] = y;
    points[3 * to + 2] = z;
    range.extendXYZ(x, y, z);
    uvs[2 * to] = Math.round(65_535 * u);
    uvs[2 * to + 1] = Math.round(65_535 * toPictureV(v));
    if (normals && sourceNormals) normals[to] = sourceNormals[from];
  };
  for (let i = 0; i < numVertices; i++) add(i, i, 0);
  indices.set(mesh.indices);
  let vertex = numVertices;
  let index = mesh.indices.length;
  for (const [side, edge] of edges.entries())
    for (let i = 0; i < edge.length; i++, vertex++) {
      add(vertex, edge[i], skirtHeight);
      if (i === 0) continue;
      // Seen from outside, the sides in the west and north run from right to left.
      const isReversed = side === 0 || side === 3;
      const [right, left] = isReversed ? [edge[i - 1], edge[i]] : [edge[i], edge[i - 1]];
      const [lowRight, lowLeft] = isReversed ? [vertex - 1, vertex] : [vertex, vertex - 1];
      for (const corner of [right, left, lowLeft, right, lowLeft, lowRight]) indices[index++] = corner;
    }
  const params = QParams3d.fromRange(range);
  return {
    origin,
    params: {
      positions: { points: quantize(points, params), params },
      uvs: { points: uvs, params: uvParams },
      ...(normals && { normals }),
      indices,
    },
  };
}

/** Moves what lies on a side of a tile away from it. */
function moveOutwards(fraction: number, distance: number): number {
  if (fraction === 0) return -distance;
  return fraction === 1 ? 1 + distance : fraction;
}

function transformNormals(normals: Uint16Array, transform: Matrix3d): Uint16Array {
  return normals.map((value) => {
    const normal = transform.multiplyVector(OctEncodedNormal.decodeValue(value, scratchNormal), scratchNormal);
    return OctEncodedNormal.encode(normal);
  });
}

function quantize(points: Float64Array, { origin, scale }: QParams3d): Uint16Array {
  const [x, y, z] = [origin.x, origin.y, origin.z];
  const quantized = new Uint16Array(points.length);
  for (let i = 0; i < points.length; i += 3) {
    quantized[i] = Math.min(65_535, (points[i] - x) * scale.x + 0.5);
    quantized[i + 1] = Math.min(65_535, (points[i + 1] - y) * scale.y + 0.5);
    quantized[i + 2] = Math.min(65_535, (points[i + 2] - z) * scale.z + 0.5);
  }
  return quantized;
}

/** Returns what takes a fraction of a tile's latitudes to that of its pictures. Beyond the edge of the map they end. */
function createPictureScale({ south, north }: MapCartoRectangle): (v: number) => number {
  const toAngle = WebMercatorProjection.geodeticLatitudeToMercatorAngle;
  const low = toAngle(south);
  const height = toAngle(north) - low;
  return height > 0 ? (v) => (toAngle(south + v * (north - south)) - low) / height : (v) => v;
}

const scratchNormal = Vector3d.create();
