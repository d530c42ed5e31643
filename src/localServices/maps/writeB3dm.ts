/** A house: a box that stands on the ground, with values that people may ask for. */
export interface House {
  /** In metres. */
  readonly low: readonly [x: number, y: number, z: number];
  /**
   * No less than low on any axis, or the triangles of the box would face inwards.
   */
  readonly high: readonly [x: number, y: number, z: number];
  /** Red, green and blue, from 0 to 1. */
  readonly color: readonly [number, number, number];
  /**
   * All houses need the same names, since those of the first one become the columns of the table.
   */
  readonly properties: Readonly<Record<string, string | number>>;
}

/** Writes houses as a batched tile, each of which can be picked by itself. */
export function writeB3dm(houses: readonly House[]): Buffer {
  // There must be at least one house. A name that only later houses have is left out.
  const names = Object.keys(houses[0].properties);
  // Turns rows into columns: the value at place i belongs to the house with batch number i, as
  // writeGlb counts them.
  const table = Object.fromEntries(names.map((name) => [name, houses.map(({ properties }) => properties[name])]));
  // The header takes 28 bytes. With 12 houses the text has 19, which makes 47, so one blank
  // follows.
  const featureJson = pad(JSON.stringify({ BATCH_LENGTH: houses.length }), 28);
  const batchJson = pad(JSON.stringify(table), 28 + featureJson.length);
  const glb = writeGlb(houses);
  const header = Buffer.alloc(28);
  header.write("b3dm");
  const length = header.length + featureJson.length + batchJson.length + glb.length;
  // Version, whole length, then the lengths of the feature table and the batch table, each as JSON
  // and binary. Neither has a binary part, hence the zeros.
  for (const [i, value] of [1, length, featureJson.length, 0, batchJson.length, 0].entries())
    header.writeUInt32LE(value, 4 + 4 * i);
  return Buffer.concat([header, featureJson, batchJson, glb]);
}

/** Fills up with blanks, so that what follows begins at a multiple of eight. */
function pad(text: string, offset = 0): Buffer {
  // Counts bytes, not characters, as a letter beyond ASCII takes several. The outer remainder
  // keeps a text that already fits from getting eight blanks.
  const size = Buffer.byteLength(text);
  return Buffer.from(text + " ".repeat((8 - ((offset + size) % 8)) % 8));
}

/** The corners of a box's sides, by the bits of their numbers: x, y, z. */
const sides = [
  { normal: [-1, 0, 0], corners: [0, 4, 6, 2] },
  { normal: [1, 0, 0], corners: [1, 3, 7, 5] },
  { normal: [0, -1, 0], corners: [0, 1, 5, 4] },
  { normal: [0, 1, 0], corners: [2, 6, 7, 3] },
  { normal: [0, 0, -1], corners: [0, 2, 3, 1] },
  { normal: [0, 0, 1], corners: [4, 5, 7, 6] },
] as const;

/**
 * Gives each house 24 vertices, not 8: three sides meet in a corner, and each needs its own normal
 * there.
 */
