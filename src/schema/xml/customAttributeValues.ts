/*
 * Turns the child elements of a custom attribute or struct into typed values. Each element is
 * paired with a property of the class, and the kind of that property decides how it is read:
 * arrays and structs descend into child elements, primitives end in a parser for their text. A
 * text that doesn't fit throws, which abandons the whole custom attribute rather than one value.
 * The XML writer runs the same primitive parsers over what it has written, so a change to what
 * they accept also changes what can be written.
 */
import { PrimitiveType, primitiveTypeToString } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { CustomAttribute } from "#schema/json/SchemaProps.ts";
import type { EntoClass } from "#schema/model/classes/EntoClass.ts";
import type { Property } from "#schema/model/properties/Property.ts";
import type { XmlElement } from "./XmlElement.ts";

/** Makes a custom attribute from the elements of its values. Those that the class has no property for are left out. */
export function addCAPropertyValues(customAttributeClass: EntoClass, elements: readonly XmlElement[]): CustomAttribute {
  return { className: customAttributeClass.fullName, ...readValues(elements, customAttributeClass) };
}

/** The values of a custom attribute or struct, under the names of their properties. Tags may be in another case. */
function readValues(elements: readonly XmlElement[], entoClass: EntoClass): Record<string, unknown> {
  const values: Record<string, unknown> = {};
  for (const element of elements) {
    const property = entoClass.getPropertySync(element.tagName);
    if (property === undefined) continue;
    const value = readPropertyValue(element, property);
    // The key is the property's own name, not the tag, so spellings in another case end up
    // together. Of repeated elements the last one with a value wins.
    if (value !== undefined) values[property.name] = value;
  }
  return values;
}

function readPropertyValue(element: XmlElement, property: Property): unknown {
  // This has to come first: an array also answers to `isPrimitive` or `isStruct`, which then
  // describe its entries.
  if (property.isArray()) return readArrayPropertyValue(element, property);
  if (property.isPrimitive()) return readPrimitivePropertyValue(element, property.primitiveType, property.name);
  return property.isStruct() ? readValues(element.children, property.structClass) : undefined;
}

function readArrayPropertyValue(element: XmlElement, property: Property): unknown[] | undefined {
  if (property.isPrimitive()) {
    // Entries with another tag are dropped. If none is left, the property still gets an empty
    // list.
    const tag = primitiveTypeToString(property.primitiveType).toLowerCase();
    return element.children
      .filter((entry) => entry.tagName.toLowerCase() === tag)
      .map((entry) => readPrimitivePropertyValue(entry, property.primitiveType, property.name));
  }
  // Entries of structs count whatever their tag is.
  if (property.isStruct()) return element.children.map((entry) => readValues(entry.children, property.structClass));
  return undefined;
}

/** Throws for a text that isn't of the type. */
export function readPrimitivePropertyValue({ textContent }: XmlElement, type: PrimitiveType, name: string): unknown {
  switch (type) {
    case PrimitiveType.Boolean:
      return getBooleanPropertyValue(textContent, name);
    case PrimitiveType.Integer:
      return getIntegerPropertyValue(textContent, name);
    case PrimitiveType.Long:
      return getLongPropertyValue(textContent, name);
    case PrimitiveType.Double:
      return getDoublePropertyValue(textContent, name);
    case PrimitiveType.DateTime:
      return getDatePropertyValue(textContent, name);
    case PrimitiveType.Point2d:
      return getPoint2DPropertyValue(textContent, name);
    case PrimitiveType.Point3d:
      return getPoint3DPropertyValue(textContent, name);
    default:
      // Other types keep their text as it stands, blanks included.
      return textContent;
  }
}

// Numbers may have something behind them, which is passed over.

function getBooleanPropertyValue(text: string, name: string): boolean {
  const lowerCaseText = text.trim().toLowerCase();
  // "1" is true and "0" is false; "-1" and an empty text match neither test and throw.
  const number = Number.parseInt(text, 10);
  if (lowerCaseText === "true" || number > 0) return true;
  if (lowerCaseText === "false" || number === 0) return false;
  throw invalidValue(name, "An boolean value");
}

function getIntegerPropertyValue(text: string, name: string): number {
  // `parseInt` would read "1e3" as 1. This gives 1000, takes "12.0" as 12 and refuses "12.5".
  const value = Number.parseFloat(text);
  if (!Number.isInteger(value)) throw invalidValue(name, "An integer value");
  return value;
}

/** A number that is too large for its last digits to be kept stays text. */
function getLongPropertyValue(text: string, name: string): number | string {
  const value = getIntegerPropertyValue(text, name);
  // "9007199254740993" would be rounded to 9007199254740992, so callers get the string instead.
  return Number.isSafeInteger(value) ? value : text.trim();
}

function getDoublePropertyValue(text: string, name: string): number {
  const value = Number.parseFloat(text);
  // Infinity passes; only a text that doesn't begin with a number is refused.
  if (Number.isNaN(value)) throw invalidValue(name, "A double value");
  return value;
}

/** Reads milliseconds since 1970, and what people write instead: "2024-05-17" or "2024-05-17T08:30:00Z". */
function getDatePropertyValue(text: string, name: string): Date {
  // Without this test `parseInt` would take "2024-05-17" for 2024 milliseconds, two seconds into
  // 1970.
  const isCalendarDate = /^\s*\d{4}-\d\d-\d\d/.test(text);
  const date = new Date(isCalendarDate ? Date.parse(text.trim()) : Number.parseInt(text, 10));
  if (Number.isNaN(date.getTime())) throw invalidValue(name, "A date in milliseconds");
  return date;
}

function getPoint2DPropertyValue(text: string, name: string): { x: number; y: number } {
  const [x, y] = getCoordinates(text, 2, name);
  return { x, y };
}

function getPoint3DPropertyValue(text: string, name: string): { x: number; y: number; z: number } {
  const [x, y, z] = getCoordinates(text, 3, name);
  return { x, y, z };
}

function getCoordinates(text: string, count: number, name: string): number[] {
  const coordinates = text.split(",").map((part) => Number.parseFloat(part));
  // "1,2,3" fails as a 2D point by its count, "1,,3" as a 3D point by its empty part.
  if (coordinates.length !== count || coordinates.some(Number.isNaN))
    throw invalidValue(name, `A Point ${count}D value`);
  return coordinates;
}

/**
 * Returns the error for the caller to throw, so that the compiler sees the path end there.
 * `expected` begins a sentence of the message.
 */
function invalidValue(name: string, expected: string): EntoSchemaError {
  return new EntoSchemaError(
    EntoSchemaStatus.InvalidSchemaXML,
    `Property '${name}' has an invalid property value. ${expected} was expected.`,
  );
}
