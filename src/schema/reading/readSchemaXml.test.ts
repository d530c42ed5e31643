import { describe, expect, test } from "vitest";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { SchemaJsonLocater } from "#schema/locating/SchemaJsonLocater.ts";
import { Schema } from "#schema/Schema.ts";
import { EntoSchemaNamespaceUris } from "#schema/SchemaNamespaces.ts";
import { road, units } from "#schema/testing/roadSchemas.ts";
import { parseXml } from "#schema/xml/parseXml.ts";
import { writeSchemaXml } from "#schema/xml/writeSchemaXml.ts";
import { readSchemaXml } from "./readSchemaXml.ts";
import { XmlParser } from "./XmlParser.ts";

const begin = `<EntoSchema schemaName="S" alias="s" version="1.0.0" xmlns="${EntoSchemaNamespaceUris.SCHEMAURL3_2_XML}">`;
const reference = '<EntoSchemaReference name="Units" version="1.0.7" alias="U"/>';

function createContext(): SchemaContext {
  const context = new SchemaContext();
  context.addLocater(new SchemaJsonLocater((name) => (name === "Units" ? units : undefined)));
  return context;
}

/** Reads a schema with these elements, the first of them on the second line. */
function read(...elements: string[]): Schema {
  return readSchemaXml([begin, ...elements, "</EntoSchema>"].join("\n"), createContext());
}

/** The message, with the place of those that have it as a member. */
function describeFailure(run: () => void): string {
  try {
    run();
  } catch (error) {
    const { message, place } = error as { message: string; place?: string };
    return place === undefined ? message : `${message.trimEnd()} (${place})`;
  }
  return "No failure";
}

