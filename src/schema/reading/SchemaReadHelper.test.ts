/*
 * Exercises the reading of schemas from JSON and XML, at once and in the background, with sound
 * and with faulty documents. One helper builds a small schema named S from fragments of items,
 * another makes a fresh context that can find the schemas handed to it; cases combine the two and
 * look at the resulting JSON, the error text or what the context holds afterwards. A case takes a
 * new context where an earlier reading would get in the way, and keeps using one where it has to
 * show that a failure leaves nothing behind.
 */
import { describe, expect, test } from "vitest";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { SchemaJsonLocater } from "#schema/locating/SchemaJsonLocater.ts";
import { SchemaLoader } from "#schema/locating/SchemaLoader.ts";
import { EntityClass } from "#schema/model/classes/EntityClass.ts";
import { Schema } from "#schema/Schema.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import { getStandardSchemaProps, standardSchemas } from "#schema/standard/standardSchemas.ts";
import { road, units } from "#schema/testing/roadSchemas.ts";
import { writeSchemaXml } from "#schema/xml/writeSchemaXml.ts";
import { JsonParser } from "./JsonParser.ts";
import { readSchemaXml } from "./readSchemaXml.ts";
import { SchemaReadHelper } from "./SchemaReadHelper.ts";

/** A context that finds these schemas, and the standard ones. */
function createContext(...schemas: SchemaProps[]): SchemaContext {
  // The given schemas are searched first and the standard ones only after them, so a case can put
  // its own schema in the place of a standard one of the same name. The search goes by name alone.
  const context = new SchemaContext();
  context.addLocater(
    new SchemaJsonLocater((name) => schemas.find((schema) => schema.name === name) ?? getStandardSchemaProps(name)),
  );
  return context;
}

/** A small schema whose items are given as what differs from an entity class. */
function createProps(items: Record<string, object>, props: Partial<SchemaProps> = {}): SchemaProps {
  // The item's own keys are spread after the default type, so an item that states a schemaItemType
  // keeps it: K with "KindOfQuantity" stays that, while an empty object becomes an entity class.
  const entries = Object.entries(items).map(([name, item]) => [name, { schemaItemType: "EntityClass", ...item }]);
  // The extra props come last and may replace the name, version or alias, or add references.
  return { name: "S", version: "1.0.0", alias: "s", items: Object.fromEntries(entries), ...props };
}

// The second case gives Road the alias U, by which another test here reaches Units. The alias of
// the schema and that of its reference then meet in one document.
test.each([road, { ...road, alias: "U" }, ...standardSchemas])(
  "$name, $alias, goes from JSON to XML to JSON to XML",
  async (props) => {
    // Each reading gets a context of its own, because a context keeps the first version of a
    // schema that it is given. Road needs Units supplied; what the standard schemas refer to comes
    // from the fallback in createContext.
    const createOwnContext = () => createContext(...(props.name === road.name ? [units] : []));
    const fromJson = Schema.fromJsonSync(props, createOwnContext());
    const json = JSON.stringify(fromJson);
    // What the document leaves out is there afterwards, as its default.
    expect(JSON.parse(json)).toMatchObject({ ...props, version: expect.any(String) });
    // The two JSON texts are compared after parsing, so the order of their keys doesn't count. The
    // two XML texts must agree to the last character.
    const xml = await writeSchemaXml(fromJson);
    const fromXml = JSON.stringify(readSchemaXml(xml, createOwnContext()));
    expect(JSON.parse(fromXml)).toEqual(JSON.parse(json));
    expect(await writeSchemaXml(await Schema.fromJson(fromXml, createOwnContext()))).toBe(xml);
  },
);

test("items may come before what they name, and keep their order", async () => {
  const items = Object.entries(road.items ?? {});
  // Object.fromEntries inserts the entries in the order given and JSON.stringify writes them in
  // that order, so the text itself carries the reversed order. Comparing whole texts below
  // therefore also checks that loading an item early, because another one names it, doesn't move
  // it.
  const reversed = JSON.stringify({ ...road, items: Object.fromEntries(items.reverse()) });
  for (const schema of [
    Schema.fromJsonSync(reversed, createContext(units)),
    await Schema.fromJson(reversed, createContext(units)),
  ])
    expect(JSON.stringify(schema)).toBe(reversed);
});

