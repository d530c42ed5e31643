/*
 * Exercises a model file through QvfDb: elements, models, aspects and relationships are inserted,
 * read back, updated and deleted, and the outcome is compared with what the file holds afterwards.
 * Before each test a file is opened, given the Buildings schema and a building, and saved, so the
 * shared model and category ids exist and nothing is unsaved. Refusals are compared by error
 * number through attempt, and the absence of side effects by taking contents before and after. The
 * last group puts a recording behavior in place of the classes that are told of writes.
 */
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { buildings, openModelFile } from "#native/entosql/testing/tinyModel.ts";
import { QvfDb } from "#native/QvfDb.ts";
import type { InstanceBehavior, ModelDatabase } from "./ModelDatabase.ts";
import { elementRow, insertBuilding } from "./testing/building.ts";

let db: QvfDb;
let close: () => void;
let model: Id64String;
let category: Id64String;

// The schema has to be imported before a Buildings:House can be written, and the save ends the
// transaction, so that what a test changes starts a new one. Tests on saved state, geometry GUIDs
// and a second connection depend on that.
beforeEach(() => {
  ({ db, close } = openModelFile());
  db.importSchemas([buildings]);
  ({ model, category } = insertBuilding(db));
  db.connection.save();
});
afterEach(() => close());

const guid = "00112233-4455-4677-8899-aabbccddeeff";
/**
 * The box has a different length along each axis and is turned by a quarter, so a mix-up of axes
 * or a forgotten rotation shows in the range that follows from it.
 */
const placement = {
  origin: { x: 10, y: 0, z: 0 },
  angles: { yaw: 90, pitch: 0, roll: 0 },
  bbox: { low: { x: 0, y: 0, z: 0 }, high: { x: 4, y: 1, z: 2 } },
};

/**
 * The members are spread last, so a test can replace the model or category, or blank one by
 * passing undefined.
 */
const house = (codeValue?: string, members: object = {}) =>
  elementRow("Buildings:House", codeValue, { model, category, ...members });
/**
 * The base class is needed because a model has the same id as the element it models: one id can
 * name a row in either hierarchy. The geometry is asked for so that a record can be compared, or
 * written back, whole.
 */
const read = (id: Id64String, baseClassName = "FundoCore:Element") =>
  db.instances.read(db.instances.resolveKey({ partialKey: { id, baseClassName } }), { wantGeometry: true });
/** All that the file has of instances, to see that nothing changed. */
const contents = () =>
  ["Element", "GeometricElement3d", "Geometry", "Model", "ElementAspect", "ElementLink"].map((name) =>
    db.connection.readRows(`SELECT * FROM fundo_${name} ORDER BY Id`),
  );
/**
 * A CorvaneError becomes its number and another error is returned as it is, so an unexpected
 * failure appears in the assertion's output. An operation that succeeds returns its own result,
 * which then doesn't match the expected status.
 */
const attempt = (operation: () => unknown): unknown => {
  try {
    return operation();
  } catch (error) {
    return error instanceof CorvaneError ? error.errorNumber : error;
  }
};

