/*
 * Checks the rules of edit transactions on a sample building that is opened anew for each test.
 * The first group drives `EditTxn` directly: starting and ending, deletes, cached reads, settings
 * and extents. The second checks that `withEditTxn` cleans up after failures in the work or in the
 * save, and the last test covers writes without a transaction. Many tests write, then abandon or
 * provoke an error, and compare what the model holds with what it held before.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { Element } from "#backend/elements/Element.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { GeographicCRS } from "#common/geo/GeographicCRS.ts";
import { expectDefined } from "#core/expectDefined.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { readContent } from "#native/txn/testing/modelContent.ts";
import { EditTxn } from "./EditTxn.ts";
import { withEditTxn } from "./withEditTxn.ts";

const { rootSubjectId } = StandaloneDb;
let db: StandaloneDb;

beforeEach(() => {
  db = openSample();
});

/**
 * Takes the database as well as a transaction, so that tests can also write without having started
 * one.
 */
const insertSubject = (txn: EditTxn | StandaloneDb, name: string) => Subject.insert(txn, rootSubjectId, name);
/**
 * The root subject has no parent and is left out, so a sample without additions gives an empty
 * list.
 */
const subjects = (from = db) =>
  [...from.queryEntityIds({ from: "FundoCore.Subject", where: "Parent.Id IS NOT NULL" })].map(
    (id) => from.elements.getElementProps(id).code.value,
  );

/** The name and message of what an operation throws. */
function failureOf(operation: () => unknown): string {
  try {
    operation();
  } catch (error) {
    // The text is the error's name and message, such as "not-active: EditTxn is not active", so
    // one string comparison covers both.
    return String(error);
  }
  return "none";
}

