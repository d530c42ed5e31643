/*
 * Exercises the look-up of schemas and items through a context, and the graph that orders schemas
 * by their references and reports cycles. Schemas are built in memory, and promises made in the
 * tests stand for loading. The context tests make their own contexts, while the graph tests share
 * four schemas that the last one changes, so the sorting test has to run before it.
 */
import { describe, expect, test } from "vitest";
import { EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { EntityClass } from "#schema/model/classes/EntityClass.ts";
import { Schema } from "#schema/Schema.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import { SchemaContext } from "./SchemaContext.ts";
import { SchemaGraph } from "./SchemaGraph.ts";
import { SchemaLoadingController } from "./SchemaLoadingController.ts";

/**
 * Made without a version, so it prints as Road.0.0.0 and finds Road in whatever version under the
 * default match type.
 */
const road = new SchemaKey("Road");

describe("SchemaContext", () => {
  test("a schema that is being loaded is shared, refused synchronously, and forgotten when it fails", async () => {
    const context = new SchemaContext();
    const schema = new Schema(context, "Road", "r", 1, 0, 7);
    const { promise, resolve } = Promise.withResolvers<Schema>();
    await context.addSchemaPromise(schema, schema, promise);

    expect(() => context.getSchemaItemSync("Road", "Lane")).toThrow(
      "The Schema Road.0.0.0 is partially loaded so cannot be loaded synchronously.",
    );
    await expect(context.addSchemaPromise(schema, schema, promise)).rejects.toMatchObject({
      errorNumber: EntoSchemaStatus.DuplicateSchema,
      message: "The schema, Road.1.0.7, already exists within this cache.",
    });
    const waiting = [context.getSchema(road), context.getSchema(road)];
    resolve(schema);
    expect(await Promise.all(waiting)).toEqual([schema, schema]);
    // The cache entry drops its promise once that is fulfilled, which lets the synchronous look-up
    // succeed now.
    expect(context.getSchemaSync(road)).toBe(schema);

    const rail = new Schema(context, "Rail", "rl");
    await context.addSchemaPromise(rail, rail, Promise.reject(new Error("no such file")));
    // The first request receives the failure and takes the entry out of the cache, so the next one
    // finds nothing instead of failing again.
    await expect(context.getSchema(rail.schemaKey)).rejects.toThrow("no such file");
    expect(await context.getSchema(rail.schemaKey)).toBeUndefined();
  });

  test("locaters are asked in their order, after what is known", async () => {
    const outer = new SchemaContext();
    const [first, second] = [new SchemaContext(), new SchemaContext()];
    outer.addLocater(first);
    outer.addLocater(second);
    const found = new Schema(second, "Road", "r");
    second.addSchemaSync(found);
    expect([outer.getSchemaSync(road), await outer.getSchema(road)]).toEqual([found, found]);
    const nearer = new Schema(first, "Road", "r");
    first.addSchemaSync(nearer);
    // The outer context keeps no copy of what a locater found, so this look-up asks the first
    // locater anew and gets its schema.
    expect(outer.getSchemaSync(road)).toBe(nearer);
  });

  test("an item is found by both names, by full name and by key, but not by an alias", async () => {
    const context = new SchemaContext();
    const schema = new Schema(context, "Road", "r", 1, 0, 0);
    const lane = new EntityClass(schema, "Lane");
    schema.addItem(lane);
    context.addSchemaSync(schema);
    const sign = new EntityClass(schema, "Sign");
    await context.addSchemaItem(sign);
    expect(await context.getSchemaItem("Road.Sign")).toBe(sign);
    const { key } = lane;
    // The key was taken before this change; look-ups of items accept any version of the schema, so
    // it still finds the class.
    schema.setVersion(2);
    expect(context.getSchemaItemSync("road", "LANE", EntityClass)).toBe(lane);
    expect(context.getSchemaItemSync("Road:Lane")).toBe(lane);
    expect(context.getSchemaItemSync(key)).toBe(lane);
    // The part before the colon is looked up as a schema name, and "r" is only the alias of Road.
    expect(await context.getSchemaItem("r:Lane")).toBeUndefined();
    expect(lane.key.schemaKey.toString()).toBe("Road.2.0.0");
  });

  test("an item of a schema that is loaded in stages is waited for", async () => {
    const context = new SchemaContext();
    const schema = new Schema(context, "Road", "r");
    context.addSchemaSync(schema);
    const controller = new SchemaLoadingController();
    schema.setLoadingController(controller);
    // The class is added in a later microtask, so the look-up finds it only by waiting for the
    // controller.
    controller.start(Promise.resolve().then(() => schema.addItem(new EntityClass(schema, "Lane"))));
    expect((await context.getSchemaItem("Road.Lane"))?.name).toBe("Lane");
    expect([controller.isComplete, controller.inProgress]).toEqual([true, false]);
  });
});

describe("SchemaGraph", () => {
  const context = new SchemaContext();
  const [a, b, c, d] = ["A", "B", "C", "D"].map((name) => new Schema(context, name, name));
  a.addReferenceSync(b);
  b.addReferenceSync(c);
  a.addReferenceSync(c);
  d.addReferenceSync(a);

  test("schemas are sorted after those that they reference", () => {
    // D needs A, A needs B and C, and B needs C, which leaves one possible order, however the list
    // is given.
    const sorted = SchemaGraph.buildDependencyOrderedSchemaInfoList([d, a, c, b]);
    expect(sorted.map(({ name }) => name)).toEqual(["C", "B", "A", "D"]);
    expect(() => SchemaGraph.generateGraphSync(d).throwIfCycles()).not.toThrow();
  });

  test("a cycle is named", async () => {
    for (const schema of [a, b, c, d]) context.addSchemaSync(schema);
    // Closes the ring A, B, C. D leads into it without being part of it, so the message starts at
    // A although the graph starts at D.
    c.addReferenceSync(a);
    const message = "Schema 'A' has reference cycles: 'A --> B, B --> C, C --> A'";
    expect(() => SchemaGraph.generateGraphSync(d).throwIfCycles()).toThrow(message);
    const graph = await SchemaGraph.generateGraph(d, context);
    expect(() => graph.throwIfCycles()).toThrow(message);
  });
});
