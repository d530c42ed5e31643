/*
 * Tests the schema model as a whole: writing JSON and XML, looking up and reading items, and the
 * rules of formats. Two documents, `units` and `road`, supply most of the data, and `road` refers
 * to `units`. `createSchema` fills schemas from them synchronously and step by step, so each test
 * builds fresh ones, with the referenced schema first.
 */
import { describe, expect, test } from "vitest";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { ClassProps, RelationshipClassProps, SchemaItemProps, SchemaProps } from "#schema/json/SchemaProps.ts";
import { XmlDocument } from "#schema/xml/XmlElement.ts";
import { Constant } from "./Constant.ts";
import { CustomAttributeClass } from "./CustomAttributeClass.ts";
import { EntityClass } from "./EntityClass.ts";
import { EntoClass } from "./EntoClass.ts";
import { Enumeration } from "./Enumeration.ts";
import { Format } from "./Format.ts";
import { InvertedUnit } from "./InvertedUnit.ts";
import { KindOfQuantity } from "./KindOfQuantity.ts";
import { Mixin } from "./Mixin.ts";
import { createNavigationPropertySync } from "./NavigationProperty.ts";
import { Phenomenon } from "./Phenomenon.ts";
import { PropertyCategory } from "./PropertyCategory.ts";
import { RelationshipClass } from "./RelationshipClass.ts";
import { Schema } from "./Schema.ts";
import { StructClass } from "./StructClass.ts";
import { Unit } from "./Unit.ts";
import { UnitSystem } from "./UnitSystem.ts";

/**
 * `createSchema` picks from these by their static `schemaItemType`; an item of a type that is not
 * listed makes it throw.
 */
const itemClasses = [
  Constant,
  CustomAttributeClass,
  EntityClass,
  Enumeration,
  Format,
  InvertedUnit,
  KindOfQuantity,
  Mixin,
  Phenomenon,
  PropertyCategory,
  RelationshipClass,
  StructClass,
  Unit,
  UnitSystem,
];

/** Fills a schema from props whose items come after those that they refer to. */
function createSchema(props: SchemaProps, ...references: Schema[]): Schema {
  // A schema with references joins the context of the first one, so that names such as `Units.M`
  // can be found from it. Without any it gets a context to itself.
  const schema = new Schema(references[0]?.context ?? new SchemaContext());
  schema.fromJSONSync(props);
  schema.context.addSchemaSync(schema);
  for (const reference of references) schema.addReferenceSync(reference);
  // Items are made in the order of the document. That is why `Lane` comes before `LaneFollowsLane`
  // in `road`, and that before `Sign`, whose navigation property names it.
  for (const [name, itemProps] of Object.entries(props.items ?? {})) {
    const itemClass = itemClasses.find(({ schemaItemType }) => schemaItemType === itemProps.schemaItemType);
    if (itemClass === undefined) throw new Error(`${name} has no type`);
    const item = new itemClass(schema, name);
    schema.addItem(item);
    // Each class takes its own kind of props, which the cast evens out. It is gone at run time and
    // a plain method call is left, so `this` is still the item; putting the method in a variable
    // first would lose it.
    (item.fromJSONSync as (props: SchemaItemProps) => void)(itemProps);
    if (EntoClass.isEntoClass(item)) addMembers(item, itemProps);
  }
  // Adding an attribute does not look up its class. A wrong class name shows only when XML is
  // written, which a test below relies on.
  for (const customAttribute of props.customAttributes ?? []) schema.addCustomAttribute(customAttribute);
  return schema;
}

/**
 * Creates the properties of a class, then its custom attributes and, for a relationship, both
 * constraints. The class must be in its schema already, with its own props read.
 */
function addMembers(entoClass: EntoClass, props: ClassProps): void {
  for (const { type, name, typeName = "", ...rest } of props.properties ?? []) {
    const { relationshipName, direction } = rest as { relationshipName?: string; direction?: string };
    // The type decides which method creates the property, and whatever is none of the first four
    // is taken for a navigation property. Missing names become empty text here, so the model gets
    // to judge them.
    const property =
      type === "PrimitiveProperty"
        ? entoClass.createPrimitivePropertySync(name, typeName)
        : type === "PrimitiveArrayProperty"
          ? entoClass.createPrimitiveArrayPropertySync(name, typeName)
          : type === "StructProperty"
            ? entoClass.createStructPropertySync(name, typeName)
            : type === "StructArrayProperty"
              ? entoClass.createStructArrayPropertySync(name, typeName)
              : entoClass.addProperty(
                  createNavigationPropertySync(entoClass, name, relationshipName ?? "", direction ?? ""),
                );
    // The property exists with its type by now; this reads the rest, such as `label`, `category`
    // or `minOccurs`. Custom attributes are added separately afterwards.
    property.fromJSONSync({ name, typeName, ...rest });
    for (const customAttribute of rest.customAttributes ?? []) property.addCustomAttribute(customAttribute);
  }
  for (const customAttribute of props.customAttributes ?? []) entoClass.addCustomAttribute(customAttribute);
  if (!RelationshipClass.isRelationshipClass(entoClass)) return;
  const { source, target } = props as RelationshipClassProps;
  entoClass.source.fromJSONSync(source);
  entoClass.target.fromJSONSync(target);
}

