/*
 * Runs the glTF, b3dm and i3dm readers on models that three.js exports and compares the outcome
 * with positions, normals and colours worked out independently of the readers. A test builds a
 * scene, `write` turns it into a binary document, and a reader made from its props yields meshes,
 * polyfaces or a graphic. The two tile tests put a header and tables of their own before the
 * exported model. Some expectations use `matrixWorld` of the objects that were written, which is
 * up to date only after `write` has run. One connection and one render system serve all tests,
 * while each tile test makes its own id map.
 */
import {
  Box3,
  BoxGeometry,
  BufferAttribute,
  Group,
  InstancedMesh,
  Matrix3,
  Matrix4,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  Quaternion,
  Scene,
  Texture,
  Vector3,
} from "three";
import { GLTFExporter } from "three/examples/jsm/exporters/GLTFExporter.js";
import { mergeVertices } from "three/examples/jsm/utils/BufferGeometryUtils.js";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { TestBatch, type TestGraphic, TestRenderSystem } from "#frontend/tiles/testing/TestRenderSystem.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { readB3dmContent } from "./B3dmReader.ts";
import { BatchedTileIdMap } from "./BatchedTileIdMap.ts";
import { GltfReader } from "./GltfReader.ts";
import { createGltfReaderProps } from "./GltfReaderProps.ts";
import { I3dmReader } from "./I3dmReader.ts";
import { parseI3dm } from "./parseI3dm.ts";

// Content that another library has written: what it means doesn't depend on what is tested here.

/** What the library needs of a browser. */
class FileReader {
  /**
   * Stays undefined until the blob has been read, so a handler must not look at it earlier.
   */
  result: ArrayBuffer | undefined;
  onloadend = () => {};
  /**
   * The result is stored before `onloadend` runs, because the handler takes it from there. The
   * await also gives a caller time to set its handler after this call has returned.
   */
  async readAsArrayBuffer(blob: Blob): Promise<void> {
    this.result = await blob.arrayBuffer();
    this.onloadend();
  }
}

const varnix = BlankConnection.create({ name: "test" });
const system = new TestRenderSystem();
// The exporter looks `FileReader` up as a global while it writes binary output, so the stub has to
// be in place before the first `write`.
beforeAll(() => void vi.stubGlobal("FileReader", FileReader));
afterAll(() => void vi.unstubAllGlobals());

/**
 * Moves the objects into a new scene, which takes them away from any earlier parent. The world
 * matrices are brought up to date here, and tests rely on that when they read `matrixWorld`
 * afterwards. With `binary` the exporter returns an ArrayBuffer rather than a JSON object, hence
 * the cast.
 */
async function write(...objects: Object3D[]): Promise<Uint8Array<ArrayBuffer>> {
  const scene = new Scene().add(...objects);
  scene.updateMatrixWorld(true);
  return new Uint8Array((await new GLTFExporter().parseAsync(scene, { binary: true })) as ArrayBuffer);
}

/** Returns the first graphic of a kind. */
const find = <T extends RenderGraphic>(from: RenderGraphic | undefined, fits: (graphic: TestGraphic) => boolean): T => {
  // Follows only the first child at each level, so a graphic in a second branch isn't found. There
  // is no result for "none": the walk then runs off the end and throws, which fails the test.
  const graphic = from as TestGraphic;
  return fits(graphic) ? (from as T) : find(graphic.graphics[0], fits);
};

/** Writes a table as tiles have it. */
const encodeTable = (json: object) => new TextEncoder().encode(JSON.stringify(json).padEnd(256));

/**
 * Gives matchers instead of numbers, for the expected side of a comparison: low x, y, z, then high
 * x, y, z, each with a tolerance of 0.0005.
 */
const toNumbers = ({ min, max }: Box3) => [...min.toArray(), ...max.toArray()].map((value) => expect.closeTo(value, 3));

