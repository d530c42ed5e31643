/*
 * Checks the clean-up of queried items through `SchemaParser.parse`, one item for each row of the
 * table. A row holds a title, the item as a query gives it, and what should be left besides its
 * type.
 */
import { expect, test } from "vitest";
import { CustomAttributeContainerType } from "#schema/EntoObjects.ts";
import type { SchemaItemProps } from "#schema/json/SchemaProps.ts";
import { SchemaParser } from "./SchemaParser.ts";

const mark = { className: "Marks.Mark" };

test.each([
  ["no properties", { schemaItemType: "EntityClass", properties: [] }, {}],
  [
    "properties without custom attributes",
    { schemaItemType: "StructClass", properties: [{ customAttributes: [] }, { customAttributes: [mark] }] },
    { properties: [{}, { customAttributes: [mark] }] },
  ],
  ["a mixin without custom attributes", { schemaItemType: "Mixin", customAttributes: null }, {}],
  [
    "constraints without custom attributes",
    { schemaItemType: "RelationshipClass", source: { customAttributes: [] }, target: { customAttributes: [mark] } },
    { source: {}, target: { customAttributes: [mark] } },
  ],
  ["no containers", { schemaItemType: "CustomAttributeClass", appliesTo: 0 }, { appliesTo: "Any" }],
  [
    "containers by number",
    { schemaItemType: "CustomAttributeClass", appliesTo: CustomAttributeContainerType.AnyClass },
    { appliesTo: "AnyClass" },
  ],
  ["containers by text", { schemaItemType: "CustomAttributeClass", appliesTo: "Schema" }, { appliesTo: "Schema" }],
])("the form of an item is made right: %s", (_, item: SchemaItemProps, expected) => {
  const { schemaItemType } = item;
  const schema = { name: "Road", alias: "r", version: "1.0.0" };
  // The name is added here and not in the rows, since parsing moves it: `Lane` goes from a field
  // of the list's item to the key in `items`.
  const parsed = SchemaParser.parse({ ...schema, items: [{ ...item, name: "Lane" }] });
  // `toStrictEqual` tells a missing key from one that is `undefined`, so emptied lists must really
  // be deleted.
  expect(parsed).toStrictEqual({ ...schema, items: { Lane: { schemaItemType, ...expected } } });
});
