/*
 * Builds small model files in the temporary folder for queries to run against. A caller opens a
 * file first, may then fill it with a fixed set of records, and closes it at the end, which
 * deletes it. Records are written table by table with plain SQL; the schemas of the open file tell
 * which tables a class has and which column a property path means, so a class must be imported
 * before its instances are inserted.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { OpenMode } from "#core/database/OpenMode.ts";
import { createModelFile } from "#native/createModelFile.ts";
import { QvfDb } from "#native/QvfDb.ts";
import { importSchemas } from "#native/schema/importSchemas.ts";
import type { SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";

/** A new model file, open for writing. `close` also removes it. */
export function openModelFile(): { readonly db: QvfDb; readonly close: () => void } {
  // Each call gets a folder of its own, so several files can be open at once under the same file
  // name.
  const folder = mkdtempSync(join(tmpdir(), "entosql-"));
  const path = join(folder, "model.qvf");
  createModelFile(path, { rootSubject: { name: "Site" } });
  const db = new QvfDb();
  db.openVarnix(path, OpenMode.ReadWrite);
  return {
    db,
    close() {
      // The caller may have closed the file already. It is closed before its folder goes, as some
      // platforms don't delete open files.
      if (db.isOpen) db.closeFile();
      rmSync(folder, { recursive: true });
    },
  };
}

/** Writes the rows of one instance. Values go by their path: "Model.Id", "Origin.X", "Name". */
export function insertInstance(
  { connection, schemas }: QvfDb,
  id: number | bigint,
  className: string,
  values: Readonly<Record<string, SqliteValue>> = {},
): void {
  const entoClass = schemas.findClassByFullName(className);
  if (!entoClass) throw new Error(`There is no class ${className}`);
  // Every table of the class gets a row, even if no value falls into it: it then holds just the
  // two ids.
  const rows = new Map(entoClass.tables.map((table) => [table, new Map<string, SqliteValue>()]));
  for (const [path, value] of Object.entries(values)) {
    // "Origin.X" becomes the name "origin" and the part "x", while "Name" has the part "".
    const [name, part = ""] = path.toLowerCase().split(".");
    const columns = entoClass.properties.get(name)?.columns;
    // If no column has that part, the first one of the property is taken, so a path without a part
    // works for a property whose column has one.
    const column = columns?.find((next) => next.part.toLowerCase() === part) ?? columns?.at(0);
    if (!column) throw new Error(`${className} has no ${path}`);
    rows.get(column.table)?.set(column.name, value);
  }
  for (const [table, row] of rows) {
    // The tables of geometric elements repeat their model.
    if (table.startsWith("fundo_GeometricElement")) row.set("ModelId", values["Model.Id"] ?? null);
    const names = ["Id", "EntoClassId", ...row.keys()];
    const marks = names.map(() => "?");
    // The lists turn into text with commas between their items. A `Map` keeps its order, so the
    // keys in `names` and the values here line up behind the two ids.
    connection.write(`INSERT INTO ${table}(${names}) VALUES(${marks})`, id, entoClass.id, ...row.values());
  }
}

/**
 * Covers the kinds of property beyond plain ones: a struct, a point, and arrays of values and of
 * structs. `fillTinyModel` imports the schema but inserts no House.
 */
export const buildings: SchemaProps = {
  name: "Buildings",
  alias: "b",
  version: "1.0.0",
  references: [{ name: "FundoCore", version: "1.0.0" }],
  items: {
    Address: {
      schemaItemType: "StructClass",
      properties: [
        { name: "City", type: "PrimitiveProperty", typeName: "string" },
        { name: "Place", type: "PrimitiveProperty", typeName: "point2d" },
      ],
    },
    House: {
      schemaItemType: "EntityClass",
      baseClass: "FundoCore.PhysicalElement",
      properties: [
        { name: "Home", type: "StructProperty", typeName: "Buildings.Address" },
        { name: "Heights", type: "PrimitiveArrayProperty", typeName: "double" },
        { name: "IsOpen", type: "PrimitiveProperty", typeName: "boolean" },
        { name: "Key", type: "PrimitiveProperty", typeName: "binary" },
        { name: "Steps", type: "PrimitiveProperty", typeName: "long" },
        { name: "Built", type: "PrimitiveProperty", typeName: "dateTime" },
        { name: "Keys", type: "PrimitiveArrayProperty", typeName: "binary" },
        { name: "Owners", type: "StructArrayProperty", typeName: "Buildings.Address" },
      ],
    },
  },
} as SchemaProps;

