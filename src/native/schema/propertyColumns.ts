/*
 * Works out which columns a schema property needs in a table, and how their values are stored. The
 * kind of the property picks the branch in columnsOf: arrays give one JSON column, navigation
 * properties an id and perhaps a class id, primitives one column or one for each axis, and structs
 * the columns of their members. Structs call columnsOf again for each member and put their own
 * name in front of what comes back. Nothing is kept between calls: all lookups of classes and
 * enumerations go to the catalog passed in. The storage chosen here is turned into an SQL type by
 * sqlTypeOf.
 */
import type { Storage } from "#native/schema/FileSchemas.ts";
import { PrimitiveType, parsePrimitiveType, SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type {
  EnumerationProps,
  NavigationPropertyProps,
  PrimitivePropertyProps,
  PropertyProps,
} from "#schema/json/SchemaProps.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import type { CatalogClass, SchemaCatalog } from "./SchemaCatalog.ts";
import type { NewColumn } from "./tableChanges.ts";

/** A column that a property wants. */
export interface WantedColumn {
  /** Where its value stands in the instance: "Height", "Origin.X", "Parent.Id", "Address.City". */
  readonly path: string;
  readonly name: string;
  readonly storage: Storage;
  readonly isIndexed?: boolean;
}

/**
 * Keys are in lower case because propertyKindOf lowers the type before it looks it up.
 */
const kinds = new Map<string, PropertyKind>([
  ["primitiveproperty", PropertyKind.Primitive],
  ["structproperty", PropertyKind.Struct],
  ["primitivearrayproperty", PropertyKind.PrimitiveArray],
  ["structarrayproperty", PropertyKind.StructArray],
  ["navigationproperty", PropertyKind.Navigation],
]);

/**
 * A missing type is looked up as an empty string, which has no entry, so it throws just as an
 * unknown one does.
 */
export function propertyKindOf(property: PropertyProps): PropertyKind {
  const kind = kinds.get(property.type?.toLowerCase() ?? "");
  if (kind === undefined)
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidType,
      `The property ${property.name} has the unknown type "${property.type}"`,
    );
  return kind;
}

/** The columns of a property in the order of their parts. Arrays and lists of structs are kept as JSON text. */
export function columnsOf(property: PropertyProps, catalog: SchemaCatalog): WantedColumn[] {
  const { name } = property;
  switch (propertyKindOf(property)) {
    case PropertyKind.PrimitiveArray:
    case PropertyKind.StructArray:
      return [{ path: name, name, storage: "json" }];
    case PropertyKind.Struct:
      // A struct class that the catalog doesn't find gives an empty list, so the property ends up
      // with no columns and no error.
      return structColumns(name, catalog.findClass(property.typeName ?? ""), catalog);
    case PropertyKind.Navigation: {
      const columns: WantedColumn[] = [{ path: `${name}.Id`, name: `${name}Id`, storage: "id", isIndexed: true }];
      // A sealed relationship is the only one that the property can follow.
      const relationship = catalog.findClass((property as NavigationPropertyProps).relationshipName);
      // A relationship that isn't found counts as not sealed, so the class id column is added then
      // too.
      if (relationship?.props.modifier !== "Sealed")
        columns.push({ path: `${name}.RelEntoClassId`, name: `${name}RelClassId`, storage: "classId" });
      return columns;
    }
    case PropertyKind.Primitive:
      return primitiveColumns(property, catalog);
  }
}

function structColumns(name: string, struct: CatalogClass | undefined, catalog: SchemaCatalog): WantedColumn[] {
  if (!struct) return [];
  const members = new Map<string, PropertyProps>();
  // A member defined again further on replaces the earlier one but keeps its place, since a Map
  // doesn't move a key that is set twice.
  for (const item of [...catalog.lineOf(struct)].reverse())
    for (const member of item.props.properties ?? []) members.set(member.name.toLowerCase(), member);
  // Paths are joined by dots and names by underscores: a Point2d member Origin of the property
  // Address gives Address.Origin.X in the column Address_Origin_X. The spread keeps the storage
  // and isIndexed of the member.
  return Array.from(members.values(), (member) =>
    columnsOf(member, catalog).map((column) => ({
      ...column,
      path: `${name}.${column.path}`,
      name: `${name}_${column.name}`,
    })),
  ).flat();
}

function primitiveColumns(property: PrimitivePropertyProps, catalog: SchemaCatalog): WantedColumn[] {
  const { name } = property;
  const axes = { [PrimitiveType.Point2d]: ["X", "Y"], [PrimitiveType.Point3d]: ["X", "Y", "Z"] } as Record<
    number,
    string[]
  >;
  const type = primitiveTypeOf(property, catalog);
  if (type !== undefined && axes[type])
    return axes[type].map((axis) => ({ path: `${name}.${axis}`, name: `${name}_${axis}`, storage: "double" }));
  return [{ path: name, name, storage: storageOf(type, property.extendedTypeName?.toLowerCase()) }];
}

/** The type of single values: of an enumeration, that of its enumerators. */
export function primitiveTypeOf(property: PropertyProps, catalog: SchemaCatalog): PrimitiveType | undefined {
  // Primitive names go first, so an enumeration is looked up only when the name is not one of
  // them.
  const type = parsePrimitiveType(property.typeName ?? "");
  if (type !== undefined) return type;
  const enumeration = catalog.find(property.typeName ?? "");
  if (enumeration?.type !== SchemaItemType.Enumeration) return undefined;
  return parsePrimitiveType((enumeration.props as EnumerationProps).type);
}

function storageOf(type: PrimitiveType | undefined, extendedType: string | undefined): Storage {
  switch (type) {
    case PrimitiveType.Boolean:
      return "boolean";
    case PrimitiveType.Integer:
      return "integer";
    case PrimitiveType.Long:
      return extendedType === "id" ? "id" : "integer";
    case PrimitiveType.Double:
      return "double";
    case PrimitiveType.DateTime:
      return "dateTime";
    case PrimitiveType.Binary:
      return extendedType === "guid" ? "guid" : "binary";
    case PrimitiveType.IGeometry:
      return "geometry";
    // Strings end up here, and so do types that couldn't be resolved and came in as undefined.
    default:
      return "string";
  }
}

/**
 * Several storages share an SQL type, so the storage can't be told from the column type alone: id
 * and boolean are both INT.
 */
const sqlTypes: Readonly<Record<Storage, NewColumn["type"]>> = {
  id: "INT",
  classId: "INT",
  integer: "INT",
  boolean: "INT",
  double: "REAL",
  dateTime: "REAL",
  string: "TEXT",
  json: "TEXT",
  binary: "BLOB",
  guid: "BLOB",
  geometry: "BLOB",
};

export function sqlTypeOf(storage: Storage): NewColumn["type"] {
  return sqlTypes[storage];
}