test("bodies lie where their writer has them, also in turned groups and as instances", async () => {
  const material = new MeshStandardMaterial();
  const group = new Group();
  group.position.set(10, 2, 3);
  group.rotation.set(0.3, 0.5, 0.7);
  group.scale.set(2, 1, 1);
  const box = new Mesh(new BoxGeometry(1, 2, 3), material);
  group.add(box);
  const boxes = new InstancedMesh(new BoxGeometry(1, 1, 1), material, 2);
  // The quaternion is a quarter turn about y. Scale applies before it, so the length of 3 along z
  // ends up along x: with the mesh at z = 20, the first copy spans x -1.5 to 1.5, y 4.5 to 5.5 and
  // z 19.5 to 20.5, and the second lies 4 further along x.
  const places = [0, 1].map((i) =>
    new Matrix4().compose(
      new Vector3(4 * i, 5, 0),
      new Quaternion(0, Math.SQRT1_2, 0, Math.SQRT1_2),
      new Vector3(1, 1, 3),
    ),
  );
  // The matrices are copied into the mesh here, so `premultiply` may change `places` later without
  // touching what was written.
  for (const [i, place] of places.entries()) boxes.setMatrixAt(i, place);
  boxes.position.set(0, 0, 20);
  const props = expectDefined(createGltfReaderProps(await write(group, boxes)));
  const { polyfaces } = await new GltfReader({ props, varnix, system }).readGltfAndCreateGeometry();

  // One polyface is expected for each body, with the two instances as separate ones, in the order
  // of the scene.
  const ranges = polyfaces.map((polyface) => {
    const range = Range3d.createNull();
    polyface.extendRange(range);
    return [...range.low.toArray(), ...range.high.toArray()];
  });
  const instances = places.map((place) =>
    new Box3().setFromBufferAttribute(
      boxes.geometry
        .clone()
        .applyMatrix4(place.premultiply(boxes.matrixWorld))
        .getAttribute("position") as BufferAttribute,
    ),
  );
  // The `true` makes three.js measure the transformed vertices. Otherwise it would transform the
  // box around them, which is larger for a turned body.
  expect(ranges).toEqual([new Box3().setFromObject(box, true), ...instances].map(toNumbers));
});

test.each([
  ["two bytes", Uint16Array.of(65535, 32896, 0)],
  ["a byte", Uint8Array.of(255, 128, 0)],
])("vertices have colours of %s a part, which measure light", async (_, color) => {
  // Both cases stand for the same fractions: 32896 / 65535 and 128 / 255 are both about 0.502. As
  // an amount of light that is 0.737 on a screen, or 188 of 255, which is the 0xbc expected below;
  // red sits in the lowest byte.
  const geometry = new BoxGeometry(1, 1, 1);
  const { count } = geometry.getAttribute("position");
  // Takes the array type of the case, and `true` marks the numbers as fractions of the type's
  // largest value.
  const colors = new BufferAttribute(new (color.constructor as Uint16ArrayConstructor)(3 * count), 3, true);
  for (let i = 0; i < count; i++) colors.array.set(color, 3 * i);
  geometry.setAttribute("color", colors);
  const props = expectDefined(createGltfReaderProps(await write(new Mesh(geometry, new MeshStandardMaterial()))));
  const reader = new GltfReader({ props, varnix, system });
  await reader.resolveResources();
  const [{ colorMap }] = reader.readMeshes();
  expect([colorMap.length, colorMap.hasColor(0x00bcff)]).toEqual([1, true]);
});

