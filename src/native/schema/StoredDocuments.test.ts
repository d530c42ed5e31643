/*
 * Damages rows of a schema file by SQL and checks what `StoredDocuments` then makes of them. The
 * cases cover names that lead nowhere, emptied documents, documents that contradict the columns
 * beside them, and renamed types. Results of a check are kept in the object that made it, so a
 * read after a change goes through a new `StoredDocuments` or a newly loaded file. Most cases also
 * read the intact file or compare with its content, to show that the damage makes the difference.
 */
import { expect, test } from "vitest";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { JsonObject } from "#schema/reading/JsonParser.ts";
import { road } from "#schema/testing/roadSchemas.ts";
import { importSchemas } from "./importSchemas.ts";
import { loadFileSchemas } from "./loadFileSchemas.ts";
import { StoredDocuments } from "./StoredDocuments.ts";
import { buildings, createSchemaFile } from "./testing/buildings.ts";

/** A file with an item of each kind. */
function createRoads(): SqliteConnection {
  const connection = createSchemaFile();
  // The standard units have another name for a turn.
  const Heading = { schemaItemType: "Format", type: "Azimuth", revolutionUnit: "Units.REVOLUTION" } as const;
  // `Heading` names a unit of this schema, and a name counts only in its own schema or in one that
  // is referred to.
  const references = [{ name: "Units", version: "1.0.0" }];
  // `references` and `items` come after the spread, so they replace those of `road`.
  importSchemas(connection, [buildings(), { ...road, references, items: { ...road.items, Heading } }]);
  return connection;
}

test("documents lose what names nothing, or an item of another kind or schema, and keep the rest", () => {
  const connection = createRoads();
  const schemas = loadFileSchemas(connection);
  const shapes = new Set<string>();
  for (const table of ["ento_Schema", "ento_Class", "ento_Property", "ento_Item"] as const)
    for (const [id, json] of connection.readRows(`SELECT Id,Json FROM ${table} WHERE Json GLOB '*"[RU]*[ds].*'`)) {
      const text = String(json);
      const original: JsonObject = JSON.parse(text);
      // A new object for each read: one that has already checked the document would not check it
      // again.
      const read = () => new StoredDocuments(connection, schemas, "main").read<JsonObject>(table, Number(id));
      // Without damage, a document must come back unchanged.
      expect(read()).toEqual(original);
      // One of hundreds of units is enough.
      const shape = Object.keys(original).join();
      if (shapes.has(shape)) continue;
      shapes.add(shape);
      for (const { index, 0: name } of text.matchAll(/\b(?:Road|Units)\.\w+/g))
        for (const wrong of ["Road.Gone", "Road.Side", "FundoCore.Element", "CoreCustomAttributes.HiddenClass"]) {
          // Cut from the intact text each time, so there is exactly one wrong name in each round.
          const damaged = text.slice(0, index) + wrong + text.slice(index + name.length);
          connection.write(`UPDATE ${table} SET Json=? WHERE Id=?`, damaged, id);
          const document = read();
          const message = `${wrong} in place of ${name} in ${text}`;
          // `JSON.stringify` gives `undefined` for a document that is gone altogether, which
          // passes here as an empty text.
          expect(JSON.stringify(document) ?? "", message).not.toContain(wrong);
          // Leaves out top-level members that contain the replaced name anywhere, since they may
          // be lost as a whole.
          const rest = Object.entries(original).filter(([, value]) => !JSON.stringify(value).includes(name));
          // With another unit in its place, values would be wrong.
          if (table === "ento_Item") expect(document, message).toBeUndefined();
          else expect(document, message).toMatchObject(Object.fromEntries(rest));
        }
      // Later documents may name this one, and have to find it sound again.
      connection.write(`UPDATE ${table} SET Json=? WHERE Id=?`, text, id);
    }
});

test.each([
  ["a system of units", "SI", { schemaItemType: "UnitSystem" }],
  ["what units measure", "AREA", { schemaItemType: "Phenomenon", definition: "AREA" }],
  ["a category of properties", "Shown", { schemaItemType: "PropertyCategory" }],
  ["fixed values of a number", "Use", { type: "int", isStrict: false, enumerators: [] }],
  ["fixed values of a text", "Side", { type: "string", isStrict: false, enumerators: [] }],
  ["a unit, without which values would be wrong", "M", undefined],
])("of %s whose document is gone, there is what is known without it", (_, name, expected) => {
  const connection = createRoads();
  // Items of several schemas can share a name; this takes the one with the lowest id.
  const [id] = connection.readRow("SELECT min(Id) FROM ento_Item WHERE Name=?", name) ?? [];
  connection.write("UPDATE ento_Item SET Json='' WHERE Id=?", id);
  const document = loadFileSchemas(connection).documents.read("ento_Item", Number(id));
  if (expected) expect(document).toMatchObject(expected);
  else expect(document).toBeUndefined();
});