function writeGlb(houses: readonly House[]): Buffer {
  const [positions, normals, colors, batches, indices]: number[][] = [[], [], [], [], []];
  // In glTF, y is up.
  const addUpright = (list: number[], [x, y, z]: readonly number[]) => list.push(x, z, -y);
  for (const [batch, { low, high, color }] of houses.entries()) {
    for (const { normal, corners } of sides) {
      // One batch number is added per vertex, so the length of this list is the number of the next
      // vertex.
      const first = batches.length;
      // Corner 6 is 110 in binary: low x, high y, high z.
      for (const corner of corners) {
        addUpright(
          positions,
          [0, 1, 2].map((axis) => ((corner >> axis) & 1 ? high : low)[axis]),
        );
        // Normals turn the same way as positions. It is a rotation, not a mirroring, so the order
        // of corners still runs counterclockwise as seen from outside.
        addUpright(normals, normal);
        colors.push(...color);
        batches.push(batch);
      }
      // Cuts the side along its diagonal into 0-1-2 and 0-2-3.
      indices.push(first, first + 1, first + 2, first, first + 2, first + 3);
    }
  }
  // The order of the blocks is that of the buffer views below. All values take four bytes, so each
  // block begins at a multiple of four, as glTF asks.
  const blocks = [positions, normals, colors, batches].map((values) => Buffer.from(Float32Array.from(values).buffer));
  blocks.push(Buffer.from(Uint32Array.from(indices).buffer));
  let offset = 0;
  const bufferViews = blocks.map(({ length: byteLength }) => {
    // For one house, positions take 24 * 12 = 288 bytes, so normals begin at 288 and colours at
    // 576. In the end the offset is the length of the whole buffer.
    offset += byteLength;
    return { buffer: 0, byteOffset: offset - byteLength, byteLength };
  });
  const count = batches.length;
  const bound = (pick: (...values: number[]) => number) =>
    [0, 1, 2].map((axis) => pick(...positions.filter((_, i) => i % 3 === axis)));
  const vec3 = { componentType: 5126, type: "VEC3", count };
  // These numbers, and the 4 for the indices, are places in the list of accessors.
  const attributes = { POSITION: 0, NORMAL: 1, COLOR_0: 2, _BATCHID: 3 };
  const json = {
    asset: { version: "2.0", copyright: "Made-up surveyors" },
    scene: 0,
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0 }],
    meshes: [{ primitives: [{ attributes, indices: 4 }] }],
    accessors: [
      { ...vec3, bufferView: 0, min: bound(Math.min), max: bound(Math.max) },
      { ...vec3, bufferView: 1 },
      { ...vec3, bufferView: 2 },
      { componentType: 5126, type: "SCALAR", count, bufferView: 3 },
      { componentType: 5125, type: "SCALAR", count: indices.length, bufferView: 4 },
    ],
    bufferViews,
    buffers: [{ byteLength: offset }],
  };
  const text = pad(JSON.stringify(json));
  const binary = Buffer.concat(blocks);
  const header = Buffer.alloc(12);
  header.write("glTF");
  header.writeUInt32LE(2, 4);
  // The file's header has 12 bytes, and that of each chunk 8.
  header.writeUInt32LE(12 + 8 + text.length + 8 + binary.length, 8);
  return Buffer.concat([header, writeChunk("JSON", text), writeChunk("BIN\0", binary)]);
}

function writeChunk(type: string, bytes: Buffer): Buffer {
  const header = Buffer.alloc(8);
  // The length leaves out these eight bytes. The type must have exactly four characters.
  header.writeUInt32LE(bytes.length);
  header.write(type, 4, "latin1");
  return Buffer.concat([header, bytes]);
}

/** Writes points with one colour as a point cloud tile. */
export function writePnts(points: readonly (readonly [number, number, number])[], rgb: readonly number[]): Buffer {
  const positions = Buffer.from(Float32Array.from(points.flat()).buffer);
  // Bytes from 0 to 255 here, unlike the colours of houses. They are repeated for each point.
  const colors = Buffer.from(points.flatMap(() => rgb));
  const table = { POINTS_LENGTH: points.length, POSITION: { byteOffset: 0 }, RGB: { byteOffset: positions.length } };
  const json = pad(JSON.stringify(table), 28);
  // Positions come first: the padding of the JSON puts them at a multiple of eight, where floats
  // may begin.
  const binary = Buffer.concat([positions, colors]);
  const header = Buffer.alloc(28);
  header.write("pnts");
  // The lengths of the batch table stay zero, as there is none.
  for (const [i, value] of [1, 28 + json.length + binary.length, json.length, binary.length].entries())
    header.writeUInt32LE(value, 4 + 4 * i);
  return Buffer.concat([header, json, binary]);
}
