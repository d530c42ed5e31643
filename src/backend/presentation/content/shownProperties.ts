import { PrimitiveType } from "#schema/EntoObjects.ts";
import {
  SchemaViewPrimitiveArrayProperty,
  SchemaViewPrimitiveProperty,
  type SchemaViewProperty,
  type SchemaViewStructArrayProperty,
  type SchemaViewStructProperty,
} from "#schema/view/SchemaViewProperty.ts";

export type StructHolder = SchemaViewStructProperty | SchemaViewStructArrayProperty;

/** Geometry, JSON, and bytes that are no GUID mean nothing to people. */
export function isForPeople(property: SchemaViewProperty): boolean {
  if (property.isHidden) return false;
  if (!(property instanceof SchemaViewPrimitiveProperty || property instanceof SchemaViewPrimitiveArrayProperty))
    return true;
  const { primitiveType, extendedTypeName } = property;
  if (primitiveType === PrimitiveType.Binary) return extendedTypeName === "Guid";
  return primitiveType !== PrimitiveType.IGeometry && extendedTypeName !== "Json";
}

/** The members of a struct that are for people. */
export function getShownMembers({ structClass }: StructHolder): SchemaViewProperty[] {
  return (structClass?.getProperties() ?? []).filter(isForPeople);
}
