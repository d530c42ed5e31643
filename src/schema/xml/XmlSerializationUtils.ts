import { AbstractSchemaItemType, PrimitiveType, primitiveTypeToString } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { CustomAttribute } from "#schema/json/SchemaProps.ts";
import type { CustomAttributeSet } from "#schema/model/CustomAttributes.ts";
import type { EntoClass } from "#schema/model/classes/EntoClass.ts";
import type { DelayedPromiseWithProps } from "#schema/model/DelayedPromiseWithProps.ts";
import type { PrimitiveOrEnumPropertyBase } from "#schema/model/properties/PrimitiveProperty.ts";
import type { Property } from "#schema/model/properties/Property.ts";
import type { StructProperty } from "#schema/model/properties/StructProperty.ts";
import type { SchemaItem, SchemaItemFilter } from "#schema/model/SchemaItem.ts";
import type { Schema } from "#schema/Schema.ts";
import { readPrimitivePropertyValue } from "./customAttributeValues.ts";
import type { XmlDocument, XmlElement } from "./XmlElement.ts";

const classFilter: SchemaItemFilter<EntoClass> = { schemaItemType: AbstractSchemaItemType.Class };

/** An instance of a custom attribute or struct: values by property name. */
type ValueRecord = Readonly<Record<string, unknown>>;

/** The name by which a schema's XML form refers to an item: "Item" for its own, "alias:Item" for others. */
export function createXmlTypedName(currentSchema: Schema, typeSchema: Schema, typeName: string): string {
  if (currentSchema.schemaKey.matches(typeSchema.schemaKey)) return typeName;
  if (typeSchema.alias === "")
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidSchemaAlias,
      `The schema '${typeSchema.name}' has an invalid alias.`,
    );
  return `${getXmlAlias(currentSchema, typeSchema)}:${typeName}`;
}

/** The alias by which a schema's XML form refers to another schema: that one's name when it has the schema's own alias. */
export function getXmlAlias(currentSchema: Schema, { alias, name }: Schema): string {
  return alias.toLowerCase() === currentSchema.alias.toLowerCase() ? name : alias;
}

/** The typed name of the item that a reference leads to; empty for none. */
export async function createXmlTypedReference(
  currentSchema: Schema,
  reference: DelayedPromiseWithProps<SchemaItem> | undefined,
): Promise<string> {
  const item = await reference;
  return item === undefined ? "" : createXmlTypedName(currentSchema, item.schema, item.name);
}

/** The element that holds the custom attributes of one container. */
export async function createCustomAttributesElement(
  customAttributes: CustomAttributeSet,
  document: XmlDocument,
  schema: Schema,
): Promise<XmlElement> {
  const element = document.createElement("EntoCustomAttributes");
  for (const [fullName, instance] of customAttributes)
    element.appendChild(await writeCustomAttribute(fullName, instance, document, schema));
  return element;
}

/** The element of one custom attribute, with a child per property that has a value, in the order of its class. */
export async function writeCustomAttribute(
  fullName: string,
  instance: CustomAttribute,
  document: XmlDocument,
  schema: Schema,
): Promise<XmlElement> {
  const customAttributeClass = await schema.lookupItem(fullName, classFilter);
  if (customAttributeClass === undefined)
    throw new EntoSchemaError(
      EntoSchemaStatus.ClassNotFound,
      `The class '${fullName}' could not be found in the current schema context.`,
    );
  const [tagName, namespace] = await resolveCustomAttributeNamespace(fullName, schema);
  const element = document.createElement(tagName);
  if (namespace !== undefined) element.setAttribute("xmlns", namespace);
  for (const property of await customAttributeClass.getProperties())
    await writeInstanceProperty(property, instance, element, document);
  return element;
}

/** The tag of a custom attribute, and the schema and version that its class comes from. */
export async function resolveCustomAttributeNamespace(
  fullName: string,
  schema: Schema,
): Promise<[tagName: string, namespace: string | undefined]> {
  const [schemaName, className] = fullName.split(".");
  if (className === undefined) return [fullName, undefined];
  const isOwn = schemaName.toLowerCase() === schema.name.toLowerCase();
  const classSchema = isOwn ? schema : await schema.getReference(schemaName);
  if (classSchema === undefined)
    throw new EntoSchemaError(
      EntoSchemaStatus.UnableToLocateSchema,
      `Unable to resolve the namespace for CustomAttribute '${fullName}' because the referenced schema '${schemaName}' could not be located.`,
    );
  return [className, `${schemaName}.${classSchema.schemaKey.version}`];
}

