/*
 * Checks that a size refused by the decompressor leaves it able to unpack the next buffer.
 */
import { MeshoptEncoder } from "meshoptimizer";
import { expect, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import { MeshoptDecompressor } from "./MeshoptDecompressor.ts";

test("goes on after data that say to be larger than memory", async () => {
  await MeshoptEncoder.ready;
  const vertices = Uint8Array.from({ length: 400 }, (_, i) => i % 7);
  const packed = MeshoptEncoder.encodeVertexBuffer(vertices, 100, 4);
  const decompressor = expectDefined(await MeshoptDecompressor.load());
  // This would take 4e9 bytes, more than the limit of 2 ** 30, so the size check throws before the
  // codec runs.
  expect(() => decompressor.decodeVertices(1e9, packed)).toThrow("can't hold 1000000000 elements");
  expect(decompressor.decodeVertices(100, packed)).toEqual(vertices);
});
