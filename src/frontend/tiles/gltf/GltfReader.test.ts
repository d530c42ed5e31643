/*
 * Builds small glTF, b3dm and pnts inputs in memory and checks what the readers make of them. Most
 * glTF tests describe nodes and a few changed members: createProps packs these into a binary
 * document, createReader wraps it, and readRanges runs the whole reading and reduces each polyface
 * to its bounding box. Expected values are therefore boxes that can be worked out by hand from one
 * unit triangle. Tests of colours, textures and instances look at the meshes or graphics instead.
 * Each test makes its own document, since a reader serves only one; just the blank connection is
 * shared.
 */
import { MeshoptEncoder } from "meshoptimizer";
import { describe, expect, test } from "vitest";
import { ColorMap } from "#common/render/mesh/ColorMap.ts";
import { RenderTexture, RenderTextureType } from "#common/render/RenderTexture.ts";
import { ByteStream } from "#core/bytes/ByteStream.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { type TestGraphic, TestRenderSystem } from "#frontend/tiles/testing/TestRenderSystem.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { B3dmReader, parseB3dm } from "./B3dmReader.ts";
import { getMeshRange } from "./GltfMeshData.ts";
import { GltfReader } from "./GltfReader.ts";
import { createGltfReaderProps, type GltfReaderProps } from "./GltfReaderProps.ts";
import { colorFromMaterial } from "./gltfMaterials.ts";
import { type Gltf, type GltfAccessor, type GltfMaterial, type GltfNode, getGltfObject } from "./gltfSchema.ts";
import { readPnts, readPntsColors } from "./readPnts.ts";
import { resolveUrl } from "./resolveGltfResources.ts";

const varnix = BlankConnection.create({ name: "test" });

/**
 * Stands for a texture without any picture behind it. Only its identity matters: two primitives
 * share a texture when they hold the same object.
 */
class TestTexture extends RenderTexture {
  constructor() {
    super(RenderTextureType.Normal);
  }

  override dispose(): void {}
}

/** One triangle (0, 0, 0), (1, 0, 0), (0, 1, 0) with colours, shown by the nodes given. */
function createProps(nodes: readonly GltfNode[], changes: Partial<Gltf> = {}, yAxisUp = false): GltfReaderProps {
  // The nine position numbers fill bytes 0 to 35, so the colours start at byte 36, the offset of
  // the second accessor. The first corner is orange with an alpha of 0.25, the other two are the
  // same opaque blue.
  const numbers = [0, 0, 0, 1, 0, 0, 0, 1, 0, ...[1, 0.5, 0, 0.25], ...[0, 0, 1, 1], ...[0, 0, 1, 1]];
  // The changes come last and replace whole top-level members, without merging. A test that gives
  // its own accessors must list all that its primitives use.
  const json = {
    asset: { version: "2.0" },
    nodes,
    meshes: [{ primitives: [{ attributes: { POSITION: 0, COLOR_0: 1 } }] }],
    accessors: [
      { bufferView: 0, componentType: 5126, count: 3, type: "VEC3" },
      { bufferView: 0, byteOffset: 36, componentType: 5126, count: 3, type: "VEC4" },
    ],
    bufferViews: [{ buffer: 0, byteLength: numbers.length * 4 }],
    buffers: [{ byteLength: numbers.length * 4 }],
    ...changes,
  };
  // Spaces are valid after JSON, and 4096 is a multiple of four, as chunks of a binary glTF need.
  // Longer text isn't cut, so thousands of nodes still fit.
  const text = new TextEncoder().encode(JSON.stringify(json).padEnd(4096));
  const header = [0x46546c67, 2, 0, text.length, 0x4e4f534a];
  const body = new Float32Array(numbers);
  // The JSON chunk comes first, then the length and type of the binary chunk, then its data.
  // Buffer 0 has no uri by default, so the reader's constructor gives it this data.
  const bytes = new Uint8Array([
    ...new Uint8Array(new Uint32Array(header).buffer),
    ...text,
    ...new Uint8Array(new Uint32Array([body.byteLength, 0x004e4942]).buffer),
    ...new Uint8Array(body.buffer),
  ]);
  return expectDefined(createGltfReaderProps(bytes, yAxisUp));
}

function createReader(...args: Parameters<typeof createProps>): GltfReader {
  return new GltfReader({ props: createProps(...args), varnix, system: new NullRenderSystem() });
}

/**
 * Gives one box for each polyface, in the order in which the meshes are read: the three low
 * coordinates, then the three high ones. A primitive that is left out has no entry.
 */