/** A wall with a pipe in it, beyond what a number can hold exactly. */
export const wall = "0x30000000000001";

/**
 * A building with two categories, a wall and a pipe; a drawing with a line, a sheet that shows it, and the records
 * around them. 0x1 is the subject that every file has, in the model 0x1.
 */
export function fillTinyModel(db: QvfDb): void {
  importSchemas(db.connection, [buildings]);
  // The import goes through the connection, so the cache is cleared before classes are looked up
  // below.
  db.clearEntoDbCache();
  // The given values are spread last and so replace the defaults, as with the "Model.Id" of the
  // wall.
  const element = (id: number | bigint, className: string, values: Readonly<Record<string, SqliteValue>> = {}) =>
    insertInstance(db, id, className, {
      "Model.Id": 1,
      "CodeSpec.Id": 1,
      "CodeScope.Id": 1,
      LastMod: 2460000.5,
      ...values,
    });
  // A model has the id of the element that it models, as 0x10, 0x30 and 0x50 show.
  const model = (id: number, className: string, values: Readonly<Record<string, SqliteValue>> = {}) =>
    insertInstance(db, id, className, { "ModeledElement.Id": id, LastMod: 2460000.5, ...values });
  const appearance = JSON.stringify({ color: 255 });

  element(0x2, "FundoCore.Subject", {
    "Parent.Id": 1,
    CodeValue: "Import",
    JsonProperties: JSON.stringify({ Subject: { Model: { TargetPartition: "0x10", Type: "Hierarchy" } } }),
  });
  element(0x10, "FundoCore.PhysicalPartition", { "Parent.Id": 1, CodeValue: "Building" });
  model(0x10, "FundoCore.PhysicalModel", { "ParentModel.Id": 1 });
  for (const [id, name] of [
    [0x20, "Walls"],
    [0x22, "Pipes"],
  ] as const) {
    element(id, "FundoCore.SpatialCategory", { CodeValue: name, IsPrivate: 0 });
    // The subcategory takes the id behind its category, 0x21 and 0x23, so the ids in the list must
    // leave a gap.
    element(id + 1, "FundoCore.SubCategory", {
      "Parent.Id": id,
      "CodeScope.Id": id,
      CodeValue: name,
      Properties: appearance,
      IsPrivate: 0,
    });
  }
  // As a number, this id would be rounded to 0x30000000000000, so it stays a `bigint` on its way
  // into the file.
  const walls = BigInt(wall);
  const guid = Buffer.from("00112233445566778899aabbccddeeff", "hex");
  const origin = { "Origin.X": 1, "Origin.Y": 2, "Origin.Z": 3 };
  element(walls, "Generic.PhysicalObject", {
    "Model.Id": 0x10,
    "Category.Id": 0x20,
    CodeValue: "0x1f",
    UserLabel: "it's",
    FederationGuid: guid,
    ...origin,
  });
  // The pipe hangs below the wall but lies in the other category, and it has no origin, code or
  // label.
  element(0x41, "Generic.PhysicalObject", { "Model.Id": 0x10, "Category.Id": 0x22, "Parent.Id": walls });

  element(0x24, "FundoCore.DrawingCategory", { CodeValue: "Lines", IsPrivate: 0 });
  element(0x30, "FundoCore.Drawing", { CodeValue: "Plan" });
  model(0x30, "FundoCore.DrawingModel");
  element(0x31, "FundoCore.DrawingGraphic", { "Model.Id": 0x30, "Category.Id": 0x24 });
  element(0x32, "FundoCore.DrawingViewDefinition", { "BaseModel.Id": 0x30, IsPrivate: 0 });
  element(0x50, "FundoCore.Sheet", { CodeValue: "A1", Width: 0.8, Height: 0.6 });
  model(0x50, "FundoCore.SheetModel");
  // Ties the sheet to the drawing: the attachment lies in model 0x50 and shows the view 0x32,
  // whose base model is 0x30.
  element(0x51, "FundoCore.ViewAttachment", { "Model.Id": 0x50, "Category.Id": 0x24, "View.Id": 0x32 });
  element(0x60, "FundoCore.AuxCoordSystem2d", { "CodeSpec.Id": 2, CodeValue: "Grid", IsPrivate: 0 });
  // An aspect isn't an element, so it is inserted without the defaults for model and code.
  insertInstance(db, 0x70, "FundoCore.ChannelRootAspect", { "Element.Id": 1, Owner: "app" });
  db.connection.save();
}