test("thousands of classes may each name the next, by base class and relationship", () => {
  const items: Record<string, object> = {};
  // Every class names the next one twice, as base class and through its navigation property. C0
  // leads to C1 and R0, R0 leads to C0 and C1, and so on down to C3000. A reader that followed
  // each name with a nested call would go thousands of calls deep and could exhaust the stack.
  for (let i = 0; i < 3000; i++) {
    const properties = [
      { name: `p${i}`, type: "NavigationProperty", relationshipName: `S.R${i}`, direction: "Forward" },
    ];
    items[`C${i}`] = { baseClass: `S.C${i + 1}`, properties };
    // For i = 5 the source holds S.C5 and the target S.C6, so R5 joins the class that names it to
    // the next one.
    const [source, target] = [i, i + 1].map((end) => ({ constraintClasses: [`S.C${end}`] }));
    items[`R${i}`] = { schemaItemType: "RelationshipClass", source, target };
  }
  // C3000 ends the chain: C2999 names it, and it names nothing itself.
  const schema = Schema.fromJsonSync(createProps({ ...items, C3000: {} }), createContext());
  // The answer is only true if all 3000 steps from C0 up to C3000 have been linked.
  expect(schema.getItemSync("C0", EntityClass)?.isSync("C3000", "S")).toBe(true);
});

test("items may be named by the alias of their schema", () => {
  // References in JSON carry a name and a version but no alias, so the aliases U and r can only be
  // resolved through the schemas that were loaded for them.
  const references = [units, road].map(({ name, version }) => ({ name, version }));
  const size = { name: "size", type: "StructProperty", typeName: "r:Size" };
  const items = {
    K: { schemaItemType: "KindOfQuantity", relativeError: 0, persistenceUnit: "U:M" },
    A: { baseClass: "r:Lane", properties: [size] },
  };
  // Aliases don't survive the reading: the JSON that is written has the schema's full name in each
  // place, as Units.M for U:M.
  expect(Schema.fromJsonSync(createProps(items, { references }), createContext(units, road)).toJSON().items).toEqual({
    K: { ...items.K, persistenceUnit: "Units.M" },
    A: { schemaItemType: "EntityClass", baseClass: "Road.Lane", properties: [{ ...size, typeName: "Road.Size" }] },
  });
});

