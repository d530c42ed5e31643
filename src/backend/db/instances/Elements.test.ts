/*
 * Runs elements, models, aspects, categories and generated classes against a real model file.
 * Before each test a new file is created with a subject and a physical model, whose ids the tests
 * share through the variables below; afterwards the file is closed and its folder removed. Some
 * tests add data of their own, up to whole schemas that are written as JSON and imported. Several
 * compare by identity, to show that a second read comes from the cache.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { EntityReferenceSet } from "#backend/db/classes/EntityReferences.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { ChannelRootAspect } from "#backend/elements/ElementAspect.ts";
import { PhysicalElement } from "#backend/elements/GeometricElement3d.ts";
import { InformationReferenceElement } from "#backend/elements/InformationReferenceElement.ts";
import { GeometricModel } from "#backend/elements/models/GeometricModel.ts";
import { PhysicalModel } from "#backend/elements/models/spatialModels.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { undo } from "#native/txn/testing/undo.ts";
import { EntoSchemaNamespaceUris } from "#schema/SchemaNamespaces.ts";

// Without the registration the file's rows couldn't be turned into Subject or PhysicalElement,
// which the tests check for.
registerCoreClasses();

let folder: string;
let db: StandaloneDb;
let subject: Id64String;
let model: Id64String;

// A file for each test, so that changes, undo and imported schemas in one can't affect another.
// The root subject has the id 0x1, and Bridge is its child.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "elements-"));
  db = StandaloneDb.createEmpty(join(folder, "model.qvf"), { rootSubject: { name: "Town" } });
  withEditTxn(db, (txn) => {
    subject = Subject.insert(txn, "0x1", "Bridge");
    // This id stands for two things: the model and the element it models. That is why the tests
    // pass it to both elements and models.
    model = PhysicalModel.insert(txn, subject, "Structure");
  });
});
afterEach(() => {
  // Closed first, because some systems refuse to delete a file that is still open.
  db.close();
  rmSync(folder, { recursive: true });
});

describe("Elements", () => {
  test("finds an element by whatever names it, and reads it once", () => {
    const { elements } = db;
    const element = elements.getElement(subject);
    const { federationGuid = "", code } = element;
    const props = elements.getElementProps(subject);
    // In the third name the id is that of Bridge but the code is that of the root subject: the id
    // has to win.
    for (const name of [federationGuid, code, { id: subject, code: db.elements.getElement("0x1").code }, { code }]) {
      // The same object, not just an equal one, shows that the element came from the cache.
      expect(elements.getElementProps(name)).toBe(props);
      db.clearCaches();
      expect(elements.getElementProps(name).id).toBe(subject);
      // The read after clearing made a new object. Putting the first one back lets the next name
      // be compared with it again. The empty load properties mark it as read without geometry,
      // which is how the loop asks for it.
      elements.cache.set({}, props);
    }
    // The update names the element by id and the read that follows by code. A cached entry must
    // therefore be dropped under each of its names, after an update, an undo and abandoned changes
    // alike.
    withEditTxn(db, (txn) => txn.updateElement({ id: subject, userLabel: "new" }));
    expect(elements.getElementProps({ code }).userLabel).toBe("new");
    undo(db.nativeDb);
    expect(elements.getElementProps({ code }).userLabel).toBeUndefined();
    // This change goes into the implicit transaction and isn't saved, so abandonChanges can take
    // it back.
    db.implicitTxn.updateElement({ id: subject, userLabel: "lost" });
    expect(elements.getElementProps({ code }).userLabel).toBe("lost");
    db.abandonChanges();
    expect(elements.getElementProps({ code }).userLabel).toBeUndefined();
  });

  test("answers elements of the class that is asked for", () => {
    const { elements } = db;
    // A base class will do: Subject is an InformationReferenceElement. An element of another class
    // counts as not found, so the next line gets undefined.
    expect(elements.getElement(subject, InformationReferenceElement)).toBeInstanceOf(Subject);
    expect(elements.tryGetElement(model, Subject)).toBeUndefined();
    // An id that isn't used, one that is not valid, and a GUID that no element has.
    for (const missing of ["0xffff", "0", "c0ffee00-0000-4000-8000-000000000000"])
      expect(elements.tryGetElement(missing), missing).toBeUndefined();
    expect(() => elements.getElement("0xffff")).toThrow("Element=0xffff");
    // A name given as an object is written out with its parts in the message, while a plain id
    // appears as it is.
    expect(() => elements.getElement({ id: "0xffff" })).toThrow(
      "Element={id: 0xffff federationGuid: undefined, code={",
    );
    expect(() => elements.getElementProps({})).toThrow("Element Id or FederationGuid or Code is required");
  });

  test("knows what is around an element", () => {
    const { elements, models } = db;
    expect([elements.queryParent(subject), elements.queryParent("0x1")]).toEqual(["0x1", undefined]);
    expect([elements.queryChildren("0x1"), elements.queryChildren(model)]).toEqual([[subject], []]);
    // Only the element behind the physical model has a sub-model.
    expect([subject, model, "0x1"].map((id) => elements.hasSubModel(id))).toEqual([false, true, false]);
    // The precision of -6 allows a difference of 500,000 milliseconds, about eight minutes. That
    // is enough for a slow run, yet it would reveal a time read in the wrong time zone.
    expect(Date.parse(elements.queryLastModifiedTime(subject))).toBeCloseTo(Date.now(), -6);
    expect(() => elements.queryParent("0xffff")).toThrow("Element=0xffff");
    expect(() => elements.queryLastModifiedTime("0xffff")).toThrow("Can't get lastMod time for Element 0xffff");
    expect(() => models.queryLastModifiedTime("0xffff")).toThrow("Can't get lastMod time for Model 0xffff");
  });

  test("reads aspects, whole or from queries", () => {
    const id = ChannelRootAspect.insert(db, subject, "roads");
    // Turns the aspects into plain data, so that what is compared is what they look like as JSON.
    const read = (aspects: readonly object[]) => aspects.map((aspect) => JSON.parse(JSON.stringify(aspect)));
    const aspect = { classFullName: "FundoCore:ChannelRootAspect", id, owner: "roads", element: { id: subject } };
    expect(read([db.elements.getAspect(id)])).toMatchObject([aspect]);
    // Excluded classes are given by their full name with a colon, although the query below writes
    // its class with a dot.
    const excluded = new Set([aspect.classFullName]);
    const query = "SELECT $ FROM FundoCore.ElementAspect WHERE Element.Id=:elementId";
    // Both ways of reading ask for the base class and must return the aspect as its own class.
    for (const find of [
      (names?: ReadonlySet<string>) => db.elements._queryAspects(subject, "FundoCore:ElementAspect", names),
      (names?: ReadonlySet<string>) => db.elements.runInstanceQuery(query, subject, names),
    ]) {
      // The same call without and with the exclusion: first the one aspect of the subject, then
      // nothing.
      expect(read(find())).toMatchObject([aspect]);
      expect(find(excluded)).toEqual([]);
    }
    expect(() => db.elements.getAspect("0xffff")).toThrow("ElementAspect not found 0xffff");
  });
});

describe("Models", () => {
  test("finds the models of elements", async () => {
    const { models } = db;
    const { code } = db.elements.getElement(model);
    // The code is that of the modeled element; the model found has the same id and takes its name
    // from that element.
    expect(models.getSubModel(code, GeometricModel)).toMatchObject({ id: model, name: "Structure" });
    expect(models.tryGetModelProps(model)).toBe(models.getModelProps(model));
    expect(models.resolveModelKey({ code })).toEqual({ id: model, classFullName: "FundoCore:PhysicalModel" });
    // The root subject, an unknown id and an element without a model give undefined here, where
    // the variants without try throw.
    expect([models.tryGetSubModel("0x1"), models.tryGetModel("0xffff"), models.tryGetSubModel(subject)]).toEqual([
      undefined,
      undefined,
      undefined,
    ]);
    expect(() => models.getSubModel("0x1")).toThrow("Root subject does not have a sub-model");
    // There is a model 0x1, but not a geometric one, so asking for that class fails as if it were
    // missing.
    expect(() => models.getModel("0x1", GeometricModel)).toThrow("Model=0x1");
    // Nothing has been inserted into the model, so its range is the null range.
    expect((await models.queryRange(model)).isNull).toBe(true);
  });
});

test("categories of what is in space have sub-categories with an appearance", async () => {
  const category = withEditTxn(db, (txn) => {
    const code = { spec: db.codeSpecs.getByName("fundo:SpatialCategory").id, scope: "0x1", value: "Walls" };
    // Two categories are inserted, but only the id of the first is kept. The second stays without
    // elements, to show that the query for used ones leaves it out.
    const [used] = ["Walls", "Unused"].map((value) =>
      txn.insertElement({ classFullName: "FundoCore:SpatialCategory", model: "0x1", code: { ...code, value } }),
    );
    const wall = {
      classFullName: "Generic:PhysicalObject",
      model,
      category: used,
      code: { spec: "0x1", scope: "0x1" },
    };
    txn.insertElement<GeometricElement3dProps>(wall);
    return used;
  });
  const rows = await db.queryAllUsedSpatialSubCategories();
  // No sub-category was inserted explicitly: the one found came with its category and has an empty
  // appearance.
  expect(rows).toEqual([{ id: expect.any(String), parentId: category, appearance: "{}" }]);
  expect(await db.querySubCategories([category])).toEqual(rows);
  // An empty list of categories means none, not every one.
  expect(await db.querySubCategories([])).toEqual([]);
});

describe("behaviour classes", () => {
  const references = [{ name: "FundoCore", version: "1.0.0" }];
  const Road = { schemaItemType: "EntityClass", baseClass: "FundoCore.PhysicalElement" };

  // Writes the schema over the one of the previous call, in the folder of the test. That works
  // because each import is awaited before the next begins. What the caller gives is spread last
  // and so wins over the defaults.
  async function importSchema(schema: {
    readonly name: string;
    readonly items: object;
    readonly customAttributes?: object;
  }) {
    const file = join(folder, "schema.json");
    const $schema = EntoSchemaNamespaceUris.SCHEMAURL3_2_JSON;
    writeFileSync(file, JSON.stringify({ $schema, alias: schema.name, version: "1.0.0", references, ...schema }));
    await db.importSchemas([file]);
  }

  test("are made for what no domain has registered, on top of those of their bases", async () => {
    // Street is based on Road in the same schema, so its class has to be built on another
    // generated one.
    await importSchema({ name: "Roads", items: { Road, Street: { ...Road, baseClass: "Roads.Road" } } });
    await importSchema({
      name: "Rails",
      items: { Road },
      customAttributes: [{ className: "FundoCore.SchemaHasBehavior" }],
    });
    const Street = db.getJsClass("Roads:Street");
    // The base is asked for in another spelling, with a dot and in lower case. Had that made a
    // second class, Street wouldn't derive from it and this would fail.
    expect(Street.prototype).toBeInstanceOf(db.getJsClass("roads.road"));
    expect(Street.prototype).toBeInstanceOf(PhysicalElement);
    expect([Street.className, Street.schema.schemaName]).toEqual(["Street", "Roads"]);
    const { schema } = db.getJsClass("Rails:Road");
    // Both schemas lack registered classes, but only Rails carries the attribute that says it
    // needs behaviour, so only there is it reported as missing.
    expect([Street.schema.missingRequiredBehavior, schema.missingRequiredBehavior]).toEqual([false, true]);
    expect(() => db.getJsClass("Roads:Missing")).toThrow("There is no class Roads:Missing");
  });

  test("know what their navigation properties refer to", async () => {
    // Both ends of the relationship lead to roads and differ only in how many there may be.
    const end = (multiplicity: string) => ({
      multiplicity,
      roleLabel: "leads to",
      polymorphic: true,
      constraintClasses: ["Roads.Road"],
    });
    const next = { name: "Next", type: "NavigationProperty", relationshipName: "Roads.LeadsTo", direction: "Forward" };
    const LeadsTo = {
      schemaItemType: "RelationshipClass",
      strength: "Referencing",
      strengthDirection: "Forward",
      modifier: "None",
      source: end("(0..*)"),
      target: end("(0..1)"),
    };
    await importSchema({ name: "Roads", items: { Road: { ...Road, properties: [next] }, LeadsTo } });
    // The entity is only constructed, not inserted, so the category 0x9 and the road 0x77 needn't
    // exist in the file.
    const collect = (id: Id64String) => {
      const ids = new EntityReferenceSet();
      const code = { spec: "0x1", scope: "0x1" };
      const props = { classFullName: "Roads:Road", model, category: "0x9", code, next: { id } };
      db.constructEntity(props).collectReferenceIds(ids);
      return ids;
    };
    // The id 0 refers to nothing, so the first set holds just the references for model, category
    // and code. Adding the road to it must give what 0x77 yields; the prefix shows that the target
    // is known to be an element.
    expect(collect("0x77")).toEqual(collect("0").add("element:0x77"));
  });
});
