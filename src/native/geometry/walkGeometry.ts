import { ElementGeometryOpcode } from "#common/stream/ElementGeometryOpcode.ts";
import {
  GeometryStreamIterator,
  type GeometryStreamPrimitive,
  type IteratorEntry,
} from "#common/stream/GeometryStreamIterator.ts";
import { iterateElementGeometry } from "#common/stream/iterateElementGeometry.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { createPolyface } from "./createPolyface.ts";
import { type DividedGeometry, divideGeometry, type StoredGeometry } from "./geometryStream.ts";

/** The pieces of geometry that is stored in either form. @param toWorld where the element stands */
export function walkGeometry(geometry: StoredGeometry, toWorld?: Transform): Iterable<IteratorEntry> {
  const { geom, elementGeometryBuilderParams } = geometry;
  if (geom) return new GeometryStreamIterator(geom, undefined, toWorld);
  return iterateElementGeometry(elementGeometryBuilderParams?.entryArray ?? [], "0", toWorld);
}

/** Meshes with more bytes in their stream are read without an object for each point. */
const minMeshSize = 100_000;

/** The pieces of a stream with large meshes, which come last and without their normals and colours; `undefined` for others. */
export function walkLargeGeometry(stream: Uint8Array): Iterable<GeometryStreamPrimitive> | undefined {
  const divided = stream.length > minMeshSize ? divideGeometry(stream, minMeshSize) : undefined;
  return divided && walkDividedGeometry(divided);
}

function* walkDividedGeometry({ stream, meshes }: DividedGeometry): Generator<GeometryStreamPrimitive> {
  for (const { primitive } of walkGeometry({ geom: stream })) yield primitive;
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
