/*
 * Turns the value of an array property into JSON text after checking every member against its type
 * in the schema. The checks descend through lists, records and single values, and extend the name
 * on the way, so that an error points at the exact spot. They throw or return nothing; the value
 * itself is not converted by them.
 */
import { Base64EncodedString } from "#common/Base64EncodedString.ts";
import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import { hasOnlyNumbers } from "#native/geometry/hasOnlyNumbers.ts";
import type { PropertyModel, Storage } from "#native/schema/FileSchemas.ts";
import { PrimitiveType, parsePrimitiveType } from "#schema/EntoObjects.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import { toColumnValue, unfit, writePoint } from "./columnValues.ts";

/** The JSON text of a list, once each member fits the type that the property says. Bytes are written as base64. */
export function toListText(name: string, property: PropertyModel, value: unknown): string {
  // The check has to come first, because JSON.stringify would silently write NaN as null.
  checkList(name, property, value);
  return JSON.stringify(value, Base64EncodedString.replacer);
}

function checkList(name: string, property: PropertyModel, value: unknown): void {
  if (!Array.isArray(value)) throw unfit(name, value, "a list");
  // With the name "owners", the value [{ city: 5 }] goes through checkStruct as "owners[0]" and
  // fails in checkPrimitive as "owners[0].city".
  const check = property.kind === PropertyKind.StructArray ? checkStruct : checkPrimitive;
  for (const [i, item] of value.entries())
    if (item !== null && item !== undefined) check(`${name}[${i}]`, property, item);
}

function checkStruct(name: string, { members = [] }: PropertyModel, value: unknown): void {
  if (typeof value !== "object" || value === null || Array.isArray(value)) throw unfit(name, value, "a record");
  for (const member of members) {
    const key = EntoJsNames.toJsName(member.name);
    // The JavaScript spelling wins over the schema's own. Members that the schema doesn't know are
    // not looked at.
    const item: unknown = Reflect.get(value, key) ?? Reflect.get(value, member.name);
    if (item === null || item === undefined) continue;
    if (member.kind === PropertyKind.Struct) checkStruct(`${name}.${key}`, member, item);
    else if (member.kind === PropertyKind.Primitive) checkPrimitive(`${name}.${key}`, member, item);
    else checkList(`${name}.${key}`, member, item);
  }
}

const storages = new Map<PrimitiveType | undefined, Storage>([
  [PrimitiveType.Boolean, "boolean"],
  [PrimitiveType.Integer, "integer"],
  [PrimitiveType.Long, "integer"],
  [PrimitiveType.Double, "double"],
  [PrimitiveType.DateTime, "dateTime"],
  [PrimitiveType.String, "string"],
  [PrimitiveType.Binary, "binary"],
]);

/**
 * The writers of columns are called only for the errors they throw: the points go to a throwaway
 * array, and the result of toColumnValue is dropped. Types without an entry in storages are tested
 * for finite numbers.
 */
function checkPrimitive(name: string, { typeName, extendedTypeName }: PropertyModel, value: unknown): void {
  const type = parsePrimitiveType(typeName);
  if (type === PrimitiveType.Point2d) writePoint(name, value, 2, [], 0);
  else if (type === PrimitiveType.Point3d) writePoint(name, value, 3, [], 0);
  else if (type === undefined) {
    // An enumeration, by the text or number of the enumerator.
    if (typeof value !== "string" && !Number.isInteger(value)) throw unfit(name, value, "an enumerator");
  } else {
    const extendedType = extendedTypeName?.toLowerCase();
    const storage = extendedType === "id" || extendedType === "guid" ? extendedType : storages.get(type);
    if (storage) toColumnValue(name, storage, value);
    else if (!hasOnlyNumbers(value)) throw unfit(name, value, "geometry with finite coordinates");
  }
}