test("surfaces without normals are lit as facets, also in mirrored groups", async () => {
  // Once normals and texture coordinates are gone, the corners of adjoining sides are equal and
  // merge into 8 shared vertices. Facets can then be lit only if the reader splits them again.
  const geometry = mergeVertices(new BoxGeometry(1, 2, 3).deleteAttribute("normal").deleteAttribute("uv"));
  const box = new Mesh(geometry, new MeshStandardMaterial());
  box.rotation.set(0.3, 0.5, 0.7);
  // A negative scale reverses the winding of the triangles, so normals computed from the
  // transformed corners alone would point inwards.
  box.scale.set(-2, 1, 1);
  const props = expectDefined(createGltfReaderProps(await write(box)));
  const [mesh] = new GltfReader({ props, varnix, system }).readMeshes();
  // Expected normals are computed on the unmirrored box, one per triangle corner, and then taken
  // through the normal matrix, which keeps them pointing outwards.
  const facets = geometry.toNonIndexed();
  facets.computeVertexNormals();
  const expected = facets.getAttribute("normal").applyNormalMatrix(new Matrix3().getNormalMatrix(box.matrixWorld));
  const normals = Array.from(mesh.normals ?? [], (normal) => OctEncodedNormal.decodeValue(normal).toArray()).flat();
  // The wide tolerance of 0.05 leaves room for the loss in packing a normal.
  expect(normals).toEqual(Array.from(expected.array, (value) => expect.closeTo(value, 1)));
  expect(mesh.hasBakedLighting).toBe(false);
});

test("a damaged part leaves the others", async () => {
  // Each mesh gets its own geometry, as the exporter would write two meshes with the same geometry
  // and material as one entry, and the damage would then hit both.
  const boxes = [0, 1].map(() => new Mesh(new BoxGeometry(1, 1, 1), new MeshStandardMaterial()));
  const props = expectDefined(createGltfReaderProps(await write(...boxes)));
  const [damaged] = (props.glTF as { meshes: { primitives: { indices: number }[] }[] }).meshes;
  // No accessor has the key 99, so the indices of this primitive can't be found.
  damaged.primitives[0].indices = 99;
  expect([...new GltfReader({ props, varnix, system }).readMeshes()]).toHaveLength(1);
});

test("surfaces have the colour of their material on a screen", async () => {
  const material = new MeshStandardMaterial({ color: 0xc06020, opacity: 0.4, transparent: true });
  const props = expectDefined(createGltfReaderProps(await write(new Mesh(new BoxGeometry(1, 1, 1), material))));
  const reader = new GltfReader({ props, varnix, system });
  await reader.resolveResources();
  const [{ displayParams }] = reader.readMeshes();
  // three.js turns the hex colour into linear light and the exporter writes it so; the reader has
  // to convert it back to get the same bytes. `t` is transparency, not opacity: 255 * (1 - 0.4) =
  // 153.
  expect(displayParams.fillColor.colors).toMatchObject({ r: 0xc0, g: 0x60, b: 0x20, t: 153 });
});

test("pictures on surfaces are moved, turned and scaled as the material says", async () => {
  const texture = new Texture();
  texture.offset.set(0.2, 0.3);
  texture.rotation = 0.4;
  // Both factors are equal on purpose of the comparison: the three.js matrix turns before it
  // scales, the glTF extension scales before it turns, and the two agree only for a uniform scale.
  texture.repeat.set(5, 5);
  texture.updateMatrix();
  const geometry = new PlaneGeometry(1, 1);
  const props = expectDefined(createGltfReaderProps(await write(new Mesh(geometry, new MeshStandardMaterial()))));
  const transform = { offset: texture.offset.toArray(), rotation: texture.rotation, scale: texture.repeat.toArray() };
  const baseColorTexture = { index: 0, extensions: { KHR_texture_transform: transform } };
  // Replaces the exported materials, so the primitive's material is now this one. No texture is
  // exported; the coordinates are expected to be transformed nevertheless.
  Object.assign(props.glTF, { materials: [{ pbrMetallicRoughness: { baseColorTexture } }] });
  const reader = new GltfReader({ props, varnix, system });
  await reader.resolveResources();
  const [{ uvs = [] }] = reader.readMeshes();
  // For example the first corner (0, 1) goes to (5 * sin 0.4 + 0.2, 5 * cos 0.4 + 0.3), about
  // (2.147, 4.905).
  const expected = (geometry.getAttribute("uv") as BufferAttribute).applyMatrix3(texture.matrix);
  expect(Array.from(uvs)).toEqual(Array.from(expected.array, (value) => expect.closeTo(value, 5)));
});

