/*
 * Checks transactions from the outside: the tests write through a QvfDb, save, and compare
 * contents, ids, statuses or what a listener heard. Before a test, a new file gets a model and is
 * saved, so a transaction called Model is there already; tests that need a clean start delete it
 * first. Undo and redo are mostly judged by reading the content before and after and expecting it
 * to come back. The order of calls matters, since undo refuses unsaved changes and a save after an
 * undo ends redo.
 */
import { renameSync, statSync } from "node:fs";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { insertInstance, openModelFile } from "#native/entosql/testing/tinyModel.ts";
import { QvfDb } from "#native/QvfDb.ts";
import { buildings } from "#native/schema/testing/buildings.ts";
import { ChangedRowReader } from "./ChangedRowReader.ts";
import type { TxnListener } from "./TxnListener.ts";
import { deletePart, insertModel, insertPart, movePart, readContent, renamePart } from "./testing/modelContent.ts";
import { redo, undo } from "./testing/undo.ts";

let db: QvfDb;
let close: () => void;

beforeEach(() => {
  ({ db, close } = openModelFile());
  insertModel(db);
  db.saveChanges("Model");
});
afterEach(() => close());

/**
 * Connects the given callbacks to the database. The class lookup returns an empty object, as these
 * tests need no classes of their own.
 */
function listen(txns: TxnListener): void {
  db.setVarnixDb({ getJsClass: () => ({}), txns });
}

/** The ids of the rows that the last transaction has updated, with whether each change only followed others. */
function readMarks(): unknown[] {
  const reader = new ChangedRowReader();
  reader.openTxn(db, db.txns.store.readAll(false).at(-1)?.id ?? "");
  const marks: unknown[] = [];
  // The key is read from the old values, which an inserted row doesn't have, so this suits
  // transactions that update rows.
  while (reader.step()) marks.push([reader.getOldValue(reader.primaryKeyColumns[0]), reader.isIndirect]);
  // Without a comparer, sort goes by the text of the pairs. That is the order of the ids here, as
  // 256 to 259 all have three digits.
  return marks.sort();
}

