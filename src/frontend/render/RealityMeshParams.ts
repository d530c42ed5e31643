import { computeDimensions } from "#common/render/computeDimensions.ts";
import { FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { FillFlags } from "#common/render/FillFlags.ts";
import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import type { QParams2d } from "#common/render/QPoint2d.ts";
import type { QParams3d } from "#common/render/QPoint3d.ts";
import { type MeshParams, SurfaceType } from "#common/render/table/MeshParams.ts";
import { VertexIndices } from "#common/render/table/VertexIndices.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";

/** A piece of terrain, or of a photographed surface, that pictures are laid over. */
export interface RealityMeshParams {
  /** Three numbers for each vertex, and what they mean. */
  readonly positions: { readonly points: Uint16Array; readonly params: QParams3d };
  /** Two for each vertex: from 0 to 1 over the piece, to the right and upwards. */
  readonly uvs: { readonly points: Uint16Array; readonly params: QParams2d };
  /** An `OctEncodedNormal` for each vertex. Without them the surface isn't lit. */
  readonly normals?: Uint16Array;
  /** Three for each triangle, counterclockwise when seen from outside. */
  readonly indices: Uint16Array | Uint32Array;
}

/** Functions over pieces of terrain. */
export const RealityMeshParams = {
  /** Makes the mesh ready for the graphics card; `undefined` without triangles, or when it is too large for a texture. */
  toMeshParams({ positions, uvs, normals, indices }: RealityMeshParams, maxDimension: number): MeshParams | undefined {
    const numVertices = Math.floor(positions.points.length / 3);
    // See `VertexTable`: positions, normal, feature, texture coordinates.
    const numRgbaPerVertex = 4;
    const { width, height } = computeDimensions(numVertices, numRgbaPerVertex, 0, maxDimension);
    if (indices.length < 3 || height > maxDimension) return undefined;
    const words = new Uint16Array(width * height * 2);
    for (let i = 0, to = 0; i < numVertices; i++, to += 8) {
      words[to] = positions.points[i * 3];
      words[to + 1] = positions.points[i * 3 + 1];
      words[to + 2] = positions.points[i * 3 + 2];
      if (normals) words[to + 3] = normals[i];
      words[to + 6] = uvs.points[i * 2];
      words[to + 7] = uvs.points[i * 2 + 1];
    }
    return {
      vertices: {
        data: new Uint8Array(words.buffer),
        width,
        height,
        numVertices,
        numRgbaPerVertex,
        qParams: positions.params,
        uvParams: uvs.params,
        uniformColor: ColorDef.white,
        hasTranslucency: false,
        featureIndexType: FeatureIndexType.Uniform,
      },
      surface: {
        type: normals ? SurfaceType.Lit : SurfaceType.Unlit,
        indices: VertexIndices.fromArray(indices),
        fillFlags: FillFlags.Always,
        hasBakedLighting: normals === undefined,
      },
      isPlanar: false,
    };
  },

  /** Returns the triangles in the coordinates that `transform` leads to; `undefined` when there are none. */
  toPolyface(
    { positions, uvs, normals, indices }: RealityMeshParams,
    { transform }: { readonly transform?: Transform } = {},
  ): IndexedPolyface | undefined {
    if (indices.length < 3) return undefined;
    const polyface = IndexedPolyface.create(normals !== undefined, true);
    const point = Point3d.create();
    const { points, params } = positions;
    for (let i = 0; i + 2 < points.length; i += 3) {
      params.unquantize(points[i], points[i + 1], points[i + 2], point);
      transform?.multiplyPoint3d(point, point);
      polyface.addPointXYZ(point.x, point.y, point.z);
    }
    for (let i = 0; i + 1 < uvs.points.length; i += 2) {
      const { x, y } = uvs.params.unquantize(uvs.points[i], uvs.points[i + 1]);
      polyface.addParamUV(x, y);
    }
    for (const normal of normals ?? []) {
      const vector = OctEncodedNormal.decodeValue(normal);
      polyface.addNormal(transform ? transform.multiplyVector(vector).normalizeWithDefault(0, 0, 1) : vector);
    }
    for (let i = 0; i < indices.length; i++) {
      polyface.addPointIndex(indices[i]);
      polyface.addParamIndex(indices[i]);
      if (normals) polyface.addNormalIndex(indices[i]);
      if (i % 3 === 2) polyface.terminateFacet(false);
    }
    return polyface;
  },
};