describe("elements", () => {
  test.each([
    ["a stream", { geom: [{ header: { flags: 1 } }, { lineSegment: [[0, 0, 0]] }] }],
    ["entries", { elementGeometryBuilderParams: { entryArray: [{ opcode: 7, data: new Uint8Array([1, 2, 3]) }] } }],
  ])("come back as they were written, with geometry as %s", (_, geometry) => {
    // The values sit at the edges of their types: steps is 2^63 - 1, the largest signed 64-bit
    // integer, given as text because a JavaScript number can't hold it exactly; built falls on a
    // leap day; isOpen is false, which must not be taken for absent; and the text "0x1f" inside
    // the JSON must stay text.
    const values = {
      userLabel: "",
      federationGuid: guid,
      jsonProperties: { a: { b: [1, "0x1f"] } },
      home: { city: "Ulm", place: { x: 1, y: 2 } },
      heights: [2.5, 3],
      isOpen: false,
      key: new Uint8Array([9, 8]),
      steps: "9223372036854775807",
      built: "2024-02-29T10:00:00.000Z",
      keys: [new Uint8Array([7]), new Uint8Array()],
      owners: [{ city: "Ulm" }, { place: { x: 1, y: 2 } }],
      placement,
      ...geometry,
    };
    const id = db.elements.insert(house("H1", values));
    expect(read(id)).toMatchObject({ classFullName: "Buildings:House", id, codeValue: "H1", ...values });
    expect(read(id)).toMatchObject({ category: { id: category }, model: { id: model }, codeScope: { id: "0x1" } });
    const { low, high } = db.queryModelExtents(model).modelExtents as { low: number[]; high: number[] };
    // With a yaw of 90 degrees the box's x axis points along the world's y, and its y axis along
    // the world's negative x. From the origin (10, 0, 0), the box of 4 by 1 by 2 therefore reaches
    // from 10 - 1 = 9 to 10 in x, from 0 to 4 in y and from 0 to 2 in z. The comparison is
    // approximate because the rotation is computed in floating point.
    for (const [i, value] of [9, 0, 0, 10, 4, 2].entries()) expect([...low, ...high][i]).toBeCloseTo(value, 12);
    // The GUID and the code must both lead to the same key, with the exact class and not just a
    // base class.
    for (const arg of [{ federationGuid: guid }, { code: { spec: "0x1", scope: "0x1", value: "H1" } }])
      expect(db.instances.resolveKey(arg)).toEqual({ id, classFullName: "Buildings:House" });
  });

  test("bad records are refused before anything is written", () => {
    const first = db.elements.insert(house("H1", { federationGuid: guid }));
    // This aspect is here so that the case of a second unique aspect finds one in place.
    db.aspects.insert({ classFullName: "FundoCore:ChannelRootAspect", element: { id: first }, owner: "app" } as never);
    // Saving now lets the check at the end tell whether a refused operation left the file with
    // unsaved changes.
    db.saveChanges();
    const before = contents();
    const box = (low: object, high: object) => ({ placement: { ...placement, bbox: { low, high } } });
    // The code H2 is free, so a case that keeps the default can't fail for its code when it is
    // meant to fail for something else.
    const insert = (members: object, codeValue = "H2") => db.elements.insert(house(codeValue, members));
    const { BadArg, InvalidId, WrongClass, WrongModel } = VarnixStatus;
    const { QO_SQLITE_CONSTRAINT_UNIQUE } = DbResult;
    // Each case has a name, the expected error number and the operation. Some depend on the setup:
    // the category serves as a parent from another model, and the first house as a category that
    // is none. The integer cases use 2^63, one more than the largest signed 64-bit value, once as
    // text and once as a number. 2023 was no leap year, and 1 / 0 gives Infinity.
    const cases: [string, number, () => unknown][] = [
      ["an unknown class", BadArg, () => insert({ classFullName: "Buildings:Hut" })],
      ["an abstract class", BadArg, () => insert({ classFullName: "FundoCore:PhysicalElement" })],
      ["a class of models", WrongClass, () => insert({ classFullName: "FundoCore:PhysicalModel" })],
      ["no model", InvalidId, () => insert({ model: undefined })],
      ["a model that isn't there", InvalidId, () => insert({ model: "0x999" })],
      ["a model without geometry", WrongModel, () => insert({ model: "0x1" })],
      ["a parent in another model", WrongModel, () => insert({ parent: { id: category } })],
      ["a parent that isn't there", InvalidId, () => insert({ parent: { id: "0x999" } })],
      ["no category", InvalidId, () => insert({ category: undefined })],
      ["a category that is none", InvalidId, () => insert({ category: first })],
      ["a code spec that isn't there", InvalidId, () => insert({ codeSpec: { id: "0x999" } })],
      ["text that is no id", InvalidId, () => insert({ typeDefinition: { id: "first" } })],
      [
        "an unfit relationship",
        BadArg,
        () => insert({ parent: { id: first, relClassName: "FundoCore:ElementOwnsAspect" } }),
      ],
      ["a code that is taken", QO_SQLITE_CONSTRAINT_UNIQUE, () => insert({}, "H1")],
      ["a GUID that is taken", QO_SQLITE_CONSTRAINT_UNIQUE, () => insert({ federationGuid: guid })],
      ["text that is no GUID", BadArg, () => insert({ federationGuid: "one" })],
      ["an infinite coordinate", BadArg, () => insert({ placement: { ...placement, origin: [0, 0, 1 / 0] } })],
      ["NaN that became null", BadArg, () => insert({ placement: { ...placement, origin: [null, 0, 0] } })],
      ["a box the wrong way round", BadArg, () => insert(box({ x: 0, y: 0, z: 1 }, { x: 1, y: 1, z: 0 }))],
      ["NaN in the geometry", BadArg, () => insert({ geom: [{ lineSegment: [[0, Number.NaN, 0]] }] })],
      ["text for a flag", BadArg, () => insert({ isOpen: "yes" })],
      ["a record for a text", BadArg, () => insert({ userLabel: {} })],
      ["NaN in a record", BadArg, () => insert({ jsonProperties: { a: [Number.NaN] } })],
      ["an integer of 65 bits", BadArg, () => insert({ steps: "9223372036854775808" })],
      ["a number of more bits", BadArg, () => insert({ steps: 2 ** 63 })],
      ["30 February", BadArg, () => insert({ built: "2023-02-30" })],
      ["text that is no date", BadArg, () => insert({ built: "house 1" })],
      ["text among numbers", BadArg, () => insert({ heights: [1, "2"] })],
      ["NaN among numbers", BadArg, () => insert({ heights: [Number.NaN] })],
      ["a number in a text of a listed record", BadArg, () => insert({ owners: [{ city: 5 }] })],
      ["another class", WrongClass, () => db.elements.update({ id: first, classFullName: "Generic:PhysicalObject" })],
      ["an element below itself", BadArg, () => db.elements.update({ id: first, parent: { id: first } })],
      [
        "a code taken by the update",
        QO_SQLITE_CONSTRAINT_UNIQUE,
        () => db.elements.update({ id: first, codeValue: "Walls" } as never),
      ],
      [
        "a second model of an element",
        QO_SQLITE_CONSTRAINT_UNIQUE,
        () => db.models.insert({ classFullName: "FundoCore:PhysicalModel", modeledElement: { id: model } }),
      ],
      [
        "a second unique aspect",
        QO_SQLITE_CONSTRAINT_UNIQUE,
        () => db.aspects.insert({ classFullName: "FundoCore:ChannelRootAspect", element: { id: first } }),
      ],
      [
        "a relationship to nothing",
        InvalidId,
        () =>
          db.relationships.insert({
            classFullName: "FundoCore:ElementRefersToElements",
            sourceId: first,
            targetId: "0x999",
          }),
      ],
    ];
    // Comparing all pairs at once runs every case even if an early one is wrong, and the
    // difference shows the names of those that deviate.
    expect(cases.map(([name, , operation]) => [name, attempt(operation)])).toEqual(
      cases.map(([name, status]) => [name, status]),
    );
    expect(contents()).toEqual(before);
    expect(db.hasUnsavedChanges()).toBe(false);
  });

  test("one that finds no room takes all unsaved changes along, and nobody saves what comes after", () => {
    db.elements.insert(house("H1"));
    const pages = Number(db.connection.readRow("PRAGMA page_count")?.[0]);
    // The file may grow by five pages at most, which leaves no room for the 100,000 bytes of
    // geometry, so SQLite reports that it is full. SQLite may then roll back the whole
    // transaction, the insert of H1 included.
    db.connection.readRow(`PRAGMA max_page_count=${pages + 5}`);
    const large = house("H2", {
      elementGeometryBuilderParams: { entryArray: [{ opcode: 99, data: new Uint8Array(1e5) }] },
    });
    expect(attempt(() => db.elements.insert(large))).toBe(DbResult.QO_SQLITE_FULL);
    // Further inserts and saves must fail until the changes are abandoned. Otherwise later work
    // would be saved as if the lost H1 were still there.
    expect(() => db.elements.insert(house("H3"))).toThrow("abandon them first");
    expect(() => db.saveChanges()).toThrow("abandon them first");
  });

  test("an update changes what it names, null removes a value, and children move along", () => {
    const parent = db.elements.insert(house("H1", { userLabel: "old", jsonProperties: { a: 1 }, placement }));
    const child = db.elements.insert(house("H2", { parent: { id: parent } }));
    // The partition and its model share one id, so `other` names the element here and the model to
    // move to below.
    const other = db.elements.insert(elementRow("FundoCore:PhysicalPartition", "Annex"));
    db.models.insert({ classFullName: "FundoCore:PhysicalModel", modeledElement: { id: other } });

    // The two kinds of emptiness differ: userLabel is undefined and must keep "old", while
    // jsonProperties is null and must be gone afterwards.
    const change = {
      id: parent,
      model: other,
      userLabel: undefined,
      jsonProperties: null,
      category: { id: undefined },
    };
    db.elements.update(change as never);
    expect(read(parent)).toMatchObject({ userLabel: "old", placement, model: { id: other } });
    expect(read(parent)).not.toHaveProperty("jsonProperties");
    expect(read(child)).toMatchObject({ model: { id: other }, parent: { id: parent } });
    // A single distinct model over the whole table shows that the child moved too, although the
    // update named only its parent. Ids come out of the database as bigint, hence the conversion
    // of the hexadecimal text.
    expect(db.connection.readRows("SELECT DISTINCT ModelId FROM fundo_GeometricElement3d")).toEqual([[BigInt(other)]]);
    // The child already lies below this parent, so the change would close a circle.
    expect(attempt(() => db.elements.update({ id: parent, parent: { id: child } }))).toBe(VarnixStatus.BadArg);
    // What has no geometry is as large as its maker says.
    const larger = { ...placement, bbox: { ...placement.bbox, high: { x: 9, y: 9, z: 9 } } };
    db.elements.update({ id: parent, placement: larger } as never);
    expect(read(parent)).toMatchObject({ placement: larger });
  });

  test("models and aspects stay with their elements", () => {
    const [one, two] = ["H1", "H2"].map((code) => db.elements.insert(house(code)));
    const aspect = { classFullName: "FundoCore:ChannelRootAspect", element: { id: one }, owner: "app" };
    const id = db.aspects.insert(aspect);
    // The update names another element and is accepted, yet the aspect must stay with the first
    // one. The model below is treated the same way: neither its element nor its parent model
    // changes.
    db.aspects.update({ ...aspect, id, element: { id: two } });
    expect(read(id, "FundoCore:ElementAspect")).toMatchObject({ element: { id: one } });
    db.models.update({ id: model, modeledElement: { id: two }, parentModel: category });
    expect(read(model, "FundoCore:Model")).toMatchObject({ modeledElement: { id: model }, parentModel: { id: "0x1" } });
  });

  test("one that fails halfway leaves nothing", () => {
    db.elements.insert(house("H1"));
    // The snapshot includes the unsaved H1, so it shows that only the failing insert is undone and
    // not the whole transaction.
    const before = contents();
    // RAISE(ABORT) undoes just the statement that fired the trigger. Rows already written for the
    // same element have to be taken back by the insert itself. A TEMP trigger exists only for this
    // connection.
    db.connection.execute(
      "CREATE TEMP TRIGGER refuse BEFORE INSERT ON fundo_Geometry BEGIN SELECT RAISE(ABORT,'refused'); END",
    );
    expect(() => db.elements.insert(house("H2", { geom: [{ a: 1 }], placement }))).toThrow("refused");
    expect(contents()).toEqual(before);
  });

  test("a delete takes aspects and relationships along, and refuses what others need", () => {
    const one = db.elements.insert(house("H1", { geom: [{ a: 1 }], placement }));
    const two = db.elements.insert(house("H2", { parent: { id: one } }));
    db.aspects.insert({ classFullName: "FundoCore:ChannelRootAspect", element: { id: two } });
    // The links run in both directions, so each house is the source of one and the target of the
    // other, and a delete has to find both.
    for (const [sourceId, targetId] of [
      [one, two],
      [two, one],
    ])
      db.relationships.insert({ classFullName: "FundoCore:ElementGroupsMembers", sourceId, targetId });
    // Each of these is still needed; the house `one`, for instance, has `two` as its child. The id
    // is passed as the message to tell which of them failed.
    for (const id of ["0x1", model, category, one])
      expect(
        attempt(() => db.elements.delete(id)),
        id,
      ).toBe(VarnixStatus.BadRequest);
    expect(attempt(() => db.models.delete(model))).toBe(VarnixStatus.BadRequest);
    expect(db.elements.deleteUnneeded([two, "0x999"])).toBeUndefined();

    // Without a value, a code needs no scope.
    const scoped = db.elements.insert(house(undefined, { codeScope: { id: one } }));
    // The child goes first, because its parent is refused as long as it has one.
    for (const id of [two, one]) db.elements.delete(id);
    db.elements.update(read(scoped) as never);
    // The category can go only after the last house that uses it. The insert that follows fails
    // because its category no longer exists.
    for (const id of [scoped, category]) db.elements.delete(id);
    expect(attempt(() => db.elements.insert(house()))).toBe(VarnixStatus.InvalidId);
    // The model has to go before the element it models, whose delete was refused above.
    db.models.delete(model);
    db.elements.delete(model);
    const [elements, ...others] = contents();
    expect(elements).toHaveLength(1);
    // flat() joins the tables into one list of rows, so geometry, models, aspects and links
    // together may leave a single row. The one element left is 0x1, whose delete was refused.
    expect(others.flat()).toHaveLength(1);
    expect(db.connection.readRows("SELECT * FROM qvf_Spatial")).toEqual([]);
  });

  test("an id is never given out again, not by the next program either", () => {
    db.txns.deleteAllTxns();
    db.resetBriefcaseId(0xabcdef);
    const gone = db.elements.insert(house("H1"));
    // The briefcase id forms the leading digits of an id, and the local id follows. The
    // comparisons below use only the local part.
    expect(gone).toMatch(/^0xabcdef/);
    // The newest element is removed and the removal saved, so the highest id still in the table
    // would no longer reveal that this one was used.
    db.elements.delete(gone);
    db.connection.save();
    const path = db.getFilePath();
    db.closeFile();
    // Closing and reopening stands for the next program: what was given out must be known from the
    // file, not from memory.
    db.openVarnix(path, OpenMode.ReadWrite);
    const [next, nextButOne] = [1, 2].map((i) => Id64.getLocalId(db.elements.insert(house(`H${i}`))));
    expect(next).toBeGreaterThan(Id64.getLocalId(gone));
    expect(nextButOne).toBe(next + 1);
  });
});