/**
 * The JSON test compares text, so the order of keys and the padded version matter here. `MM`
 * spells out its `numerator` of 1 and `offset` of 0, which must come back, while `M` has neither
 * and must not gain them.
 */
const units: SchemaProps = {
  $schema: "https://corvane.com/json_schemas/ento/32/entoschema",
  name: "Units",
  version: "01.00.07",
  alias: "u",
  items: {
    SI: { schemaItemType: "UnitSystem" },
    LENGTH: { schemaItemType: "Phenomenon", definition: "LENGTH" },
    M: { schemaItemType: "Unit", label: "m", phenomenon: "Units.LENGTH", unitSystem: "Units.SI", definition: "M" },
    MM: {
      schemaItemType: "Unit",
      phenomenon: "Units.LENGTH",
      unitSystem: "Units.SI",
      definition: "M",
      numerator: 1,
      denominator: 1000,
      offset: 0,
    },
    PER_M: { schemaItemType: "InvertedUnit", invertsUnit: "Units.M", unitSystem: "Units.SI" },
    HALF: { schemaItemType: "Constant", phenomenon: "Units.LENGTH", definition: "ONE", denominator: 2 },
  } as Record<string, SchemaItemProps>,
};

/**
 * Covers each kind of item that `units` lacks, with values that are easy to lose in writing:
 * quotes and `<b>` that need escaping, an empty `spacer`, `isStrict` as false and an enumerator of
 * value 0. The custom attribute has `year` before `where`, but its class declares `where` first.
 * `LENGTH` is also the name of an item in `units`, so only the schema name tells them apart.
 */
const road: SchemaProps = {
  $schema: "https://corvane.com/json_schemas/ento/32/entoschema",
  name: "Road",
  version: "02.00.01",
  alias: "r",
  label: 'Roads & "more"',
  references: [{ name: "Units", version: "1.0.7" }],
  customAttributes: [{ className: "Road.Origin", year: 2024, where: { x: 1.5, y: -2 }, tags: ["a", "<b>"] }],
  items: {
    Origin: {
      schemaItemType: "CustomAttributeClass",
      properties: [
        { name: "where", type: "PrimitiveProperty", typeName: "point2d" },
        { name: "year", type: "PrimitiveProperty", typeName: "int" },
        { name: "tags", type: "PrimitiveArrayProperty", typeName: "string", minOccurs: 0, maxOccurs: 2147483647 },
      ],
      appliesTo: "Any",
    },
    Shown: { schemaItemType: "PropertyCategory", priority: 3 },
    Decimal: {
      schemaItemType: "Format",
      type: "Decimal",
      precision: 4,
      formatTraits: ["keepSingleZero", "showUnitLabel"],
      composite: { spacer: "", includeZero: true, units: [{ name: "Units.M", label: "m" }] },
    },
    LENGTH: {
      schemaItemType: "KindOfQuantity",
      relativeError: 1e-7,
      persistenceUnit: "Units.M",
      presentationUnits: ["Road.Decimal", "Road.Decimal(0)", "Road.Decimal(2)[Units.MM|mm]"],
    },
    Surface: {
      schemaItemType: "Enumeration",
      type: "int",
      isStrict: false,
      enumerators: [
        { name: "None", value: 0 },
        { name: "Tar", value: 1, label: "Tarmac" },
      ],
    },
    Size: {
      schemaItemType: "StructClass",
      properties: [{ name: "width", type: "PrimitiveProperty", kindOfQuantity: "Road.LENGTH", typeName: "double" }],
    },
    Thing: { schemaItemType: "EntityClass", modifier: "Abstract" },
    Named: { schemaItemType: "Mixin", appliesTo: "Road.Thing" },
    Lane: {
      schemaItemType: "EntityClass",
      properties: [
        {
          name: "size",
          type: "StructProperty",
          label: "Size",
          isReadOnly: true,
          category: "Road.Shown",
          typeName: "Road.Size",
        },
        { name: "surfaces", type: "PrimitiveArrayProperty", typeName: "Road.Surface", minOccurs: 1, maxOccurs: 3 },
      ],
      mixins: ["Road.Named"],
    },
    LaneFollowsLane: {
      schemaItemType: "RelationshipClass",
      modifier: "None",
      strength: "Holding",
      strengthDirection: "Backward",
      source: { multiplicity: "(0..1)", roleLabel: "before", polymorphic: true, constraintClasses: ["Road.Lane"] },
      target: { multiplicity: "(0..*)", polymorphic: false, constraintClasses: ["Road.Lane"] },
    },
    Sign: {
      schemaItemType: "EntityClass",
      baseClass: "Road.Thing",
      properties: [
        {
          name: "lane",
          type: "NavigationProperty",
          relationshipName: "Road.LaneFollowsLane",
          direction: "Forward",
        },
      ],
    },
  } as Record<string, SchemaItemProps>,
};