describe("a schema is refused", () => {
  const references = [{ name: "T", version: "1.0.0" }];
  // Gives a class A with the single property p, whose remaining attributes are the ones under
  // test.
  const property = (props: object) => ({ A: { properties: [{ name: "p", type: "PrimitiveProperty", ...props }] } });
  // Three schemas that refer to each other in a ring: A to B, B to C and, as (2 + 1) % 3 is 0, C
  // back to A.
  const [a, b, c] = ["A", "B", "C"].map((name, i, names) =>
    createProps({}, { name, alias: name, references: [{ name: names[(i + 1) % 3], version: "1.0.0" }] }),
  );

  // The message of a row is a part of the error text, since toThrow with a string looks for it
  // anywhere in the message.
  test.each<[fault: string, props: SchemaProps, message: string]>([
    ["a reference to itself", createProps({}, { name: "T", references }), "'T --> T'"],
    ["a circle of references", a, "'A --> B, B --> C, C --> A'"],
    ["a missing schema", createProps({}, { references }), "Could not locate the referenced schema, T.1.0.0, of S"],
    [
      "a schema that is too old",
      createProps({}, { references: [{ name: "Units", version: "1.0.8" }] }),
      "Could not locate the referenced schema, Units.1.0.8, of S",
    ],
    ["a missing base class", createProps({ A: { baseClass: "S.Nothing" } }), 'S.A has a base class ("S.Nothing")'],
    ["an unknown alias", createProps({ A: { baseClass: "x:B" } }), "Could not resolve schema alias 'x'"],
    ["a circle of classes", createProps({ A: { baseClass: "S.B" }, B: { baseClass: "S.A" } }), "S.B itself"],
    ["an item twice", createProps({ Pipe: {}, PIPE: {} }), "The SchemaItem PIPE cannot be added"],
    [
      "an unknown unit",
      createProps({ K: { schemaItemType: "KindOfQuantity", relativeError: 0, persistenceUnit: "S.FT2" } }),
      'S.K has the persistenceUnit "S.FT2" that cannot be found.',
    ],
    ["an unknown mixin", createProps({ A: { mixins: ["S.M"] } }), 'S.A has the mixin "S.M" that cannot be found.'],
    [
      "a mixin that is none",
      createProps({ A: { mixins: ["S.B"] }, B: {} }),
      'S.A has the mixin "S.B" that is of the type EntityClass, not Mixin.',
    ],
    [
      "an unknown kind of quantity",
      createProps(property({ typeName: "double", kindOfQuantity: "S.K" })),
      'S.A.p has the kindOfQuantity "S.K" that cannot be found.',
    ],
    ["an unknown type", createProps(property({ typeName: "colour" })), "The provided primitive type, colour"],
    [
      "a property twice",
      createProps({
        A: { properties: ["p", "P"].map((name) => ({ name, type: "PrimitiveProperty", typeName: "int" })) },
      }),
      "An EntoProperty with the name P already exists in the class A.",
    ],
  ])("for %s, by name, and leaves the context as it was", async (_, props, message) => {
    // The ring of A, B and C must be within reach of the context. Otherwise the case of the circle
    // would end with a schema that can't be located.
    const context = createContext(units, a, b, c);
    const { classHierarchy } = context;
    // Both ways of reading run twice in the same context. Anything left over from one failure,
    // such as the schema itself or a base class, could change the outcome of the next attempt.
    for (let attempt = 0; attempt < 2; attempt++) {
      expect(() => Schema.fromJsonSync(props, context)).toThrow(message);
      expect(context.schemaExists(new SchemaKey(props.name))).toBe(false);
      await expect(Schema.fromJson(props, context)).rejects.toThrow(message);
      expect(context.schemaExists(new SchemaKey(props.name))).toBe(false);
    }
    // The sound schema reuses the names of the refused ones. In the circle of classes S.A had the
    // base class S.B, so an empty list of bases for S.A shows that the hierarchy has forgotten it.
    const sound = Schema.fromJsonSync(createProps({ A: {}, B: { baseClass: "S.A" } }), context);
    expect(classHierarchy.getBaseClassKeys(sound.getSchemaItemKey("S.A"))).toEqual([]);
  });

  test("in a version whose readers can't read the one that is there; others stay out of the context", () => {
    const context = new SchemaContext();
    const first = Schema.fromJsonSync(createProps({ A: {}, B: { baseClass: "S.A" } }), context);
    // The context has read version 1, and a schema with read version 2 is turned away before its
    // contents are read.
    expect(() => Schema.fromJsonSync(createProps({}, { version: "2.0.0" }), context)).toThrow(
      "The schema 'S.02.00.00' cannot be loaded: the read-incompatible version 'S.01.00.00' is already loaded in this context.",
    );
    // Version 1.0.1 gives B another base class, C, and then fails over D, whose base class doesn't
    // exist. Classes are known to the hierarchy by name whatever their version, so B must get its
    // old base A back.
    const faulty = createProps({ C: {}, B: { baseClass: "S.C" }, D: { baseClass: "S.X" } }, { version: "1.0.1" });
    expect(() => Schema.fromJsonSync(faulty, context)).toThrow("S.X");
    expect(context.classHierarchy.getBaseClassKeys(first.getSchemaItemKey("S.B"))).toMatchObject([{ name: "A" }]);
    // This version is sound and is returned to the caller, but the context goes on handing out the
    // first one. Its base class is named by the schema's own alias, s.
    const next = createProps({ C: {}, B: { baseClass: "s.C" } }, { version: "1.1.0" });
    const second = Schema.fromJsonSync(next, context);
    expect(second.writeVersion).toBe(1);
    const basesOfB = (schema: Schema) =>
      Array.from(schema.getItemSync("B", EntityClass)?.getAllBaseClassesSync() ?? [], ({ name }) => name);
    // Each version has to answer from its own classes, although both have a class named S.B.
    expect([basesOfB(first), basesOfB(second)]).toEqual([["A"], ["C"]]);
    expect(context.getSchemaSync(first.schemaKey)).toBe(first);
  });

  test("for references that are supplements or share an alias, all at once", () => {
    const className = "CoreCustomAttributes.SupplementalSchema";
    const t = createProps({}, { name: "T", alias: "t" });
    // U breaks two rules at once: it is marked as supplemental and it has the alias of T. T alone
    // passes, so the check that follows the adding of U reports both faults in a single error, one
    // line for each.
    const u = createProps({}, { name: "U", alias: "t", customAttributes: [{ className }] });
    const props = createProps({}, { references: [t, u].map(({ name, version }) => ({ name, version })) });
    expect(() => Schema.fromJsonSync(props, createContext(t, u))).toThrow(
      "Referenced schema 'U' of schema 'S' is a supplemental schema. Supplemental schemas are not allowed to be referenced.\r\n" +
        "Schema 'S' has multiple schema references (T, U) with the same alias 't', which is not allowed.\r\n",
    );
  });
});

