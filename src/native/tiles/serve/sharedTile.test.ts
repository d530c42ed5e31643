/*
 * Compares a tile that tileThreads make in pieces with one that a single TileReader makes from the
 * same model: both must decode to equal elements and headers, even if a piece is lost. The model
 * is filled once before both cases, which only read it.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { expectDefined } from "#core/expectDefined.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { openModelFile } from "#native/entosql/testing/tinyModel.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { elementRow, insertBuilding } from "#native/qvf/instances/testing/building.ts";
import { areSurfacesReady } from "#native/tiles/shapes/Surface.ts";
import { decodeTile } from "#native/tiles/testing/decodeTile.ts";
import { createTileModel, readModelPart } from "./readTileModel.ts";
import { tileThreads } from "./TileGenerator.ts";
import { TileReader } from "./TileReader.ts";
import type { TileTaskRequest } from "./tileTasks.ts";

/** Bodies that are repeated, lines, and a picture, which threads don't send each other. */
const geometries: readonly GeometryStreamProps[] = [
  [{ box: { origin: [0, 0, 0], baseX: 1, baseY: 0.5, height: 2 } }],
  [
    { cylinder: { start: [0, 0, 0], end: [0, 0, 1], radius: 0.5 } },
    {
      lineString: [
        [0, 0, 2],
        [1, 0, 2],
        [1, 1, 3],
      ],
    },
  ],
  [
    {
      image: {
        textureId: "0x40",
        corners: [
          [0, 0, 0],
          [1, 0, 0],
          [0, 1, 0],
          [1, 1, 0],
        ],
        hasBorder: true,
      },
    },
  ],
];
const contentId = "-1-0-0-0-0-1";

let db: QvfDb;
let close: () => void;
let model: Id64String;

beforeAll(async () => {
  await areSurfacesReady;
  ({ db, close } = openModelFile());
  const place = insertBuilding(db);
  model = place.model;
  for (let i = 0; i < 1200; i++) {
    const placement = { origin: [3 * (i % 40), 3 * Math.floor(i / 40), 0], angles: { yaw: i % 90 } };
    // Every hundredth element is a picture in place of a cylinder with a line: 600 boxes, 588
    // cylinders and 12 pictures.
    const geom = geometries[i % 100 === 99 ? 2 : i % 2];
    db.elements.insert(elementRow("Generic:PhysicalObject", undefined, { ...place, geom, placement }));
  }
  db.saveChanges("Insert elements");
});
// The arrow looks up close when it runs: it has no value yet while the hooks are registered.
afterAll(() => close());

test.each([
  ["all threads do their part", false],
  ["one has failed", true],
])("a tile that threads make together shows the same as that of a single one: %s", async (_, hasFailed) => {
  // Taken before the spy replaces it: calling tileThreads.run within the mock would call the mock
  // again.
  const run = tileThreads.run.bind(tileThreads);
  let partCount = 0;
  using __ = vi.spyOn(tileThreads, "run").mockImplementation(async (...args) => {
    const result = await run(...args);
    // Counts finished pieces in both cases, as the increment comes before hasFailed is looked at.
    // Only the first result is thrown away, after its thread has done the work.
    if (result && (args[1] as TileTaskRequest).kind === "pieces" && partCount++ === 0 && hasFailed)
      throw new Error("Out of memory");
    return result;
  });
  const tree = `4_0-E:${hasFailed ? 0 : 6}_${model}`;
  const tile = expectDefined(await db.tiles.requestTileContent(tree, contentId));
  // Without pieces from threads, the comparison below would prove nothing about them.
  expect(partCount).toBeGreaterThan(0);

  const { connection } = db;
  const boxes = createTileModel(connection, model, [readModelPart(connection, model)], () => true);
  const alone = new TileReader(connection).makeContent(boxes, tree, contentId);
  const expected = decodeTile(expectDefined(alone));
  const { header, elements } = decodeTile(tile.content);
  // Two tiles that lack the same elements would be equal too.
  expect(elements.size).toBe(1200);
  expect(elements).toEqual(expected.elements);
  // What is made in place of a thread that has failed shares no shapes with what others have made: the tile is larger.
  const length = hasFailed ? header.length : expected.header.length;
  // After a failure the length is compared with itself, so only the other fields count.
  expect(header).toEqual({ ...expected.header, length });
});
