/*
 * Checks how changesets carry changes between two copies of one model file, and what becomes of
 * the local transactions of the copy that merges them. The tests edit and save in one copy, `push`
 * writes its transactions to a file and appends that to `history`, and `pull` applies to the other
 * copy what it lacks. Usually `theirs` is the copy that merges, so its local changes are taken
 * back and made again on top of those of `ours`. Whole contents are compared afterwards, often
 * once more after an undo, to show that nothing else was touched.
 */
import { copyFileSync, mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { isDeepStrictEqual } from "node:util";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { type ChangesetFileProps, ChangesetType } from "#common/element/ChangesetProps.ts";
import { DbConflictCause } from "#core/database/DbConflictCause.ts";
import { DbConflictResolution } from "#core/database/DbConflictResolution.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { ChangesetConflict } from "#native/changeset/ChangesetConflict.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { createModelFile } from "#native/createModelFile.ts";
import { insertInstance } from "#native/entosql/testing/tinyModel.ts";
import { QvfDb } from "#native/QvfDb.ts";
import { elementRow } from "#native/qvf/instances/testing/building.ts";
import { buildings } from "#native/schema/testing/buildings.ts";
import { TxnArchive } from "./TxnArchive.ts";
import type { TxnProps } from "./TxnStore.ts";
import { deletePart, insertModel, insertPart, movePart, readContent, renamePart } from "./testing/modelContent.ts";
import { redo, undo } from "./testing/undo.ts";

let folder: string;
let ours: QvfDb;
let theirs: QvfDb;
/** The changesets that are in the history of the model. */
let history: ChangesetFileProps[];

// Both copies start from the same content, with parts 0x100 to 0x10F and no local transactions.
// The set-up has to be left out of these: otherwise the first changeset of `ours` would insert
// parts that `theirs` has already.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "changesets-"));
  history = [];
  const path = join(folder, "ours.qvf");
  createModelFile(path, { rootSubject: { name: "Site" } });
  ours = open("ours.qvf");
  insertModel(ours);
  for (let id = 0x100; id < 0x110; id++) insertPart(ours, id, id);
  ours.saveChanges();
  ours.txns.deleteAllTxns();
  ours.closeFile();
  // The file is copied while it is closed, so that no connection still holds a part of its state.
  // As a plain copy, `theirs` also has the same briefcase id as `ours`.
  copyFileSync(path, join(folder, "theirs.qvf"));
  ours = open("ours.qvf");
  theirs = open("theirs.qvf");
});
afterEach(() => {
  // Files are closed before their folder is removed, since some platforms refuse to delete a file
  // that is open.
  ours.closeFile();
  theirs.closeFile();
  rmSync(folder, { recursive: true });
});

function open(name: string): QvfDb {
  const db = new QvfDb();
  db.openVarnix(join(folder, name), OpenMode.ReadWrite);
  return db;
}

/**
 * Makes a changeset without confirming it, as if the news of its arrival were still to come. The
 * index, and with it the file name, follows from the length of `history`: with one entry there, it
 * writes "2.changes", and a second call before anything is added writes to the same path.
 */
function create(db: QvfDb): ChangesetFileProps {
  const index = history.length + 1;
  const props = db.changesets.createChangeset(join(folder, `${index}.changes`), "Changes");
  return { ...props, index, pushDate: "", userCreated: "" };
}

/**
 * Confirms at once, which deletes the transactions in `db` and makes the changeset its current
 * one. `db` must have pulled everything first: a new changeset names the current one of `db` as
 * its parent, and a copy that is at another one refuses it.
 */
function push(db: QvfDb): ChangesetFileProps {
  const props = create(db);
  history.push(props);
  db.changesets.changesetPushed(props.index);
  return props;
}

/**
 * An index of n means that the first n changesets are in the file, so position n of `history` is
 * the next to apply. At index 1 of 3, these are `history[1]` and `history[2]`. Without a
 * `beginMerge` before, each is a merge of its own, and the earlier ones stay when a later one
 * fails.
 */
function pull(db: QvfDb): void {
  for (const props of history.slice(db.getCurrentChangeset().index)) db.applyChangeset(props);
}

/**
 * Tells two cases apart: null is an element without a label, undefined means that there is no such
 * element.
 */
const labelOf = (db: QvfDb, id: number) =>
  db.connection.readRow("SELECT UserLabel FROM fundo_Element WHERE Id=?", id)?.[0];

