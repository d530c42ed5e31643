/*
 * Times common work on a model through the backend and, beside it, similar work as plain SQL
 * through node:sqlite. One model of 100,000 elements is built before the tests and its file copied
 * for the peer, so both sides start with the same rows. The tests share the model, the copy and
 * the list of ids. Those that insert or update 1,000 elements roll back in each round, which
 * leaves the next round the same work to do.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync, type SQLInputValue } from "node:sqlite";
import { afterAll, beforeAll, test } from "vitest";
import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { PhysicalModel } from "#backend/elements/models/spatialModels.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { SnapshotDb } from "#backend/sync/SnapshotDb.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import { Guid } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";

// Has to run before the model is created, since the constructor of a model throws while FundoCore
// is not registered.
registerCoreClasses();

/** How many elements the model has, and how many a run reads or adds. */
const size = 100_000;
/**
 * The titles of the tests spell this number out, so they have to change with it.
 */
const count = 1_000;
const tables = ["fundo_Element", "fundo_GeometricElement3d"] as const;

let folder: string;
let path: string;
let db: StandaloneDb;
/** A copy of the file that nothing but SQLite deals with. */
let peer: DatabaseSync;
let model: Id64String;
let category: Id64String;
const ids: Id64String[] = [];

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), "varnix-"));
  path = join(folder, "model.qvf");
  db = StandaloneDb.createEmpty(path, { rootSubject: { name: "Town" } });
  withEditTxn(db, (txn) => {
    model = PhysicalModel.insert(txn, "0x1", "Houses");
    const code = { spec: db.codeSpecs.getByName("fundo:SpatialCategory").id, scope: "0x1", value: "Walls" };
    category = txn.insertElement({ classFullName: "FundoCore:SpatialCategory", model: "0x1", code });
    for (let i = 0; i < size; i++) ids.push(txn.insertElement(elementProps(i)));
  });
  const copy = join(folder, "copy.qvf");
  // SQLite refuses to VACUUM within a transaction, so the elements must have been saved by now.
  db.nativeDb.connection.execute(`VACUUM INTO '${copy}'`);
  peer = new DatabaseSync(copy);
  peer.exec("PRAGMA journal_mode=WAL; PRAGMA temp_store=MEMORY");
});
afterAll(() => {
  peer.close();
  db.close();
  rmSync(folder, { recursive: true });
});

/**
 * Reads `model` and `category`, so it works only once these are set. The number makes the code
 * unique and spreads the elements out: 2500 lies at x 500, y 2.5 with a yaw of 70.
 */
function elementProps(i: number): GeometricElement3dProps {
  return {
    classFullName: "Generic:PhysicalObject",
    model,
    category,
    code: { spec: "0x1", scope: model, value: `Element ${i}` },
    userLabel: `Label ${i}`,
    placement: { origin: [i % 1000, i / 1000, 0], angles: { yaw: i % 90 }, bbox: { low: [0, 0, 0], high: [1, 1, 1] } },
  };
}

test("insert 1,000 elements", async ({ bench }) => {
  const txn = new EditTxn(db, "bench");
  txn.start();
  await bench("EditTxn", () => {
    // Numbers from 100,000 on give codes that the model does not hold yet. Abandoning them lets
    // the next round insert the same ones.
    for (let i = size; i < size + count; i++) txn.insertElement(elementProps(i));
    txn.abandonChanges();
  }).run();
  txn.end("abandon");
  // The peer's new rows are copies of the last 1,000 of each table, prepared before the clock
  // starts. Ids move up by 100,000, code values get a prefix and GUIDs are drawn anew, so that the
  // copies do not clash with their originals.
  const inserts = tables.map((table) => {
    const rows = peer.prepare(`SELECT * FROM ${table} ORDER BY Id DESC LIMIT ${count}`).all();
    const names = Object.keys(rows[0]);
    const statement = peer.prepare(`INSERT INTO ${table} VALUES(${names.map(() => "?")})`);
    const values = rows.map((row): SQLInputValue[] =>
      names.map((name) => {
        if (name === "Id") return Number(row.Id) + size;
        if (name === "CodeValue") return `New ${row.CodeValue}`;
        return name === "FederationGuid" ? Buffer.from(Guid.createValue().replaceAll("-", ""), "hex") : row[name];
      }),
    );
    return { statement, values };
  });
  await bench("peer: node:sqlite", () => {
    peer.exec("BEGIN");
    for (let i = 0; i < count; i++) for (const { statement, values } of inserts) statement.run(...values[i]);
    peer.exec("ROLLBACK");
  }).run();
});

