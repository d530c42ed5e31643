import { ElementGeometryOpcode } from "#common/stream/ElementGeometryOpcode.ts";
import {
  GeometryStreamIterator,
  type GeometryStreamPrimitive,
  type IteratorEntry,
} from "#common/stream/GeometryStreamIterator.ts";
import { iterateElementGeometry } from "#common/stream/iterateElementGeometry.ts";
import type { AreaPatternParams } from "#common/symbology/AreaPattern.ts";
import { Logger } from "#core/logging/Logger.ts";
import { createPolyface } from "./createPolyface.ts";
import { type DividedGeometry, divideGeometry, type StoredGeometry } from "./geometryStream.ts";
import { separatePoints } from "./separatePoints.ts";

/** A piece of a stream. An area has its pattern if people can snap to that. */
export type StreamPiece = GeometryStreamPrimitive & { readonly snapPattern?: AreaPatternParams };

/**
 * The pieces of geometry that is stored in either form.
 * @param onDamaged see `iterateElementGeometry`
 */
export function walkGeometry(
  { geom, elementGeometryBuilderParams }: StoredGeometry,
  onDamaged?: (error: unknown) => void,
): Iterable<IteratorEntry> {
  if (geom) return new GeometryStreamIterator(separatePoints(geom));
  return iterateElementGeometry(elementGeometryBuilderParams?.entryArray ?? [], "0", undefined, onDamaged);
}

/** Like `walkGeometry`, for stored geometry: damaged pieces are left out. */
export function* walkPieces(geometry: StoredGeometry): Generator<StreamPiece> {
  const onDamaged = (error: unknown) =>
    Logger.logWarning("VarnixNative.Geometry", "Some geometry of an element is left out", { error: String(error) });
  for (const { primitive, geomParams } of walkGeometry(geometry, onDamaged)) {
    const { pattern } = geomParams;
    yield pattern?.snappable && primitive.type === "geometryQuery" ? { ...primitive, snapPattern: pattern } : primitive;
  }
}

/** Meshes with more bytes in their stream are read without an object for each point. */
const minMeshSize = 100_000;

/** The pieces of a stream with large meshes, which come last and without their normals and colours; `undefined` for others. */
export function walkLargeGeometry(stream: Uint8Array): Iterable<StreamPiece> | undefined {
  const divided = stream.length > minMeshSize ? divideGeometry(stream, minMeshSize) : undefined;
  return divided && walkDividedGeometry(divided);
}

function* walkDividedGeometry({ stream, meshes }: DividedGeometry): Generator<StreamPiece> {
  yield* walkPieces({ geom: stream });
  for (const mesh of meshes) {
    const geometry = createPolyface(mesh);
    if (geometry) yield { type: "geometryQuery", geometry };
  }
}

/** Whether there are bodies of a solid modeller, whose size can't be computed here. */
export function hasUnknownBodies({ geom, elementGeometryBuilderParams }: StoredGeometry): boolean {
  if (geom) return geom.some((entry) => entry.brep !== undefined);
  return elementGeometryBuilderParams?.entryArray.some(({ opcode }) => opcode === ElementGeometryOpcode.BRep) === true;
}