async function readRanges(reader: GltfReader): Promise<number[][]> {
  const { polyfaces } = await reader.readGltfAndCreateGeometry();
  return polyfaces.map((polyface) => {
    const range = Range3d.createNull();
    polyface.extendRange(range);
    const { low, high } = range;
    // Positions pass through 16-bit quantization, so they are compared to a thousandth. Adding 0
    // turns -0 into 0, which toEqual would otherwise tell apart.
    return [low.x, low.y, low.z, high.x, high.y, high.z].map((value) => Math.round(value * 1000) / 1000 + 0);
  });
}

describe("GltfReader", () => {
  // Sine and cosine of 45 degrees. As the z and w of a quaternion they make a quarter turn about
  // z, which takes (1, 0, 0) to (0, 1, 0) and (0, 1, 0) to (-1, 0, 0).
  const half = Math.SQRT1_2;
  // Each row has a name, nodes, changes, whether y is up, and the boxes expected. A parent's scale
  // also applies to its child's translation: 5 becomes 10, and the triangle then reaches 12.
  // Without a scene only nodes that are nobody's child are roots, so the child appears once, not
  // twice. With y up, the corner at y = 1 ends at z = 1.
  test.each<[string, GltfNode[], Partial<Gltf>, boolean, number[][]]>([
    [
      "each sibling at its place",
      [
        { mesh: 0, translation: [1, 0, 0] },
        { mesh: 0, translation: [0, 1, 0] },
      ],
      {},
      false,
      [
        [1, 0, 0, 2, 1, 0],
        [0, 1, 0, 1, 2, 0],
      ],
    ],
    [
      "children within their parents",
      [
        { children: [1], scale: [2, 2, 2] },
        { mesh: 0, translation: [5, 0, 0] },
      ],
      { scene: 0, scenes: [{ nodes: [0] }] },
      false,
      [[10, 0, 0, 12, 2, 0]],
    ],
    [
      "children once, in a document that names no scene",
      [{ children: [1], scale: [2, 2, 2] }, { mesh: 0 }],
      {},
      false,
      [[0, 0, 0, 2, 2, 0]],
    ],
    ["what is turned, counterclockwise", [{ mesh: 0, rotation: [0, 0, half, half] }], {}, false, [[-1, 0, 0, 0, 1, 0]]],
    ["y as up", [{ mesh: 0 }], {}, true, [[0, 0, 0, 1, 0, 1]]],
    [
      "what lies far away",
      [{ mesh: 0 }],
      { extensions: { ORRERY_RTC: { center: [1e6, 0, 7] } } },
      false,
      [[1e6, 0, 7, 1e6 + 1, 1, 7]],
    ],
  ])("places %s", async (_, nodes, changes, yAxisUp, ranges) => {
    expect(await readRanges(createReader(nodes, changes, yAxisUp))).toEqual(ranges);
  });

  test("reads documents of version 1, whose objects have names", async () => {
    const positions = [0, 0, 0, 1, 0, 0, 0, 1, 0];
    // Objects are found by name here, and the buffer must be called binary_glTF to receive the
    // file's binary data. The matrix is stored by columns, so its last four numbers hold the
    // translation (5, 6, 7). The node "unused" is outside the scene and must add no second box.
    const json = {
      asset: { version: "1.0" },
      ...{ scene: "s", scenes: { s: { nodes: ["n"] } } },
      nodes: {
        n: { meshes: ["m"], matrix: [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 6, 7, 1] },
        unused: { meshes: ["m"] },
      },
      meshes: { m: { primitives: [{ attributes: { POSITION: "a" }, material: "glass" }] } },
      accessors: { a: { bufferView: "v", componentType: 5126, count: 3, type: "VEC3", byteStride: 12 } },
      bufferViews: { v: { buffer: "binary_glTF", byteOffset: 0, byteLength: 36 } },
      buffers: { binary_glTF: { byteLength: 36, type: "arraybuffer" } },
      materials: { glass: { technique: "t", values: { color: [1, 0, 0, 0.2] } } },
      techniques: { t: { states: { enable: [3042] } } },
    };
    const text = new TextEncoder().encode(JSON.stringify(json).padEnd(1024));
    // The header of version 1 has 20 bytes, and the 36 bytes of positions follow the text
    // directly, without a chunk header of their own.
    const header = new Uint8Array(Uint32Array.of(0x46546c67, 1, 20 + text.length + 36, text.length, 0).buffer);
    const bytes = Uint8Array.from([...header, ...text, ...new Uint8Array(Float32Array.from(positions).buffer)]);
    const props = expectDefined(createGltfReaderProps(bytes));
    const reader = new GltfReader({ props, varnix, system: new NullRenderSystem() });
    // This also resolves the document's resources, which readMeshes doesn't do by itself, so it
    // comes before the call below.
    expect(await readRanges(reader)).toEqual([[5, 6, 7, 6, 7, 7]]);
    const [{ displayParams }] = reader.readMeshes();
    // Transparency is the reverse of alpha: 255 - 0.2 * 255 = 204.
    expect(displayParams.fillColor.colors).toMatchObject({ r: 255, g: 0, b: 0, t: 204 });
  });

  // The numbers are the x offsets of the copies expected. The instances take accessor 0 as their
  // translations, so the triangle's own corners place them: at (0, 0, 0), (1, 0, 0) and (0, 1, 0).
  // That is why the third copy is moved by 1 in y.
  test.each<[string, number[], GltfNode["extensions"]]>([
    ["a mesh", [0], undefined],
    ["instances", [0, 1, 0], { EXT_mesh_gpu_instancing: { attributes: { TRANSLATION: 0 } } }],
  ])(
    "places %s exactly on the other side of the earth, for cards that are exact only near 0",
    async (_, xs, extensions) => {
      // Between 2^22 and 2^23 neighbouring 32-bit numbers are 0.5 apart, so the 0.125 survives
      // only if the large offset stays in 64-bit numbers.
      const far = 6e6 + 0.125;
      const reader = createReader([
        { children: [1], translation: [far, 0, 0] },
        { mesh: 0, extensions },
      ]);
      const ranges = xs.map((x, i) => [far + x, Number(i === 2), 0, far + 1 + x, 1 + Number(i === 2), 0]);
      expect(await readRanges(reader)).toEqual(ranges);
      // Meshes are read relative to the far origin, which getTileTransform adds again for the
      // polyfaces above. A low x of 0 shows that the offset hasn't reached the vertices.
      for (const mesh of reader.readMeshes()) expect(getMeshRange(mesh).low.x).toBe(0);
    },
  );

  test("reads vertices of which only those are stored that differ from others, or from zero", async () => {
    // The only index is the first byte of the positions, which is 0, so vertex 0 is replaced. Its
    // new value is at byte 36, where the first colour's (1, 0.5, 0) is read as a position.
    const sparse: GltfAccessor["sparse"] = {
      count: 1,
      indices: { bufferView: 0, componentType: 5121 },
      values: { bufferView: 0, byteOffset: 36 },
    };
    const accessor = { componentType: 5126, count: 3, type: "VEC3", sparse } as const;
    // The first accessor has no buffer view and starts from zeros, so its box reaches only the
    // replaced vertex. The second starts from the triangle, whose third corner takes the box to y
    // = 1.
    const reader = createReader([{ mesh: 0 }, { mesh: 1 }], {
      accessors: [accessor, { ...accessor, bufferView: 0 }],
      meshes: [0, 1].map((POSITION) => ({ primitives: [{ attributes: { POSITION } }] })),
    });
    expect(await readRanges(reader)).toEqual([
      [0, 0, 0, 1, 0.5, 0],
      [0, 0, 0, 1, 1, 0],
    ]);
  });

  // The data has 84 bytes, while 1000 vertices would need 12000. With a negative stride the
  // computed length is negative too and would pass the comparison with the data's length, so
  // readAccessor has to check the stride by itself.
  test.each([
    ["a negative stride", { count: 1000, byteStride: -12 }],
    ["more than there is", { count: 1000 }],
    ["a part of a vertex", { count: 1.5 }],
    ["a place before the data", { count: 1, byteOffset: -12 }],
  ])("leaves out vertices with %s", async (_, accessor) => {
    const reader = createReader([{ mesh: 0 }], {
      accessors: [{ bufferView: 0, componentType: 5126, type: "VEC3", ...accessor }],
      meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
    });
    expect(await readRanges(reader)).toEqual([]);
  });

  test("refuses nodes that contain themselves", async () => {
    // Each node is the other's child, so there is no root. The reader then starts from all nodes;
    // with an empty list it would find no cycle and return nothing. Making the reader doesn't
    // throw, only reading does.
    const reader = createReader([{ children: [1] }, { children: [0], mesh: 0 }]);
    await expect(reader.readGltfAndCreateGeometry()).rejects.toThrow("Cycle detected while traversing glTF nodes");
  });

  test("has one mesh on the graphics card for all nodes of a tile that show it", async () => {
    // The last node is at 1e6 + 2999 and its triangle is 1 wide, which gives the high x of 1e6 +
    // 3000. The scale doubles y to 2.
    const nodes = Array.from({ length: 3000 }, (_, i) => ({ mesh: 0, translation: [1e6 + i, 0, 0], scale: [1, 2, 1] }));
    const args = { varnix, modelId: "0x1", system: new TestRenderSystem(), isLeaf: true };
    const reader = new B3dmReader(createProps(nodes), { length: 0, table: undefined }, args);
    const { graphic, contentRange } = await reader.readContent();
    const [batch] = (graphic as TestGraphic).graphics as TestGraphic[];
    expect(batch.graphics).toMatchObject([{ instances: { count: 3000 } }]);
    expect(contentRange?.toJSON()).toEqual({ low: [1e6, 0, 0], high: [1e6 + 3000, 2, 0] });
  });

  test("makes one texture for all that show a picture alike", async () => {
    // Textures are shared by id and transparency. Materials 0 and 2 are both opaque and show
    // texture 0, though one as base colour and one as emitted light with other coordinates.
    // Material 1 blends, so it needs a texture of its own.
    const props = createProps([{ mesh: 0 }], {
      meshes: [
        {
          primitives: [0, 0, 1, 2].map((material) => ({
            attributes: { POSITION: 0, [material === 2 ? "TEXCOORD_1" : "TEXCOORD_0"]: 2 },
            material,
          })),
        },
      ],
      accessors: [
        { bufferView: 0, componentType: 5126, count: 3, type: "VEC3" },
        { bufferView: 0, byteOffset: 36, componentType: 5126, count: 3, type: "VEC4" },
        { bufferView: 0, componentType: 5126, count: 3, type: "VEC2" },
      ],
      materials: [
        { pbrMetallicRoughness: { baseColorTexture: { index: 0 } } },
        { pbrMetallicRoughness: { baseColorTexture: { index: 0 } }, alphaMode: "BLEND" },
        { emissiveTexture: { index: 0, texCoord: 1 } },
      ],
      textures: [{ source: 0 }],
      images: [{}],
    });
    // The picture is set by hand, as nothing here can be decoded. An empty object is enough,
    // because the reader only passes it on to createTexture.
    expectDefined(getGltfObject(props.glTF.images, 0)).resolvedImage = {} as ImageBitmap;
    const system = new NullRenderSystem();
    // A new object for each call makes any texture that is created twice visible.
    system.createTexture = () => new TestTexture();
    const reader = new GltfReader({ props, varnix, system });
    await reader.resolveResources();
    const textures = Array.from(reader.readMeshes(), ({ texture }) => expectDefined(texture));
    // Replaces each texture by the place where it first occurs, so equal numbers mean the same
    // object.
    expect(textures.map((texture) => textures.indexOf(texture))).toEqual([0, 0, 2, 0]);
  });

  test("shows the colours of vertices as bright as those of materials, which tint them", async () => {
    const read = (material?: GltfMaterial) => {
      const colors = new ColorMap();
      const attributes = { COLOR_0: 1 };
      const indices = createReader([{ mesh: 0 }]).readColors({ attributes }, "COLOR_0", colors, true, material);
      // The two blue vertices share one entry of the colour map.
      expect(indices).toEqual([0, 1, 1]);
      return colors;
    };
    // Blue is left at 0. The unsigned shift at the end is needed because a transparency of 128 or
    // more would make the word negative.
    const toWord = (red: number, green: number, transparency: number) =>
      ((transparency << 24) | (green << 8) | red) >>> 0;
    const half = colorFromMaterial({ pbrMetallicRoughness: { baseColorFactor: [1, 0.5, 0, 1] } }, false);
    expect(half.tbgr).toBe(toWord(255, 188, 0));
    // Half of full light is 188 on a screen, not 128. The alpha of 0.25 gives 255 - 63.75, cut to
    // 191.
    expect(read().hasColor(toWord(255, 188, 191))).toBe(true);
    const tint = { pbrMetallicRoughness: { baseColorFactor: [0.5, 1, 1, 0.5] } };
    // The tint multiplies light before it is turned into brightness: red is 1 * 0.5 and green 0.5
    // * 1, so both become 188. The alphas multiply to 0.125, and 255 - 31.875 is cut to 223.
    expect(read(tint).hasColor(toWord(188, 188, 223))).toBe(true);
  });

  test("shows what shines in the colour of its light", () => {
    const lamp = { pbrMetallicRoughness: { baseColorFactor: [0, 0, 0, 1] }, emissiveFactor: [1, 0.5, 0] };
    expect(colorFromMaterial(lamp, false).tbgr).toBe((188 << 8) | 255);
  });

  test("unpacks compressed buffers", async () => {
    const positions = new Uint8Array(Float32Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0).buffer);
    // The encoder is WebAssembly and can't be called before it is ready.
    await MeshoptEncoder.ready;
    const packed = MeshoptEncoder.encodeGltfBuffer(positions, 3, 12, "ATTRIBUTES");
    const extension = { buffer: 0, byteLength: packed.length, byteStride: 12, count: 3, mode: "ATTRIBUTES" };
    // The view names buffer 1, which has a length but no data; the extension points to the packed
    // bytes in buffer 0. As buffer 0 has a uri, the constructor doesn't give it the file's binary
    // chunk.
    const reader = createReader([{ mesh: 0 }], {
      extensionsRequired: ["EXT_meshopt_compression"],
      meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
      bufferViews: [{ buffer: 1, byteLength: 36, extensions: { EXT_meshopt_compression: extension } }],
      buffers: [{ uri: `data:;base64,${Buffer.from(packed).toString("base64")}` }, { byteLength: 36 }],
    });
    expect(await readRanges(reader)).toEqual([[0, 0, 0, 1, 1, 0]]);
  });
});

