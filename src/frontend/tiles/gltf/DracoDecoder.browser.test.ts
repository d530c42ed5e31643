import bunnyUrl from "draco3d/bunny.drc?url";
import { expect, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { decodeDracoMesh } from "./DracoDecoder.ts";
import { GltfReader } from "./GltfReader.ts";
import { createGltfReaderProps } from "./GltfReaderProps.ts";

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

  const primitive = { attributes: { POSITION: 0 }, indices: 1 };
  const props = createGltfReaderProps(
    {
      asset: { version: "2.0" },
      nodes: [{ mesh: 0 }],
      meshes: [{ primitives: [{ ...primitive, extensions: { KHR_draco_mesh_compression: extension } }] }],
      accessors: [
        { componentType: 5126, count: numVertices, type: "VEC3" },
        { componentType: 5125, count: indices.length, type: "SCALAR" },
      ],
      bufferViews: [{ buffer: 0, byteLength: bytes.length }],
      buffers: [{ uri: bunnyUrl, byteLength: bytes.length }],
    },
    false,
    new URL(location.href),
  );
  const varnix = BlankConnection.create({ name: "test" });
  const reader = new GltfReader({ props: expectDefined(props), varnix, system: new NullRenderSystem() });
  const { polyfaces } = await reader.readGltfAndCreateGeometry();
  expect(polyfaces.map(({ facetCount }) => facetCount)).toEqual([indices.length / 3]);
});
