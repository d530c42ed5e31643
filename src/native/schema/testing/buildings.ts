/*
 * Sets up an in-memory file with the built-in schemas, describes a small schema of walls and doors
 * as plain data, and writes the rows of one wall. The small schema is not imported by the
 * functions here: a caller takes the object from `buildings`, changes it as its case needs and
 * imports it. Only then can `insertWall` work, since it looks the class up under the alias `b` and
 * writes to the table `b_Part`.
 */
import { modelSchemas } from "#native/builtin/builtInSchemas.ts";
import fundoCore from "#native/builtin/FundoCore.json" with { type: "json" };
import { coreTables } from "#native/qvf/coreTables.ts";
import { importSchemas } from "#native/schema/importSchemas.ts";
import { loadFileSchemas } from "#native/schema/loadFileSchemas.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type {
  EntityClassProps,
  EnumerationProps,
  KindOfQuantityProps,
  MixinProps,
  PropertyProps,
  SchemaProps,
} from "#schema/json/SchemaProps.ts";

/** The tables and schemas of a new model file, in memory. */
export function createSchemaFile(): SqliteConnection {
  const connection = new SqliteConnection(":memory:", { create: true });
  // `execute` opens no transaction of its own, so without this call the core tables would be
  // committed at once and `abandon` could not undo them.
  connection.startWriting();
  connection.execute(coreTables);
  importSchemas(connection, modelSchemas);
  return connection;
}

export const text = (name: string): PropertyProps => ({ name, type: "PrimitiveProperty", typeName: "string" });
export const double = (name: string): PropertyProps => ({ name, type: "PrimitiveProperty", typeName: "double" });

/** A mixin for the parts of `buildings`. */
export const mixin = (...properties: PropertyProps[]): MixinProps => ({
  schemaItemType: "Mixin",
  appliesTo: "Buildings.Part",
  ...(properties.length > 0 && { properties }),
});

/** Walls and doors on a common base, to be changed by each case. */
export function buildings(version = "1.0.0") {
  // Wall and Door both declare Height and Order. Order is a string in both, while Height is a
  // double in Wall and a string in Door, so the siblings share one name with equal types and one
  // with different types.
  const items = {
    Part: {
      schemaItemType: "EntityClass",
      modifier: "Abstract",
      baseClass: "FundoCore.PhysicalElement",
    } as EntityClassProps,
    Wall: {
      schemaItemType: "EntityClass",
      baseClass: "Buildings.Part",
      mixins: ["Buildings.Marked"],
      properties: [
        double("Height"),
        text("Order"),
        { name: "Use", type: "PrimitiveProperty", typeName: "Buildings.Use" },
      ],
    } as EntityClassProps,
    Door: {
      schemaItemType: "EntityClass",
      baseClass: "Buildings.Part",
      properties: [text("Height"), text("Order")],
    } as EntityClassProps,
    Marked: mixin(),
    AnyNote: { schemaItemType: "CustomAttributeClass", appliesTo: "Any" },
    Note: {
      schemaItemType: "CustomAttributeClass",
      appliesTo: "Any",
      baseClass: "Buildings.AnyNote",
      properties: [text("Text")],
    },
    RATIO: { schemaItemType: "KindOfQuantity", relativeError: 0, persistenceUnit: "" } as KindOfQuantityProps,
    Use: {
      schemaItemType: "Enumeration",
      type: "int",
      isStrict: true,
      enumerators: [
        { name: "Home", value: 1 },
        { name: "Work", value: 2 },
      ],
    } as EnumerationProps,
  };
  const references = [{ name: fundoCore.name, version: String(EntoVersion.fromString(fundoCore.version)) }];
  // `satisfies` checks the shape but keeps the item names in the return type, so a case can reach
  // `items.Wall` without a lookup that might be undefined.
  return { name: "Buildings", alias: "b", version, references, items } satisfies SchemaProps;
}

/** A wall that is 2.5 high and stands at x = 3. */
export function insertWall(connection: SqliteConnection, id: number): void {
  const wall = loadFileSchemas(connection).findClass("b", "Wall");
  const values = "Id,EntoClassId,ModelId,CodeSpecId,CodeScopeId,LastMod";
  // The same id goes into all three tables, which ties the rows together. The connection is opened
  // without foreign key constraints, so the rows numbered 1 that are referred to need not exist.
  connection.write(`INSERT INTO fundo_Element(${values}) VALUES(?,?,1,1,1,0)`, id, wall?.id ?? 0);
  connection.write(
    "INSERT INTO fundo_GeometricElement3d(Id,EntoClassId,ModelId,CategoryId,Origin_X) VALUES(?,?,1,1,3)",
    id,
    wall?.id ?? 0,
  );
  // Height is declared by Wall, yet its column is expected in the table named after the base
  // class. No write here is saved: the transaction stays open for the caller.
  connection.write("INSERT INTO b_Part(Id,EntoClassId,Height) VALUES(?,?,2.5)", id, wall?.id ?? 0);
}