// A relative address takes over the tileset's query only if it has none itself. The third address
// takes just the scheme from the tileset, the fourth nothing.
test.each([
  ["a.bin", "https://tiles.example/set/a.bin?key=1"],
  ["a.bin?v=2", "https://tiles.example/set/a.bin?v=2"],
  ["//other.example/a.bin", "https://other.example/a.bin"],
  ["https://other.example/a.bin", "https://other.example/a.bin"],
])("the access key of a tileset goes along to its own host only: %s", (uri, url) => {
  expect(resolveUrl(uri, new URL("https://tiles.example/set/tileset.json?key=1"))?.href).toBe(url);
});

// The count comes from the tile itself, so one that is negative or far too large for so few bytes
// must give no result.
test.each([
  [2, 2],
  [2e9, undefined],
  [-1, undefined],
])("a batched tile of some bytes that claims to have %i batches", (count, expected) => {
  const features = new TextEncoder().encode(JSON.stringify({ BATCH_LENGTH: count }));
  const length = 28 + features.length;
  // Seven words make the 28 bytes of the header. Only the JSON of the feature table has a length;
  // the other three tables are empty.
  const header = new Uint8Array(Uint32Array.of(0x6d643362, 1, length, features.length, 0, 0, 0).buffer);
  expect(parseB3dm(Uint8Array.from([...header, ...features]))?.batches.length).toBe(expected);
});

