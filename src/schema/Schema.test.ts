/*
 * Checks that schemas read from JSON come back unchanged as JSON and complete as XML, and that
 * names, items and formats that break the rules are refused with the expected text. The tests
 * start from two shared fixtures, `units` and `road`, where `road` refers to `units`. So `units`
 * is read first, and its context is handed on for reading `road`. Each test reads its own schemas,
 * and a test that needs other props spreads a fixture into a new object, which leaves the fixture
 * as it was for the next one.
 */
import { describe, expect, test } from "vitest";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { Format } from "#schema/model/quantities/Format.ts";
import { KindOfQuantity } from "#schema/model/quantities/KindOfQuantity.ts";
import { Phenomenon } from "#schema/model/quantities/Phenomenon.ts";
import { Unit } from "#schema/model/quantities/Unit.ts";
import { UnitSystem } from "#schema/model/quantities/UnitSystem.ts";
import { road, units } from "#schema/testing/roadSchemas.ts";
import { XmlDocument } from "#schema/xml/XmlElement.ts";
import { EntoSchemaStatus } from "./EntoSchemaError.ts";
import { Schema } from "./Schema.ts";
import { EntoSchemaNamespaceUris } from "./SchemaNamespaces.ts";

/** Reads a schema into the context of those that it refers to. */
function createSchema(props: SchemaProps, ...references: Schema[]): Schema {
  // `fromJsonSync` can't wait, so a referenced schema must already be in the context. Only the
  // first reference's context is used; with no reference the schema gets a new, empty one.
  return Schema.fromJsonSync(props, references[0]?.context ?? new SchemaContext());
}