describe("what is wrong is said with its place", () => {
  test.each<[elements: string[], message: string]>([
    [['<EntoEntityClass typeName="A">'], "line 3, column"],
    [["<Unit>&lol;</Unit>"], "The XML cannot be read: undefined entity. (line 2, column"],
    [["<a>".repeat(201)], "elements lie in each other more than 200 deep. (line 2, column 600)"],
    [['<Unit displayLabel="Stra\ufffde"/>'], "The XML cannot be read: it has to be saved as UTF-8 (line 2, column 25)"],
    [
      ['<EntoSchemaReference name="Roads" version="1.0.0" alias="r"/>'],
      "Could not locate the referenced schema, Roads.1.0.0, of S (schema S, line 2, column 1)",
    ],
    [
      [reference, '<EntoSchemaReference name="Roads" version="1.0.0"/>'],
      "One of the references is missing the required 'alias' attribute. (schema S, line 3, column 1)",
    ],
    [
      ['<Phenomenon typeName="P" definition="P"/>', '<Phenomenon typeName="p" definition="P"/>'],
      "The SchemaItem p cannot be added to the schema S because it already exists (schema S, line 3, column 1)",
    ],
    [
      ['<KindOfQuantity typeName="K" relativeError="0.1" persistenceUnit="x:M"/>'],
      "No valid schema found for alias x (schema S, line 2, column 1)",
    ],
    [
      [reference, '<KindOfQuantity typeName="K" relativeError="0.1" persistenceUnit="u:FT2"/>'],
      'S.K has the persistenceUnit "Units.FT2" that cannot be found. (schema S, line 3, column 1)',
    ],
    [
      ['<EntoEntityClass typeName="B"><BaseClass>A</BaseClass></EntoEntityClass>'],
      'The EntoClass S.B has a base class ("S.A") that cannot be found. (schema S, line 2, column 1)',
    ],
    [
      [
        '<EntoEntityClass typeName="B"><BaseClass>A</BaseClass>',
        '  <EntoProperty propertyName="p" typeName="colour"/></EntoEntityClass>',
        '<EntoEntityClass typeName="A"/>',
      ],
      "The provided primitive type, S.colour, is not a valid PrimitiveType or Enumeration. (schema S, line 3, column 3)",
    ],
    [
      ['<EntoEntityClass typeName="A"><EntoPropertyX propertyName="p"/></EntoEntityClass>'],
      "The EntoProperty S.A.p has an invalid type. EntoPropertyX is not a valid EntoProperty type. (schema S, line 2, column 31)",
    ],
    [
      ['<EntoRelationshipClass typeName="R"><Source/></EntoRelationshipClass>'],
      "The RelationshipClass S.R is missing the required Target constraint tag. (schema S, line 2, column 1)",
    ],
    [
      ['<EntoCustomAttributes><C xmlns="T.1.0"/></EntoCustomAttributes>'],
      "Custom attribute namespaces must contain a valid 3.2 full schema name in the form <schemaName>.RR.ww.mm. (schema S, line 2, column 23)",
    ],
    [
      ["<EntoCustomAttributes><C/></EntoCustomAttributes>"],
      "The class 'S.C' of a custom attribute could not be found. (schema S, line 2, column 23)",
    ],
    [
      ['<Format typeName="F" type="Decimals"/>'],
      "The Format S.F has an invalid 'type' attribute. (schema S, line 2, column 1)",
    ],
  ])("%s", (elements, message) => {
    expect(describeFailure(() => read(...elements))).toContain(message);
  });

  test("soon, however long an attribute is", () => {
    const blanks = " ".repeat(100_000);
    for (const element of [
      `<EntoEntityClass typeName="a${blanks}b"/>`,
      `<EntoRelationshipClass typeName="R"><Source multiplicity="0${blanks}1"/><Target/></EntoRelationshipClass>`,
      `<KindOfQuantity typeName="K" relativeError="0" persistenceUnit="" presentationUnits="F${";".repeat(100_000)}"/>`,
    ])
      expect(() => read(element)).toThrow(EntoSchemaError);
  });

  test("for every attribute that is missing or unusable, unless it is optional or kept as it is", async () => {
    const xml = await writeSchemaXml(Schema.fromJsonSync(road, createContext()));
    const body = xml.indexOf("<EntoSchemaReference");
    for (const { 0: attribute, 1: name, index } of xml.matchAll(/ (\w+)="[^"]*"/g)) {
      if (index < body || name === "xmlns") continue;
      const readWith = (text: string) =>
        readSchemaXml(xml.slice(0, index) + text + xml.slice(index + attribute.length), createContext());
      const line = xml.slice(0, index).split("\n").length;
      const place = `${name} in line ${line}`;
      expect(
        describeFailure(() => readWith("")),
        place,
      ).toMatch(new RegExp(`^No failure$|'${name}'.* line ${line},`));
      const unusable = ` ${name}="%"`;
      const failure = describeFailure(() => readWith(unusable));
      if (failure === "No failure") expect(await writeSchemaXml(readWith(unusable)), place).toContain(unusable);
      else expect(failure, place).toMatch(new RegExp(`%|'${name}'|presentation format|alias`));
    }
  });

  test("also for a document that is no schema", () => {
    expect(describeFailure(() => readSchemaXml("<html/>", new SchemaContext()))).toBe(
      "The schema is missing the required 'schemaName' attribute. (line 1, column 1)",
    );
  });
});

test("a parser finds items by their very names, and messages name the last one", () => {
  const parser = new XmlParser(parseXml(`${begin}<Phenomenon typeName="P"/></EntoSchema>`));
  expect(parser.findItem("p")).toBeUndefined();
  const [, , item] = parser.findItem("P") ?? [];
  expect(() => item && parser.parsePhenomenon(item)).toThrow(
    "The Phenomenon S.P is missing the required 'definition' attribute.",
  );
});

test("names are relative to the schema, in every case of their alias", () => {
  const schema = read(
    reference,
    '<Format typeName="F" type="Decimal" precision="2"/>',
    '<KindOfQuantity typeName="K" relativeError="1e-3m" persistenceUnit="u:M" presentationUnits="F;S:F(4)[u:MM|mm][U:M]"/>',
    "<EntoEntityClass typeName='A'><BaseClass/><BaseClass>s:M1</BaseClass><BaseClass> M2 </BaseClass></EntoEntityClass>",
    ...["M1", "M2"].map(
      (name) =>
        `<entoentityclass typeName="${name}"><EntoCustomAttributes><IsMixin><AppliesToEntityClass>A</AppliesToEntityClass></IsMixin></EntoCustomAttributes></entoentityclass>`,
    ),
  );
  expect(schema.toJSON().items).toMatchObject({
    K: { relativeError: 1e-3, persistenceUnit: "Units.M", presentationUnits: ["S.F", "S.F(4)[Units.MM|mm][Units.M]"] },
    A: { mixins: ["S.M1", "S.M2"] },
    M1: { schemaItemType: "Mixin", appliesTo: "S.A" },
  });
});