test("update 1,000 elements", async ({ bench }) => {
  const updated = ids.slice(0, count);
  const placement = { origin: [1, 2, 3], angles: { yaw: 4 }, bbox: { low: [0, 0, 0], high: [1, 1, 1] } };
  const txn = new EditTxn(db, "bench");
  txn.start();
  // Returns the function for one round. Abandoning puts the old labels back, so that "New" is a
  // real change each time.
  const update = (members: object) => () => {
    for (const id of updated) txn.updateElement({ id, userLabel: "New", ...members });
    txn.abandonChanges();
  };
  const [element, geometric] = [
    "UPDATE fundo_Element SET UserLabel=?,LastMod=julianday('now') WHERE Id=?",
    `UPDATE fundo_GeometricElement3d SET Origin_X=?,Origin_Y=?,Origin_Z=?,Yaw=?,
      Low_X=?,Low_Y=?,Low_Z=?,High_X=?,High_Y=?,High_Z=? WHERE Id=?`,
  ].map((sql) => peer.prepare(sql));
  const updatePlainly = (isMoved: boolean) => () => {
    peer.exec("BEGIN");
    for (const id of updated) {
      // Ids are hexadecimal strings, which `Number` understands as they are: "0x1f" gives 31.
      element.run("New", Number(id));
      if (isMoved) geometric.run(1, 2, 3, 4, 1, 2, 3, 2, 3, 4, Number(id));
    }
    peer.exec("ROLLBACK");
  };
  await bench("EditTxn, label", update({})).run();
  await bench("peer: node:sqlite, label", updatePlainly(false)).run();
  await bench("EditTxn, label and placement", update({ placement })).run();
  await bench("peer: node:sqlite, label and placement", updatePlainly(true)).run();
  txn.end("abandon");
});

test("update 100 elements and save each", async ({ bench }) => {
  const updated = ids.slice(0, 100);
  const txn = new EditTxn(db, "bench");
  txn.start();
  // Saved labels stay, so each round needs one that differs from the last. The peer goes on
  // counting with it.
  let round = 0;
  await bench("EditTxn", () => {
    round++;
    for (const id of updated) {
      txn.updateElement({ id, userLabel: `New ${round}` });
      txn.saveChanges();
    }
  }).run();
  txn.end();
  const statement = peer.prepare("UPDATE fundo_Element SET UserLabel=?,LastMod=julianday('now') WHERE Id=?");
  await bench("peer: node:sqlite", () => {
    round++;
    // Outside BEGIN, SQLite commits each statement by itself, which is the counterpart of saving
    // after each update.
    for (const id of updated) statement.run(`New ${round}`, Number(id));
  }).run();
});

test("read the properties of 1,000 elements", async ({ bench }) => {
  const read = ids.slice(0, count);
  await bench("getElementProps", () => {
    // Forgets instances but keeps statements and class data, so preparing those again is not part
    // of the time.
    db.clearCaches({ instanceCachesOnly: true });
    for (const id of read) db.elements.getElementProps(id);
  }).run();
  // Has to follow the benchmark above, whose last round has read the same elements.
  await bench("getElementProps, read before", () => {
    for (const id of read) db.elements.getElementProps(id);
  }).run();
  const statements = tables.map((table) => peer.prepare(`SELECT * FROM ${table} WHERE Id=?`));
  await bench("peer: bare look-ups", () => {
    for (const id of read) for (const statement of statements) statement.get(Number(id));
  }).run();
});

test("query one row 1,000 times", async ({ bench }) => {
  const read = ids.slice(0, count);
  await bench("queryParent", () => {
    for (const id of read) db.elements.queryParent(id);
  }).run();
  const statement = peer.prepare("SELECT ParentId FROM fundo_Element WHERE Id=?");
  await bench("peer: node:sqlite", () => {
    for (const id of read) statement.get(Number(id));
  }).run();
});

test("open a model and read an element", async ({ bench }) => {
  await bench("SnapshotDb", () => {
    // Both sides open the model's own file here, not the copy, while `db` has it open too.
    const snapshot = SnapshotDb.openFile(path);
    snapshot.elements.getElement(ids[0]);
    snapshot.close();
  }).run();
  await bench("peer: node:sqlite", () => {
    const bare = new DatabaseSync(path, { readOnly: true });
    bare.prepare("SELECT * FROM fundo_Element WHERE Id=?").get(Number(ids[0]));
    bare.close();
  }).run();
});
