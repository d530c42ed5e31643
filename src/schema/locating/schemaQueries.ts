import { SchemaItemType } from "#schema/EntoObjects.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";

/** What the type of a property is called in the JSON form, out of the kind in its row, whose table has that alias. */
export function propertyType(alias: string): string {
  return `CASE [${alias}].[Kind]
    WHEN ${PropertyKind.Primitive} THEN 'PrimitiveProperty'
    WHEN ${PropertyKind.Struct} THEN 'StructProperty'
    WHEN ${PropertyKind.PrimitiveArray} THEN 'PrimitiveArrayProperty'
    WHEN ${PropertyKind.StructArray} THEN 'StructArrayProperty'
    WHEN ${PropertyKind.Navigation} THEN 'NavigationProperty'
    ELSE NULL END`;
}

/** The kinds of classes as `EntoClassDef` numbers them. */
const classKinds: readonly SchemaItemType[] = [
  SchemaItemType.EntityClass,
  SchemaItemType.RelationshipClass,
  SchemaItemType.Mixin,
  SchemaItemType.StructClass,
  SchemaItemType.CustomAttributeClass,
];

const properties = `SELECT json_group_array(json(item)) FROM (
  SELECT json_set(p.Json, '$.type', ${propertyType("p")}) item
  FROM meta.EntoPropertyDef p WHERE p.Class.Id=c.EntoInstanceId AND p.Json IS NOT NULL ORDER BY p.Ordinal)`;

/** A class's document with its name. */
const classItem = `json_set(c.Json, '$.name', c.Name, '$.properties', json((${properties})))`;
/** The document of an item that is no class, with its name. */
const otherItem = "json_set(i.Json, '$.name', i.Name)";

/** The items of one kind of the schema `:schemaName`, one a row. */
export function createItemQuery(type: SchemaItemType): string {
  const kind = classKinds.indexOf(type);
  const isWanted = "s.Name=:schemaName AND";
  return kind < 0
    ? `SELECT ${otherItem} item FROM meta.EntoItemDef i JOIN meta.EntoSchemaDef s ON s.EntoInstanceId=i.Schema.Id
        WHERE ${isWanted} i.Type='${type}' AND i.Json IS NOT NULL ORDER BY i.EntoInstanceId`
    : `SELECT ${classItem} item FROM meta.EntoClassDef c JOIN meta.EntoSchemaDef s ON s.EntoInstanceId=c.Schema.Id
        WHERE ${isWanted} c.Kind=${kind} AND c.Json IS NOT NULL ORDER BY c.EntoInstanceId`;
}

export const SchemaStubQueries = {
  /** What is known of each schema without its items. */
  schemaInfoQuery: `SELECT Name name, VersionMajor||'.'||VersionWrite||'.'||VersionMinor version, Alias alias,
    DisplayLabel label, Description description, [References] [references] FROM meta.EntoSchemaDef`,
} as const;

const schemaDocument = "json_set(s.Json, '$.references', json(s.[References]))";

/** The document of the schema `:schemaName`. */
export const FullSchemaQueries = {
  schemaNoItemsQuery: `SELECT ${schemaDocument} [schema] FROM meta.EntoSchemaDef s WHERE s.Name=:schemaName`,
  schemaQuery: `SELECT json_set(${schemaDocument}, '$.items', json((
      SELECT json_group_array(json_object('item', json(item))) FROM (
        SELECT ${classItem} item, c.EntoInstanceId id FROM meta.EntoClassDef c WHERE c.Schema.Id=s.EntoInstanceId AND c.Json IS NOT NULL
        UNION ALL SELECT ${otherItem} item, i.EntoInstanceId id FROM meta.EntoItemDef i WHERE i.Schema.Id=s.EntoInstanceId AND i.Json IS NOT NULL
        ORDER BY id)))) [schema]
    FROM meta.EntoSchemaDef s WHERE s.Name=:schemaName`,
} as const;
