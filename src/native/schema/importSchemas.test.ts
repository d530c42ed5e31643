/*
 * Tests the import of schemas against real SQLite files that already hold the built-in schemas.
 * The tests start from a fresh file and mostly from the Buildings fixture, change the document,
 * import it and read the result back through the loaded schemas, the exported documents or plain
 * SQL. Two tables of cases cover upgrades of a schema that has a stored wall, and first imports
 * that must be refused. The fixture is built anew by each call, so a case may change its document
 * in place.
 */
import { describe, expect, test } from "vitest";
import { modelSchemas, varnixChange } from "#native/builtin/builtInSchemas.ts";
import { importSchemas } from "./importSchemas.ts";
import { loadFileSchemas } from "./loadFileSchemas.ts";
import { readSchemaProps } from "./readSchemaProps.ts";
import { buildings, createSchemaFile, double, insertWall, mixin, text } from "./testing/buildings.ts";

describe("importing schemas", () => {
  test("gives back the documents that it took", () => {
    const connection = createSchemaFile();
    // The file has these schemas from its creation, so this compares what was stored then with the
    // source documents.
    for (const schema of modelSchemas) expect(readSchemaProps(connection, schema.name)).toEqual(schema);
  });

  test("lists each custom attribute once, as long as the documents have it", () => {
    const connection = createSchemaFile();
    const read = () => connection.readRows("SELECT Instance FROM ento_CustomAttribute").map(([json]) => String(json));
    // Collects the custom attributes at any depth as JSON text. It doesn't look inside an
    // attribute it has found, so one attribute gives one entry, to match one row of the table.
    const find = (value: unknown): string[] =>
      typeof value !== "object" || value === null
        ? []
        : Object.entries(value).flatMap(([key, child]) =>
            key === "customAttributes" ? child.map((attribute: unknown) => JSON.stringify(attribute)) : find(child),
          );
    // Rows and documents come in different orders, so both sides are sorted before they are
    // compared.
    const before = find(modelSchemas).sort();
    expect(read().sort()).toEqual(before);
    const marked = buildings();
    const customAttributes = [{ className: "CoreCustomAttributes.HiddenClass", Show: false }];
    marked.items.Wall.customAttributes = customAttributes;
    // Without this reference the attribute's class would be refused, as a schema may name only
    // classes of schemas that it refers to.
    const references = [...marked.references, { name: "CoreCustomAttributes", version: "1.0.0" }];
    importSchemas(connection, [{ ...marked, references, customAttributes }]);
    // The same attribute sits on the schema and on Wall, which makes two rows, even though their
    // text is equal.
    expect(read()).toHaveLength(before.length + 2);
    // The plain document has neither attribute, so the upgrade must delete both rows and leave
    // those of other schemas.
    importSchemas(connection, [buildings("1.0.1")]);
    expect(read().sort()).toEqual(before);
  });

  test("finds a column for each property of each stored class", () => {
    const connection = createSchemaFile();
    importSchemas(connection, [varnixChange, buildings()]);
    // Gives "Class.property" for a property without a column and an empty text for the others.
    // Filtering out the empty ones leaves a list that names the culprits when the test fails.
    // Classes without tables are passed over, since their properties need no column.
    const unmapped = loadFileSchemas(connection).schemas.flatMap(({ classes }) =>
      Array.from(classes.values()).flatMap(({ name, tables, properties }) =>
        Array.from(properties.values(), (property) =>
          tables.length > 0 && property.columns.length === 0 ? `${name}.${property.name}` : "",
        ),
      ),
    );
    expect(unmapped.filter(Boolean)).toEqual([]);
  });

  test("lets a schema have the alias of one without classes, and queries find its classes by it", () => {
    const connection = createSchemaFile();
    importSchemas(connection, [{ ...buildings(), alias: "U" }]);
    // The alias is found without regard to case, and it must lead to Buildings and not to the
    // schema without classes.
    expect(loadFileSchemas(connection).findClass("u", "Wall")?.schema.name).toBe("Buildings");
  });

  test("takes schemas in any order, and leaves alone what the file has in that version", () => {
    const connection = createSchemaFile();
    const extend = (name: string, reference: string) => ({
      name,
      alias: name,
      version: "1.0.0",
      references: [{ name: reference, version: "1.0.0" }],
    });
    // One needs Two and Two needs One, so no order of import exists.
    const circle = [extend("One", "Two"), extend("Two", "One")];
    expect(() => importSchemas(connection, circle)).toThrow("refers to itself");
    // The documents come in reverse: Last needs More, which needs Buildings. The result lists them
    // in the order of import, with a schema after those it refers to.
    const { imported } = importSchemas(connection, [extend("Last", "More"), extend("More", "Buildings"), buildings()]);
    expect(imported).toEqual(["Buildings", "More", "Last"]);
    // The version is what counts, not the content: a document emptied of its items but with the
    // version that the file has is skipped, and the stored one stays as it was.
    expect(importSchemas(connection, [{ ...buildings(), items: {} }]).imported).toEqual([]);
    expect(readSchemaProps(connection, "Buildings")).toEqual(buildings());
    // A version below the stored one is an error, whereas an equal one is skipped.
    expect(() => importSchemas(connection, [buildings("0.9.9")])).toThrow("does not go with version 0.9.9");
  });

  test("refuses a schema that refers to two of one alias", () => {
    const connection = createSchemaFile();
    const [one, two] = ["One", "Two"].map((name) => ({
      ...buildings(),
      name,
      alias: "same",
      references: [],
      items: {},
    }));
    const references = [one, two].map(({ name, version }) => ({ name, version }));
    // One and Two share an alias but don't refer to each other. The error is expected for Both,
    // where that alias could mean either of them.
    const both = { ...one, name: "Both", alias: "both", references };
    expect(() => importSchemas(connection, [one, two, both])).toThrow("Both refers to both One and Two");
  });

  test("keeps a branch of classes in one table, where only values of one kind share a column", () => {
    const connection = createSchemaFile();
    importSchemas(connection, [buildings()]);
    const schemas = loadFileSchemas(connection);
    // Properties are looked up by their names in lower case, while the columns keep the case of
    // the document.
    const columns = (className: string) =>
      ["height", "order"].map((name) => schemas.findClass("buildings", className)?.properties.get(name)?.columns[0]);
    expect(columns("wall")).toMatchObject([
      { table: "b_Part", name: "Height", storage: "double" },
      { table: "b_Part", name: "Order" },
    ]);
    // Height is a double in Wall but text in Door, so Door gets a column of its own, with the
    // class name in front. Order can share one column between the two classes.
    expect(columns("door")).toMatchObject([
      { table: "b_Part", name: "Door_Height", storage: "string" },
      { table: "b_Part", name: "Order" },
    ]);
  });

  test("gives instances that are there a place for the new properties of their class", () => {
    const connection = createSchemaFile();
    importSchemas(connection, [buildings()]);
    // The wall has to be stored before the upgrade, so that its row is older than the second
    // table.
    insertWall(connection, 7);
    const next = buildings("1.0.1");
    // The base class gets more columns than their table has room for.
    const members = Array.from({ length: 498 }, (_, index) => double(`Value${index}`));
    // These replace the properties of Part, and Wall inherits all 498 of them.
    next.items.Part.properties = members;
    const { tableChanges } = importSchemas(connection, [next]);
    expect(tableChanges.map(({ table, isNew }) => ({ table, isNew }))).toEqual([
      { table: "b_Part", isNew: false },
      { table: "b_Part_2", isNew: true },
    ]);
    const wall = loadFileSchemas(connection).findClass("b", "Wall");
    expect(wall?.tables).toEqual(["fundo_Element", "fundo_GeometricElement3d", "b_Part", "b_Part_2"]);
    // The import has to add this row for wall 7 itself. A class's tables are joined by Id, so
    // without a row in the new table the wall would drop out of its view.
    expect(connection.readRows("SELECT Id,EntoClassId FROM b_Part_2")).toEqual([[7n, BigInt(wall?.id ?? 0)]]);
  });

  test("upgrades schemas beside one with a fault that the file has had before", () => {
    const connection = createSchemaFile();
    const faulty = buildings();
    faulty.items.Marked = mixin(double("Height"));
    const other = { name: "Other", alias: "o", version: "1.0.0" };
    importSchemas(connection, [faulty, other]);
    const marked = "(SELECT Id FROM ento_Class WHERE Name='Marked')";
    // Written past the import, which would refuse it: Marked now has Height as a string, while
    // Wall, which has that mixin, keeps it as a double.
    connection.execute(`UPDATE ento_Property SET TypeName='string' WHERE ClassId=${marked}`);
    // Only Other is upgraded, so the fault in Buildings, which this import doesn't touch, must not
    // stop it.
    expect(importSchemas(connection, [{ ...other, version: "1.0.1" }]).imported).toEqual(["Other"]);
  });

  // Changes the document in place. What the function returns is ignored, so the cases can be
  // single expressions such as a push or a splice.
  type Change = (schema: ReturnType<typeof buildings>) => void;
  // A case has a title, the new version, the change and the expected refusal, or undefined when
  // the upgrade must work. The version matters: taking Order out of Wall works as 2.0.0 but is
  // refused as 1.1.0. Height comes first in Wall's properties and has a value in the stored wall,
  // so shift() removes a used property and splice(1, 1) the unused Order.
  test.each<[string, string, Change, string | undefined]>([
    ["a new property", "1.0.1", ({ items }) => items.Wall.properties?.push(text("Colour")), undefined],
    ["a new enumerator", "1.0.1", ({ items }) => items.Use.enumerators.push({ name: "Both", value: 3 }), undefined],
    ["a new mark", "1.0.1", ({ items }) => Object.assign(items.Wall, { label: "The wall" }), undefined],
    ["a property less, which nothing uses", "2.0.0", ({ items }) => items.Wall.properties?.splice(1, 1), undefined],
    [
      "a property less, in a minor version",
      "1.1.0",
      ({ items }) => items.Wall.properties?.splice(1, 1),
      "Buildings.Wall.Order can't be removed",
    ],
    [
      "a property less that has values",
      "2.0.0",
      ({ items }) => items.Wall.properties?.shift(),
      "Buildings.Wall.Height can't be removed",
    ],
    [
      "another type",
      "2.0.0",
      ({ items }) => items.Wall.properties?.splice(0, 1, text("Height")),
      "Buildings.Wall.Height can't change its type",
    ],
    ["a class less, without instances", "2.0.0", ({ items }) => Reflect.deleteProperty(items, "Door"), undefined],
    [
      "a class less that has instances",
      "2.0.0",
      ({ items }) => Reflect.deleteProperty(items, "Wall"),
      "Buildings.Wall can't be removed",
    ],
    [
      "a property moved up",
      "2.0.0",
      ({ items }) => Object.assign(items.Part, { properties: [text("Order")] }),
      "Buildings.Part can't have Order",
    ],
    [
      "a mixin above a class that has such a property",
      "1.0.1",
      ({ items }) => {
        // Wall declares Order itself. With the mixin on its base class Part, that property would
        // suddenly have an inherited one above it.
        Object.assign(items, { Sorted: mixin(text("Order")) });
        items.Part.mixins = ["Buildings.Sorted"];
      },
      "Buildings.Wall can't inherit order",
    ],
    [
      "a class put in between that has such a property",
      "1.0.1",
      ({ items }) => {
        // Height is a double here just as in Wall, so the refusal comes from the new inheritance
        // and not from a clash of types.
        const properties = [double("Height")];
        Object.assign(items, { Middle: { schemaItemType: "EntityClass", baseClass: "Buildings.Part", properties } });
        items.Wall.baseClass = "Buildings.Middle";
      },
      "Buildings.Wall can't inherit height",
    ],
    [
      "a class put in between, and a mixin",
      "1.0.1",
      ({ items }) => {
        // Unlike the case before, Middle brings only a property that Wall doesn't have, so it may
        // be put in between.
        const middle = { schemaItemType: "EntityClass", baseClass: "Buildings.Part", properties: [text("Colour")] };
        Object.assign(items, { Middle: middle, Sized: mixin(double("Height")) });
        // Marked stays in the list because losing a mixin is refused. Sized is added to Wall
        // directly, and its Height has the type of Wall's own.
        Object.assign(items.Wall, { baseClass: "Buildings.Middle", mixins: ["Buildings.Marked", "Buildings.Sized"] });
      },
      undefined,
    ],
    [
      "a custom attribute that inherits what it had itself",
      "1.0.1",
      ({ items }) => Object.assign(items.AnyNote, { properties: [text("Text")] }),
      undefined,
    ],
    [
      "another base class",
      "2.0.0",
      ({ items }) => Object.assign(items.Wall, { baseClass: "FundoCore.SpatialElement" }),
      "Buildings.Wall can't derive from FundoCore.SpatialElement",
    ],
    ["a mixin less", "2.0.0", ({ items }) => items.Wall.mixins?.pop(), "Buildings.Wall can't lose the mixin"],
    [
      "another unit",
      "2.0.0",
      ({ items }) => Object.assign(items.RATIO, { persistenceUnit: "Units.PERCENT" }),
      "Buildings.RATIO can't change its unit",
    ],
    [
      "a struct in place of a class",
      "2.0.0",
      ({ items }) => Object.assign(items, { Door: { schemaItemType: "StructClass" } }),
      "Buildings.Door can't become a StructClass",
    ],
    ["an enumerator less", "1.1.0", ({ items }) => items.Use.enumerators.pop(), "Buildings.Use can't lose the value 2"],
  ])("upgrade with %s", (_, version, change, refusal) => {
    const connection = createSchemaFile();
    importSchemas(connection, [buildings()]);
    insertWall(connection, 7);
    // The token stands for the state of the schemas: it must differ after a successful upgrade and
    // be the same after a refused one.
    const before = loadFileSchemas(connection).token;
    const next = buildings(version);
    change(next);
    if (refusal === undefined) {
      expect(importSchemas(connection, [next]).imported).toEqual(["Buildings"]);
      expect(readSchemaProps(connection, "buildings")).toEqual({ ...next, version });
      expect(loadFileSchemas(connection).token).not.toBe(before);
    } else {
      expect(() => importSchemas(connection, [next])).toThrow(refusal);
      // After a refusal the stored document must still be the first one, with no part of the
      // change in it.
      expect(readSchemaProps(connection, "buildings")).toEqual(buildings());
      expect(loadFileSchemas(connection).token).toBe(before);
    }
    // Holds for both outcomes: an upgrade, accepted or refused, must leave the stored height of
    // the wall alone.
    expect(connection.readRow("SELECT Height FROM b_Part WHERE Id=7")).toEqual([2.5]);
  });

  // These changes are made to a document that the file doesn't have yet, so the refusals concern
  // the document itself or its fit with other schemas, not the step from an older version. The
  // last entry is a part of the expected message, as toThrow looks for a text within it.
  test.each<[string, Change, string]>([
    [
      "a missing reference",
      (schema) => schema.references.push({ name: "Roads", version: "1.0.0" }),
      "needs Roads 1.0.0",
    ],
    [
      "a reference that is too new",
      (schema) => Object.assign(schema.references[0], { version: "1.2.0" }),
      "needs FundoCore 1.2.0",
    ],
    [
      "an unknown base class",
      ({ items }) => Object.assign(items.Wall, { baseClass: "Buildings.Thing" }),
      "names Buildings.Thing",
    ],
    [
      "a class that derives from itself",
      ({ items }) => Object.assign(items.Part, { baseClass: "Buildings.Wall" }),
      "derives from itself",
    ],
    [
      "a class of a schema that it does not refer to",
      ({ items }) => Object.assign(items.Wall, { baseClass: "Generic.PhysicalObject" }),
      "does not refer to",
    ],
    [
      "a name that is no name",
      ({ items }) => items.Wall.properties?.push(text('x" INT); DROP TABLE ento_Class; --')),
      "not a valid name",
    ],
    [
      "an unknown type",
      ({ items }) => items.Wall.properties?.push({ ...text("X"), typeName: "colour" }),
      "names colour",
    ],
    ["a property twice", ({ items }) => items.Wall.properties?.push(text("HEIGHT")), "is there twice"],
    ["an alias that is no name", (schema) => Object.assign(schema, { alias: "b b" }), 'invalid alias "b b"'],
    [
      "an item whose name is none",
      ({ items }) => Object.assign(items, { "1st": { schemaItemType: "PropertyCategory" } }),
      '"1st" in the schema Buildings is not a valid name',
    ],
    [
      "a custom attribute that is none",
      ({ items }) => Object.assign(items.Wall, { customAttributes: [{ className: "Buildings.Door" }] }),
      "Buildings.Wall carries Buildings.Door",
    ],
    [
      "a relationship with one end",
      ({ items }) => Object.assign(items, { Has: { schemaItemType: "RelationshipClass", source: {} } }),
      "Buildings.Has has no target",
    ],
    [
      "a class that derives from a relationship",
      ({ items }) => Object.assign(items.Part, { baseClass: "FundoCore.ModelContainsElements" }),
      "one is a RelationshipClass",
    ],
    ["a class below a sealed one", ({ items }) => Object.assign(items.Part, { modifier: "Sealed" }), "which is sealed"],
    ["a mixin that is none", ({ items }) => items.Wall.mixins?.push("Buildings.Door"), "the mixin Buildings.Door"],
    ["an enumeration of doubles", ({ items }) => Object.assign(items.Use, { type: "double" }), 'the type "double"'],
    ...[
      ["follows a class", { relationshipName: "Buildings.Door", direction: "Forward" }, "which is no relationship"],
      ["leads up", { relationshipName: "FundoCore.ModelContainsElements", direction: "Up" }, 'the direction "Up"'],
      ["has a class as its type", { type: "PrimitiveProperty", typeName: "Buildings.Door" }, "can't have the type"],
      ["is a struct of texts", { type: "StructProperty", typeName: "string" }, "which is no struct"],
    ].map(([name, props, message]): [string, Change, string] => [
      `a property that ${name}`,
      ({ items }) => items.Wall.properties?.push(Object.assign({ name: "Next", type: "NavigationProperty" }, props)),
      String(message),
    ]),
    [
      "structs that hold each other",
      ({ items }) => {
        const hold = (typeName: string) => [{ name: "Inner", type: "StructProperty", typeName }];
        // The names are crossed on purpose: the first result, Box, is built from "Bag" and so
        // holds a Bag, and Bag holds a Box. Following Box therefore leads back to Box.
        const [Box, Bag] = ["Bag", "Box"].map((name) => ({
          schemaItemType: "StructClass",
          properties: hold(`Buildings.${name}`),
        }));
        Object.assign(items, { Box, Bag });
        // Gives Wall a property of the struct type, so that a stored class would need columns for
        // the endless nesting.
        items.Wall.properties?.push(...hold("Buildings.Box"));
      },
      "Buildings.Box holds itself",
    ],
    [
      "a property of another type than the inherited one",
      ({ items }) => Object.assign(items.Part, { properties: [text("Height")] }),
      "Buildings.Wall.Height has another type",
    ],
    [
      "a property of another type than its mixin has",
      ({ items }) => Object.assign(items.Marked, { properties: [text("Height")] }),
      "Buildings.Wall.Height has another type",
    ],
    ["an alias that is taken", (schema) => Object.assign(schema, { alias: "FUNDO" }), 'alias "FUNDO" of FundoCore'],
  ])("refuses %s and changes nothing", (_, change, message) => {
    const connection = createSchemaFile();
    const schema = buildings();
    change(schema);
    // Counts the classes and the entries of SQLite's own schema table, so that both a left-over
    // class row and a left-over table or index would show.
    const count = () =>
      connection.readRow("SELECT (SELECT count(*) FROM ento_Class),(SELECT count(*) FROM sqlite_schema)");
    const before = count();
    expect(() => importSchemas(connection, [schema])).toThrow(message);
    expect(count()).toEqual(before);
  });
});