describe("EditTxn", () => {
  test("a model has one at a time, which starts without unsaved changes and ends once", () => {
    const txn = new EditTxn(db, "first");
    const other = new EditTxn(db, "second");
    expect(failureOf(() => txn.end())).toBe("not-active: EditTxn is not active");
    expect(failureOf(() => insertSubject(txn, "A"))).toContain("not-active");
    txn.start();
    expect(failureOf(() => txn.start())).toBe("already-active: This EditTxn is already active");
    // While `txn` is active, a second transaction is refused whether it is started by hand or
    // through `withEditTxn`.
    for (const start of [() => other.start(), () => withEditTxn(db, () => {})])
      expect(failureOf(start)).toBe("already-active: Cannot start EditTxn while another EditTxn is active");
    expect(failureOf(() => insertSubject(other, "A"))).toContain("not-active");
    insertSubject(txn, "Abandoned");
    txn.end("abandon");
    expect(failureOf(() => txn.end())).toContain("not-active");

    // A write through the database leaves unsaved changes without an active transaction. Starting
    // is refused then, since abandoning the new transaction would drop this write too. Saving
    // clears the way.
    insertSubject(db, "Implicit");
    expect(failureOf(() => other.start())).toBe("unsaved-changes: Cannot start a new EditTxn with unsaved changes");
    db.saveChanges();
    other.start();
    insertSubject(other, "Saved");
    other.end();
    expect([subjects(), db.nativeDb.hasUnsavedChanges()]).toEqual([["Implicit", "Saved"], false]);
  });

  test("the file is as before when the database closes in the middle", () => {
    const txn = new EditTxn(db, "open");
    txn.start();
    insertSubject(txn, "Half");
    // The transaction is still open here. Closing abandons what it wrote, so the reopened file
    // doesn't have "Half".
    db.close();
    expect(subjects(openSample(db.pathName))).toEqual([]);
  });

  test("a delete stops at the first element that is needed, and keeps those before it deleted", () => {
    const [first, main, last] = ["Column 0.A1", "Hot main 1", "Column 0.A2"].map((label) => findPart(db, label));
    const exists = () => [first, main, last].map((id) => db.elements.tryGetElementProps(id) !== undefined);
    expect(exists()).toEqual([true, true, true]);
    // The error leaves `withEditTxn`, which abandons everything. So the first column is back too,
    // although it had been deleted before the failure.
    const message = failureOf(() => withEditTxn(db, (txn) => txn.deleteElement([first, main, last])));
    expect(message).toMatch(/^BadRequest: Error deleting element \[.* is its child\], id: /);
    expect(exists()).toEqual([true, true, true]);
    // Here the error is caught inside the work, so the transaction ends normally and saves the one
    // delete that succeeded.
    withEditTxn(db, (txn) => {
      expect(() => txn.deleteElement([first, main, last])).toThrow(main);
    });
    expect(exists()).toEqual([false, true, true]);
  });

  test("a delete of many is the same as one by one", () => {
    const { connection } = db.nativeDb;
    // The fixed seed picks the same elements on each run, so a failing round can be repeated.
    const random = seededRandom(7);
    const parts = [...db.queryEntityIds({ from: "FundoCore.PhysicalElement" })];
    const all = [...db.queryEntityIds({ from: "FundoCore.Element" })];
    withEditTxn(db, (txn) => {
      const classFullName = "FundoCore:ElementDrivesElement";
      // Links parts across the list: i=0 relates part 0 to part 2, and i=3, being odd, relates
      // part 3 to part 6. The loop's condition keeps the highest index, i+3, within the list.
      for (let i = 0; i + 3 < parts.length; i += 3)
        txn.insertRelationship({ classFullName, sourceId: parts[i], targetId: parts[i + 2 + (i % 2)] });
      for (const id of parts.slice(50))
        txn.insertAspect({ classFullName: "FundoCore:ChannelRootAspect", element: { id }, owner: "app" } as never);
    });
    const readGuids = () =>
      new Map(connection.readRows("SELECT Id,hex(GeometryGuid) FROM fundo_Model") as [bigint, string][]);
    const guids = readGuids();
    const deleted: Id64String[] = [];
    // Replaces the hook of the base class, so that both ways of deleting can also be compared by
    // the ids it was told.
    const listening = vi.spyOn(Element, "onDeleted").mockImplementation(({ id }) => void deleted.push(id));
    onTestFinished(() => listening.mockRestore());
    const run = (work: (txn: EditTxn) => void) => {
      deleted.length = 0;
      const txn = new EditTxn(db, "");
      txn.start();
      const failure = failureOf(() => work(txn));
      // Models are compared apart from the other tables. A GUID that is drawn anew differs from
      // run to run, so what counts is which models got one, not its value.
      const { fundo_Model, ...content } = readContent(connection);
      const drawnAnew = Array.from(readGuids()).filter(([id, guid]) => guid !== guids.get(id));
      // Undoes the deletes after the content was read, so both runs of a round, and all rounds,
      // start from the same model.
      txn.end("abandon");
      // The set leaves the order of the hook calls out of the comparison.
      return { failure, content, drawnAnew: drawnAnew.map(([id]) => id), deleted: new Set(deleted) };
    };
    for (let round = 0; round < 30; round++) {
      // Every third round draws from all elements, the others from physical ones. Between 1 and 10
      // ids are drawn, fewer after duplicates are dropped: round 0 draws one, round 29 draws ten.
      const pool = round % 3 === 0 ? all : parts;
      const ids = [
        ...new Set(Array.from({ length: 1 + (round % 10) }, () => pool[random.integer(0, pool.length - 1)])),
      ];
      const together = run((txn) => txn.deleteElement(ids));
      const oneByOne = run((txn) => {
        for (const id of ids) txn.deleteElement(id);
      });
      expect(together, `round ${round}: ${ids}`).toEqual(oneByOne);
    }
  });

  test("hooks of a class hear once of each deleted element, also when one of them throws", () => {
    // Finds a class with at least four 3D elements that have no children, so that a delete isn't
    // stopped by the model itself but by the hook below.
    const [className, list] = expectDefined(
      db.nativeDb.connection.readRow(
        `SELECT c.Name,group_concat(printf('0x%x',e.Id)) FROM fundo_GeometricElement3d g JOIN fundo_Element e ON e.Id=g.Id
          JOIN ento_Class c ON c.Id=e.EntoClassId WHERE e.Id NOT IN (SELECT ParentId FROM fundo_Element WHERE ParentId NOTNULL)
          GROUP BY c.Id HAVING count(*)>3 LIMIT 1`,
      ),
    );
    const ids = String(list).split(",").slice(0, 4);
    const told: Id64String[] = [];
    const hook = vi.spyOn(db.getJsClass(`SampleBuilding:${className}`) as unknown as typeof Element, "onDeleted");
    hook.mockImplementation(({ id }) => {
      told.push(id);
      if (id === ids[2]) throw new Error("It is needed");
    });
    onTestFinished(() => hook.mockRestore());
    const exists = () => ids.map((id) => db.elements.tryGetElementProps(id) !== undefined);
    const txn = new EditTxn(db, "");
    txn.start();
    expect(() => txn.deleteElement(ids)).toThrow("It is needed");
    // The third element throws, so the fourth is never tried. Each id is told once: had the
    // attempt to delete them together called the hooks before falling back to one by one, ids
    // would appear twice.
    expect([told, exists()]).toEqual([ids.slice(0, 3), [false, false, true, true]]);
    txn.end("abandon");
  });

  test("a model lies where its new coordinate system says, at once", () => {
    // Without a location of its own, the model takes the one that follows from its coordinate
    // system.
    withEditTxn(db, (txn) => {
      db.ecefLocation = undefined;
      db.globalOrigin = Point3d.create(-600_000, -2_800_000, 0);
      txn.updateVarnixProps();
    });
    // The second one has another datum, which lies 40 m off and is known to 18 m.
    const [first, other, again] = [32639, 20439, 32639].map((epsg) => {
      withEditTxn(db, (txn) => {
        db.geographicCoordinateSystem = new GeographicCRS({ horizontalCRS: { epsg } });
        txn.updateVarnixProps();
      });
      return db.ecefLocation?.getTransform().multiplyPoint3d(db.projectExtents.center) ?? Point3d.create();
    });
    // Dividing by ten before rounding accepts distances from 35 to just under 45 m.
    expect(Math.round(first.distance(other) / 10)).toBe(4);
    expect(first.distance(again)).toBeLessThan(0.001);
  });

  test("what was read of elements is never out of date", () => {
    const main = findPart(db, "Hot main 1");
    const branch = findPart(db, "Hot branch 1.1");
    const { model } = db.elements.getElementProps(branch);
    // Any physical model other than the one the branch is in.
    const [structure] = db.queryEntityIds({ from: "FundoCore.PhysicalModel", where: `EntoInstanceId<>${model}` });
    const geometryGuids = () =>
      [model, structure].map((id) => Reflect.get(db.models.getModelProps(id), "geometryGuid"));
    const before = geometryGuids();
    withEditTxn(db, (txn) => {
      // Just the main is updated, but the branch below it moves along. Its record was cached by
      // the read above, so the cache has to forget the whole subtree.
      txn.updateElement({ id: main, model: structure });
      expect(db.elements.getElementProps(branch).model).toBe(structure);
      for (const [i, guid] of geometryGuids().entries())
        expect(guid, ["old model", "new model"][i]).not.toBe(before[i]);
      const partition = db.elements.getElementProps(structure);
      // A model takes its name from the element it details, so renaming the element must also drop
      // the cached model.
      txn.updateElement({ id: structure, code: { ...partition.code, value: "Renamed" } });
      expect(db.models.getModelProps(structure).name).toBe("Renamed");
      // Abandoning has to clear the caches too, or the reads below would return values that the
      // file no longer has.
      txn.abandonChanges();
      expect([db.elements.getElementProps(branch).model, db.models.getModelProps(structure).name]).toEqual([
        model,
        "Structure",
      ]);
    });
  });

  test("settings are saved at once, unless there are other changes that may be abandoned", () => {
    const stored = () => db.nativeDb.properties.queryString({ namespace: EditTxn.settingNamespace, name: "colors" });
    const txn = new EditTxn(db, "");
    txn.start();
    // Nothing else is unsaved, so this is saved right away and the abandon that follows can't take
    // it back.
    txn.saveSettingDictionary("colors", { roof: "red" });
    txn.abandonChanges();
    expect(stored()).toBe('{"roof":"red"}');

    // With this change pending, the three writes after it must wait: saving them would save the
    // subject as well.
    insertSubject(txn, "Unsure");
    txn.saveSettingDictionary("colors", { roof: "blue" });
    txn.deleteSettingDictionary("others");
    // Just the three known fields are stored; `secret` must not get into the file.
    txn.saveDefaultViewStore({ baseUri: "u", containerId: "c", storageType: "s", secret: "x" } as never);
    expect(db.queryFilePropertyString(EditTxn.viewStoreProperty)).toBe(
      '{"baseUri":"u","containerId":"c","storageType":"s"}',
    );
    txn.end("abandon");
    expect([stored(), subjects(), db.queryFilePropertyString(EditTxn.viewStoreProperty)]).toEqual([
      '{"roof":"red"}',
      [],
      undefined,
    ]);
  });

  test("project extents have to be a box, and go back with the transaction", () => {
    const before = db.projectExtents;
    withEditTxn(db, (txn) => {
      // An empty list makes a null range, which is refused before the extents are touched.
      expect(() => txn.updateProjectExtents([])).toThrow("Invalid project extents");
      txn.updateProjectExtents({ low: [0, 0, 0], high: [9, 9, 9] });
      expect(db.projectExtents.high.x).toBe(9);
      txn.abandonChanges();
    });
    expect(db.projectExtents.isAlmostEqual(before)).toBe(true);
  });
});

