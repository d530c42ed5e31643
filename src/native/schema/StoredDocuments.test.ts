import { expect, test } from "vitest";
import type { JsonObject } from "#schema/reading/JsonParser.ts";
import { road } from "#schema/testing/roadSchemas.ts";
import { importSchemas } from "./importSchemas.ts";
import { loadFileSchemas } from "./loadFileSchemas.ts";
import { StoredDocuments } from "./StoredDocuments.ts";
import { createSchemaFile } from "./testing/buildings.ts";

test("documents lose what names nothing, or an item of another kind or schema, and keep the rest", () => {
  const connection = createSchemaFile();
  // The standard units have another name for a turn.
  const Heading = { schemaItemType: "Format", type: "Azimuth", revolutionUnit: "Units.REVOLUTION" } as const;
  const references = [{ name: "Units", version: "1.0.0" }];
  importSchemas(connection, [{ ...road, references, items: { ...road.items, Heading } }]);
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