test("a batched tile has its batches as features, in their colours and at its centre", async () => {
  const geometry = new BoxGeometry(2, 2, 2);
  const { count } = geometry.getAttribute("position");
  // The exporter writes attribute names in capitals, so this arrives as `_BATCHID`. Vertices
  // alternate between batches 0 and 1, which lets the first two vertices stand for both.
  geometry.setAttribute(
    "_batchid",
    new BufferAttribute(
      Float32Array.from({ length: count }, (_, i) => i % 2),
      1,
    ),
  );
  const features = encodeTable({ BATCH_LENGTH: 2, RTC_CENTER: [1e6, 0, 0] });
  const batches = encodeTable({
    name: ["door", "wall"],
    color: ["red", "#0000ff"],
    height: { byteOffset: 8, componentType: "DOUBLE", type: "SCALAR" },
  });
  // The first number is a filler that `byteOffset: 8` must skip, so door gets 2.1 and wall 3.5.
  // The array starts at byte 28 + 256 + 256 = 540 of the tile, which isn't a multiple of 8, so the
  // doubles are unaligned.
  const numbers = new Uint8Array(Float64Array.of(0, 2.1, 3.5).buffer);
  const gltf = await write(new Mesh(geometry, new MeshStandardMaterial()));
  const length = 28 + features.length + batches.length + numbers.length + gltf.length;
  // Seven words of four bytes, 28 in all. The 0 is the size of the feature table's binary part,
  // which this tile doesn't have.
  const header = new Uint8Array(
    Uint32Array.of(0x6d643362, 1, length, features.length, 0, batches.length, numbers.length).buffer,
  );
  const idMap = new BatchedTileIdMap(varnix);
  const { graphic, contentRange } = await readB3dmContent(
    Uint8Array.from([...header, ...features, ...batches, ...numbers, ...gltf]),
    { varnix, modelId: "0x1", system, isLeaf: true, idMap },
  );
  // The box reaches 1 to each side of the centre, so its low side is at 999999.
  expect(contentRange?.low.x).toBeCloseTo(1e6 - 1, 2);

  const batch = find<TestBatch>(graphic, (part) => part instanceof TestBatch);
  const { vertices } = expectDefined(find<TestGraphic>(batch, ({ mesh }) => mesh !== undefined).mesh);
  // The same buffer is read as 16-bit words for the vertices and as 32-bit ones for the colours.
  // An RGBA unit is two words; word 3 of a vertex is its colour index, word 4 its feature index,
  // and the colour table follows the last vertex.
  const words = new Uint16Array(vertices.data.buffer);
  const [first, second] = [0, 1].map((vertex) => {
    const at = vertex * vertices.numRgbaPerVertex * 2;
    const color = new Uint32Array(vertices.data.buffer)[
      vertices.numVertices * vertices.numRgbaPerVertex + words[at + 3]
    ];
    const { name, height } = expectDefined(idMap.getFeatureProperties(batch.features.findElementId(words[at + 4])));
    return [name, height, color];
  });
  // Colours have red in the lowest byte and full opacity in the highest, so 0xff0000ff is red and
  // 0xffff0000 is blue.
  expect([first, second]).toEqual([
    ["door", 2.1, 0xff0000ff],
    ["wall", 3.5, 0xffff0000],
  ]);
});