describe("JSON of a wrong form", () => {
  const item = (props: object) => createProps({ I: props });
  test.each<[document: unknown, message: string]>([
    [[], "Invalid JSON object."],
    [createProps({}, { $schema: 5 } as object), "The schema S has an invalid '$schema' attribute."],
    [createProps({}, { references: [{ name: "T" }] } as object), "missing the required 'version' attribute."],
    [item({ schemaItemType: "Klass" }), `The SchemaItem S.I has an invalid 'schemaItemType' attribute, "Klass".`],
    [
      item({ schemaItemType: "Mixin", label: 5 }),
      "The SchemaItem S.I has an invalid 'label' attribute. It should be of type 'string'.",
    ],
    [item({ schemaItemType: "Mixin" }), "The Mixin S.I is missing the required 'appliesTo' attribute."],
    [
      item({ schemaItemType: "PropertyCategory", priority: "1" }),
      "The PropertyCategory S.I has an invalid 'priority' attribute. It should be of type 'number'.",
    ],
    [item({ schemaItemType: "Phenomenon" }), "The Phenomenon S.I does not have the required 'definition' attribute."],
    [
      item({ mixins: "S.M" }),
      "The EntoEntityClass S.I has an invalid 'mixins' attribute. It should be of type 'string[]'.",
    ],
    [
      item({ properties: [{ name: "p", type: "PrimitiveProperty" }] }),
      "The EntoProperty S.I.p is missing the required 'typeName' attribute.",
    ],
    [
      item({ properties: [{ name: "p", type: "NavigationProperty", relationshipName: "S.R" }] }),
      "The Navigation Property S.I.p is missing the required 'direction' property.",
    ],
    ...["(2..1)", "(0..0)", "1"].map((multiplicity): [unknown, string] => [
      item({ schemaItemType: "RelationshipClass", source: { multiplicity }, target: {} }),
      `The constraint S.I.Source has an invalid 'multiplicity' attribute, "${multiplicity}"`,
    ]),
    [
      item({
        schemaItemType: "Enumeration",
        type: "int",
        enumerators: ["a", "A"].map((name, value) => ({ name, value })),
      }),
      "The Enumeration I has a duplicate Enumerator with name 'A'.",
    ],
    [
      item({ schemaItemType: "Enumeration", type: "int", enumerators: ["a", "b"].map((name) => ({ name, value: 1 })) }),
      "The Enumeration I has a duplicate Enumerator with value '1'.",
    ],
    [item({ schemaItemType: "Enumeration", type: "double" }), `The Enumeration I has an invalid 'type' attribute`],
    [
      item({ customAttributes: [["S.C"]] }),
      "The EntoClass S.I has an invalid 'customAttributes' attribute. It should be of type 'object[]'.",
    ],
    [
      item({ customAttributes: [{}] }),
      "A CustomAttribute in S.I.customAttributes is missing the required 'className' attribute.",
    ],
  ])("%j", (document, message) => {
    // A new schema and new contexts are made on each call, so the second expectation below meets
    // the same fault as the first and not a leftover of it.
    const read = () =>
      new SchemaReadHelper(JsonParser, new SchemaContext()).readSchemaSync(new Schema(new SchemaContext()), document);
    // The error number is checked apart from the text, so a failure of another kind with a similar
    // message wouldn't pass.
    expect(read).toThrow(expect.objectContaining({ errorNumber: EntoSchemaStatus.InvalidEntoJson }));
    expect(read).toThrow(message);
  });

  /** Each attribute of a document with the keys that lead to it. What custom attributes hold is up to their class. */
  function* findAttributes(value: unknown, ...keys: string[]): Generator<[keys: string[], value: unknown]> {
    // Plain values end the descent. Null needs its own check because typeof gives "object" for it.
    if (typeof value !== "object" || value === null) return;
    for (const [key, child] of Object.entries(value)) {
      // When the path ends in customAttributes and an index, the key belongs to an instance. Of
      // its keys only className is followed; the others are neither listed nor searched further.
      const isOwn = keys.at(-2) === "customAttributes" && key !== "className";
      // An attribute is listed before what it contains. Indexes of arrays count as keys too, so a
      // path can read items, A, properties, 0, name.
      if (!isOwn) yield* [[[...keys, key], child] as const, ...findAttributes(child, ...keys, key)] as const;
    }
  }

  test("any value of a wrong type, and any name of nothing, is refused by its name", () => {
    // Returns a function for expect to call, and changes a copy only, because road and units are
    // shared by all the cases.
    const readWith = (props: SchemaProps, keys: string[], value: unknown) => () => {
      const changed = structuredClone(props);
      // Walks along all keys but the last to the object or array that holds the value.
      const owner = keys.slice(0, -1).reduce<object>((at, key) => Reflect.get(at, key), changed);
      Reflect.set(owner, keys[keys.length - 1], value);
      Schema.fromJsonSync(changed, createContext(...(props === road ? [units] : [])));
    };
    for (const props of [units, road])
      for (const [keys, value] of findAttributes(props)) {
        const place = keys.join("/");
        // Indexes are passed over to find the name that a message can show: for
        // items/A/properties/0 that is "properties".
        const name = keys.findLast((key) => !/^\d+$/.test(key)) ?? "";
        // The faults of some parts are told of by what they are.
        const message = new RegExp(
          `'${RegExp.escape(name)}'|has the value|An EntoProperty in|The SchemaItem .*${name} is invalid`,
        );
        // The replacements always differ in type from what was there. A text becomes 5, a list
        // around itself, or null; the number 7 becomes "x", [7] or null; a list becomes 5 or gains
        // a 5 at its end.
        const wrong = Array.isArray(value) ? [5, [...value, 5]] : [typeof value === "string" ? 5 : "x", [value], null];
        for (const other of wrong)
          expect(readWith(props, keys, other), `${place} = ${JSON.stringify(other)}`).toThrow(message);
        // A path of two keys that starts with items is an item itself. Each one is given a faulty
        // description, whether or not it had one before.
        if (keys.length === 2 && keys[0] === "items")
          expect(readWith(props, [...keys, "description"], 5), place).toThrow("'description'");
        // A full name of the right form that leads nowhere must be reported by that name. Class
        // names of custom attributes are left out here.
        if (typeof value === "string" && /^(Road|Units)\./.test(value) && name !== "className")
          expect(readWith(props, keys, "Road.Nothing"), place).toThrow("Road.Nothing");
      }
  });

  // The first digit is the read version and the second the write version; a third doesn't show in
  // the result. With a single digit the write version is NaN, not absent, while a letter or a
  // trailing slash makes the whole address unrecognised.
  test.each([
    ["https://corvane.com/json_schemas/ento/321/entoschema", { readVersion: 3, writeVersion: 2 }],
    ["https://corvane.com/json_schemas/ento/3/entoschema", { readVersion: 3, writeVersion: Number.NaN }],
    ["https://corvane.com/json_schemas/ento/3a/entoschema", undefined],
    ["https://corvane.com/json_schemas/ento/32/entoschema/", undefined],
  ])("%s", ($schema, version) => {
    expect(JsonParser.parseJSUri($schema)).toEqual(version);
  });
});