test("older schemas have versions of two numbers", () => {
  const text = `<EntoSchema schemaName="S" alias="s" version="01.05" xmlns="${EntoSchemaNamespaceUris.SCHEMAURL_XML_BASE}.3.1">
    <EntoSchemaReference name="Units" version="01.07" alias="u"/><EntoCustomAttributeClass typeName="C" appliesTo="Any"/>
    <EntoCustomAttributes><C/></EntoCustomAttributes></EntoSchema>`;
  const schema = readSchemaXml(text, createContext());
  expect([String(schema.schemaKey), schema.customAttributes?.has("S.C")]).toEqual(["S.1.0.5", true]);
});

describe("values of custom attributes", () => {
  /** Reads the value of a property of this type from an element with this content. */
  const readValue = (type: string, content: string): unknown => {
    const properties = `<EntoProperty propertyName="Value" typeName="${type}"/><EntoArrayProperty propertyName="List" typeName="${type}"/>`;
    const schema = read(
      `<EntoCustomAttributeClass typeName="Base" appliesTo="Any">${properties}</EntoCustomAttributeClass>`,
      '<EntoCustomAttributeClass typeName="C" appliesTo="Any"><BaseClass>Base</BaseClass></EntoCustomAttributeClass>',
      `<EntoCustomAttributes><C><Other>1</Other>${content}</C></EntoCustomAttributes>`,
    );
    const { className, ...values } = schema.customAttributes?.get("S.C") ?? {};
    return values;
  };

  test.each<[type: string, text: string, value: unknown]>([
    ["boolean", "TRUE", true],
    ["boolean", "2", true],
    ["boolean", "0", false],
    ["int", "12mm", 12],
    ["int", "1.2e1", 12],
    ["long", "9007199254740993", "9007199254740993"],
    ["dateTime", "1715934600000", new Date(1715934600000)],
    ["dateTime", "2024-05-17T08:30:00Z", new Date(1715934600000)],
    ["point2d", "1, -2.5", { x: 1, y: -2.5 }],
    ["string", " <![CDATA[<a>]]> &amp; b", " <a> & b"],
  ])("%s %s", (type, text, value) => {
    // Found in any case and in the base class, and kept under the name of the property, which writers look for.
    expect(readValue(type, `<value>${text}</value>`)).toEqual({ Value: value });
    const name = type === "dateTime" ? "DATETIME" : type;
    expect(readValue(type, `<List><${name}>${text}</${name}><x>1</x></List>`)).toEqual({ List: [value] });
  });

  test.each([
    ["boolean", "-1", "An boolean value was expected."],
    ["int", "1.5", "An integer value was expected."],
    ["int", "Infinity", "An integer value was expected."],
    ["double", "x", "A double value was expected."],
    ["dateTime", "today", "A date in milliseconds was expected."],
    ["point2d", "1,2,3", "A Point 2D value was expected."],
    ["point3d", "1,2,", "A Point 3D value was expected."],
  ])("%s %s is refused", (type, text, message) => {
    expect(() => readValue(type, `<Value>${text}</Value>`)).toThrow(
      expect.objectContaining({ errorNumber: EntoSchemaStatus.InvalidSchemaXML }),
    );
    expect(() => readValue(type, `<Value>${text}</Value>`)).toThrow(
      `Property 'Value' has an invalid property value. ${message}`,
    );
  });
});

test.each([
  ["03.02", { readVersion: 3, writeVersion: 2 }],
  ["3", undefined],
  ["3.2.1", undefined],
])("the namespace of version %s", (version, expected) => {
  expect(XmlParser.parseXmlNamespace(`${EntoSchemaNamespaceUris.SCHEMAURL_XML_BASE}.${version}`)).toEqual(expected);
});