test("two who write in turns get different ids, and know each other's schemas", () => {
  const other = new QvfDb();
  other.openVarnix(db.getFilePath(), OpenMode.ReadWrite);
  const ids = new Set<Id64String>();
  const insert = (file: QvfDb, classFullName: string) => {
    // A set drops duplicates, so its size equals the number of inserts only if all ids differ:
    // four houses and one shed make 5.
    ids.add(file.elements.insert(elementRow(classFullName, undefined, { model, category })));
    // SQLite lets one connection write at a time, so each must save before the other has its turn.
    file.saveChanges();
  };
  for (const file of [db, other, db, other]) insert(file, "Buildings:House");
  const items = { Shed: { schemaItemType: "EntityClass", baseClass: "FundoCore.PhysicalElement" } };
  // Only `db` imports this schema, after `other` has already written with the schemas it knew. The
  // insert of a Shed through `other` succeeds only if it notices the addition.
  db.importSchemas([{ ...buildings, name: "Sheds", alias: "s", items }]);
  db.saveChanges();
  insert(other, "Sheds:Shed");
  expect(ids.size).toBe(5);
  other.closeFile();
});

test("graphics of a model get out of date once a transaction", () => {
  const geometryGuid = () => read(model, "FundoCore:Model").geometryGuid;
  const known = new Set([geometryGuid()]);
  const id = db.elements.insert(house("H1", { geom: [{ lineSegment: [[0, 0, 0]] }] }));
  known.add(geometryGuid());
  db.elements.update({ id, placement } as never);
  known.add(geometryGuid());
  // The insert brought a second GUID and the update in the same transaction kept it, so three
  // readings give two values.
  expect(known.size).toBe(2);
  // This ends the transaction, so the next change to graphics has to bring a new GUID again.
  db.connection.save();
  // An element that was read, given a label, and written back in its place.
  db.elements.update({ ...read(id), userLabel: "no graphics" } as never);
  expect(known).toContain(geometryGuid());
  db.elements.delete(id);
  expect(known).not.toContain(geometryGuid());
  const before = geometryGuid();
  // An explicit request gives a new GUID even though the delete has already changed it in this
  // transaction.
  expect(db.models.updateGeometryGuid(model)).toBe(VarnixStatus.Success);
  expect(geometryGuid()).not.toBe(before);
});

