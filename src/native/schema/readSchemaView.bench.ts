/*
 * Times three steps on one generated schema: opening a finished view, reading the same schema from
 * JSON, and writing a fragment from the file. Import and first read happen once during set-up,
 * outside the timings.
 */
import { test } from "vitest";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { Schema } from "#schema/Schema.ts";
import { generateSchema } from "#schema/testing/generateSchema.ts";
import { SchemaView } from "#schema/view/SchemaView.ts";
import { EntoFile } from "./EntoFile.ts";
import { createSchemaFile } from "./testing/buildings.ts";

const schema = generateSchema();
const json = JSON.stringify(schema);
const file = new EntoFile(createSchemaFile());
file.importSchemas([schema]);
const { data, schemaToken } = file.readSchemaView({ wanted: "all", known: [] });

test("2,000 classes with 10 properties each", async ({ bench }) => {
  await bench("open the view", () => SchemaView.createMergeable(schemaToken).mergeFragment(data)).run();
  // A new context each time, so that no round meets the schema of an earlier one.
  await bench("read the schema", () => void Schema.fromJsonSync(json, new SchemaContext())).run();
  // The view of all schemas is written once and kept.
  await bench("write a fragment", () => void file.readSchemaView({ wanted: ["Plant"], known: [] })).run();
});