describe("writing a schema", () => {
  test("JSON gives back what was read, keys in order", () => {
    const unitsSchema = createSchema(units);
    expect(JSON.stringify(unitsSchema)).toBe(JSON.stringify(units));
    // Comparing text rather than objects makes the order of keys count, which `toEqual` would
    // ignore.
    expect(JSON.stringify(createSchema(road, unitsSchema))).toBe(JSON.stringify(road));
  });

  test("XML names its own items plainly and others by alias", async () => {
    const document = new XmlDocument();
    // `toXml` only returns the root element, so it has to be set on the document before `toString`
    // can show it.
    document.documentElement = await createSchema(road, createSchema(units)).toXml(document);
    const xml = document.toString();
    // The fragments are matched character for character, so line breaks and indentation inside
    // them count as well.
    for (const part of [
      '<EntoSchema schemaName="Road" alias="r" version="2.0.1" xmlns="https://corvane.com/schemas/EntoXml.3.2" displayLabel="Roads &amp; &quot;more&quot;" description="Lanes and signs">',
      '<EntoSchemaReference name="Units" version="1.0.7" alias="u"/>',
      `<Origin xmlns="Road.2.0.1">
      <where>1.5,-2</where>
      <year>2024</year>
      <tags>
        <string>a</string>
        <string>&lt;b&gt;</string>
      </tags>
    </Origin>`,
      '<KindOfQuantity typeName="LENGTH" persistenceUnit="u:M" presentationUnits="Decimal;Decimal(0);Decimal(2)[u:MM|mm];Decimal[u:M|a;b]" relativeError="1e-7"/>',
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
    // Items are stored under their upper-case name, so "m" finds the item, while the output keeps
    // its own spelling, "M".
    const metre = createSchema(units).getItemSync("m");
    const named = { schema: "Units", name: "M" };
    expect(metre?.toJSON(true)).toMatchObject(named);
    expect(metre?.toJSON(true)).not.toHaveProperty("schemaVersion");
    expect(metre?.toJSON(true, true)).toMatchObject({ ...named, schemaVersion: "1.0.7" });
  });

  test("a schema of a newer specification is not written back", async () => {
    const follow = (version: number) =>
      createSchema({ ...units, $schema: `${EntoSchemaNamespaceUris.SCHEMAURL_JSON_BASE}/${version}/entoschema` });
    const message = "The Schema 'Units' has an unsupported EntoSpecVersion and cannot be serialized.";
    // Both numbers stand for a specification newer than the current one. The check runs before
    // anything is written: `toJSON` throws at once, while the async `toXml` rejects its promise.
    for (const version of [33, 40]) {
      expect(() => follow(version).toJSON()).toThrow(message);
      await expect(follow(version).toXml(new XmlDocument())).rejects.toThrow(message);
    }
    // An older specification is accepted, but `toJSON` puts in the current `$schema` address. The
    // result therefore equals `units` and not the props that were read.
    expect(follow(29).toJSON()).toEqual(units);
  });

  test.each([
    [{ className: "Other.Origin" }, "The class 'Other.Origin' could not be found in the current schema context."],
    [
      { className: "Road.Origin", year: [1] },
      "The value [1] of the property 'Road.Origin.year' is not of the type int.",
    ],
    [
      { className: "Road.Origin", year: "last" },
      `The value "last" of the property 'Road.Origin.year' is not of the type int.`,
    ],
    [{ className: "Road.Origin", where: 1 }, "The value 1 of the property 'Road.Origin.where'"],
    [{ className: "Road.Origin", where: { x: 1 } }, `The value {"x":1} of the property 'Road.Origin.where'`],
    [
      { className: "Road.Origin", tags: "a" },
      `The value "a" of the property 'Road.Origin.tags' is not of the type list.`,
    ],
    [{ className: "Road.Surveyed", on: "soon" }, `The value "soon" of the property 'Road.Surveyed.on'`],
    [{ className: "Road.Surveyed", first: [1] }, "'Road.Surveyed.first' is not of the type struct."],
    [{ className: "Road.Surveyed", first: 1 }, "'Road.Surveyed.first' is not of the type struct."],
    [{ className: "Road.Surveyed", stations: [null] }, "'Road.Surveyed.stations' is not of the type struct."],
  ])("a custom attribute that XML can't hold is refused: %j", async (customAttribute, message) => {
    // Reading stays outside the expectation because it has to succeed even with a faulty custom
    // attribute. The class and its values are checked only when XML is written.
    const schema = createSchema({ ...road, customAttributes: [customAttribute] }, createSchema(units));
    await expect(schema.toXml(new XmlDocument())).rejects.toThrow(message);
  });
});

describe("items of a schema", () => {
  test("a name is taken in every case, and look-ups ask for the kind", () => {
    const schema = createSchema(units);
    // "mm" collides with the existing "MM" because `addItem` compares upper-case names. The
    // message quotes the name as it was given.
    expect(() => schema.addItem(new Unit(schema, "mm"))).toThrow(
      expect.objectContaining({
        errorNumber: EntoSchemaStatus.DuplicateItem,
        message: "The SchemaItem mm cannot be added to the schema Units because it already exists",
      }),
    );
    // "units:M" is split at the colon, and "units" matches the schema's own name in any case. The
    // second look-up does find "M", but it is a unit and not a phenomenon, so the result is
    // `undefined`.
    expect([schema.lookupItemSync("units:M", Unit)?.name, schema.getItemSync("M", Phenomenon)]).toEqual([
      "M",
      undefined,
    ]);
    // A bare name yields an empty schema part. `lookupItemSync` takes that for the schema itself,
    // but `getSchemaItemKey` needs the full name and throws.
    expect(() => schema.getSchemaItemKey("M")).toThrow("Unable to find the referenced SchemaItem M.");
  });

  // An `undefined` message marks props that must be accepted: "UNITS" passes because case doesn't
  // count in the schema name. The version has to agree, so 1.0.8 fails against 1.0.7.
  test.each([
    [{ schema: "UNITS", schemaVersion: "1.0.7" }, undefined],
    [{ schema: "Road" }, "with a different schema name, Road, than the current Schema of this SchemaItem, Units."],
    [{ schemaVersion: "1.0.8" }, "with a different schema version, 1.0.8, than the current Schema version"],
  ])("an item reads %o", (props, message) => {
    const item = new UnitSystem(createSchema(units), "SI2");
    const read = () => item.fromJSONSync(props);
    if (message === undefined) expect(read).not.toThrow();
    else expect(read).toThrow(message);
  });
});

describe("formats", () => {
  const nameUnit = (name: string) => ({ name: `Units.${name}` });
  // The rows also fix the order of the checks. The bad spacer is reported although the unit list
  // is empty too, and five units are reported as too many although "M" occurs twice. Duplicates
  // are found regardless of case, yet a "Ratio" may name the same unit twice.
  test.each([
    [{ type: "Decimal", composite: { spacer: "--", units: [] } }, "invalid 'spacer'"],
    [{ type: "Decimal", composite: { units: [] } }, "It should have 1-4 units."],
    [{ type: "Decimal", composite: { units: ["M", "MM", "TURN", "PER_M"].map(nameUnit) } }, undefined],
    [{ type: "Decimal", composite: { units: ["M", "MM", "TURN", "PER_M", "M"].map(nameUnit) } }, "It should have 1-4"],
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
    // The first format is skipped. If the item were missing, the empty list would leave `zero`
    // undefined and the next line would fail.
    const [, zero, millimetres] = schema.getItemSync("LENGTH", KindOfQuantity)?.presentationFormats ?? [];
    expect([zero.fullName, millimetres.fullName]).toEqual(["Road.Decimal", "Road.Decimal(2)[Units.MM|mm]"]);
    // The `in` test narrows the type. For a format without `getFormatProps` it gives `false`,
    // which doesn't match the object, so the test can't pass by accident. Precision 2 and the unit
    // with its label come from the override's own text, "(2)[Units.MM|mm]".
    expect("getFormatProps" in millimetres && millimetres.getFormatProps()).toMatchObject({
      name: "Road.Decimal(2)[Units.MM|mm]",
      parent: "Road.Decimal",
      type: "Decimal",
      precision: 2,
      composite: { spacer: "", includeZero: false, units: [{ name: "Units.MM", label: "mm" }] },
    });
  });
});
