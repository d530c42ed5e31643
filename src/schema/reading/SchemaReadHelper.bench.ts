/*
 * Times the synchronous reading of a large generated schema from JSON text into a fresh context,
 * with a bare JSON.parse of the same text as baseline.
 */
import { test } from "vitest";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { Schema } from "#schema/model/Schema.ts";
import { generateSchema } from "#schema/testing/generateSchema.ts";

const json = JSON.stringify(generateSchema());

test("2,000 classes with 10 properties each, from JSON", async ({ bench }) => {
  await bench("read the schema", () => void Schema.fromJsonSync(json, new SchemaContext())).run();
  await bench("JSON.parse", () => void JSON.parse(json)).run();
});
