/*
 * Builds element mesh data by hand, chunk by chunk, and checks that the reader returns the sound
 * meshes and passes over the rest without throwing. The chunks are joined into one array, as the
 * reader expects them.
 */
import { expect, test } from "vitest";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { CorvaneGeometryFlatBuffer } from "#geometry/serialization/CorvaneGeometryFlatBuffer.ts";
import { readElementMeshes } from "./readElementMeshes.ts";

/**
 * `length` can be set apart from the data, to announce more bytes than follow.
 */
const chunk = (type: string, data: Uint8Array = new Uint8Array(), length = data.length): Uint8Array =>
  Uint8Array.from([...new TextEncoder().encode(type), ...new Uint8Array(Uint32Array.of(length).buffer), ...data]);

const join = (...parts: readonly Uint8Array[]): Uint8Array => Uint8Array.from(parts.flatMap((part) => [...part]));

function createMesh(): Uint8Array {
  const mesh = IndexedPolyface.create();
  for (const point of [Point3d.create(0, 0, 0), Point3d.create(1, 0, 0), Point3d.create(0, 1, 0)]) mesh.addPoint(point);
  for (const index of [0, 1, 2]) mesh.addPointIndex(index);
  mesh.terminateFacet();
  return CorvaneGeometryFlatBuffer.geometryToBytes(mesh, true) as Uint8Array;
}

test("reads all sound meshes of an element, whatever stands between them", () => {
  const mesh = createMesh();
  const line = CorvaneGeometryFlatBuffer.geometryToBytes(LineSegment3d.createXYZXYZ(0, 0, 0, 1, 1, 1), true);
  const start = chunk("LMSH", Uint8Array.of(1, 2, 3, 4));
  // In turn: no data, a geometry that is no mesh, a mesh cut to 40 bytes, and a sound mesh under
  // another type.
  const others = [chunk("PLFC"), chunk("PLFC", line), chunk("PLFC", mesh.subarray(0, 40)), chunk("NEWS", mesh)];
  // Four bytes, because the reader passes four when no chunk begins; after another number it would
  // miss the start of the next chunk.
  const noise = new TextEncoder().encode("abcd");
  const meshes = readElementMeshes(join(start, chunk("PLFC", mesh), ...others, noise, chunk("PLFC", mesh), noise));
  expect(meshes.map(({ facetCount }) => facetCount)).toEqual([1, 1]);

  const cutShort = join(start, chunk("PLFC", mesh), chunk("PLFC", mesh, mesh.length + 1));
  expect(readElementMeshes(cutShort)).toHaveLength(1);
  // Without "LMSH" in front, even a sound mesh isn't read.
  for (const none of [new Uint8Array(), noise, chunk("PLFC", mesh)]) expect(readElementMeshes(none)).toEqual([]);
});