describe("withEditTxn", () => {
  test.each([
    ["at once", (work: (txn: EditTxn) => void) => work],
    ["later", (work: (txn: EditTxn) => void) => async (txn: EditTxn) => work(txn)],
  ])("a throw in the middle leaves the model as before: %s", async (_, make) => {
    // Being async, this turns an error that is thrown at once into a rejection, so both kinds of
    // work can be checked the same way.
    const run = async (work: (txn: EditTxn) => void) => withEditTxn(db, "Work", make(work));
    const broken = run((txn) => {
      insertSubject(txn, "Lost");
      txn.insertElement({ classFullName: "FundoCore:Nothing", model: "0x1", code: { spec: "0x1", scope: "0x1" } });
    });
    await expect(broken).rejects.toThrow('Error inserting element [There is no class "FundoCore:Nothing"]');
    expect([subjects(), db.nativeDb.hasUnsavedChanges()]).toEqual([[], false]);
    await run((txn) => insertSubject(txn, "Kept"));
    expect([subjects(), db.nativeDb.hasUnsavedChanges(), db.activeTxn]).toEqual([["Kept"], false, undefined]);
  });

  test("a save that fails ends the transaction, so that others can start", async () => {
    // The work itself succeeds. It swaps the object that the native layer reports to for one whose
    // commit hook throws, so the failure comes during the save.
    const stopSaving = async (txn: EditTxn) => {
      insertSubject(txn, "Lost");
      db.nativeDb.setVarnixDb({
        getJsClass: db.getJsClass.bind(db),
        txns: {
          _onCommit: () => {
            throw new Error("refused");
          },
        },
      });
    };
    await expect(withEditTxn(db, stopSaving)).rejects.toThrow("refused");
    // Puts the real database back, as the next save would be refused as well. `EditTxn.end` leaves
    // a transaction active when saving fails, so the start below works because `withEditTxn` has
    // ended it.
    db.nativeDb.setVarnixDb(db);
    withEditTxn(db, (txn) => insertSubject(txn, "Kept"));
    expect(subjects()).toEqual(["Kept"]);
  });
});

test("writes without a transaction are allowed, logged or refused", () => {
  const logged: unknown[] = [];
  Logger.initialize((_, message) => logged.push(message));
  // Both the logger and the enforcement are shared by all models, so they must not carry over into
  // other tests.
  onTestFinished(() => {
    Logger.initialize();
    EditTxn.implicitWriteEnforcement = "allow";
  });
  const ids: Id64String[] = [];
  for (const enforcement of ["allow", "log"] as const) {
    EditTxn.implicitWriteEnforcement = enforcement;
    ids.push(insertSubject(db, enforcement));
    // The messages add up over the loop: none after "allow", one after "log".
    expect(logged).toHaveLength(enforcement === "log" ? 1 : 0);
  }
  EditTxn.implicitWriteEnforcement = "throw";
  expect(failureOf(() => insertSubject(db, "throw"))).toContain("implicit-txn-write-disallowed");
  // The refused write has left nothing behind, while the allowed and the logged one are both
  // there.
  expect(subjects()).toEqual(["allow", "log"]);
  expect(() => db.implicitTxn.end()).toThrow("cannot be ended");
});