describe("the classes above the file", () => {
  /** Writes down its calls, and refuses the one that is named. */
  class Behavior implements InstanceBehavior {
    readonly calls: string[] = [];
    refused = "";

    /**
     * The database is left out of the record, since only the other arguments are to be compared.
     * The call is noted before it is refused, so refused calls are in the list too.
     */
    private note(name: string, { varnix: _, ...arg }: object & { varnix: ModelDatabase }): void {
      this.calls.push(`${name} ${JSON.stringify(arg)}`);
      if (name === this.refused) throw new Error(name);
    }
    /**
     * Only the database is passed on here and for sub-models, which records the bare fact of the
     * call; the two bulk calls are recorded with their full arguments.
     */
    onInsert = (arg: { varnix: ModelDatabase }) => this.note("insert", { varnix: arg.varnix });
    onBulkDeleted = (arg: { varnix: ModelDatabase }) => this.note("deleted", arg);
    onSubModelInsert = (arg: { varnix: ModelDatabase }) => this.note("subModel", { varnix: arg.varnix });
    onBulkModelEvents = (arg: { varnix: ModelDatabase }) => this.note("modelEvents", arg);
  }

  test("are told of writes, and can refuse each of them", () => {
    const behavior = new Behavior();
    const id = db.elements.insert(house("H1", { federationGuid: guid }));
    db.saveChanges();
    // The transaction goes on when one of its writes fails.
    db.elements.insert(elementRow("FundoCore:PhysicalPartition", "Annex"));
    const { geometryGuid } = read(model, "FundoCore:Model");
    // The behavior is set after the preparations, so that they are neither noted nor refused. It
    // answers for every class.
    db.setVarnixDb({ getJsClass: () => behavior });
    const before = contents();
    const subModelProps = { classFullName: "FundoCore:PhysicalModel", modeledElement: { id } };
    for (const [refused, operation] of [
      ["insert", () => db.elements.insert(house("H2"))],
      ["subModel", () => db.models.insert(subModelProps)],
      ["deleted", () => db.elements.delete(id)],
      ["modelEvents", () => db.elements.delete(id)],
    ] as const) {
      // The last two cases are the same delete, refused at different calls. Either way the element
      // and the unsaved Annex must still be there.
      behavior.refused = refused;
      expect(operation, refused).toThrow(refused);
      expect(contents(), refused).toEqual(before);
    }
    behavior.refused = "";
    // The refused attempts have left their calls in the list.
    behavior.calls.length = 0;
    db.elements.delete(id);
    // The refused deletes had their changes to the model undone as well, so this one must set a
    // new GUID although it runs in the same transaction.
    expect(read(model, "FundoCore:Model").geometryGuid).not.toBe(geometryGuid);
    expect(behavior.calls).toEqual([
      `deleted ${JSON.stringify({ elements: [{ id, model, federationGuid: guid }] })}`,
      `modelEvents ${JSON.stringify({ deletedElementsByModel: [{ id: model, elementIds: [id] }] })}`,
    ]);
  });
});