describe("transactions", () => {
  test("go back and forth through every state, with schemas and the spatial index", () => {
    // The steps build on each other: the third inserts a Wall, whose class comes with the second,
    // and the fourth renames that Wall. They can be taken back only from the last to the first.
    const steps: (() => void)[] = [
      () => {
        for (let id = 0x100; id < 0x130; id++) insertPart(db, id, id);
      },
      () => {
        // The second time, there is nothing new.
        for (let i = 0; i < 2; i++) db.importSchemas([buildings()]);
      },
      () => {
        for (let id = 0x100; id < 0x120; id++) movePart(db, id, -id);
        insertPart(db, 0x200, 5, "Buildings.Wall");
        db.properties.save({ namespace: "a", name: "b" }, "text", new Uint8Array([1]));
      },
      () => {
        deletePart(db, 0x101);
        // Two elements exchange their codes.
        for (const [id, code] of [
          [0x102, "free"],
          [0x103, "Part 258"],
          [0x102, "Part 259"],
        ] as const)
          db.connection.write("UPDATE fundo_Element SET CodeValue=? WHERE Id=?", code, id);
        // From here on, changes are marked as ones that only followed others. The mode is set back
        // before the next rename, so one transaction holds both kinds.
        db.setTxnMode("indirect");
        renamePart(db, 0x200, "Wall");
        db.setTxnMode("direct");
        renamePart(db, 0x110, "Part");
      },
    ];
    // The views and the first state come before the steps, so states has one entry more than
    // steps: states[0] is before the first step and states[at] is after step number at.
    db.createClassViewsInDb();
    db.saveChanges();
    const states = [readContent(db.connection)];
    const ids: string[] = [];
    for (const step of steps) {
      // Read before the step runs, as this is the id that its save will get.
      ids.push(db.txns.currentTxnId);
      step();
      db.saveChanges();
      states.push(readContent(db.connection));
    }
    for (let at = steps.length; at > 0; at--) {
      // The later steps are reversed already, so each round takes back a single transaction. With
      // all but the first three undone, findFrom(ids[2]) leads to the third, and the content must
      // be states[2] again.
      expect(db.txns.replayTxns(db.txns.findFrom(ids[at - 1]), true)).toBe(VarnixStatus.Success);
      // The first reversed transaction gives its id to the next one, so the current id moves back
      // with each undo.
      expect(db.txns.currentTxnId).toBe(ids[at - 1]);
      expect(readContent(db.connection), `before step ${at}`).toEqual(states[at - 1]);
    }
    for (let at = 1; at <= steps.length; at++) {
      expect(redo(db)).toBe(VarnixStatus.Success);
      expect(readContent(db.connection), `after step ${at}`).toEqual(states[at]);
    }
    expect(redo(db)).toBe(VarnixStatus.NotFound);
    // The button stops at the schemas.
    expect(db.txns.isUndoPossible).toBe(true);
    // Three are asked for, but only the fourth and the third are undone. The second imported
    // schemas, and undo doesn't go past it, though it still reports success. That is why the
    // content is states[2] and not states[1].
    expect(undo(db, 3)).toBe(VarnixStatus.Success);
    expect([db.txns.isUndoPossible, db.txns.hasPendingTxns]).toEqual([false, true]);
    expect(readContent(db.connection)).toEqual(states[2]);
    // The next one in line is the schema import, so there is nothing that undo may take, although
    // transactions are still pending.
    expect(undo(db)).toBe(VarnixStatus.NotFound);
  });

  test("are one for each save that changed something, and a new one ends redo", () => {
    const first = db.txns.currentTxnId;
    // Local values are not part of any transaction: saving one leaves nothing unsaved.
    db.saveLocalValue("local", "kept at once");
    expect(db.hasUnsavedChanges()).toBe(false);
    insertPart(db, 0x100, 0);
    expect(db.hasUnsavedChanges()).toBe(true);
    // Undo would mix with what isn't saved yet, so it is refused until that is saved or abandoned.
    expect(undo(db)).toBe(VarnixStatus.BadRequest);
    db.importSchemas([buildings()]);
    db.abandonChanges();
    // Abandoning has to reach the schemas in memory too, not just the rows in the file.
    expect(db.schemas.findClass("b", "Wall")).toBeUndefined();
    // The id 0x10 is taken. The failed insert must not count as an unsaved change.
    expect(() => insertPart(db, 0x10, 0)).toThrow("UNIQUE");
    expect(db.hasUnsavedChanges()).toBe(false);
    db.saveChanges("Nothing");
    // A save with nothing to save makes no transaction and uses up no id.
    expect(db.txns.currentTxnId).toBe(first);
    insertPart(db, 0x101, 0);
    // A description may come as JSON, of which only the description member is kept, with its
    // escaped quotes resolved.
    db.saveChanges('{"description":"Add \\"it\\""}');
    insertPart(db, 0x102, 0);
    db.connection.save();
    expect(db.txns.store.readLast()?.description).toBe("");
    expect(db.txns.getTxnProps(first)).toMatchObject({ type: "Data", description: 'Add "it"', isReversed: false });
    // The latest comes first, so slice(1) leaves the older of the two, which has the id in first.
    const earlier = db.txns.findLast(2).slice(1);
    undo(db, 2);
    expect(db.txns.currentTxnId).toBe(first);
    insertPart(db, 0x103, 0);
    db.saveChanges("Instead");
    // It has the same id.
    expect(() => db.txns.replayTxns(earlier, true)).toThrow("isn't the next change to be undone");
    expect(db.txns.getTxnProps(first)?.description).toBe("Instead");
    expect(redo(db)).toBe(VarnixStatus.NotFound);
    const next = db.txns.currentTxnId;
    db.txns.deleteAllTxns();
    // Deleting all transactions keeps the next id, so that none is given out twice.
    expect([db.txns.hasPendingTxns, db.txns.currentTxnId]).toEqual([false, next]);
    // Of the three parts that were saved, two were undone. Their entries in the spatial index must
    // be gone as well, while deleting the transactions leaves 0x103 where it is.
    expect(db.connection.readRows("SELECT Id FROM qvf_Spatial")).toEqual([[0x103n]]);
  });

  test("outlive the session in a briefcase alone", () => {
    const path = db.getFilePath();
    for (const [briefcaseId, isKept] of [
      [2, true],
      [0, false],
    ] as const) {
      // There are local changes both times: at first the saved model, then the rename that the
      // round before kept in briefcase 2. With the rounds swapped, the second would find none.
      expect(() => db.resetBriefcaseId(briefcaseId)).toThrow("local changes");
      db.txns.deleteAllTxns();
      db.resetBriefcaseId(briefcaseId);
      renamePart(db, 0x20, "new");
      db.saveChanges();
      db.closeFile();
      db.openVarnix(path, OpenMode.ReadWrite);
      expect(db.txns.hasPendingTxns).toBe(isKept);
    }
    // What the transactions had changed stays in the file, even where they themselves are gone.
    expect(db.connection.readRows("SELECT Id FROM fundo_Model WHERE Id>1")).toEqual([[0x10n]]);
  });

  test("tell what has changed, of what class, and how it was called when it is gone", () => {
    insertPart(db, 0x100, 0);
    insertPart(db, 0x101, 0);
    // Named in an earlier transaction, so that the label of the deleted element must come from its
    // old row and not from the transaction that deletes it.
    renamePart(db, 0x101, "Door");
    db.saveChanges();
    const heard: unknown[] = [];
    const note = (name: string) => {
      const entities = (["Element", "Model"] as const).flatMap((kind) => db.txns.readChangedEntities(kind));
      heard.push([
        name,
        ...entities.map(({ id, opcode, classFullName, label = "" }) => [id, opcode, classFullName + label]),
      ]);
    };
    listen({
      _onCommit: () => note("commit"),
      _onCommitted: () => note("committed"),
      _onBeforeUndoRedo: (isUndo) => note(`before ${isUndo ? "undo" : "redo"}`),
      _onChangesApplied: () => note("applied"),
      _onAfterUndoRedo: (isUndo) => note(`after ${isUndo ? "undo" : "redo"}`),
    });
    insertPart(db, 0x102, 0);
    movePart(db, 0x100, 5);
    deletePart(db, 0x101);
    db.connection.write("UPDATE fundo_Model SET LastMod=1 WHERE Id=0x10");
    db.saveChanges();
    undo(db);
    const part = "Generic:PhysicalObject";
    const model = ["0x10", DbOpcode.Update, "FundoCore:PhysicalModel"];
    const changes = [
      ["0x100", DbOpcode.Update, part],
      ["0x101", DbOpcode.Delete, `${part}Door`],
      ["0x102", DbOpcode.Insert, part],
    ];
    // An undo is told as what it does to the file: the insert of 0x102 becomes a delete and the
    // delete of 0x101 an insert. The label of 0x102 is its code, made from 0x102 = 258, as it was
    // never renamed.
    const undone = [
      ["0x100", DbOpcode.Update, part],
      ["0x101", DbOpcode.Insert, part],
      ["0x102", DbOpcode.Delete, `${part}Part 258`],
    ];
    // The order in which entities are read is not part of the test. Sorted as text, 0x10 comes
    // before 0x100, so the model is first.
    const sorted = heard.map((entry) => {
      const [name, ...entities] = entry as [string, ...string[][]];
      return [name, ...entities.sort(([a], [b]) => (a < b ? -1 : 1))];
    });
    expect(sorted).toEqual([
      ["commit", model, ...changes],
      ["committed", model, ...changes],
      ["before undo"],
      ["applied", model, ...undone],
      ["after undo"],
    ]);
  });

  test("sum up which elements they have changed, by the names that people know", () => {
    insertPart(db, 0x100, 0);
    insertPart(db, 0x101, 0);
    db.saveChanges();
    // From here on, 0x100 and 0x101 count as elements that were there before, so changes to them
    // are listed as updates and deletes rather than inserts.
    db.txns.deleteAllTxns();
    insertPart(db, 0x102, 0);
    insertPart(db, 0x103, 0);
    renamePart(db, 0x100, "Door");
    db.saveChanges();
    renamePart(db, 0x102, "Stairs");
    deletePart(db, 0x101);
    deletePart(db, 0x103);
    db.saveChanges();
    const list = () =>
      db.txns
        .listPendingElements()
        .flatMap(({ ids, opcode, names }) =>
          Array.from(CompressedId64Set.iterable(ids), (id, i) => [id, opcode, names?.[i]]),
        );
    // Both transactions are summed up: 0x102 was inserted and then renamed, which is an insert
    // under its last name, and 0x103 was inserted and deleted again, which leaves nothing to list.
    const all = [
      ["0x101", DbOpcode.Delete, "Part 257"],
      ["0x100", DbOpcode.Update, "Door"],
      ["0x102", DbOpcode.Insert, "Stairs"],
    ];
    expect(list()).toEqual(all);
    undo(db);
    // Only the first transaction counts now, so 0x103 is back and 0x102 has its first name.
    expect(list()).toEqual([all[1], ["0x102", DbOpcode.Insert, "Part 258"], ["0x103", DbOpcode.Insert, "Part 259"]]);
    redo(db);
    expect(list()).toEqual(all);
    undo(db);
    // The next transaction has the id of the one that was undone.
    deletePart(db, 0x100);
    db.saveChanges();
    // The list must follow the new transaction, not the undone one with the same id, which had
    // left 0x100 alone.
    expect(list().find(([id]) => id === "0x100")).toEqual(["0x100", DbOpcode.Delete, "Door"]);
    insertPart(db, 0x100, 0);
    db.saveChanges();
    // Deleted and inserted again, the element is there before and after, which adds up to an
    // update.
    expect(list().find(([id]) => id === "0x100")).toEqual(["0x100", DbOpcode.Update, "Part 256"]);
  });

  test("that change no element count as a change of the model", () => {
    db.txns.deleteAllTxns();
    db.properties.save({ namespace: "a", name: "b" }, "text");
    db.saveChanges();
    expect(db.txns.listPendingElements()).toMatchObject([
      { ids: CompressedId64Set.compressArray(["0x1"]), opcode: DbOpcode.Update },
    ]);
  });

  test("tell what somebody has changed from what only followed, also where a row has both", () => {
    for (const id of [0x100, 0x101]) insertPart(db, id, id);
    db.saveChanges();
    renamePart(db, 0x100, "by hand");
    db.setTxnMode("indirect");
    for (const id of [0x100, 0x101]) renamePart(db, id, "followed");
    db.setTxnMode("direct");
    db.saveChanges();
    // A single change by hand is enough: 0x100 was changed both ways and counts as direct, while
    // 0x101 was only changed in indirect mode.
    expect(readMarks()).toEqual([
      [0x100n, false],
      [0x101n, true],
    ]);
  });

  test("take up what a listener changes while they are saved", () => {
    const before = readContent(db.connection);
    // The listener writes during the save. Its move must go into the same transaction as the
    // insert, so that one undo takes back both.
    listen({ _onCommit: () => movePart(db, 0x100, 7) });
    insertPart(db, 0x100, 0);
    db.saveChanges();
    const after = readContent(db.connection);
    undo(db);
    expect(readContent(db.connection)).toEqual(before);
    redo(db);
    expect(readContent(db.connection)).toEqual(after);
  });

  test("tell what happened to the geometry of each model, as long as somebody wants to know", () => {
    for (const id of [0x100, 0x101, 0x102]) insertPart(db, id, id);
    db.saveChanges();
    const heard: unknown[] = [];
    listen({ _onGeometryChanged: (models) => heard.push(models) });
    renamePart(db, 0x100, "unseen");
    // Nobody has asked for geometry yet, so this save must not be heard, and neither must the next
    // one, which changes only a name.
    db.saveChanges();
    expect(db.setGeometricModelTrackingEnabled(true)).toEqual({ result: true });
    renamePart(db, 0x100, "no geometry");
    db.saveChanges();
    movePart(db, 0x100, 5);
    deletePart(db, 0x101);
    insertPart(db, 0x103, 7);
    db.saveChanges();
    undo(db);
    db.setGeometricModelTrackingEnabled(false);
    // Tracking is off again, so this redo isn't heard. That leaves two entries: the save and its
    // undo.
    redo(db);
    // Parts are one unit wide and start at their position. After the save they are at 5, 7 and
    // 258, so the model reaches from 5 to 259; after the undo they are at 256, 257 and 258, so it
    // reaches from 256 to 259.
    const box = (x: number, end = x + 1) => ({ low: [x, 0, 0], high: [end, 1, 1] });
    const one = (id: string, x: number) => ({ ids: CompressedId64Set.compressArray([id]), ranges: [box(x)] });
    const model = { id: "0x10", geometryGuid: "" };
    const deleted = (id: string) => CompressedId64Set.compressArray([id]);
    expect(heard).toEqual([
      [
        {
          ...model,
          range: box(5, 259),
          inserted: one("0x103", 7),
          updated: one("0x100", 5),
          deleted: deleted("0x101"),
        },
      ],
      [
        {
          ...model,
          range: box(256, 259),
          inserted: one("0x101", 257),
          updated: one("0x100", 256),
          deleted: deleted("0x103"),
        },
      ],
    ]);
  });

  test("can be read row by row, saved or not, forwards or inverted", () => {
    insertPart(db, 0x100, 0);
    db.saveChanges();
    renamePart(db, 0x100, "unsaved");
    const read = (open: (reader: ChangedRowReader) => void) => {
      const reader = new ChangedRowReader();
      open(reader);
      const rows: unknown[] = [];
      // Rows of the model's own elements, 0x10 and 0x20, are left out by their new id. Inverted
      // inserts have no new id and get through, which is why the last check looks at the final row
      // only.
      while (reader.step())
        if (reader.tableName === "fundo_Element" && reader.getNewValue(0) !== 0x10n && reader.getNewValue(0) !== 0x20n)
          rows.push([reader.opcode, reader.columnCount, reader.getOldValue(8), reader.getNewValue(8)]);
      return rows;
    };
    const { Insert, Update, Delete } = DbOpcode;
    // The insert is saved already, so only the rename is in memory. In column 8, null is an empty
    // value, while undefined below means that the row doesn't exist on that side.
    expect(read((reader) => reader.openInMemory(db))).toEqual([[Update, 12, null, "unsaved"]]);
    expect(read((reader) => reader.openInMemory(db, true))).toEqual([[Update, 12, "unsaved", null]]);
    expect(read((reader) => reader.openLocalChanges(db, false))).toEqual([[Insert, 12, undefined, null]]);
    // With the unsaved rename included, insert and update become one insert that has the new name
    // from the start.
    expect(read((reader) => reader.openLocalChanges(db, true))).toEqual([[Insert, 12, undefined, "unsaved"]]);
    expect(read((reader) => reader.openLocalChanges(db, true, true)).at(-1)).toEqual([
      Delete,
      12,
      "unsaved",
      undefined,
    ]);
  });

  test("that find no room are lost whole: the file stays as it was, and goes on once there is room", () => {
    const before = readContent(db.connection);
    const pages = Number(db.connection.readRow("PRAGMA page_count")?.[0]);
    const limit = (more: number) => db.connection.readRow(`PRAGMA max_page_count=${pages + more}`);
    const full = expect.objectContaining({ errorNumber: DbResult.QO_SQLITE_FULL });
    const key = { namespace: "a", name: "b" };
    // With pages of 4,096 bytes, these 100,000 bytes take about 25. That is more than the 5 of the
    // first round, and fits into the 40 of the second, but not together with a second copy for
    // undo.
    const write = () => db.connection.writeTogether(() => db.properties.save(key, undefined, new Uint8Array(100_000)));
    // There is no room for the changes, or for them but not for what undo needs.
    for (const room of [5, 40]) {
      limit(room);
      // Written before the file is full, so that there is something to lose besides the write that
      // fails.
      renamePart(db, 0x20, "lost");
      if (room === 5) expect(write).toThrow(full);
      else {
        write();
        expect(() => db.saveChanges()).toThrow(full);
      }
      // The rest isn't mistaken for the whole.
      expect(() => insertPart(db, 0x2000, 0)).toThrow("abandon them first");
      expect(() => db.saveChanges()).toThrow("abandon them first");
      // The failed changes still count as unsaved until they are abandoned; only then can writing
      // begin again.
      expect(db.hasUnsavedChanges()).toBe(true);
      db.abandonChanges();
      expect(readContent(db.connection)).toEqual(before);
    }
    limit(1000);
    write();
    db.saveChanges();
    undo(db);
    expect(readContent(db.connection)).toEqual(before);
  });

  test("don't begin while the file is moved or deleted: what they save would be gone", () => {
    const { path } = db.connection;
    renameSync(path, `${path}.moved`);
    expect(() => renamePart(db, 0x20, "lost")).toThrow("was moved or deleted");
    // With the file back in its place, the same connection can go on without being opened again.
    renameSync(`${path}.moved`, path);
    renamePart(db, 0x20, "kept");
    db.saveChanges();
  });

  test("are kept once when they could be saved only at the second try", () => {
    const { connection } = db;
    const countTxns = () => db.txns.store.readAll(false).length;
    const count = countTxns();
    // SQLite ignores this inside a transaction, so it comes before the first write. The deferral
    // below is the opposite: it ends with each commit, so it is set after the rename has begun a
    // transaction.
    connection.execute("PRAGMA foreign_keys=ON");
    renamePart(db, 0x20, "new");
    connection.execute("PRAGMA defer_foreign_keys=ON");
    connection.write("INSERT INTO ento_Class(Id,SchemaId,Name,Kind,Json) VALUES(9999,9999,'Stray',0,'{}')");
    // No schema has the id 9999, but the deferred check only fails at the commit. SQLite then
    // leaves the transaction open, so the stray row can be deleted and the save tried again.
    expect(() => db.saveChanges()).toThrow("FOREIGN KEY");
    connection.write("DELETE FROM ento_Class WHERE Id=9999");
    db.saveChanges();
    // What the first try recorded must not be there a second time.
    expect(countTxns()).toBe(count + 1);
  });

  test("are kept in pieces when they are large, and leave nothing behind in a standalone file", () => {
    const key = { namespace: "a", name: "b" };
    // The stored pieces are 4,194,304 bytes long, which isn't a multiple of the ten-byte pattern,
    // so pieces joined in the wrong order wouldn't compare as equal.
    const bytes = Buffer.alloc(10_000_000, "0123456789");
    db.properties.save(key, undefined, bytes);
    db.saveChanges();
    undo(db);
    expect(db.properties.queryBlob(key)).toBeUndefined();
    redo(db);
    expect(bytes.equals(db.properties.queryBlob(key) ?? Buffer.alloc(0))).toBe(true);
    const path = db.getFilePath();
    db.closeFile();
    // Measured after closing, when the transactions of a standalone file are gone. A second copy
    // of the bytes, or the room it took, would exceed 13,000,000.
    expect(statSync(path).size).toBeLessThan(bytes.length * 1.3);
  });

  test("are one where so much is written that it is recorded in several parts", () => {
    insertPart(db, 0x100, 0);
    db.saveChanges();
    const before = readContent(db.connection);
    insertPart(db, 0x101, 0);
    for (let round = 1; round <= 4; round++) {
      renamePart(db, 0x100, `Part ${round}`);
      movePart(db, 0x101, round);
      // The names alternate between 1 and 0, so rounds 3 and 4 overwrite what rounds 1 and 2
      // inserted. The parts must be added up to one insert for each name, or undo would leave
      // something behind.
      db.properties.save({ namespace: "a", name: `${round % 2}` }, undefined, Buffer.alloc(5_000_000, round));
    }
    // Writes 15,000,000 bytes before it throws, so what was recorded of them must be dropped along
    // with the rows, without losing the changes made before.
    const writeInVain = () => {
      for (let round = 0; round < 3; round++)
        db.properties.save({ namespace: "b", name: `${round}` }, undefined, Buffer.alloc(5_000_000, round));
      throw new Error("taken back");
    };
    expect(() => db.connection.writeTogether(writeInVain)).toThrow("taken back");
    insertPart(db, 0x102, 0);
    // Inserted and moved earlier in the same transaction, this part must cancel out across the
    // recorded parts.
    deletePart(db, 0x101);
    db.saveChanges();
    const after = readContent(db.connection);
    undo(db);
    expect(readContent(db.connection)).toEqual(before);
    redo(db);
    expect(readContent(db.connection)).toEqual(after);
  });

  test("are refused while somebody else writes, and in a file that is only read", () => {
    db.txns.deleteAllTxns();
    // In a briefcase, closing the other connection further down leaves the transactions in the
    // file. The id can't be changed while there are local changes, hence the deletion before it.
    db.resetBriefcaseId(2);
    renamePart(db, 0x20, "new");
    db.saveChanges();
    const other = new QvfDb();
    other.openVarnix(db.getFilePath(), OpenMode.ReadWrite);
    // Left unsaved on purpose: the other connection now holds the only right to write.
    insertPart(other, 0x100, 0);
    // Makes SQLite refuse at once instead of waiting for the other connection.
    db.connection.execute("PRAGMA busy_timeout=0");
    const before = readContent(db.connection);
    const busy = expect.objectContaining({ errorNumber: DbResult.QO_SQLITE_BUSY });
    expect(() => insertPart(db, 0x101, 0)).toThrow(busy);
    expect(() => undo(db)).toThrow(busy);
    // A refused write must not leave a transaction half begun.
    expect(db.hasUnsavedChanges()).toBe(false);
    expect(readContent(db.connection)).toEqual(before);
    other.saveChanges();
    insertPart(db, 0x101, 0);
    db.saveChanges();
    other.closeFile();
    expect(db.connection.readRows("SELECT Id FROM qvf_Spatial")).toEqual([[0x100n], [0x101n]]);
    const ids = db.txns.store.readAll(false).map(({ id }) => id);
    // The rename, the other connection's insert and this one make three. Their ids differ because
    // the next id is read from the table in the file, not counted by each connection.
    expect(new Set(ids).size).toBe(3);

    const reader = new QvfDb();
    reader.openVarnix(db.getFilePath(), OpenMode.Readonly);
    const readonly = expect.objectContaining({ errorNumber: DbResult.QO_SQLITE_READONLY });
    expect(() => insertPart(reader, 0x102, 0)).toThrow(readonly);
    expect(() => undo(reader)).toThrow(readonly);
    reader.closeFile();
  });

  describe("with elements that drive others", () => {
    const drive = (id: number, SourceId: number, TargetId: number) =>
      insertInstance(db, id, "FundoCore.ElementDrivesElement", { SourceId, TargetId });
    let heard: string[];

    beforeEach(() => {
      for (let id = 0x100; id < 0x105; id++) insertPart(db, id, 0);
      // 0x100 drives 0x103 over 0x101 and 0x102; 0x104 stands apart.
      drive(0x200, 0x101, 0x103);
      drive(0x201, 0x100, 0x102);
      drive(0x202, 0x100, 0x101);
      drive(0x203, 0x102, 0x103);
      // Saved before anybody listens, so that inserting the relationships isn't heard in the
      // tests.
      db.saveChanges();
      heard = [];
      listen({
        _onBeforeOutputsHandled: (_, id) => heard.push(`outputs ${id}`),
        _onDriverChanged: ({ sourceId, targetId }, isDeleted) =>
          heard.push(`${sourceId} ${isDeleted ? "let go of" : "drives"} ${targetId}`),
        _onAllInputsHandled: (className, id) => {
          expect(className).toBe("Generic:PhysicalObject");
          heard.push(`inputs ${id}`);
          // Writes while the save is going on. The tests expect such changes to be marked as
          // indirect and to be undone with the rest.
          renamePart(db, Number(id), `driven by ${db.connection.transactionNumber}`);
        },
      });
    });

    test("bring these up to date, each after all that drive it, in the same transaction", () => {
      const before = readContent(db.connection);
      renamePart(db, 0x100, "new");
      db.saveChanges();
      // The relationships were inserted in another order than this. 0x103 waits until both 0x101
      // and 0x102 are done and gets its inputs once; it drives nothing, so no outputs are told for
      // it.
      expect(heard).toEqual([
        "outputs 0x100",
        ...["0x100 drives 0x101", "inputs 0x101", "outputs 0x101"],
        ...["0x100 drives 0x102", "inputs 0x102", "outputs 0x102"],
        ...["0x101 drives 0x103", "0x102 drives 0x103", "inputs 0x103"],
      ]);
      expect(readMarks()).toEqual([
        [0x100n, false],
        [0x101n, true],
        [0x102n, true],
        [0x103n, true],
      ]);
      undo(db);
      expect(readContent(db.connection)).toEqual(before);
    });

    test("tell when they let go, and are refused when they do it in a circle", () => {
      db.connection.write("DELETE FROM fundo_ElementLink WHERE Id=0x203");
      db.saveChanges();
      expect(heard).toEqual(["0x102 let go of 0x103", "inputs 0x103"]);
      // Closes the circle from 0x100 over 0x101 and 0x103 back to 0x100.
      drive(0x204, 0x103, 0x100);
      expect(() => db.saveChanges()).toThrow(/in a circle.*0x100/);
      // The refused save left its changes pending. Without the relationship that closed the
      // circle, they can be saved.
      db.connection.write("DELETE FROM fundo_ElementLink WHERE Id=0x204");
      renamePart(db, 0x104, "apart");
      heard = [];
      db.saveChanges();
      // 0x104 neither drives nor is driven, and the relationship that was added and removed again
      // adds up to no change.
      expect(heard).toEqual([]);
    });
  });
});
