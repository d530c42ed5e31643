/*
 * Runs the schema operations against real SQLite files: importing, dropping, exporting, attaching,
 * and the three ways of looking at schemas, which are SQL views, class metadata and `SchemaView`
 * blobs. Most tests start from `createSchemaFile`, import `buildings` or `road`, and compare what
 * comes back with the documents that went in. Some work on a bare connection and load the schemas
 * themselves; others go through `EntoFile` or `EntoDb`, which also puts their caching to the test.
 * Tests that need files on disk make a temporary folder and remove it in a `finally` block.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { varnixChange } from "#native/builtin/builtInSchemas.ts";
import generic from "#native/builtin/Generic.json" with { type: "json" };
import { createModelFile } from "#native/createModelFile.ts";
import { EntoDb } from "#native/EntoDb.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { EntoClassModifier, PrimitiveType, StrengthDirection, StrengthType } from "#schema/EntoObjects.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type { EntityClassProps } from "#schema/json/SchemaProps.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import { road } from "#schema/testing/roadSchemas.ts";
import { SchemaView } from "#schema/view/SchemaView.ts";
import { AttachedFiles } from "./AttachedFiles.ts";
import { createClassViews } from "./createClassViews.ts";
import { dropSchemas } from "./dropSchemas.ts";
import { EntoFile } from "./EntoFile.ts";
import { exportSchemas, type SchemaExportOptions, SchemaWriteStatus } from "./exportSchemas.ts";
import { importSchemas } from "./importSchemas.ts";
import { loadFileSchemas } from "./loadFileSchemas.ts";
import { readClassMetadata } from "./readClassMetadata.ts";
import { buildings, createSchemaFile, insertWall } from "./testing/buildings.ts";

// A wall has to show up in the view of a class far above it, with inherited and own properties
// side by side, while the view of a sibling class stays empty.
test("views show the instances of each class by the names of its properties", () => {
  const connection = createSchemaFile();
  importSchemas(connection, [buildings()]);
  insertWall(connection, 7);
  // The second round meets the views of the first, so creating them again must not fail.
  for (let round = 0; round < 2; round++) createClassViews(connection, loadFileSchemas(connection));
  const read = (view: string) => connection.readRows(`SELECT EntoInstanceId,"Model.Id" FROM "${view}"`);
  // Ids come back as bigints, hence `7n` and `1n`; plain numbers would not be equal to them.
  expect(read("FundoCore.Element")).toEqual([[7n, 1n]]);
  expect(read("Buildings.Door")).toEqual([]);
  // The dot in "Origin.X" is part of the column's name, so it has to stand inside the quotes.
  expect(connection.readRows('SELECT Height,"Origin.X",GeometryStream FROM "Buildings.Wall"')).toEqual([
    [2.5, 3, null],
  ]);
});

// Each refusal has its own cause, and the test removes them one by one: first the instances, then
// the schema that refers to this one. `FundoCore` can't be dropped at all.
test("schemas are dropped with their tables, unless something needs them", () => {
  const connection = createSchemaFile();
  const readSchema = () =>
    connection.readRows("SELECT name,sql FROM sqlite_schema ORDER BY name").map(([name, sql]) => {
      // For the tables that describe schemas, the number of rows is compared too. Otherwise rows
      // left behind by a drop would go unnoticed, as the SQL of the tables stays the same.
      const isOfSchemas = /^CREATE TABLE.*ento_/.test(String(sql));
      return [name, sql, ...(isOfSchemas ? connection.readRows(`SELECT count(*) FROM "${name}"`) : [])];
    });
  const before = readSchema();
  importSchemas(connection, [buildings()]);
  insertWall(connection, 7);
  expect(() => dropSchemas(connection, ["Buildings"])).toThrow("Wall has instances");
  // Once the wall is gone, the next attempt can only fail because of `More`.
  for (const table of ["b_Part", "fundo_GeometricElement3d", "fundo_Element"]) connection.write(`DELETE FROM ${table}`);
  const extension = {
    name: "More",
    alias: "more",
    version: "1.0.0",
    references: [{ name: "Buildings", version: "1.0.0" }],
  };
  importSchemas(connection, [extension]);
  expect(() => dropSchemas(connection, ["Buildings"])).toThrow("More refers to it");
  expect(() => dropSchemas(connection, ["FundoCore"])).toThrow("every file needs it");
  // Both go in one call, although `More` refers to the other and is named after it. The lower-case
  // name shows that case doesn't matter.
  dropSchemas(connection, ["buildings", "More"]);
  expect(readSchema()).toEqual(before);
  // A new import has to count the schema as imported again, not as one that is there already.
  expect(importSchemas(connection, [buildings()]).imported).toEqual(["Buildings"]);
});

test("the metadata of a class tells its types, its marks and where its relationships lead", () => {
  const connection = createSchemaFile();
  importSchemas(connection, [buildings()]);
  const schemas = loadFileSchemas(connection);
  const wall = schemas.findClassByFullName("Buildings.Wall");
  if (!wall) throw new Error("There is no wall");
  // The base class comes first, then the mixin. `Model` is inherited, so the metadata covers more
  // than the class's own properties.
  expect(readClassMetadata(connection, schemas, wall)).toMatchObject({
    entoclass: "Buildings:Wall",
    baseClasses: ["Buildings:Part", "Buildings:Marked"],
    properties: {
      Use: { primitiveType: 0x501 },
      Model: {
        isCustomHandled: true,
        relationshipClass: "FundoCore:ModelContainsElements",
        targetClass: "FundoCore:Model",
      },
    },
  });
});

// The same imported schema is read in two ways, as a `SchemaView` and as class metadata. Both have
// to agree with the `road` document, though they put some things differently.
test("the view of the schemas and the metadata of classes say what the documents say", () => {
  const file = new EntoFile(createSchemaFile());
  // The standard units have another name for a turn.
  const { Heading, ...items } = road.items ?? {};
  file.importSchemas([{ ...road, references: [{ name: "Units", version: "1.0.0" }], items }]);
  // Only `Road` is asked for; what it refers to has to come along for the view to resolve it.
  const { data, schemaToken } = file.readSchemaView({ wanted: ["Road"], known: [] });
  const view = SchemaView.createMergeable(schemaToken);
  view.mergeFragment(data);
  expect(view.findSchema("r")).toMatchObject({ label: road.label, description: road.description, alias: "r" });
  expect(view.findSchema("r")?.version).toEqual(new EntoVersion(2, 0, 1));
  expect(view.findClass("r.Thing")).toMatchObject({ modifier: EntoClassModifier.Abstract, description: "Any" });
  expect(view.findClass("r.Lane")).toMatchObject({ modifier: EntoClassModifier.None, mixins: [{ name: "Named" }] });
  // Joins the own properties of four classes into one list, in the order of these names. A class
  // that isn't found adds nothing, which then makes the list too short.
  const properties = ["Lane", "Size", "Surveyed", "Sign"].flatMap(
    (name) => view.findClass(`Road.${name}`)?.getOwnProperties() ?? [],
  );
  // An array must match in length and order, so a lost, added or moved property fails here. The
  // first three are the `size`, `surfaces` and `text` of `Lane`.
  expect(properties).toMatchObject([
    { label: "Size", isReadOnly: true, category: { name: "Shown", priority: 3 }, structClass: { name: "Size" } },
    { kind: PropertyKind.PrimitiveArray, arrayMinOccurs: 1, arrayMaxOccurs: 3, enumeration: { name: "Surface" } },
    { extendedTypeName: "Json", description: "What it says", priority: 2, isReadOnly: false, category: undefined },
    { kindOfQuantity: { persistenceUnit: "Units.M", relativeError: 1e-7 }, primitiveType: PrimitiveType.Double },
    { primitiveType: PrimitiveType.DateTime, enumeration: undefined, kindOfQuantity: undefined },
    { primitiveType: PrimitiveType.Boolean },
    { kind: PropertyKind.Struct, structClass: { name: "Station" } },
    { kind: PropertyKind.StructArray, structClass: { name: "Station" }, arrayMaxOccurs: 2147483647 },
    { direction: StrengthDirection.Forward, relationshipClass: { name: "LaneFollowsLane" } },
  ]);
  // The relationship has a direction of its own, Backward, while the navigation property that
  // follows it, last in the list above, has Forward.
  expect(view.findClass("r.LaneFollowsLane")).toMatchObject({
    strength: StrengthType.Holding,
    strengthDirection: StrengthDirection.Backward,
    source: { multiplicityLower: 0, multiplicityUpper: 1, polymorphic: true, roleLabel: "before" },
    target: {
      multiplicityUpper: 0,
      polymorphic: false,
      abstractConstraint: { name: "Thing" },
      constraintClasses: [{ name: "Lane" }, { name: "Sign" }],
    },
  });

  // Gives `undefined` for a class that isn't found, so that the comparison fails instead of the
  // reading.
  const readMetadata = (name: string) => {
    const entoClass = file.schemas.findClassByFullName(`Road.${name}`);
    return entoClass && readClassMetadata(file.connection, file.schemas, entoClass);
  };
  expect(readMetadata("Thing")).toMatchObject({ modifier: "Abstract", description: "Any" });
  // The expected attributes are taken from the imported document itself: they have to come back
  // just as they went in.
  const { customAttributes, properties: laneProperties } = items.Lane as EntityClassProps;
  // Compares the whole object, so an extra key would fail too. `surfaces` is a plain integer array
  // here, while the view also names its enumeration.
  expect(readMetadata("Lane")).toEqual({
    classId: expect.any(String),
    entoclass: "Road:Lane",
    baseClasses: ["Road:Named"],
    customAttributes,
    properties: {
      size: {
        structName: "Road.Size",
        displayLabel: "Size",
        readOnly: true,
        customAttributes: laneProperties?.[0].customAttributes,
      },
      surfaces: { primitiveType: PrimitiveType.Integer, isArray: true },
      text: { primitiveType: PrimitiveType.String, extendedType: "Json", description: "What it says" },
    },
  });
  expect(readMetadata("Size")?.properties).toMatchObject({ width: { kindOfQuantity: "Road.LENGTH" } });
  expect(readMetadata("Surveyed")?.properties).toMatchObject({
    stations: { structName: "Road.Station", isArray: true },
  });
});

// Builds a view in two steps, first from one schema and then from the rest, and checks that
// classes of the second fragment link up with those of the first.
test("a view of the schemas grows by those that are asked for, with all that they refer to", () => {
  const file = new EntoFile(createSchemaFile());
  const schema = buildings();
  // The attribute makes the wall hidden in the view. Its schema has to be among the references,
  // hence the next line.
  schema.items.Wall.customAttributes = [{ className: "CoreCustomAttributes.HiddenClass" }];
  schema.references.push({ name: "CoreCustomAttributes", version: "1.0.0" });
  // Keeps the token from before the import, to compare it with the one after.
  const { token } = file.schemas;
  // Asking for all with nothing known is the one selection whose blob `EntoFile` keeps. The call
  // before the import fills that cache, and the call after it fails if the import doesn't clear
  // it.
  const readWhole = () => {
    const { data, schemaToken } = file.readSchemaView({ wanted: "all", known: [] });
    const whole = SchemaView.createMergeable(schemaToken);
    whole.mergeFragment(data);
    return whole;
  };
  expect(readWhole().findSchema("Buildings")).toBeUndefined();
  file.importSchemas([schema]);
  expect(readWhole().findSchema("Buildings")).toBeDefined();
  const first = file.readSchemaView({ wanted: ["fundocore"], known: [] });
  expect(first.schemaToken).not.toBe(token);
  const view = SchemaView.createMergeable(first.schemaToken);
  view.mergeFragment(first.data);
  expect(view.findClass("b.Wall")).toBeUndefined();
  // These names tell the file what the view has, so that the second fragment brings only what is
  // missing.
  const known = view.schemas.map(({ name }) => name);
  view.mergeFragment(file.readSchemaView({ wanted: "all", known }).data);
  // Sorted on both sides, since the view holds its schemas in the order in which they were merged.
  expect(view.schemas.map(({ name }) => name).sort()).toEqual(file.schemas.schemas.map(({ name }) => name).sort());

  const wall = view.findClass("b.Wall");
  expect(wall?.baseClass?.fullName).toBe("Buildings:Part");
  // `Wall` came with the second fragment and `FundoCore:Element` with the first, so the chain of
  // base classes crosses both.
  expect(wall?.is("FundoCore:Element")).toBe(true);
  expect(wall?.isEffectivelyHidden).toBe(true);
  expect(wall?.getOwnProperties().map(({ name }) => name)).toEqual(["Height", "Order", "Use"]);
  // A property is found in any case. One with an enumeration still tells the primitive type
  // beneath it.
  expect(wall?.getProperty("use")).toMatchObject({
    primitiveType: PrimitiveType.Integer,
    enumeration: { fullName: "Buildings:Use", enumerators: [{ label: "Home", value: 1 }, { value: 2 }] },
  });
  expect(wall?.getProperty("model")).toMatchObject({
    relationshipClass: {
      fullName: "FundoCore:ModelContainsElements",
      source: { constraintClasses: [{ fullName: "FundoCore:Model" }] },
    },
  });
  expect(() => file.readSchemaView({ wanted: ["Roads"], known: [] })).toThrow("no schema Roads");
});

// Each row holds a title, the options and the expected status. The title also picks the target
// folder: one with "missing" in it exports to a folder that doesn't exist, so renaming a row can
// change what it tests.
test.each<[string, SchemaExportOptions, SchemaWriteStatus]>([
  ["the file", { schemaNames: ["generic"] }, SchemaWriteStatus.Success],
  ["an unknown schema", { schemaNames: ["Roads"] }, SchemaWriteStatus.FailedToCreateJson],
  ["XML that can't be made", { toXml: () => Promise.reject(new Error("No XML")) }, SchemaWriteStatus.FailedToCreateXml],
  ["a folder that is missing", { toXml: () => Promise.resolve("") }, SchemaWriteStatus.FailedToSaveXml],
  ["a folder that is missing, as JSON", {}, SchemaWriteStatus.FailedToWriteFile],
])("an export tells how it ended: %s", async (name, options, status) => {
  const folder = mkdtempSync(join(tmpdir(), "export-"));
  try {
    const target = name.includes("missing") ? join(folder, "missing") : folder;
    // Failures come as a status, even when `toXml` rejects; the promise of the export itself must
    // not reject.
    expect(await exportSchemas(createSchemaFile(), target, options)).toBe(status);
    // Lists the parent folder, not the target, so a missing folder that the export had created
    // would show up here.
    const files = readdirSync(folder).map((file) => [file, JSON.parse(readFileSync(join(folder, file), "utf8"))]);
    // A failed export leaves no file behind. A good one writes only the schema asked for, with its
    // version in the file name.
    expect(files).toEqual(status === 0 ? [[`Generic.${generic.version}.entoschema.json`, generic]] : []);
  } finally {
    rmSync(folder, { recursive: true });
  }
});

test("classes of an attached file are known as long as it is attached", () => {
  const folder = mkdtempSync(join(tmpdir(), "attach-"));
  const connection = createSchemaFile();
  connection.save();
  try {
    const path = join(folder, "other.qvf");
    createModelFile(path, { rootSubject: { name: "Other" } });
    const attached = new AttachedFiles(connection);
    // The file is opened for reading only, so a missing one is an error and isn't created. The
    // alias stays free for the next call.
    expect(() => attached.attach(join(folder, "missing.qvf"), "other")).toThrow("unable to open");
    attached.attach(path, "other");
    expect([...attached.paths]).toEqual([["other", path]]);
    // The alias is found in any case, while `paths` keeps it as it was given.
    expect(attached.schemasOf("OTHER")?.findClass("fundo", "Subject")?.tables).toContain("fundo_Subject");
    expect(connection.readRow("SELECT CodeValue FROM other.fundo_Element")).toEqual(["Other"]);
    // Writing the other file blocks no other connection.
    const other = new SqliteConnection(path);
    other.startWriting();
    // `other` still holds its write transaction, so this would be held up if a transaction of the
    // main file locked the attached one as well.
    connection.startWriting();
    connection.save();
    other.close();
    // Follows the save, as no open transaction may have touched the file. The alias in capitals
    // must still remove the entry kept as "other".
    attached.detach("OTHER");
    expect(attached.paths.size).toBe(0);
    expect(attached.schemasOf("other")).toBeUndefined();
  } finally {
    // Closed before the folder is removed, as Windows doesn't delete files that are open.
    connection.close();
    rmSync(folder, { recursive: true });
  }
});

// `EntoDb` reports failures of opening, creating and importing as result codes, with the text in
// `getLastError`. The test takes one file through creating, closing and opening again.
test("a file that is no model takes schemas in and tells what is wrong by a code", () => {
  const folder = mkdtempSync(join(tmpdir(), "ento-"));
  const path = join(folder, "changes.ento");
  const db = new EntoDb();
  try {
    expect(db.openDb(path, OpenMode.Readonly)).toBe(DbResult.QO_SQLITE_CANTOPEN);
    expect(db.createDb(path)).toBe(DbResult.QO_SQLITE_OK);
    expect(db.importSchemas([varnixChange])).toBe(DbResult.QO_SQLITE_OK);
    // The file has no `FundoCore`, which the buildings refer to. The import fails by its code, and
    // the reason is read from the connection.
    expect(db.importSchemas([buildings()])).toBe(DbResult.QO_SQLITE_ERROR);
    expect(db.connection.getLastError()).toContain("needs FundoCore");
    db.closeDb();
    // Creating doesn't overwrite a file that exists: the next line opens it with its contents
    // intact.
    expect(db.createDb(path)).toBe(DbResult.QO_SQLITE_CANTOPEN);
    expect(db.openDb(path, OpenMode.ReadWrite, true)).toBe(DbResult.QO_SQLITE_OK);
    // The schema was imported before `closeDb` without a save in between, and it has to be there
    // after opening.
    expect(db.schemas.findClass("varnixchange", "changeset")?.properties.get("summary")?.columns).toMatchObject([
      { name: "SummaryId" },
    ]);
    db.dropSchemas(["VarnixChange"]);
    expect(db.schemas.findClass("varnixchange", "changeset")).toBeUndefined();
    // Giving up the changes has to bring back the dropped tables and also renew the schemas in
    // memory, which no longer know the class by now.
    db.abandonChanges();
    expect(db.schemas.findClass("varnixchange", "changeset")).toBeDefined();
  } finally {
    db.closeDb();
    rmSync(folder, { recursive: true });
  }
});
