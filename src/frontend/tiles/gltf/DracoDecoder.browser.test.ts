/*
 * Runs Draco data through the decoder alone and then through the glTF readers, in a browser
 * because the code fetches its module and meshes by URL. The first test decodes a mesh directly
 * and uses the sizes it gets as the expected values for a whole document read by `GltfReader`. The
 * second follows colours and batch numbers of a tiny embedded mesh through `B3dmReader` to the
 * mesh data. A `NullRenderSystem` stands in for drawing.
 */
import bunnyUrl from "draco3d/bunny.drc?url";
import { expect, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { B3dmReader } from "./B3dmReader.ts";
import { BatchedTileIdMap } from "./BatchedTileIdMap.ts";
import { decodeDracoMesh } from "./DracoDecoder.ts";
import { GltfReader } from "./GltfReader.ts";
import { createGltfReaderProps } from "./GltfReaderProps.ts";

test("compressed meshes are unpacked, damaged ones refused", async () => {
  const bytes = new Uint8Array(await (await fetch(bunnyUrl)).arrayBuffer());
  // The count of 0 has no effect here, since `decodeDracoMesh` takes the number of vertices from
  // the mesh itself.
  const accessor = { componentType: 5126, count: 0, type: "VEC3" } as const;
  const extension = { bufferView: 0, attributes: { POSITION: 0 } };
  const { indices, attributes } = await decodeDracoMesh(bytes, extension, () => accessor);
  const positions = attributes.get("POSITION");
  expect(positions?.stride).toBe(3);
  const numVertices = positions?.count ?? 0;
  expect(numVertices).toBeGreaterThan(1000);
  // A closed surface has about two triangles for each vertex, so about six indices; three is a
  // cautious lower bound.
  expect(indices.length).toBeGreaterThan(numVertices * 3);
  // Spreading passes each index as an argument, and engines limit how many a call can have, so a
  // part is checked.
  expect(Math.max(...indices.subarray(0, 30_000))).toBeLessThan(numVertices);
  await expect(decodeDracoMesh(bytes.subarray(0, 500), extension, () => accessor)).rejects.toThrow();

  // The accessors below name no buffer view, so the numbers can only come from the extension's
  // data.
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

test("compressed vertices keep their colours, and the features that they belong to", async () => {
  /** A red, a green and a blue vertex, which belong to the batches 1, 0 and 1. */
  const compressed =
    "RFJBQ08CAgEAAAABAwEAAQIBAwAJAwAAAgIDAAEEAgEAAgIBAQABAQADA60qVRUDoHqBiAEAAAAA/wAAAAABAQADA1UVrSoDBHCBMTAAAAAA/wAAAAAB" +
    "AQEBAgMBQAEAAAAAAAEAAAAAAAAAAAAAAAAAAAAAAIA/CA==";
  // One object serves the primitive and the extension, so 0, 1 and 2 are accessor indices and
  // Draco ids at once.
  const attributes = { POSITION: 0, COLOR_0: 1, _BATCHID: 2 };
  const props = createGltfReaderProps({
    asset: { version: "2.0" },
    nodes: [{ mesh: 0 }],
    meshes: [
      { primitives: [{ attributes, extensions: { KHR_draco_mesh_compression: { bufferView: 0, attributes } } }] },
    ],
    accessors: [
      { componentType: 5126, count: 3, type: "VEC3" },
      { componentType: 5121, count: 3, type: "VEC3", normalized: true },
      { componentType: 5121, count: 3, type: "SCALAR" },
    ],
    bufferViews: [{ buffer: 0, byteLength: 121 }],
    buffers: [{ uri: `data:application/octet-stream;base64,${compressed}`, byteLength: 121 }],
  });
  // Different names give the batches different ids, hence two features. Without a "color"
  // property, the vertices' own colours stay.
  const batches = { length: 2, table: { name: ["door", "wall"] } };
  const varnix = BlankConnection.create({ name: "test" });
  const args = {
    varnix,
    modelId: "0x1",
    system: new NullRenderSystem(),
    isLeaf: true,
    idMap: new BatchedTileIdMap(varnix),
  };
  const reader = new B3dmReader(expectDefined(props), batches, args);
  // Has to come before `readMeshes`, which is synchronous and can't wait for the decoder.
  await reader.resolveResources();
  const [{ colorMap, colors, features }] = reader.readMeshes();
  // Looks up each colour's index, then the vertex that has it, so the order within the map doesn't
  // matter. Red is 0x0000ff, as the lowest byte is red.
  expect([0x0000ff, 0x00ff00, 0xff0000].map((color) => colors.indexOf(colorMap.insert(color)))).toEqual([0, 1, 2]);
  expect(features.featureIDs).toEqual(Uint32Array.of(1, 0, 1));
});
