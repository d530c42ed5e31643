/*
 * Checks that the texts and numbers of the schema's types convert in both directions. The
 * primitive types are taken from the enumeration itself, so a new one is covered without a change
 * here.
 */
import { expect, test } from "vitest";
import {
  CustomAttributeContainerType,
  containerTypeToString,
  PrimitiveType,
  PropertyTypeUtils,
  parseCustomAttributeContainerType,
  parsePrimitiveType,
  primitiveTypeToString,
  propertyTypeToString,
} from "./EntoObjects.ts";

test("a primitive type keeps its identity as an array and reads back from its text", () => {
  for (const type of Object.values(PrimitiveType)) {
    const arrayType = PropertyTypeUtils.asArray(type);
    // For example, Binary 0x0101 becomes 0x0105 as an array, and the mask brings back 0x0101.
    expect(PropertyTypeUtils.getPrimitiveType(arrayType)).toBe(type);
    expect([propertyTypeToString(type), propertyTypeToString(arrayType)]).toEqual([
      "PrimitiveProperty",
      "PrimitiveArrayProperty",
    ]);
    expect(parsePrimitiveType(primitiveTypeToString(type).toUpperCase())).toBe(type);
  }
  // "bool" is an extra spelling that is only read. "integer" is unknown because the text of that
  // type is "int".
  expect([parsePrimitiveType("BOOL"), parsePrimitiveType("integer")]).toEqual([PrimitiveType.Boolean, undefined]);
});

test.each([
  ["Any", CustomAttributeContainerType.Any],
  ["ArrayProperty", CustomAttributeContainerType.PrimitiveArrayProperty],
  [
    "AnyClass, Schema, NavigationProperty",
    CustomAttributeContainerType.AnyClass |
      CustomAttributeContainerType.Schema |
      CustomAttributeContainerType.NavigationProperty,
  ],
])("the container types %s there and back", (text, type) => {
  // The third set is 0x21f: the class group is written first, then Schema, then
  // NavigationProperty.
  expect(containerTypeToString(type)).toBe(text);
  expect(parseCustomAttributeContainerType(text.toLowerCase())).toBe(type);
});