describe("loading", () => {
  test("is shared by all who ask at once, and waits for references", async () => {
    const context = createContext(units, road);
    // All three requests start before any has finished. Both requests for Road must end with one
    // object, and its reference must be the very object that the request for Units gets.
    const loaded = await Promise.all([road, units, road].map(({ name }) => context.getSchema(new SchemaKey(name))));
    expect(loaded.map((schema) => schema?.name)).toEqual(["Road", "Units", "Road"]);
    expect([loaded[0] === loaded[2], loaded[0]?.references[0] === loaded[1]]).toEqual([true, true]);
  });

  test("tells at once what a schema refers to, and of a failure when somebody asks for the schema", async () => {
    const context = createContext(units);
    // The item A lacks its type, but items are read only after this call has returned. The fault
    // therefore appears when the schema is asked for, and by then the context has dropped it.
    const schemaInfo = await Schema.startLoadingFromJson({ ...road, items: { A: {} } }, context);
    expect(schemaInfo.references.map(({ schemaKey }) => String(schemaKey))).toEqual(["Units.1.0.7"]);
    await expect(context.getSchema(schemaInfo.schemaKey)).rejects.toThrow("'schemaItemType'");
    expect(context.schemaExists(schemaInfo.schemaKey)).toBe(false);
  });

  test("by name gives the version that there is, and fails for what there isn't", () => {
    const loader = new SchemaLoader((name) => (name === "Road" ? road : name === "Units" ? units : undefined));
    // The loader is asked by name alone, so the version in the result is the one that Road itself
    // states.
    expect(loader.getSchema("Road").schemaKey.version).toMatchObject({ read: 2, write: 0, minor: 1 });
    expect(loader.tryGetSchema("Rail")).toBeUndefined();
    expect(() => loader.getSchema("Rail")).toThrow("reading schema=Rail");
  });

  test("shows a visitor each part once, when it is complete", async () => {
    // B stands before its base class A, and M names B, so the order of the document differs from
    // the order in which the parts are completed.
    const props = createProps({ B: { baseClass: "S.A" }, M: { schemaItemType: "Mixin", appliesTo: "S.B" }, A: {} });
    const seen: string[] = [];
    const see = (kind: string) => (part: { readonly fullName: string }) => void seen.push(`${kind} ${part.fullName}`);
    const visitor = {
      visitEmptySchemaSync: see("empty"),
      visitFullSchemaSync: see("full"),
      visitEntityClassSync: see("class"),
      visitCustomAttributeContainerSync: see("container"),
    };
    // A comes before B because B needs it. M shows up as a container only, since this visitor has
    // no method for mixins. The empty schema is shown before its items and the full one after
    // them.
    const expected = ["empty S", "class S.A", "container S.A", "class S.B", "container S.B", "container S.M", "full S"];
    const context = new SchemaContext();
    new SchemaReadHelper(JsonParser, context, visitor).readSchemaSync(new Schema(context), props);
    // Taking everything out with splice leaves the list empty for the second run.
    expect(seen.splice(0)).toEqual(expected);

    // Dropping the last four letters, "Sync", turns the names into those of the asynchronous
    // methods, as visitEntityClassSync into visitEntityClass.
    const asyncVisitor = Object.fromEntries(
      Object.entries(visitor).map(([name, visit]) => [name.slice(0, -4), async (part: Schema) => visit(part)]),
    );
    // In the first context S is present already, so the second run needs another one.
    const other = new SchemaContext();
    await new SchemaReadHelper(JsonParser, other, asyncVisitor).readSchema(new Schema(other), props);
    expect(seen).toEqual(expected);
  });
});
