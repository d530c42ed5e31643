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
  const references = [{ name: "Units", version: "1.0.0" }];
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
      const read = () => new StoredDocuments(connection, schemas, "main").read<JsonObject>(table, Number(id));
      expect(read()).toEqual(original);
      // One of hundreds of units is enough.
      const shape = Object.keys(original).join();
      if (shapes.has(shape)) continue;
      shapes.add(shape);
      for (const { index, 0: name } of text.matchAll(/\b(?:Road|Units)\.\w+/g))
        for (const wrong of ["Road.Gone", "Road.Side", "FundoCore.Element", "CoreCustomAttributes.HiddenClass"]) {
          const damaged = text.slice(0, index) + wrong + text.slice(index + name.length);
          connection.write(`UPDATE ${table} SET Json=? WHERE Id=?`, damaged, id);
          const document = read();
          const message = `${wrong} in place of ${name} in ${text}`;
          expect(JSON.stringify(document) ?? "", message).not.toContain(wrong);
          const rest = Object.entries(original).filter(([, value]) => !JSON.stringify(value).includes(name));
          // With another unit in its place, values would be wrong.
          if (table === "ento_Item") expect(document, message).toBeUndefined();
          else expect(document, message).toMatchObject(Object.fromEntries(rest));
        }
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
  const [id] = connection.readRow("SELECT min(Id) FROM ento_Item WHERE Name=?", name) ?? [];
  connection.write("UPDATE ento_Item SET Json='' WHERE Id=?", id);
  const document = loadFileSchemas(connection).documents.read("ento_Item", Number(id));
  if (expected) expect(document).toMatchObject(expected);
  else expect(document).toBeUndefined();
});
