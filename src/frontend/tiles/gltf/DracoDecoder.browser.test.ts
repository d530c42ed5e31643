import bunnyUrl from "draco3d/bunny.drc?url";
import { expect, test } from "vitest";
import { decodeDracoMesh } from "./DracoDecoder.ts";

test("compressed meshes are unpacked, damaged ones refused", async () => {
  const bytes = new Uint8Array(await (await fetch(bunnyUrl)).arrayBuffer());
  const extension = { bufferView: 0, attributes: { POSITION: 0 } };
  const { indices, attributes } = await decodeDracoMesh(bytes, extension);
  const positions = attributes.get("POSITION");
  expect(positions?.numComponents).toBe(3);
  const numVertices = (positions?.data.length ?? 0) / 3;
  expect(numVertices).toBeGreaterThan(1000);
  expect(indices.length).toBeGreaterThan(numVertices * 3);
  expect(Math.max(...indices.subarray(0, 30_000))).toBeLessThan(numVertices);
  await expect(decodeDracoMesh(bytes.subarray(0, 500), extension)).rejects.toThrow();
});
