import { ElementGeometryOpcode } from "#common/stream/ElementGeometryOpcode.ts";
import { GeometryStreamIterator, type IteratorEntry } from "#common/stream/GeometryStreamIterator.ts";
import { iterateElementGeometry } from "#common/stream/iterateElementGeometry.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { StoredGeometry } from "./geometryStream.ts";

/** The pieces of geometry that is stored in either form. @param toWorld where the element stands */
export function walkGeometry(geometry: StoredGeometry, toWorld?: Transform): Iterable<IteratorEntry> {
  const { geom, elementGeometryBuilderParams } = geometry;
  if (geom) return new GeometryStreamIterator(geom, undefined, toWorld);
  return iterateElementGeometry(elementGeometryBuilderParams?.entryArray ?? [], "0", toWorld);
}

/** Whether there are bodies of a solid modeller, whose size can't be computed here. */
export function hasUnknownBodies({ geom, elementGeometryBuilderParams }: StoredGeometry): boolean {
  if (geom) return geom.some((entry) => entry.brep !== undefined);
  return elementGeometryBuilderParams?.entryArray.some(({ opcode }) => opcode === ElementGeometryOpcode.BRep) === true;
}
