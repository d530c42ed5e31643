/*
 * Measures two steps of serving tiles against well-known libraries that do comparable work:
 * reading and indexing the boxes of a model, and making one tile from the file. Both tests share
 * one generated file, one read-only connection and one model that is read before they start. What
 * a peer needs beforehand is prepared outside its measured function, so the numbers compare the
 * steps alone.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import Flatbush from "flatbush";
import { BufferAttribute, BufferGeometry, Matrix4 } from "three";
import { mergeGeometries } from "three/examples/jsm/utils/BufferGeometryUtils.js";
import { afterAll, beforeAll, test } from "vitest";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { createTileModel, readModelPart, type TileModel } from "#native/tiles/serve/readTileModel.ts";
import { TileReader } from "#native/tiles/serve/TileReader.ts";
import { decodeTile } from "#native/tiles/testing/decodeTile.ts";
import { createPlantModel } from "#testing/createPlantModel.ts";

// A fifth of the plant of 100,000 elements, of which some 12,500 are in one tile.
const size = { columns: 32, levels: 5, rows: 10 };
const folder = mkdtempSync(join(tmpdir(), "tiles-bench-"));
const path = join(folder, "plant.qvf");
/**
 * With both times at 0, the counts alone decide how long a run takes.
 */
const options = { iterations: 5, warmupIterations: 2, warmupTime: 0, time: 0 };
let modelId: string;
let connection: SqliteConnection;
let model: TileModel;

// Generating the plant is slow, hence the limit of two minutes.
beforeAll(() => {
  modelId = createPlantModel(path, size);
  connection = new SqliteConnection(path, { readonly: true });
  model = readModel();
}, 120_000);
// The connection is closed first, as some platforms don't delete a file that is open.
afterAll(() => {
  connection.close();
  rmSync(folder, { recursive: true });
});

/**
 * The last argument accepts whatever it is asked about, so nothing is left out.
 */
const readModel = () => createTileModel(connection, modelId, [readModelPart(connection, modelId)], () => true);

test("boxes of 20,000 elements, read and indexed", async ({ bench }) => {
  await bench("ours", () => void readModel()).run(options);
  const peer = new DatabaseSync(path, { readOnly: true });
  const statement = peer.prepare("SELECT Low_X,Low_Y,High_X,High_Y FROM fundo_GeometricElement3d WHERE ModelId=?");
  // Rows as arrays spare the peer an object with named members for each element.
  statement.setReturnArrays(true);
  await bench("peer: node:sqlite, then flatbush in 2D", () => {
    const rows = statement.all(BigInt(modelId)) as unknown as number[][];
    // Flatbush needs the exact number of boxes up front, and `finish` before it can be searched.
    const index = new Flatbush(rows.length);
    for (const [lowX, lowY, highX, highY] of rows) index.add(lowX, lowY, highX, highY);
    index.finish();
  }).run(options);
  peer.close();
}, 60_000);

test("a tile with a quarter of them, from the file", async ({ bench }) => {
  const contentId = "-0-1-0-0-0-1";
  const makeTile = () => new TileReader(connection).makeContent(model, `4_0-E:0_${modelId}`, contentId);
  await bench("ours", () => void makeTile()).run(options);

  // The same facets, which the peer has in memory already.
  const { elements } = decodeTile(makeTile() ?? new Uint8Array());
  const geometries = Array.from(elements.values(), ({ triangles }) => {
    const geometry = new BufferGeometry();
    geometry.setAttribute("position", new BufferAttribute(Float32Array.from(triangles), 3));
    // Normals are computed here and not in the measured part.
    geometry.computeVertexNormals();
    return geometry;
  });
  const matrix = new Matrix4().makeTranslation(1, 2, 3);
  await bench("peer: three, places and merges facets that are ready", () => {
    // `applyMatrix4` changes a geometry in place. Without the clone each iteration would move the
    // facets by another (1, 2, 3).
    mergeGeometries(geometries.map((geometry) => geometry.clone().applyMatrix4(matrix)));
  }).run(options);
}, 60_000);
