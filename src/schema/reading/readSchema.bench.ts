import { SaxesParser } from "saxes";
import { test } from "vitest";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { Schema } from "#schema/Schema.ts";
import { generateSchema } from "#schema/testing/generateSchema.ts";
import { writeSchemaXml } from "#schema/xml/writeSchemaXml.ts";
import { readSchemaXml } from "./readSchemaXml.ts";

// Both read 2,000 classes with 10 properties each, compared with the bare parse of the same text.

const json = JSON.stringify(generateSchema());
// Long enough for the compiler to be done with the code, and for the heap to be as large as it gets.
const options = { warmupIterations: 100, time: 2000 };

test("a schema from JSON", async ({ bench }) => {
  await bench("Schema.fromJsonSync", () => void Schema.fromJsonSync(json, new SchemaContext())).run(options);
  await bench("peer: JSON.parse", () => void JSON.parse(json)).run(options);
});

test("a schema from XML", async ({ bench }) => {
  const xml = await writeSchemaXml(Schema.fromJsonSync(json, new SchemaContext()));
  await bench("readSchemaXml", () => void readSchemaXml(xml, new SchemaContext())).run(options);
  await bench("peer: saxes", () => void new SaxesParser().write(xml).close()).run(options);
});