test.each([
  ["ento_Schema", "name"],
  ["ento_Schema", "alias"],
  ["ento_Schema", "version"],
  ["ento_Class", "baseClass"],
  ["ento_Property", "name"],
  ["ento_Property", "type"],
  ["ento_Property", "typeName"],
  ["ento_Property", "relationshipName"],
] as const)("what %s has in columns of its own counts, and not another %s in the document", (table, member) => {
  const connection = createRoads();
  const sql = `SELECT Id,Json FROM ${table} WHERE Json->>'${member}' IS NOT NULL ORDER BY Id DESC`;
  const [id, json] = connection.readRow(sql) ?? [];
  const isVersion = member === "version";
  // "9.0.0" is a well-formed version, so only the comparison with the columns can refuse it.
  const wrong = isVersion ? "9.0.0" : "Other";
  connection.write(`UPDATE ${table} SET Json=json_set(Json,'$.${member}',?) WHERE Id=?`, wrong, id);
  const document = loadFileSchemas(connection).documents.read<JsonObject>(table, Number(id));
  // The version is put together from three numeric columns, so it is compared with their plain
  // form and not with the text in the original document.
  expect(document?.[member]).toBe(isVersion ? "2.0.1" : JSON.parse(String(json))[member]);
});

test("a quantity is unknown where the document of its unit is gone", () => {
  const connection = createRoads();
  const findId = (type: string, name: string) =>
    Number(connection.readRow("SELECT Id FROM ento_Item WHERE Type=? AND Name=? ORDER BY Id DESC", type, name)?.[0]);
  // The type is needed besides the name, because items of different schemas may have the same
  // name.
  const id = findId("KindOfQuantity", "LENGTH");
  expect(loadFileSchemas(connection).documents.read("ento_Item", id)).toBeDefined();
  connection.write("UPDATE ento_Item SET Json='' WHERE Id=?", findId("Unit", "MM"));
  // The unit can't be replaced, so the quantity names something that isn't there. Nothing can be
  // made up for a quantity either, so it is gone as well.
  expect(loadFileSchemas(connection).documents.read("ento_Item", id)).toBeUndefined();
});

test.each([
  ["ento_Item", "Surface", "surfaces"],
  ["ento_Class", "Size", "size"],
  ["ento_Class", "LaneFollowsLane", "lane"],
])("a property is unknown where %s has no %s any more", (table, type, name) => {
  const connection = createRoads();
  const [id] = connection.readRow("SELECT Id FROM ento_Property WHERE Name=? ORDER BY Id DESC", name) ?? [];
  const read = () => loadFileSchemas(connection).documents.read("ento_Property", Number(id));
  expect(read()).toBeDefined();
  // The property's own row still has the old name of the type, so a substitute made from its
  // columns fails too.
  connection.write(`UPDATE ${table} SET Name='Other' WHERE Name=?`, type);
  expect(read()).toBeUndefined();
});

test("a property whose document is gone leads the same way along its relationship", () => {
  const connection = createSchemaFile();
  const schemas = loadFileSchemas(connection);
  const readDirection = (id: unknown) =>
    new StoredDocuments(connection, schemas, "main").read<JsonObject>("ento_Property", Number(id))?.direction;
  // Read before the update, after which the condition on `Json` would find no rows.
  const rows = connection.readRows("SELECT Id,Name FROM ento_Property WHERE Json LIKE '%NavigationProperty%'");
  const before = rows.map(([id, name]) => [name, readDirection(id)]);
  connection.write("UPDATE ento_Property SET Json='' WHERE Json LIKE '%NavigationProperty%'");
  expect(rows.map(([id, name]) => [name, readDirection(id)])).toEqual(before);
  // Both directions have to occur, or a fixed answer would pass the test too.
  expect(new Set(before.map(([, direction]) => direction)).size).toBe(2);
});
