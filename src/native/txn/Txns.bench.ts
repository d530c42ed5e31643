/*
 * Times how long it takes to save, undo and redo an edit of every tenth of 100,000 elements, and
 * to make the same edit with no listener to record it. The file is filled once and its
 * transactions deleted, then the benchmarks run one after another on the same database. Redo
 * relies on the transactions that the earlier ones left.
 */
import { afterAll, beforeAll, test } from "vitest";
import { openModelFile } from "#native/entosql/testing/tinyModel.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { insertModel, insertPart, movePart, renamePart } from "./testing/modelContent.ts";
import { redo, undo } from "./testing/undo.ts";

const count = 100_000;
const first = 0x1000;

let db: QvfDb;
let close: () => void;

beforeAll(() => {
  ({ db, close } = openModelFile());
  insertModel(db);
  for (let i = 0; i < count; i++) insertPart(db, first + i, i);
  db.saveChanges();
  db.txns.deleteAllTxns();
});
afterAll(() => close());

function edit(round: number): void {
  for (let i = 0; i < count; i += 10) {
    movePart(db, first + i, i + round);
    renamePart(db, first + i, `Part ${round}`);
  }
}

test("an edit of 10,000 elements among 100,000", async ({ bench }) => {
  const options = { iterations: 5, warmupIterations: 1, warmupTime: 0, time: 0 };
  // Goes up with each edit, so that names and positions differ from those of the round before.
  let round = 0;
  const editAndSave = () => {
    edit(++round);
    db.saveChanges();
  };
  await bench("edit and save", editAndSave).run(options);
  await bench("undo", { beforeEach: editAndSave }, () => void undo(db)).run(options);
  await bench("redo", { beforeEach: () => void undo(db) }, () => void redo(db)).run(options);
  db.connection.listener = undefined;
  await bench("peer: the same edit, without what undo needs", () => {
    edit(++round);
    db.connection.save();
  }).run(options);
  db.connection.listener = db.txns;
});