/** Adds the element of one property, if the record has a value for it. */
export async function writeInstanceProperty(
  property: Property,
  record: ValueRecord,
  parent: XmlElement,
  document: XmlDocument,
): Promise<void> {
  const value = record[property.name];
  if (value === undefined || value === null) return;
  const element = parent.appendChild(document.createElement(property.name));
  if (property.isArray()) await writeArrayProperty(property, asList(value, property), element, document);
  else if (property.isPrimitive()) await writePrimitiveProperty(property, value, element);
  else if (property.isStruct()) await writeStructProperty(property, asRecord(value, property), element, document);
}

/** Fills the element of an array with one child per value, named after the type of the values. */
export async function writeArrayProperty(
  property: Property,
  values: readonly unknown[],
  element: XmlElement,
  document: XmlDocument,
): Promise<void> {
  if (property.isPrimitive()) {
    const tagName = primitiveTypeToString(property.primitiveType);
    for (const value of values)
      await writePrimitiveProperty(property, value, element.appendChild(document.createElement(tagName)));
  } else if (property.isStruct()) {
    for (const value of values) {
      const entry = element.appendChild(document.createElement(property.structClass.name));
      await writeStructProperty(property, asRecord(value, property), entry, document);
    }
  }
}

export async function writePrimitiveProperty(
  property: PrimitiveOrEnumPropertyBase,
  value: unknown,
  element: XmlElement,
): Promise<void> {
  const text = primitiveValueToText(property.primitiveType, value);
  if (text !== undefined) element.textContent = text;
  if (text === undefined || !isReadable(element, property))
    throw invalidValue(property, primitiveTypeToString(property.primitiveType), value);
}

export async function writeStructProperty(
  property: StructProperty,
  record: ValueRecord,
  element: XmlElement,
  document: XmlDocument,
): Promise<void> {
  for (const member of await property.structClass.getProperties())
    await writeInstanceProperty(member, record, element, document);
}

/** Whether a schema with this value can be read again. */
function isReadable(element: XmlElement, { primitiveType, name }: PrimitiveOrEnumPropertyBase): boolean {
  try {
    readPrimitivePropertyValue(element, primitiveType, name);
    return true;
  } catch {
    return false;
  }
}

/** The text that reads back as the same value; `undefined` for a value that is not of the type. */
function primitiveValueToText(type: PrimitiveType, value: unknown): string | undefined {
  switch (type) {
    case PrimitiveType.DateTime: {
      const milliseconds = typeof value === "number" ? value : new Date(value as string | Date).getTime();
      return Number.isFinite(milliseconds) ? String(Math.trunc(milliseconds)) : undefined;
    }
    case PrimitiveType.Point2d:
      return coordinatesToText(value, ["x", "y"]);
    case PrimitiveType.Point3d:
      return coordinatesToText(value, ["x", "y", "z"]);
    default:
      return typeof value === "object" ? undefined : String(value);
  }
}

function coordinatesToText(point: unknown, axes: readonly string[]): string | undefined {
  if (typeof point !== "object" || point === null) return undefined;
  const coordinates = axes.map((axis) => (point as ValueRecord)[axis]);
  return coordinates.every((coordinate) => typeof coordinate === "number") ? coordinates.join(",") : undefined;
}

function asList(value: unknown, property: Property): readonly unknown[] {
  if (!Array.isArray(value)) throw invalidValue(property, "list", value);
  return value;
}

function asRecord(value: unknown, property: Property): ValueRecord {
  if (typeof value !== "object" || value === null || Array.isArray(value))
    throw invalidValue(property, "struct", value);
  return value as ValueRecord;
}

function invalidValue(property: Property, expected: string, value: unknown): EntoSchemaError {
  return new EntoSchemaError(
    EntoSchemaStatus.InvalidType,
    `The value ${JSON.stringify(value)} of the property '${property.fullName}' is not of the type ${expected}.`,
  );
}
