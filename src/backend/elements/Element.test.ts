/*
 * Checks elements against a sample database: what their records contain, what an update sends to
 * the file, how classes map to their schemas, and which writes are refused. The tests share `db`,
 * which is opened anew before each of them, because they write to it and replace its locks and
 * reservations. Most writes run inside withEditTxn, and sample elements are found by name with
 * findPart. The tests of hooks define small subclasses that record calls, or call the static hooks
 * directly, so that the order and the arguments can be compared.
 */
import { beforeEach, describe, expect, test } from "vitest";
import { NoReservations } from "#backend/db/access/ElementReservations.ts";
import { NoLocks } from "#backend/db/access/LockControl.ts";
import { EntityReferenceSet } from "#backend/db/classes/EntityReferences.ts";
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import type { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import { EntityClass } from "#schema/model/classes/EntityClass.ts";
import { Element } from "./Element.ts";
import { GeometricElement2d } from "./GeometricElement2d.ts";
import { GeometricElement3d, PhysicalElement, SectionDrawingLocation } from "./GeometricElement3d.ts";
import { PhysicalPartition } from "./InformationPartitionElement.ts";
import { GenericGraphicalModel3d, PhysicalModel } from "./models/spatialModels.ts";
import { Subject } from "./Subject.ts";

let db: StandaloneDb;
beforeEach(() => {
  db = openSample();
});

/**
 * Stringifying calls toJSON and drops undefined members, so an element can be compared with a bare
 * record.
 */
const plain = (value: unknown) => JSON.parse(JSON.stringify(value));
const code = { spec: "0x1", scope: "0x1", value: "" };
const base = { classFullName: "FundoCore:Element", model: "0x1", code };

describe("records of elements", () => {
  test.each([
    ["an empty label stays", { userLabel: "" }, { userLabel: "" }],
    ["empty members are left out", { jsonProperties: {}, federationGuid: "" }, {}],
    ["a record in place of a bare id", { model: { id: "0x1c" } as never }, { model: "0x1c" }],
    ["a code without a scope is none", { code: { spec: "0x1", scope: "" } }, { code: undefined }],
  ])("%s", (_, props, expected) => {
    // A row that expects `code: undefined` overrides the code from `base`, and the record is then
    // expected to have none.
    const { code: codeProps, ...others } = { ...base, ...expected };
    const element = new Element({ ...base, ...props }, db);
    expect(plain(element)).toEqual({ ...others, ...(codeProps && { code: codeProps }) });
  });

  test("the placement is there when it was given or has changed", () => {
    const make3d = (props: object) => new GeometricElement3d({ ...base, category: "0x3", ...props }, db);
    const placement = { origin: [1, 2, 3], angles: {} };
    expect(make3d({}).toJSON()).not.toHaveProperty("placement");
    expect(make3d({ placement }).toJSON()).toHaveProperty("placement");
    const turned = make3d({});
    // Changes the placement in place, without assigning it, so a change has to be noticed from the
    // values and not from a setter.
    turned.placement.angles.yaw.setDegrees(1);
    expect(turned.toJSON()).toHaveProperty("placement");

    const flat = new GeometricElement2d({ ...base, category: "0x3" }, db);
    // A new box with the same values doesn't count as a change; the next one, from 0,0 to 1,1,
    // does.
    flat.placement.bbox = Range2d.fromJSON(flat.placement.bbox.toJSON());
    expect(flat.toJSON()).not.toHaveProperty("placement");
    flat.placement.bbox = Range2d.fromJSON({ low: [0, 0], high: [1, 1] });
    expect(flat.toJSON()).toHaveProperty("placement");
    // The section view is in the record even when none was given, with "0" as its id.
    expect(plain(new SectionDrawingLocation({ ...base, category: "0x3" }, db)).sectionView).toEqual({ id: "0" });
  });

  test("an element that is written back as it was read changes nothing", () => {
    const id = findPart(db, "Hot branch 1.3");
    const read = () => db.elements.getElementProps<GeometricElement3dProps>({ id, wantGeometry: true });
    const before = read();
    withEditTxn(db, (txn) => db.elements.getElement({ id, wantGeometry: true }, Element).update(txn));
    // The time of the last change is blanked on both sides, since a write may move it though
    // nothing else differs.
    expect({ ...read(), lastMod: "" }).toEqual({ ...before, lastMod: "" });

    withEditTxn(db, (txn) => {
      const element = db.elements.getElement(id, Element);
      element.jsonProperties.a = { b: 1 };
      element.update(txn);
      // A second object for the same element is changed deep inside and not written. The
      // constructor clones jsonProperties, so the next read must still give b as 1.
      const other = db.elements.getElement(id, Element);
      Object.assign(other.jsonProperties.a as object, { b: 2 });
      // Records that were read are shared.
      expect(read().jsonProperties).toEqual({ a: { b: 1 } });
      // The update before this one left jsonProperties in the stored record. Now that the object
      // is empty, toJSON drops the member, and update sends null for it, which removes it from the
      // file.
      delete element.jsonProperties.a;
      element.update(txn);
    });
    expect(read()).not.toHaveProperty("jsonProperties");
  });

  test("a member that has lost its value loses it in the file too", () => {
    const id = findPart(db, "Hot branch 1.3");
    withEditTxn(db, (txn) => {
      const pipe = db.elements.getElement(id, Element);
      pipe.userLabel = "Label";
      pipe.update(txn);
      expect(db.elements.getElementProps(id)).toMatchObject({ userLabel: "Label", diameter: expect.anything() });
      // The stored record still has both members, so update finds them undefined and sends null
      // for each.
      Object.assign(pipe, { userLabel: undefined, diameter: undefined });
      pipe.update(txn);
      // This object never knew what others write.
      txn.updateElement({ id, userLabel: "Another" });
      // The update before replaced the stored record with one that has no label. No null is sent
      // for it this time, and "Another" survives.
      pipe.update(txn);
    });
    const props = db.elements.getElementProps(id);
    expect(props).toMatchObject({ userLabel: "Another", parent: expect.anything() });
    expect(props).not.toHaveProperty("diameter");
  });
});

test("classes have the bases that their schemas say, those without behaviour of their own too", async () => {
  // The ids come as numbers, while the lookups take hexadecimal text: 26 becomes "0x1a".
  const classIds = db.nativeDb.connection.readRows("SELECT Id FROM ento_Class WHERE Kind=0");
  let count = 0;
  for (const [id] of classIds) {
    const { classId, entoclass, baseClasses } = db.getMetaData(db.getClassNameFromId(`0x${id?.toString(16)}`));
    expect(classId).toBe(`0x${id?.toString(16)}`);
    const entityClass = db.getJsClass(entoclass);
    expect(`${entityClass.schema.schemaName}:${entityClass.className}`).toBe(entoclass);
    // A class without bases has nothing to compare. For the others the first base is the one
    // checked, as a JavaScript class extends a single class.
    if (baseClasses.length === 0) continue;
    const expected = db.getJsClass(baseClasses[0]).prototype;
    expect(Object.prototype.isPrototypeOf.call(expected, entityClass.prototype), entoclass).toBe(true);
    count++;
  }
  // Without this the test would also pass if the query gave no rows or every class were skipped.
  expect(count).toBeGreaterThan(80);
  const wall = db.elements.getElement(findPart(db, "Parapet south"), PhysicalElement);
  const metaData = await wall.getMetaData();
  expect([EntityClass.isEntityClass(metaData), metaData.fullName]).toEqual([true, "SampleBuilding.Wall"]);
  // Both ways have to give the very same object, not an equal one.
  expect(wall.getMetaDataSync()).toBe(metaData);
});

test("an element names what it refers to", () => {
  const pipe = db.elements.getElement(findPart(db, "Hot branch 1.3"), PhysicalElement);
  const references = new EntityReferenceSet();
  pipe.collectReferenceIds(references);
  // Further references are allowed; these must be among them. The code's scope is collected as an
  // element too.
  const expected = [`model:${pipe.model}`, "element:0x1", `element:${pipe.parent?.id}`, `element:${pipe.category}`];
  expect([...references]).toEqual(expect.arrayContaining(expected));
});

test("a tooltip shows names as text, and an id where there is none", () => {
  const id = findPart(db, "Parapet south");
  withEditTxn(db, (txn) => txn.updateElement({ id, userLabel: "<i>A & B" }));
  const wall = db.elements.getElement(id, Element);
  expect(wall.getToolTipMessage()).toEqual([
    "&lt;i&gt;A &amp; B",
    "<b>%{VarnixJs:Element.Category}:</b> Walls",
    "<b>%{VarnixJs:Element.Model}:</b> Envelope",
  ]);
  // Changes the object alone, not the file. With neither a label nor a code value left to show,
  // the title falls back to the id and the class.
  wall.userLabel = undefined;
  expect(wall.getToolTipMessage()[0]).toBe(
    `<b>%{VarnixJs:Element.Id}:</b> ${id}, <b>%{VarnixJs:Element.Type}:</b> Wall`,
  );
  // Inherits everything from the wall except the class name, to show that this is escaped as well.
  // It works because the tooltip doesn't read the private #stored, which such an object lacks.
  const odd: Element = Object.create(wall, { className: { value: "<img>" } });
  expect(odd.getToolTipMessage()[0]).toContain("&lt;img&gt;");
  // The root has a title and a model but no line for a category.
  expect(db.elements.getElement("0x1", Element).getToolTipMessage()).toHaveLength(2);
});

describe("writes are refused", () => {
  test("in the channel of another application, but not for what follows from other changes", () => {
    // Returns a function, so that expect can make the call itself and catch what it throws.
    const rename = (label: string) => () =>
      withEditTxn(db, (txn) => txn.updateElement({ id: findPart(db, "Parapet south"), userLabel: label }));
    const { model } = db.elements.getElementProps(findPart(db, "Parapet south"));
    withEditTxn(db, (txn) => db.channels.makeChannelRoot({ elementId: model, channelKey: "structure", txn }));
    const remove = () => withEditTxn(db, (txn) => txn.deleteElement(findPart(db, "Parapet east")));
    for (const write of [rename("x"), remove]) expect(write).toThrow("Channel structure is not allowed");
    // The copy would be a new element in the same model. The channel is checked before locks and
    // codes, so its message is the one that comes.
    expect(() =>
      withEditTxn(db, (txn) =>
        txn.insertElement(db.elements.getElement(findPart(db, "Parapet north")).toJSON() as never),
      ),
    ).toThrow("Channel structure is not allowed");
    // This pipe lies in a model outside the channel, so the same kind of write goes through.
    withEditTxn(db, (txn) => txn.updateElement({ id: findPart(db, "Hot main 0"), userLabel: "Other model" }));
    // From here on the writes that were refused above must succeed.
    db.channels.addAllowedChannel("structure");
    rename("Allowed")();
    remove();
  });

  test("without the locks and reservations that they need", () => {
    const asked: string[] = [];
    // Makes a recorder that stands in for a lock check. It lets the write pass and notes a line
    // such as "shared model insert 0x1", with the id moved to the end.
    const ask = (lock: string) => (id: string, type: string, operation: string) =>
      void asked.push([lock, type, operation, id].join(" "));
    db.locks = Object.assign(new NoLocks(), {
      checkSharedLock: ask("shared"),
      checkExclusiveLock: ask("exclusive"),
    });
    class Reservations extends NoReservations {
      override _onReservedElementInsert = () => void asked.push("reservation");
    }
    db.reservations = new Reservations();
    withEditTxn(db, (txn) => {
      const id = Subject.insert(txn, "0x1", "A");
      const { id: _, ...props } = db.elements.getElementProps(id);
      // An empty GUID is still not undefined, so onInsert gets as far as the reservation check. As
      // serialize replaces it with a new one, the copy doesn't repeat the GUID of "A".
      const named = (value: string) => ({ ...props, code: { ...props.code, value }, federationGuid: "" });
      txn.insertElement(named("B"), { skipReservationCheck: true });
      // Taking the entries out with splice empties the list for the second half. "A" and "B" asked
      // for two shared locks each and for no reservation, the latter because of its option.
      expect(asked.splice(0)).toEqual(Array(2).fill(["shared model insert 0x1", "shared parent insert 0x1"]).flat());
      txn.insertElement(named("C"));
      txn.updateElement({ id, userLabel: "x" });
      txn.deleteElement(id);
      // The order is that of onInsert: model, parent, reservation. The update names neither a
      // model nor a parent, so it needs no shared locks for a move.
      expect(asked).toEqual([
        "shared model insert 0x1",
        "shared parent insert 0x1",
        "reservation",
        `exclusive element update ${id}`,
        `exclusive element delete ${id}`,
      ]);
    });
  });

  test("for a model of details that is of the wrong class", () => {
    class Plan extends PhysicalPartition {
      static override readonly className: string = "Plan";
      static override allowedSubModelClasses = [PhysicalModel];
    }
    const check = (classFullName: string) => () =>
      Plan.onSubModelInsert({ varnix: db, subModelProps: { classFullName, modeledElement: { id: "0x1" } } });
    // The name has a dot here. The hook changes it to a colon before the lookup, which is why the
    // message below says Generic:GraphicalModel3d.
    expect(check("FundoCore.PhysicalModel")).not.toThrow();
    expect(check("Generic.GraphicalModel3d")).toThrow(
      "A Plan must be sub-modeled by a PhysicalModel, not a Generic:GraphicalModel3d",
    );
    // The name in the schema differs from that of the JavaScript class.
    expect(GenericGraphicalModel3d.classFullName).toBe("Generic:GraphicalModel3d");
  });
});

// Each row has an element class, a model class and a part of the message, or undefined where the
// model must be accepted. An empty list of allowed classes gives "can't be sub-modeled".
test.each([
  ["a category", "SpatialCategory", "FundoCore:PhysicalModel", "A SpatialCategory can't be sub-modeled"],
  ["a wall", "PhysicalElement", "FundoCore:DefinitionModel", "must be sub-modeled by a GeometricModel3d"],
  ["a wall", "PhysicalElement", "FundoCore:PhysicalModel", undefined],
  ["a physical partition", "PhysicalPartition", "FundoCore:DrawingModel", "must be sub-modeled by a PhysicalModel"],
])("only a model that fits can detail %s: %s, %s", (_, elementClass, modelClass, reason) => {
  // A model has the id of the element that it details, so this finds elements that have no model
  // yet. When there are none, a partition is inserted below.
  const [id] = db.queryEntityIds({
    from: `FundoCore.${elementClass}`,
    where: "EntoInstanceId NOT IN (SELECT EntoInstanceId FROM FundoCore.Model)",
  });
  withEditTxn(db, (txn) => {
    const model = id ?? insertPartition(txn);
    const insert = () => txn.insertModel({ classFullName: modelClass, modeledElement: { id: model } });
    if (reason === undefined) expect(insert()).toBe(model);
    else expect(insert).toThrow(reason);
  });
});

/** All partitions of the sample have their models. */
function insertPartition(txn: EditTxn): Id64String {
  return txn.insertElement({
    classFullName: PhysicalPartition.classFullName,
    model: "0x1",
    parent: { id: "0x1", relClassName: "FundoCore:SubjectOwnsPartitionElements" },
    code: PhysicalPartition.createCode(db, "0x1", "More"),
  });
}

test("the classes of elements are told of each that is gone, and of its model", () => {
  const told: string[] = [];
  class Plan extends Element {
    static override onDelete = ({ id }: { id: string }) => void told.push(`delete ${id}`);
    static override onDeleted = ({ id }: { id: string }) => void told.push(`deleted ${id}`);
    static override onSubModelDelete = ({ subModelId }: { subModelId: string }) =>
      void told.push(`model ${subModelId}`);
    static override onSubModelDeleted = ({ subModelId }: { subModelId: string }) =>
      void told.push(`gone ${subModelId}`);
  }
  // Called directly with made-up records, so nothing is deleted from the database.
  Plan.onBulkDeleted({
    varnix: db,
    elements: [
      { id: "0x1", model: "0x1" },
      { id: "0x2", model: "0x1", subModelId: "0x2" },
    ],
  });
  // One element is finished before the next begins. The first has no subModelId, so the hooks for
  // models are skipped for it.
  expect(told).toEqual(["delete 0x1", "deleted 0x1", "delete 0x2", "deleted 0x2", "model 0x2", "gone 0x2"]);
});