test("points of a cloud are read with their colours, and never past the end", () => {
  // Three 16-bit positions, 0, 65535 and 0, lowest byte first, then one 16-bit colour, 0xf81f: red
  // and blue have all their five bits set, green has none.
  const stream = ByteStream.fromUint8Array(new Uint8Array([0, 0, 255, 255, 0, 0, 0x1f, 0xf8]));
  const table = {
    POINTS_LENGTH: 1,
    POSITION_QUANTIZED: { byteOffset: 0 },
    QUANTIZED_VOLUME_OFFSET: [1, 2, 3],
    QUANTIZED_VOLUME_SCALE: [10, 20, 0],
    RTC_CENTER: [100, 0, 0],
    RGB565: { byteOffset: 6 },
  };
  const cloud = readPnts(stream, 0, table);
  const [x, y, z] = cloud?.points ?? [];
  // The full range of 65535 stands for the scale, so y is 2 + 20 = 22, and x is 1 + 100 with the
  // centre added. The z scale of 0 must leave 3 and not lead to NaN.
  expect(cloud?.params.unquantize(x, y, z).toJSON()).toEqual([101, 22, 3]);
  expect(readPntsColors(stream, 0, table)).toEqual(new Uint8Array([255, 0, 255]));
  // From byte 4 on only four bytes are left, and a point needs six.
  expect(readPnts(stream, 4, table)).toBeUndefined();
  // Without colours for each point the constant one applies to all, and its alpha is dropped.
  const plain = { ...table, RGB565: undefined, CONSTANT_RGBA: [1, 2, 3, 255] };
  expect(readPnts(stream, 0, plain)?.colors).toEqual(new Uint8Array([1, 2, 3]));
});
