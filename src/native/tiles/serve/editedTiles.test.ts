/*
 * Edits a model at random and checks after each round that its first tile equals that of a freshly
 * copied file. The opened model stays open and its tile is read every round, so later reads come
 * after both earlier reads and edits. The copy has only the saved file to go by, which makes it
 * the reference. Edits, undo and redo share one list of ids and one seeded generator, so each step
 * depends on all before it.
 */
import { copyFileSync, existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { openModelFile } from "#native/entosql/testing/tinyModel.ts";
import { QvfDb } from "#native/QvfDb.ts";
import { elementRow, insertBuilding } from "#native/qvf/instances/testing/building.ts";
import { decodeTile } from "#native/tiles/testing/decodeTile.ts";
import { setMaxTileCacheSize } from "./tileCacheFolder.ts";

/** What the first tile of a model shows: the colours of each element and the box around it. */
async function readFirstTile(db: QvfDb, model: string) {
  const treeId = `4_0-E:0_${model}`;
  const { rootTile, geometryGuid, contentIdQualifier = "" } = await db.tiles.requestTileTreeProps(treeId);
  const guid = `${geometryGuid}_${contentIdQualifier}`;
  const tile = await db.tiles.requestTileContent(treeId, rootTile.contentId, guid);
  const { elements } = decodeTile(expectDefined(tile).content);
  return new Map(
    Array.from(elements, ([id, { colors, range }]) => {
      const box = [...range.low.toArray(), ...range.high.toArray()];
      // Whole units are compared, so tiny deviations in decoded coordinates don't count.
      return [id, { colors, box: box.map((value) => Math.round(value)) }];
    }),
  );
}

test("after random edits, undo and redo, tiles are those of a copy that nobody has looked at", async () => {
  const folder = mkdtempSync(join(tmpdir(), "edited-tiles-"));
  setMaxTileCacheSize(2 ** 30, folder);
  const { db, close } = openModelFile();
  // The model is closed and the cache limit set to 0 before the folder that holds the cache is
  // removed.
  onTestFinished(() => {
    close();
    setMaxTileCacheSize(0, folder);
    rmSync(folder, { recursive: true });
  });
  // The fixed seed repeats the same edits in each run; one more or one less call to either
  // function changes all that follow.
  const { integer, next } = seededRandom(1);
  const { model, category } = insertBuilding(db);
  const categories = [category, db.elements.insert(elementRow("FundoCore:SpatialCategory", "Roofs"))];
  const pick = <T>(choices: readonly T[]): T => choices[integer(0, choices.length - 1)];
  const createBox = () => {
    const [baseX, height] = [integer(2, 6), integer(2, 6)];
    return [{ box: { origin: [0, 0, 0], baseX, baseY: 2, topOrigin: [0, 0, height], capped: true } }];
  };
  // Whole offsets and quarter turns keep the corners of these boxes on whole numbers, away from
  // the halves where rounding could go either way.
  const createPlace = () => ({ origin: [integer(0, 40), integer(0, 40), 0], angles: { yaw: 90 * integer(0, 3) } });
  const part = db.elements.insert(elementRow("FundoCore:GeometryPart", undefined, { geom: createBox() }));
  const insert = () => {
    // About three in ten elements share the one part, so reshaping it changes many of them at
    // once.
    const geom = next() < 0.3 ? [{ geomPart: { part } }] : createBox();
    const members = { model, category: pick(categories), placement: createPlace(), geom };
    return db.elements.insert(elementRow("Generic:PhysicalObject", undefined, members));
  };
  const ids = Array.from({ length: 30 }, insert);
  db.saveChanges("Building");
  db.txns.deleteAllTxns();

  const update = (id: string, changes: object) => db.elements.update({ id, ...changes });
  const edits = {
    // Ids stay in the list after a deletion or an undone insertion, so later edits may pick
    // elements that are gone.
    insert: () => ids.push(insert()),
    move: () => update(pick(ids), { placement: createPlace() }),
    reshape: () => update(pick(ids), { geom: createBox() }),
    "reshape the part": () => update(part, { geom: createBox() }),
    "change the category": () => update(pick(ids), { category: pick(categories) }),
    "change a colour": () =>
      update(defaultSubCategoryId(pick(categories)), { properties: JSON.stringify({ color: integer(0, 0xffffff) }) }),
    delete: () => db.elements.delete(pick(ids)),
    undo: () => db.txns.replayTxns(db.txns.findLast(integer(1, 3)), true),
    // Takes at most one entry; with nothing undone the list is empty.
    redo: () => db.txns.replayTxns(db.txns.findReversed().slice(0, 1), false),
  };
  const done: string[] = [];
  for (let round = 0; round < 20; round++) {
    for (let i = integer(1, 3); i > 0; i--) {
      const name = pick(Object.keys(edits) as (keyof typeof edits)[]);
      done.push(name);
      try {
        edits[name]();
      } catch (error) {
        // It was deleted, or its insertion undone.
        expect(error).toMatchObject({ errorNumber: VarnixStatus.NotFound });
      }
      // Saving after each edit, not each round, lets undo take back single edits.
      db.saveChanges(name);
    }
    const copyPath = join(folder, `${round}.qvf`);
    // Saved changes may still be in SQLite's write-ahead log, so the copy needs that file too, if
    // there is one.
    for (const end of ["", "-wal"])
      if (existsSync(db.getFilePath() + end)) copyFileSync(db.getFilePath() + end, copyPath + end);
    const copy = new QvfDb();
    copy.openVarnix(copyPath, OpenMode.ReadWrite);
    const expected = await readFirstTile(copy, model);
    copy.closeFile();
    // On failure the message lists all edits so far, in order.
    expect(await readFirstTile(db, model), done.join(", ")).toEqual(expected);
  }
}, 60_000);