describe("writing a schema", () => {
  // Comparing the strings also catches keys in the wrong order, which comparing objects would let
  // pass.
  test("JSON gives back what was read, keys in order", () => {
    const unitsSchema = createSchema(units);
    expect(JSON.stringify(unitsSchema)).toBe(JSON.stringify(units));
    // `unitsSchema` is used again as the reference, so both schemas live in one context.
    expect(JSON.stringify(createSchema(road, unitsSchema))).toBe(JSON.stringify(road));
  });

  test("XML names its own items plainly and others by alias", async () => {
    const document = new XmlDocument();
    document.documentElement = await createSchema(road, createSchema(units)).toXml(document);
    const xml = document.toString();
    // Each part must occur exactly, line breaks and indentation included. The version 02.00.01
    // loses its padding, both in the attribute and in the namespace of `Origin`. The attribute's
    // values follow the order of the class's properties, so `where` precedes `year`, and the point
    // becomes `1.5,-2`. Names from `Units` carry the alias, as in `u:M`.
    for (const part of [
      '<EntoSchema schemaName="Road" alias="r" version="2.0.1" xmlns="https://corvane.com/schemas/EntoXml.3.2" displayLabel="Roads &amp; &quot;more&quot;">',
      '<EntoSchemaReference name="Units" version="1.0.7" alias="u"/>',
      `<Origin xmlns="Road.2.0.1">
      <where>1.5,-2</where>
      <year>2024</year>
      <tags>
        <string>a</string>
        <string>&lt;b&gt;</string>
      </tags>
    </Origin>`,
      '<KindOfQuantity typeName="LENGTH" persistenceUnit="u:M" presentationUnits="Decimal;Decimal(0);Decimal(2)[u:MM|mm]" relativeError="1e-7"/>',
      `<EntoEntityClass typeName="Named" modifier="None">
    <EntoCustomAttributes>
      <IsMixin>
        <AppliesToEntityClass>Thing</AppliesToEntityClass>`,
      // Without a base class the first element stays empty, so that the mixin is not taken for it.
      `<BaseClass/>
    <BaseClass>Named</BaseClass>`,
      '<EntoArrayProperty propertyName="surfaces" typeName="Surface" minOccurs="1" maxOccurs="3"/>',
      '<EntoNavigationProperty propertyName="lane" relationshipName="LaneFollowsLane" direction="Forward"/>',
    ])
      expect(xml).toContain(part);
  });

  test("an item alone says which one it is", () => {
    // The item is called `M`; asking for "m" shows that look-ups ignore case, and the JSON gives
    // the name as it was declared.
    const metre = createSchema(units).getItemSync("m");
    const named = { schema: "Units", name: "M" };
    expect(metre?.toJSON(true)).toMatchObject(named);
    // The version needs the second argument as well; the first alone adds just the schema's and
    // the item's name.
    expect(metre?.toJSON(true)).not.toHaveProperty("schemaVersion");
    expect(metre?.toJSON(true, true)).toMatchObject({ ...named, schemaVersion: "1.0.7" });
  });

  test("a schema of a newer specification is not written back", async () => {
    // Reading such a schema works, and only writing it is refused. `toJSON` throws at once and so
    // needs the wrapping function, while `toXml` rejects its promise.
    const schema = createSchema({ ...units, originalEntoSpecMajorVersion: 3, originalEntoSpecMinorVersion: 3 });
    const message = "The Schema 'Units' has an unsupported EntoSpecVersion and cannot be serialized.";
    expect(() => schema.toJSON()).toThrow(message);
    await expect(schema.toXml(new XmlDocument())).rejects.toThrow(message);
  });

  // The first row names a class that no schema in the context has. In the second the class exists,
  // but `year` is an int and gets a list.
  test.each([
    ["Other.Origin", "The class 'Other.Origin' could not be found in the current schema context."],
    ["Road.Origin", "The value [1] of the property 'Road.Origin.year' is not of the type int."],
  ])("a custom attribute of %s that XML can't hold is refused", async (className, message) => {
    const schema = createSchema({ ...road, customAttributes: [{ className, year: [1] }] }, createSchema(units));
    await expect(schema.toXml(new XmlDocument())).rejects.toThrow(message);
  });
});

