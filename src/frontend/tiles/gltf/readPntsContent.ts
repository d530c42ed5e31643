/*
 * Turns the bytes of a point cloud tile into a batched graphic under a branch, with a single
 * feature for the whole model. The stream is consumed in order: header, JSON of the feature table,
 * then the binary part, whose start has to be noted before `readPnts` looks up arrays relative to
 * it. The points keep their stored numbers throughout; the range and the voxel size are worked out
 * from them near 0, and the branch's transform carries them to their place.
 */
import { Feature } from "#common/render/Feature.ts";
import { FeatureTable, PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { QParams3d } from "#common/render/QPoint3d.ts";
import { PntsHeader } from "#common/tile/TileHeader.ts";
import { ByteStream } from "#core/bytes/ByteStream.ts";
import { utf8ToString } from "#core/bytes/utf8ToString.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import type { TileContent } from "#frontend/tiles/Tile.ts";
import type { Bytes } from "#frontend/tiles/vxtl/VxtlDocument.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { type PntsFeatureTable, type PntsPoints, readPnts } from "./readPnts.ts";

export interface PntsArgs {
  /** The model that the points count to. */
  readonly modelId: string;
  readonly system: RenderSystem;
  /**
   * Passed on unchanged, even if no graphic could be made.
   */
  readonly isLeaf: boolean;
  /**
   * Applied after the shift to the points' origin. Without it that shift is the whole transform.
   */
  readonly transformToRoot?: Transform;
}

/** Makes the content of a point cloud tile. Throws if it can't be read. */
export function readPntsContent(bytes: Bytes, { modelId, system, isLeaf, transformToRoot }: PntsArgs): TileContent {
  const stream = ByteStream.fromUint8Array(bytes);
  const header = new PntsHeader(stream);
  const json = stream.nextBytes(header.featureTableJsonLength);
  const dataOffset = stream.curPos;
  const isWhole = dataOffset + header.featureTableBinaryLength <= bytes.length;
  // Tested before the JSON is parsed, so that a bad header or a missing end is reported as damage
  // and not as a syntax error.
  if (!header.isValid || !isWhole) throw new Error("A pnts tile is damaged");
  const read = readPnts(stream, dataOffset, JSON.parse(utf8ToString(json) ?? "") as PntsFeatureTable);
  if (!read) throw new Error("A pnts tile is cut short");
  // Graphics are precise only near 0, and the origin may be a place on the earth.
  const { origin, scale } = read.params;
  // Only the origin is swapped, so the array needs no rewriting. With scale 1, a point stored as
  // 2.5 beside an origin of 4000000 stays 2.5 here, and `move` adds the 4000000 later.
  const cloud = { ...read, params: QParams3d.fromOriginAndScale(Point3d.createZero(), scale) };

  // Relative to the points' own origin, as the batch needs it; `contentRange` below is the same
  // box after the transform.
  const range = getRange(cloud);
  const graphic = system.createPointCloud({ ...cloud, voxelSize: getVoxelSize(range, cloud.points.length / 3) });
  if (!graphic) return { isLeaf };
  const features = new FeatureTable(1, modelId);
  features.insert(new Feature(modelId));
  const move = Transform.createTranslation(origin);
  const transform = transformToRoot?.multiplyTransformTransform(move) ?? move;
  const branch = new GraphicBranch(true);
  branch.add(system.createBatch(graphic, PackedFeatureTable.pack(features), range) ?? graphic);
  return { isLeaf, graphic: system.createBranch(branch, transform), contentRange: transform.multiplyRange(range) };
}

/**
 * Decodes each triple with `params`, so quantized and float positions take the same path. No
 * points give a null range.
 */
function getRange({ points, params }: PntsPoints): Range3d {
  const range = Range3d.createNull();
  const point = Point3d.create();
  for (let i = 0; i + 2 < points.length; i += 3)
    range.extend(params.unquantize(points[i], points[i + 1], points[i + 2], point));
  return range;
}

/** Measured points lie on surfaces: returns how far apart they are on one as large as the largest side of their box. */
function getVoxelSize(range: Range3d, numPoints: number): number {
  // The shortest side is left out. A box of 20 by 3 by 10 with 20000 points gives sqrt(20 * 10 /
  // 20000) = 0.1. At least one point is assumed, which avoids a division by 0.
  const [long, short] = [range.xLength(), range.yLength(), range.zLength()].sort((a, b) => b - a);
  return Math.sqrt((long * short) / Math.max(1, numPoints));
}