describe("changesets", () => {
  test("bring a copy of the model to the same state, and back", () => {
    const before = readContent(theirs.connection);
    movePart(ours, 0x100, -5);
    expect(() => create(ours)).toThrow("unsaved changes");
    ours.saveChanges("Move");
    deletePart(ours, 0x101);
    ours.saveChanges("Delete");
    // The id for the next transaction must survive the push. Deleting the pushed transactions
    // would otherwise allow their ids to be given out again, which is why `changesetPushed` calls
    // `keepNextId` first.
    const nextId = ours.txns.currentTxnId;
    push(ours);
    expect(ours.txns.currentTxnId).toBe(nextId);
    ours.importSchemas([buildings()]);
    insertPart(ours, 0x200, 3, "Buildings.Wall");
    ours.saveChanges("Build");
    const schemaChangeset = push(ours);
    expect(history.map(({ changesType }) => changesType)).toEqual([ChangesetType.Regular, ChangesetType.Schema]);
    expect([ours.txns.hasPendingTxns, ours.changesets.createdIds]).toEqual([false, []]);

    pull(theirs);
    expect(readContent(theirs.connection)).toEqual(readContent(ours.connection));
    expect(theirs.getCurrentChangeset()).toEqual({ id: schemaChangeset.id, index: 2 });
    expect(theirs.schemas.findClass("b", "Wall")).toBeDefined();
    // Covers both changes in the spatial index: x0<0 finds the part that was moved to -5, and
    // 0x101 would turn up if its entry had outlived the deleted element.
    const near = "SELECT Id FROM qvf_Spatial WHERE x0<0 OR Id=0x101";
    expect(theirs.connection.readRows(near)).toEqual([[0x100n]]);
    expect(theirs.txns.hasPendingTxns).toBe(false);

    // Newest first, because `reverseChangeset` refuses any but the current changeset. Each step
    // makes the parent the current one, so the index goes from 2 to 1 to 0.
    for (const props of history.toReversed()) theirs.changesets.reverseChangeset(props);
    expect(readContent(theirs.connection)).toEqual(before);
    expect(theirs.getCurrentChangeset()).toEqual({ id: "", index: 0 });
  });

  test("go below the local transactions, which can still be undone", () => {
    renamePart(theirs, 0x100, "theirs");
    theirs.saveChanges("Rename");
    insertPart(theirs, 0x300, 1);
    theirs.saveChanges("Insert");
    renamePart(theirs, 0x102, "undone");
    theirs.saveChanges();
    // Leaves two transactions, "Rename" and "Insert", and a third one that could be redone. The
    // label of 0x102 is back to what it was, so the one from `ours` meets no local change there.
    undo(theirs);
    movePart(ours, 0x100, 50);
    renamePart(ours, 0x102, "ours");
    ours.saveChanges();
    push(ours);
    const merged = readContent(ours.connection);
    const hasChanges = expect.objectContaining({ errorNumber: ChangeSetStatus.HasLocalChanges });
    // The third transaction is not what counts here: "Rename" and "Insert" are pending, and with
    // `fastForward` that is refused before anything is taken back. The same changeset can
    // therefore be merged right after this.
    expect(() => theirs.applyChangeset(history[0], true)).toThrow(hasChanges);
    pull(theirs);
    // It was made on what isn't there any more.
    expect(theirs.txns.findReversed()).toEqual([]);
    expect([labelOf(theirs, 0x100), labelOf(theirs, 0x102)]).toEqual(["theirs", "ours"]);
    expect(theirs.connection.readRow("SELECT x0 FROM qvf_Spatial WHERE Id=0x100")).toEqual([50]);
    // The two transactions were made again on top of the changeset, so undoing them has to end at
    // the content of `ours` and not at the state in which they were first made.
    undo(theirs, 2);
    expect(readContent(theirs.connection)).toEqual(merged);
    // Something must be pending again before the push, as `createChangeset` throws when there are
    // no local transactions.
    redo(theirs);
    push(theirs);
    pull(ours);
    expect(readContent(ours.connection)).toEqual(readContent(theirs.connection));
  });

  test("of another copy of the same briefcase have taken ids, which aren't given out again", () => {
    const insert = ({ elements }: QvfDb) => elements.insert(elementRow("FundoCore:PhysicalPartition", undefined));
    // Makes `theirs` give out an id before the merge, then drops the element. Whatever it
    // remembers about free ids is now older than the changeset, in which `ours` has used ids from
    // the same briefcase. `apply` resets the ids for this reason.
    insert(theirs);
    theirs.abandonChanges();
    const taken = [insert(ours), insert(ours)];
    ours.saveChanges();
    push(ours);
    pull(theirs);
    expect(taken).not.toContain(insert(theirs));
  });

  test("and edits mend a spatial index that is damaged", () => {
    movePart(ours, 0x100, 50);
    ours.saveChanges();
    push(ours);
    for (const name of ["ours.qvf", "theirs.qvf"]) {
      // SQLite's defensive mode forbids direct writes to the tables behind a virtual table, so it
      // is turned off. The nodes keep their length and lose their content, which leaves the index
      // unreadable while the elements themselves are intact.
      const db = new DatabaseSync(join(folder, name), { defensive: false });
      db.exec("UPDATE qvf_Spatial_node SET data=zeroblob(length(data))");
      db.close();
    }
    pull(theirs);
    // The changeset with the move was made before the damage, so `ours` has to mend its index
    // through an ordinary edit, while `theirs` does so through the merge. The move to 50 must be
    // found in both afterwards.
    deletePart(ours, 0x101);
    ours.saveChanges();
    push(ours);
    pull(theirs);
    for (const { connection } of [ours, theirs]) {
      expect(connection.readRow("SELECT rtreecheck('qvf_Spatial')")).toEqual(["ok"]);
      expect(connection.readRow("SELECT x0 FROM qvf_Spatial WHERE Id=0x100")).toEqual([50]);
    }
    expect(readContent(theirs.connection)).toEqual(readContent(ours.connection));
  });

  // The handler is asked while the local rename is made again on top of the changeset. Without an
  // answer the local label replaces the other one; `Skip` leaves the row as the changeset made it.
  test.each([
    ["the last change stays", undefined, "theirs"],
    ["or the first one, when somebody says so", DbConflictResolution.Skip, "ours"],
  ])("ask when both changed a row: %s", (_, resolution, label) => {
    const conflicts: ChangesetConflict[] = [];
    theirs.setVarnixDb({
      getJsClass: () => ({}),
      onChangesetConflict: (conflict) => {
        conflicts.push(conflict);
        return resolution;
      },
    });
    renamePart(theirs, 0x100, "theirs");
    // Read before saving, since `saveChanges` ends this transaction and moves on to the next id.
    // The conflict must name the transaction that holds the rename.
    const id = theirs.txns.currentTxnId;
    theirs.saveChanges();
    renamePart(ours, 0x100, "ours");
    ours.saveChanges();
    push(ours);
    pull(theirs);
    // Three states of one row meet here: null is what the local change was made on, "theirs" is
    // what it sets, and "ours" is what the changeset has put there meanwhile.
    expect(conflicts).toMatchObject([
      {
        cause: DbConflictCause.Data,
        tableName: "fundo_Element",
        txnId: id,
        oldValues: { Id: 0x100n, UserLabel: null },
        newValues: { UserLabel: "theirs" },
        currentValues: { UserLabel: "ours" },
      },
    ]);
    expect(labelOf(theirs, 0x100)).toBe(label);
    // Undo leads to what the others have.
    undo(theirs);
    // Holds for both answers: the transaction that was made again must remember "ours" as the old
    // label. With the null it had recorded at first, an undo would wipe out the change of the
    // others.
    expect(readContent(theirs.connection)).toEqual(readContent(ours.connection));
  });

  test("drop all that was done to elements that somebody leaves to the others, and nothing else", () => {
    const classFullName = "FundoCore:ChannelRootAspect";
    // Sets up three cases. Both rename 0x100, and the handler skips it; both rename 0x101, and the
    // local change stays; only `theirs` touches 0x102, but it is in `givenUp`. Each also gets a
    // local aspect, which has to share the fate of its element, so that of 0x101 alone is left.
    for (const id of ["0x100", "0x101", "0x102"]) {
      renamePart(theirs, Number(id), "theirs");
      theirs.aspects.insert({ classFullName, element: { id } });
      if (id !== "0x102") renamePart(ours, Number(id), "ours");
    }
    for (const db of [ours, theirs]) db.saveChanges();
    const onChangesetConflict = ({ oldValues }: ChangesetConflict) =>
      oldValues.Id === 0x100n ? DbConflictResolution.Skip : undefined;
    const givenUp = new Set(["0x102"]);
    theirs.setVarnixDb({ getJsClass: () => ({}), keepsTheirs: true, onChangesetConflict, givenUp });
    expect(theirs.applyChangeset(push(ours)).map(({ id }) => id)).toEqual(["0x102", "0x100"]);
    expect([0x100, 0x101, 0x102].map((id) => labelOf(theirs, id))).toEqual(["ours", "theirs", null]);
    expect(theirs.connection.readRows("SELECT ElementId FROM fundo_ElementAspect")).toEqual([[0x101n]]);
  });

  test("keep the last of what two have made of a geometry, a line style or a relationship", () => {
    const classFullName = "FundoCore:ElementGroupsMembers";
    ours.relationships.insert({ classFullName, sourceId: "0x100", targetId: "0x101" });
    ours.connection.write("INSERT INTO qo_Prop(Namespace,Name,Id,SubId) VALUES('qvf_LStyle','Dashes',1,0)");
    // With this row gone from both copies, each can insert its own geometry under the same key
    // below. The line style and the relationship exist in both and are updated instead.
    ours.connection.write("DELETE FROM fundo_Geometry WHERE Id=0x100");
    ours.saveChanges();
    push(ours);
    pull(theirs);
    // `ours` writes 0 and `theirs` writes 1 in all three places. The local changes are made again
    // after the changeset, so 1 has to win everywhere.
    for (const [i, { connection }] of [ours, theirs].entries()) {
      connection.write("INSERT INTO fundo_Geometry VALUES(0x100,0,?)", i);
      connection.write("UPDATE qo_Prop SET StrData=? WHERE Name='Dashes'", String(i));
      connection.write("UPDATE fundo_ElementLink SET MemberPriority=?", i);
    }
    for (const db of [ours, theirs]) db.saveChanges();
    push(ours);
    pull(theirs);
    const sql = `SELECT Stream,StrData,MemberPriority FROM fundo_Geometry,qo_Prop,fundo_ElementLink
      WHERE fundo_Geometry.Id=0x100 AND Name='Dashes'`;
    expect(theirs.connection.readRow(sql)).toEqual([1, "1", 1n]);
  });

  const propertySql = (namespace: string) =>
    `INSERT INTO qo_Prop(Namespace,Name,Id,SubId,StrData) VALUES('${namespace}','New',1,0,?)`;
  // Both copies use id 1 for things with different content. Unlike the rows of the test above,
  // these were added separately, so letting the last one win would silently replace what the other
  // copy refers to by that id. The merge has to fail instead.
  test.each([
    ["font", "INSERT INTO qvf_Font(Id,Type,Name) VALUES(1,1,?)"],
    ["file of a font", propertySql("qvf_Font")],
    ["line style", propertySql("qvf_LStyle")],
  ])("don't replace a new %s by another one with its id", (_, sql) => {
    for (const [name, db] of Object.entries({ ours, theirs })) {
      db.connection.write(sql, name);
      db.saveChanges();
    }
    push(ours);
    expect(() => pull(theirs)).toThrow("has the id of another one that somebody else has added");
  });

  // Both copies rename 0x101, which is driven by 0x100. A label set in indirect mode gives way to
  // the one from the changeset, whereas one set in direct mode stays, as in other conflicts.
  test.each([
    ["indirect", "ours"],
    ["direct", "theirs"],
  ] as const)("of driven elements that others have changed too: %s ones lead to the label of %s", (mode, label) => {
    const classFullName = "FundoCore:ElementDrivesElement";
    ours.relationships.insert({ classFullName, sourceId: "0x100", targetId: "0x101" });
    ours.saveChanges();
    push(ours);
    pull(theirs);
    theirs.setTxnMode(mode);
    renamePart(theirs, 0x101, "theirs");
    theirs.saveChanges();
    renamePart(ours, 0x101, "ours");
    ours.saveChanges();
    // The result is empty in both modes: an indirect change that gives way isn't reported as one
    // that couldn't be kept.
    expect(theirs.applyChangeset(push(ours))).toEqual([]);
    expect(labelOf(theirs, 0x101)).toBe(label);
  });

  test("find new children in the model to which their parent was moved meanwhile", () => {
    insertInstance(ours, 0x11, "FundoCore.PhysicalModel", { "ModeledElement.Id": 0x20, LastMod: 0 });
    ours.saveChanges();
    push(ours);
    pull(theirs);
    // `theirs` moves the parent to model 0x11 while `ours` puts 0x101 below it in the old model.
    // Neither side alone moves the child, so the merge has to, or parent and child would end up in
    // different models. The query below has 17, which is 0x11.
    theirs.elements.update({ id: "0x100", model: "0x11" } as never);
    ours.elements.update({ id: "0x101", parent: { id: "0x100" } });
    for (const db of [ours, theirs]) db.saveChanges();
    push(ours);
    pull(theirs);
    expect(theirs.connection.readRows("SELECT Id FROM fundo_Element WHERE ModelId=17")).toEqual([[0x100n], [0x101n]]);
  });

  test("put no element below itself when each of two was moved below the other", () => {
    ours.elements.update({ id: "0x101", parent: { id: "0x100" } });
    theirs.elements.update({ id: "0x100", parent: { id: "0x101" } });
    for (const db of [ours, theirs]) db.saveChanges();
    // Each move is valid by itself, but together they would make a circle of 0x100 and 0x101. The
    // changeset comes first and stays, so the local move is dropped and reported, and the content
    // equals that of `ours`.
    expect(theirs.applyChangeset(push(ours))).toMatchObject([{ id: "0x100", cause: DbConflictCause.Constraint }]);
    expect(readContent(theirs.connection)).toEqual(readContent(ours.connection));
  });

  test("keep an element without a code whose scope is gone", () => {
    // The element names 0x100 as the scope of its code but has no code value. Since no code
    // depends on that scope, its deletion in `ours` is no reason to lose the element.
    const element = { "Model.Id": 0x10, "Category.Id": 0x20, LastMod: 0, "CodeSpec.Id": 1, "CodeScope.Id": 0x100 };
    insertInstance(theirs, 0x300, "Generic.PhysicalObject", element);
    deletePart(ours, 0x100);
    for (const db of [ours, theirs]) db.saveChanges();
    push(ours);
    pull(theirs);
    // Null shows that the element is there, without a label. If the merge had dropped it, this
    // would be undefined.
    expect(labelOf(theirs, 0x300)).toBeNull();
  });

  test("ask about a model that both have changed", () => {
    for (const [name, db] of Object.entries({ ours, theirs })) {
      db.connection.write("UPDATE fundo_Model SET JsonProperties=?,LastMod=LastMod+1 WHERE Id=0x10", name);
      db.saveChanges();
    }
    push(ours);
    theirs.setVarnixDb({ getJsClass: () => ({}), onChangesetConflict: () => DbConflictResolution.Skip });
    pull(theirs);
    expect(readContent(theirs.connection)).toEqual(readContent(ours.connection));
  });

  test("make pictures of models old that both have changed, and of no others", () => {
    const models = ["0x10", "0x11"];
    insertInstance(ours, 0x11, "FundoCore.PhysicalModel", { "ModeledElement.Id": 0x11, LastMod: 0 });
    ours.saveChanges();
    push(ours);
    pull(theirs);
    // `theirs` gives new geometry guids to both models, `ours` to 0x11 alone. After the merge 0x10
    // must still have the props read before, while those of 0x11 must differ: a picture made from
    // the geometry of one side doesn't show the changes of the other.
    for (const id of models) theirs.models.updateGeometryGuid(id);
    theirs.saveChanges();
    ours.models.updateGeometryGuid("0x11");
    ours.saveChanges();
    push(ours);
    const read = () => models.map((id) => theirs.models.getProps(id));
    const before = read();
    pull(theirs);
    expect(read().map((props, i) => isDeepStrictEqual(props, before[i]))).toEqual([true, false]);
  });

  test("of our own are recognised when the news of their arrival got lost, after several saves on one element", () => {
    const descriptions = () => ours.txns.store.readAll(false).map(({ description }) => description);
    const conflicts: ChangesetConflict[] = [];
    ours.setVarnixDb({ getJsClass: () => ({}), onChangesetConflict: (conflict) => void conflicts.push(conflict) });
    for (const label of ["one", "two", "three"]) {
      renamePart(ours, 0x100, label);
      ours.saveChanges(label);
    }
    // The changeset holds "one", "two" and "three" and is in the history, but `changesetPushed`
    // isn't called, so `ours` still has them as local transactions.
    history.push(create(ours));
    // Another attempt, which is too late.
    renamePart(ours, 0x100, "four");
    ours.saveChanges("four");
    create(ours);
    // What the changeset has is undone here, and something else takes its place.
    undo(ours, 2);
    for (const id of [0x100, 0x101]) renamePart(ours, id, "later");
    ours.saveChanges("later");
    pull(ours);
    expect(descriptions()).toEqual(["later"]);
    expect([labelOf(ours, 0x100), labelOf(ours, 0x101)]).toEqual(["later", "later"]);
    // Nobody else has changed it.
    expect(conflicts).toEqual([expect.objectContaining({ lockedElement: undefined })]);

    history.push(create(ours));
    undo(ours);
    // After the undo, no local transaction has the mark that the changeset lists, so there is
    // nothing to confirm. The changeset is in the history all the same, and merging it brings
    // "later" back as a change that is no longer local.
    expect(() => ours.changesets.changesetPushed(2)).toThrow("merge it like others");
    pull(ours);
    expect(labelOf(ours, 0x101)).toBe("later");
    expect(ours.txns.hasPendingTxns).toBe(false);
  });

  test("that list a transaction don't take the one for it that was saved in its place since", () => {
    renamePart(ours, 0x100, "ours");
    ours.saveChanges();
    push(ours);
    renamePart(theirs, 0x101, "sent");
    theirs.saveChanges();
    pull(theirs);
    history.push(create(theirs));
    // The changeset with "sent" is in the history while its transaction is undone here.
    // Transactions are recognised by their marks and not by their place, so "Later" must stay
    // local when that changeset is merged.
    undo(theirs);
    renamePart(theirs, 0x102, "later");
    theirs.saveChanges("Later");
    pull(theirs);
    expect(theirs.txns.store.readAll(false)).toMatchObject([{ description: "Later" }]);
  });

  describe("with a code that both have given", () => {
    const setCode = (db: QvfDb, id: number, code: string) =>
      db.connection.write("UPDATE fundo_Element SET CodeValue=? WHERE Id=?", code, id);
    // Counts the rows of an element in three tables, so that remains in one of them show up even
    // when the element itself is gone.
    const rowsOf = (db: QvfDb, id: number) =>
      ["fundo_Element", "fundo_GeometricElement3d", "fundo_Geometry"].map(
        (table) => db.connection.readRow(`SELECT count(*) FROM ${table} WHERE Id=?`, id)?.[0],
      );

    // Runs after the outer set-up. "Insert" gives 0x300 the code "Door" in the same transaction
    // that adds it, while 0x200 has that code in the changeset, so "Insert" can't be made again as
    // it stands.
    beforeEach(() => {
      insertPart(ours, 0x200, 0);
      setCode(ours, 0x200, "Door");
      ours.saveChanges();
      push(ours);
      insertPart(theirs, 0x300, 0);
      setCode(theirs, 0x300, "Door");
      theirs.saveChanges("Insert");
    });

    test.each([
      ["another name", () => setCode(theirs, 0x300, "Gate"), [1n, 1n, 1n]],
      ["nothing left of it", () => deletePart(theirs, 0x300), [0n, 0n, 0n]],
    ])("merge once there is %s", (_, mend, rows) => {
      const before = readContent(theirs.connection);
      expect(() => pull(theirs)).toThrow('the code "Door" meanwhile');
      expect(readContent(theirs.connection)).toEqual(before);
      // Stands between the transaction that doesn't fit and the one that mends it, so it has to be
      // joined with them: "Insert", "Between" and "Mend" become one under the first description.
      // "After" fits by itself and stays apart, which leaves two of four.
      movePart(theirs, 0x101, 7);
      theirs.saveChanges("Between");
      mend();
      theirs.saveChanges("Mend");
      renamePart(theirs, 0x102, "after");
      theirs.saveChanges("After");
      pull(theirs);
      expect(rowsOf(theirs, 0x300)).toEqual(rows);
      // Only what doesn't fit alone is joined.
      expect(theirs.txns.store.readAll(false).map(({ description }) => description)).toEqual(["Insert", "After"]);
      undo(theirs, 2);
      expect(readContent(theirs.connection)).toEqual(readContent(ours.connection));
    });

    test("have schemas when one of the joined transactions has", () => {
      // "Insert" has data alone, and the next transaction has both the schema and the code that
      // mends it. Once they are joined, the result must count as a schema change, as
      // `createChangeset` derives its type from the transactions.
      theirs.importSchemas([buildings()]);
      setCode(theirs, 0x300, "Gate");
      theirs.saveChanges();
      pull(theirs);
      expect([theirs.txns.store.readAll(false).length, create(theirs).changesType]).toEqual([1, ChangesetType.Schema]);
    });

    test("ask once for each row, however often a transaction is made again", () => {
      setCode(ours, 0x102, "Gate");
      renamePart(ours, 0x101, "ours");
      ours.saveChanges();
      push(ours);
      insertPart(theirs, 0x301, 0);
      setCode(theirs, 0x301, "Gate");
      renamePart(theirs, 0x101, "theirs");
      theirs.saveChanges();
      const asked: unknown[] = [];
      const onChangesetConflict = ({ cause, oldValues, newValues }: ChangesetConflict) => {
        // An insert has no old values, so its id comes from the new ones. The plain `sort` below
        // compares as text, which gives the right order here because 257, 768 and 769 have three
        // digits each.
        asked.push(oldValues.Id ?? newValues.Id);
        return cause === DbConflictCause.Constraint ? DbConflictResolution.Skip : undefined;
      };
      theirs.setVarnixDb({ getJsClass: () => ({}), onChangesetConflict });
      pull(theirs);
      expect(asked.sort()).toEqual([0x101n, 0x300n, 0x301n]);
    });

    test("leave out the whole element when somebody says so, and report it", () => {
      theirs.setVarnixDb({ getJsClass: () => ({}), onChangesetConflict: () => DbConflictResolution.Skip });
      const classFullName = "FundoCore:ElementRefersToElements";
      theirs.relationships.insert({ classFullName, sourceId: "0x300", targetId: "0x101" });
      renamePart(theirs, 0x300, "lost");
      theirs.saveChanges();
      // Read before the merge, since the report names the transactions by the ids that they have
      // now.
      const [{ id: txnId }, { id: secondTxnId }] = theirs.txns.store.readAll(false);
      const unkept = theirs.applyChangeset(history[0]);
      // Two entries are expected. The insert fails because of the code, and the relationship
      // because its source 0x300 is then missing. The rename of 0x300 in the second transaction
      // gets no entry of its own, as it went with the element.
      expect(unkept).toEqual([
        { txnId, tableName: "fundo_Element", id: "0x300", opcode: DbOpcode.Insert, cause: DbConflictCause.Constraint },
        expect.objectContaining({
          ...{ txnId: secondTxnId, tableName: "fundo_ElementLink" },
          ...{ opcode: DbOpcode.Insert, cause: DbConflictCause.ForeignKey },
        }),
      ]);
      expect(readContent(theirs.connection)).toEqual(readContent(ours.connection));
    });
  });

  test("leave transactions to others who make them again, and keep nothing that needs what these leave out", () => {
    insertPart(theirs, 0x300, 1);
    theirs.saveChanges("Compute");
    const classFullName = "FundoCore:ElementRefersToElements";
    theirs.relationships.insert({ classFullName, sourceId: "0x300", targetId: "0x101" });
    renamePart(theirs, 0x102, "theirs");
    theirs.saveChanges("Relate");
    movePart(ours, 0x100, 50);
    ours.saveChanges();
    push(ours);
    // "Compute" is left out on purpose and takes 0x300 with it. "Relate" is kept, but its
    // relationship starts at 0x300 and has to go, so just the rename of 0x102 is left of it.
    const txns = { _isTxnKept: ({ description }: TxnProps) => description !== "Compute" };
    theirs.setVarnixDb({ getJsClass: () => ({}), txns });
    pull(theirs);
    expect(theirs.txns.store.readAll(false).map(({ description }) => description)).toEqual(["Relate"]);
    // Does by hand in `ours` what should be left of the local transactions, to have something to
    // compare with. It needn't be saved for that.
    renamePart(ours, 0x102, "theirs");
    expect(readContent(theirs.connection)).toEqual(readContent(ours.connection));
  });

  test.each([
    [false, ["0x101"]],
    [true, []],
  ])("tell elements that their drivers have changed, unless the caller does without: %s", (noUpdateLoop, expected) => {
    const classFullName = "FundoCore:ElementDrivesElement";
    theirs.relationships.insert({ classFullName, sourceId: "0x100", targetId: "0x101" });
    theirs.saveChanges();
    renamePart(ours, 0x102, "ours");
    ours.saveChanges();
    const told: string[] = [];
    const txns = { _onAllInputsHandled: (_: string, id: string) => void told.push(id) };
    // Set after the relationship is saved, so that `told` holds calls from the merge alone. The
    // changeset renames 0x102, which isn't part of the relationship: 0x101 is told because the
    // local transaction that relates it is made again.
    theirs.setVarnixDb({ getJsClass: () => ({}), txns });
    theirs.applyChangeset(push(ours), false, noUpdateLoop);
    expect(told).toEqual(expected);
  });

  test("with schemas go together with the same ones, and never with others", () => {
    const before = readContent(theirs.connection);
    for (const db of [ours, theirs]) {
      db.importSchemas([buildings()]);
      db.saveChanges("Import");
    }
    insertPart(theirs, 0x200, 3, "Buildings.Wall");
    theirs.saveChanges("Build");
    push(ours);
    pull(theirs);
    // "Import" adds what the changeset has already brought, so nothing is left of it, and "Build"
    // can rest on the schema from `ours`.
    expect(theirs.txns.store.readAll(false).map(({ description }) => description)).toEqual(["Build"]);
    undo(theirs);
    expect(readContent(theirs.connection)).toEqual(readContent(ours.connection));
    theirs.changesets.reverseChangeset(history[0]);
    expect(readContent(theirs.connection)).toEqual(before);

    // `theirs` is back at index 0 without local transactions, and now imports a schema with
    // another name. The changeset brings rows for a different schema under an id that is taken, so
    // the merge must fail and leave the import as it was.
    const { items, ...schema } = buildings();
    theirs.importSchemas([{ ...schema, name: "Other", alias: "o", items: { Use: items.Use } }]);
    theirs.saveChanges();
    const imported = readContent(theirs.connection);
    expect(() => pull(theirs)).toThrow("ento_Schema with Id");
    expect(readContent(theirs.connection)).toEqual(imported);
    // The rows are back to what they were, and the schemas in memory have to agree: a class from
    // the abandoned merge must not be found.
    expect(theirs.schemas.findClass("b", "Wall")).toBeUndefined();
  });

  test.each(["relates what the other deletes", "deletes what the other relates"])(
    "leave no relationship to nothing when the one who merges %s",
    (conflict) => {
      // Runs the conflict in both directions: the relationship is either made again on top of a
      // deletion, or arrives before the deletion is made again. In both cases no row may point to
      // the missing 0x101.
      const [relating, deleting] = conflict.startsWith("relates") ? [theirs, ours] : [ours, theirs];
      const classFullName = "FundoCore:ElementRefersToElements";
      relating.relationships.insert({ classFullName, sourceId: "0x100", targetId: "0x101" });
      deleting.elements.delete("0x101");
      for (const db of [ours, theirs]) db.saveChanges();
      push(ours);
      pull(theirs);
      expect(theirs.connection.readRows("SELECT Id FROM fundo_ElementLink")).toEqual([]);
      // The merge may leave nothing to send, and `push` throws without local transactions.
      if (theirs.txns.hasPendingTxns) push(theirs);
      pull(ours);
      expect(readContent(ours.connection)).toEqual(readContent(theirs.connection));
    },
  );

  test("keep the code specs apart that both have copied from elsewhere, and join the same ones", () => {
    createModelFile(join(folder, "library.qvf"), { rootSubject: { name: "Library" } });
    const library = open("library.qvf");
    for (const [i, name] of ["a", "b"].entries())
      library.connection.write("INSERT INTO fundo_CodeSpec VALUES(?,1,?,'{}')", 0x100 + i, name);
    const copy = (db: QvfDb, ids: string[]) => {
      const context = library.createCloneContext(db);
      const copies = ids.map((id) => context.findTargetCodeSpecId(id));
      db.saveChanges();
      return copies;
    };
    const [ourA] = copy(ours, ["0x100"]);
    // Copies "b" first, so that ids given out by mere counting would be the same for "b" here and
    // "a" in `ours`. After the merge, each id that was returned must still lead to its own name,
    // and "a" must be found by the ids from both copies.
    const [theirB, theirA] = copy(theirs, ["0x101", "0x100"]);
    push(ours);
    pull(theirs);
    const nameOf = (id: string) => theirs.connection.readRow("SELECT Name FROM fundo_CodeSpec WHERE Id=?", BigInt(id));
    expect([ourA, theirB, theirA].map(nameOf)).toEqual([["a"], ["b"], ["a"]]);
    library.closeFile();
  });

  test.each([
    ["indirect", "direct"],
    ["direct", "indirect"],
  ] as const)("leave changes %s when they are merged during %s ones", (mode, later) => {
    renamePart(ours, 0x100, "ours");
    ours.saveChanges();
    push(ours);
    theirs.setTxnMode(mode);
    renamePart(theirs, 0x101, "theirs");
    theirs.saveChanges();
    // The mode at the time of the merge differs from the one in which the change was made. A
    // transaction that is made again has to keep its own, as the mode decides whether its changes
    // give way to others.
    theirs.setTxnMode(later);
    pull(theirs);
    const [{ id }] = theirs.txns.store.readAll(false);
    const cursor = new ChangesetCursor(theirs.txns.store.readChanges(id).changes);
    expect([cursor.next(), cursor.isIndirect]).toEqual([true, mode === "indirect"]);
  });

  test("can come in any number within one merge, while nobody else writes", () => {
    for (const label of ["one", "two", "three"]) {
      renamePart(ours, 0x100, label);
      ours.saveChanges();
      push(ours);
    }
    renamePart(theirs, 0x101, "theirs");
    theirs.saveChanges();
    const before = readContent(theirs.connection);
    theirs.changesets.beginMerge();
    theirs.applyChangeset(history[0]);
    expect(() => renamePart(theirs, 0x102, "meanwhile")).toThrow("is being merged");
    expect(() => theirs.saveChanges()).toThrow("is being merged");
    // Ends the merge that the refused write and the refused save have left open, and takes back
    // the first changeset with it.
    theirs.abandonChanges();
    expect(readContent(theirs.connection)).toEqual(before);
    theirs.changesets.beginMerge();
    theirs.applyChangeset(history[0]);
    // The third changeset names the second as its parent, while the file is at the first. The
    // failure abandons the whole merge, including the step that had worked, so the index is 0
    // again and a new `beginMerge` is needed below.
    expect(() => theirs.applyChangeset(history[2])).toThrow("follows");
    expect(readContent(theirs.connection)).toEqual(before);
    expect(theirs.getCurrentChangeset().index).toBe(0);

    theirs.changesets.beginMerge();
    for (const props of history) theirs.applyChangeset(props);
    theirs.changesets.endMerge();
    expect([labelOf(theirs, 0x100), labelOf(theirs, 0x101)]).toEqual(["three", "theirs"]);
    expect(theirs.txns.store.readAll(false).length).toBe(1);
  });

  test("are not merged where the local changes can't be written down first", () => {
    renamePart(theirs, 0x101, "theirs");
    theirs.saveChanges();
    const before = readContent(theirs.connection);
    // A plain file stands where the archive expects a folder, so writing the first local
    // transaction fails. `beginMerge` writes it down before taking it back, and abandons the merge
    // on failure. The rename and save at the end show that the file accepts writes again.
    writeFileSync(join(folder, "file"), "");
    expect(() => theirs.changesets.beginMerge(new TxnArchive(join(folder, "file")))).toThrow("ENOTDIR");
    expect(readContent(theirs.connection)).toEqual(before);
    renamePart(theirs, 0x101, "later");
    theirs.saveChanges();
  });

  const { BadRequest, ValidationFailed } = VarnixStatus;
  // Each case spoils the first changeset, or returns other props to apply in its place.
  // `ValidationFailed` stands for a file that can't be read as a changeset; `BadRequest` for one
  // that isn't the expected one, by its id or by its parent.
  test.each<[string, number, (props: ChangesetFileProps) => ChangesetFileProps | undefined]>([
    ["cut short", ValidationFailed, ({ pathname, size }) => void truncateSync(pathname, size - 3)],
    ["another file", ValidationFailed, ({ pathname }) => void writeFileSync(pathname, "no changeset at all")],
    ["changed", BadRequest, ({ pathname }) => void writeFileSync(pathname, alterDescription(readFileSync(pathname)))],
    ["out of turn", BadRequest, () => history[1]],
    [
      "for a file with unsaved changes",
      ChangeSetStatus.HasUncommittedChanges,
      () => void renamePart(theirs, 0x101, ""),
    ],
  ])("that are %s are refused, and change nothing", (_, errorNumber, spoil) => {
    for (const label of ["one", "two"]) {
      renamePart(ours, 0x100, label);
      ours.saveChanges();
      push(ours);
    }
    const spoilt = spoil(history[0]) ?? history[0];
    // Read after `spoil`, so it includes the unsaved rename of the last case. That edit must
    // outlive the refusal: the merge is turned down before it begins, so nothing is abandoned.
    const before = readContent(theirs.connection);
    expect(() => theirs.applyChangeset(spoilt)).toThrow(expect.objectContaining({ errorNumber }));
    expect(readContent(theirs.connection)).toEqual(before);
    expect(theirs.getCurrentChangeset().index).toBe(0);
  });
});

/**
 * Changes one letter of the description and keeps the length. Latin-1 maps each byte to one
 * character and back, so the binary parts come through unharmed, which UTF-8 wouldn't ensure.
 */
function alterDescription(bytes: Buffer): Buffer {
  return Buffer.from(bytes.toString("latin1").replace("Changes", "changes"), "latin1");
}