describe("items of a schema", () => {
  test("a name is taken in every case, and look-ups ask for the kind", () => {
    const schema = createSchema(units);
    // `MM` is there already, so `mm` is a duplicate. The message repeats the name as it was
    // offered.
    expect(() => schema.addItem(new Unit(schema, "mm"))).toThrow(
      expect.objectContaining({
        errorNumber: EntoSchemaStatus.DuplicateItem,
        message: "The SchemaItem mm cannot be added to the schema Units because it already exists",
      }),
    );
    // "units:M" shows that a colon may separate the names and that the schema's case does not
    // matter. `M` does exist, but as a unit, so asking for a phenomenon of that name gives
    // `undefined`.
    expect([schema.lookupItemSync("units:M", Unit)?.name, schema.getItemSync("M", Phenomenon)]).toEqual([
      "M",
      undefined,
    ]);
    // Unlike `getItemSync`, this needs the schema in the name and refuses the bare `M`, even
    // though the schema has it.
    expect(() => schema.getSchemaItemKey("M")).toThrow("Unable to find the referenced SchemaItem M.");
  });

  // A row without a message must be read without an error. `UNITS` passes since case does not
  // count, and 1.0.7 equals the document's 01.00.07.
  test.each([
    [{ schema: "UNITS", schemaVersion: "1.0.7" }, undefined],
    [{ schema: "Road" }, "with a different schema name, Road, than the current Schema of this SchemaItem, Units."],
    [{ schemaVersion: "1.0.8" }, "with a different schema version, 1.0.8, than the current Schema version"],
  ])("an item reads %o", (props, message) => {
    // The item is never added to the schema; knowing its schema is enough for these checks.
    const item = new UnitSystem(createSchema(units), "SI2");
    const read = () => item.fromJSONSync(props);
    if (message === undefined) expect(read).not.toThrow();
    else expect(read).toThrow(message);
  });
});

describe("formats", () => {
  // The rule on duplicate units depends on the type: `Units.M` twice fails for a decimal format,
  // even in another case, but is fine for a ratio. The spacer `--` fails, whereas the empty one in
  // `road` is accepted.
  test.each([
    [{ type: "Decimal", composite: { spacer: "--", units: [] } }, "invalid 'spacer'"],
    [{ type: "Decimal", composite: { units: [] } }, "It should have 1-4 units."],
    [{ type: "Ratio" }, "is 'Ratio' type and must have 'composite' units."],
    [
      { type: "Decimal", composite: { units: [{ name: "Units.M" }, { name: "Units.m" }] } },
      "duplicate units, 'Units.m'",
    ],
    [{ type: "Ratio", composite: { units: [{ name: "Units.M" }, { name: "Units.M" }] } }, undefined],
  ])("%o", (props, message) => {
    const read = () => new Format(createSchema(units), "F").fromJSONSync(props);
    if (message === undefined) expect(read).not.toThrow();
    else expect(read).toThrow(message);
  });

  test("an override has a name of its own and gives the parent's settings with its changes", () => {
    const schema = createSchema(road, createSchema(units));
    // The formats come in the order of `presentationUnits`; the first, the plain `Road.Decimal`,
    // is skipped.
    const [, zero, millimetres] = schema.getItemSync("LENGTH", KindOfQuantity)?.presentationFormats ?? [];
    expect([zero.fullName, millimetres.fullName]).toEqual(["Road.Decimal", "Road.Decimal(2)[Units.MM|mm]"]);
    // Only an override has `getFormatProps`, and the `in` test narrows the type to it; for a plain
    // format the expression is false and the match fails. The precision 2 replaces the parent's 4
    // and `MM` replaces `M`, while the type and the empty spacer come from the parent.
    expect("getFormatProps" in millimetres && millimetres.getFormatProps()).toMatchObject({
      name: "Road.Decimal(2)[Units.MM|mm]",
      parent: "Road.Decimal",
      type: "Decimal",
      precision: 2,
      composite: { spacer: "", units: [{ name: "Units.MM", label: "mm" }] },
    });
  });
});