test.each([
  ["at exact places", { POSITION: { byteOffset: 0 } }],
  [
    "at places within a volume",
    {
      POSITION_QUANTIZED: { byteOffset: 84 },
      QUANTIZED_VOLUME_OFFSET: [10, 20, 30],
      QUANTIZED_VOLUME_SCALE: [65535, 65535, 65535],
    },
  ],
])("a tile of copies shows its model %s, turned and scaled, each as a feature of its own", async (_, places) => {
  const geometry = new BoxGeometry(1, 2, 3);
  // Moves the model off its origin, so that a wrong turn shifts the range instead of being hidden
  // by symmetry.
  geometry.translate(5, 0, 0);
  const gltf = await write(new Mesh(geometry, new MeshStandardMaterial()));
  const copies = [
    { position: new Vector3(10, 20, 30), up: new Vector3(0, 0, 1), right: new Vector3(0, 1, 0), scale: 2 },
    { position: new Vector3(11, 25, 34), up: new Vector3(0, 1, 0), right: new Vector3(1, 0, 0), scale: 1 },
  ];
  const numbers = [
    ...copies.flatMap(({ position }) => position.toArray()),
    ...copies.flatMap(({ up }) => up.toArray()),
    ...copies.flatMap(({ right }) => right.toArray()),
    ...copies.map(({ scale }) => scale),
  ];
  // The floats fill bytes 0 to 80: positions, ups from 24, rights from 48 and scales from 72.
  // Batch ids 1 and 0 follow with two bytes of padding, then the quantized positions from 84. With
  // a volume of 65535 a step is 1, so 1, 5, 4 plus the offset gives 11, 25, 34, the second copy's
  // position.
  const data = Uint8Array.from([
    ...new Uint8Array(Float32Array.from(numbers).buffer),
    ...[1, 0, 0, 0],
    ...new Uint8Array(Uint16Array.from([0, 0, 0, 1, 5, 4]).buffer),
  ]);
  const features = encodeTable({
    INSTANCES_LENGTH: 2,
    NORMAL_UP: { byteOffset: 24 },
    NORMAL_RIGHT: { byteOffset: 48 },
    SCALE: { byteOffset: 72 },
    BATCH_ID: { byteOffset: 80, componentType: "UNSIGNED_BYTE" },
    RTC_CENTER: [1000, 0, 0],
    ...places,
  });
  const batches = encodeTable({ name: ["oak", "lamp"] });
  const length = 32 + features.length + data.length + batches.length + gltf.length;
  const sizes = [features.length, data.length, batches.length, 0];
  // The last word is 1 for a model held in the tile; with 0 the body would be its address.
  const header = new Uint8Array(Uint32Array.of(0x6d643369, 1, length, ...sizes, 1).buffer);
  const bytes = Uint8Array.from([...header, ...features, ...data, ...batches, ...gltf]);

  const parts = expectDefined(parseI3dm(bytes));
  const props = expectDefined(createGltfReaderProps(parts.gltf as Uint8Array, true));
  const idMap = new BatchedTileIdMap(varnix);
  const reader = new I3dmReader(props, parts, { varnix, modelId: "0x1", system, isLeaf: true, idMap });
  const { graphic, contentRange } = await reader.readContent(parts.rtcCenter);

  const expected = new Box3();
  for (const { position, up, right, scale } of copies) {
    // The turn about x stands the y-up model upright in z and applies first, then scale and axes,
    // then the position with the tile's centre. The second copy thus spans x 1015.5 to 1016.5, y
    // 23.5 to 26.5 and z 33 to 35.
    const place = new Matrix4().makeBasis(right, up, right.clone().cross(up)).scale(new Vector3(scale, scale, scale));
    place.setPosition(position.clone().add(new Vector3(1000, 0, 0))).multiply(new Matrix4().makeRotationX(Math.PI / 2));
    expected.union(
      new Box3().setFromBufferAttribute(
        geometry.clone().applyMatrix4(place).getAttribute("position") as BufferAttribute,
      ),
    );
  }
  const { low, high } = expectDefined(contentRange);
  expect([...low.toArray(), ...high.toArray()]).toEqual(toNumbers(expected));
  const batch = find<TestBatch>(graphic, (part) => part instanceof TestBatch);
  const { instances } = find<TestGraphic>(batch, ({ mesh }) => mesh !== undefined);
  // A feature id takes three bytes, so the copies' ids start at 0 and 3; one byte is enough for
  // ids this small. The batch ids 1 and 0 make the first copy the lamp.
  const names = [0, 3].map((at) => {
    const id = batch.features.findElementId(expectDefined(instances?.featureIds)[at]);
    return idMap.getFeatureProperties(id)?.name;
  });
  expect(names).toEqual(["lamp", "oak"]);
  // One byte less than the header's length counts as cut short.
  expect(parseI3dm(bytes.subarray(0, length - 1))).toBeUndefined();
});
