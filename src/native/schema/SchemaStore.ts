/*
 * Writes schema documents into the `ento_*` tables and deletes the rows of what they no longer
 * contain. `store` first writes the rows of schemas, classes and other items, and only then the
 * bases, properties and custom attributes, because these need the ids of classes that may belong
 * to a later schema. Existing rows are looked up and updated in place, which is how ids outlive an
 * import. `classIds` and `lastItemId` are read from the file once, in the constructor, and from
 * then on follow just the writes of this object.
 */
import type { ClassKind } from "#native/schema/FileSchemas.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { CustomAttributeContainerType, parseClassModifier, SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type {
  CustomAttribute,
  EntityClassProps,
  NavigationPropertyProps,
  PrimitivePropertyProps,
  PropertyProps,
  RelationshipClassProps,
  SchemaProps,
} from "#schema/json/SchemaProps.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import { propertyKindOf } from "./propertyColumns.ts";
import { type CatalogClass, type CatalogItem, isClass, type SchemaCatalog } from "./SchemaCatalog.ts";

/** The kinds of classes as `ento_Class` numbers them. */
export const classKinds: readonly ClassKind[] = ["Entity", "Relationship", "Mixin", "Struct", "CustomAttribute"];

/** The kinds of classes, as documents name them. */
export const classTypes: readonly SchemaItemType[] = [
  SchemaItemType.EntityClass,
  SchemaItemType.RelationshipClass,
  SchemaItemType.Mixin,
  SchemaItemType.StructClass,
  SchemaItemType.CustomAttributeClass,
];
/**
 * Runs parallel to `classTypes`: the index of a type there finds its container here. Mixins have
 * no container type of their own in this list and count as entity classes.
 */
const classContainers = [
  CustomAttributeContainerType.EntityClass,
  CustomAttributeContainerType.RelationshipClass,
  CustomAttributeContainerType.EntityClass,
  CustomAttributeContainerType.StructClass,
  CustomAttributeContainerType.CustomAttributeClass,
];
/**
 * Properties get their ids apart from classes, so the same number can belong to one of each. The
 * container type is what keeps their custom attributes separate.
 */
const propertyContainers = {
  [PropertyKind.Primitive]: CustomAttributeContainerType.PrimitiveProperty,
  [PropertyKind.Struct]: CustomAttributeContainerType.StructProperty,
  [PropertyKind.PrimitiveArray]: CustomAttributeContainerType.PrimitiveArrayProperty,
  [PropertyKind.StructArray]: CustomAttributeContainerType.StructArrayProperty,
  [PropertyKind.Navigation]: CustomAttributeContainerType.NavigationProperty,
};

/**
 * Source first, then target. Both are stored under the id of the relationship class, so only the
 * container type tells them apart.
 */
const constraintContainers = [
  CustomAttributeContainerType.SourceRelationshipConstraint,
  CustomAttributeContainerType.TargetRelationshipConstraint,
] as const;

/** Keeps schema documents as rows of the `ento_*` tables. What is there already keeps its id. */
export class SchemaStore {
  /** The ids of all classes by full name in lower case. */
  readonly classIds = new Map<string, number>();
  private readonly connection: SqliteConnection;
  private readonly catalog: SchemaCatalog;
  /**
   * Classes and other items draw on this one counter, so a new id is free in `ento_Class` as well
   * as in `ento_Item`.
   */
  private lastItemId = 0;

  constructor(connection: SqliteConnection, catalog: SchemaCatalog) {
    this.connection = connection;
    this.catalog = catalog;
    const rows = connection.readRows(
      "SELECT s.Name||'.'||c.Name, c.Id FROM ento_Class c JOIN ento_Schema s ON s.Id=c.SchemaId",
    );
    for (const [name, id] of rows) this.classIds.set(String(name).toLowerCase(), Number(id));
    // In SQLite, `max` of several values is NULL as soon as one of them is, hence the inner
    // `coalesce` for an empty table. With classes up to 12 and items up to 15 this gives 15, and
    // the next id is 16. With both tables empty the first id is 1.
    this.lastItemId = this.readNumber(
      "SELECT max(coalesce((SELECT max(Id) FROM ento_Class),0), coalesce((SELECT max(Id) FROM ento_Item),0))",
    );
  }

  /** The highest id that a class or another item has. */
  get lastId(): number {
    return this.lastItemId;
  }

  /** Writes the schemas, which are in the catalog, each after those that it refers to. */
  store(schemas: readonly SchemaProps[]): void {
    // All classes get their ids first: classes, relationships and custom attributes refer to each other freely.
    for (const schema of schemas) this.storeSchemaRow(schema);
    // A base class, mixin or custom attribute may be in any of the schemas. Its id is in
    // `classIds` by now; if it isn't, `classId` throws.
    for (const schema of schemas)
      for (const item of this.catalog.itemsOf(schema.name)) if (isClass(item)) this.storeClassProperties(item);
    for (const schema of schemas) {
      const container = CustomAttributeContainerType.Schema;
      this.storeCustomAttributes(container, this.schemaId(schema.name), schema.customAttributes);
    }
  }

  /**
   * Needs the rows of the schemas that this one refers to, since `schemaId` gives 0 for a name
   * without a row.
   */
  private storeSchemaRow(schema: SchemaProps): void {
    // Items and references have tables of their own, so the stored JSON leaves them out.
    const { items: _, references, ...document } = schema;
    const { read, write, minor } = EntoVersion.fromString(schema.version);
    this.connection.write(
      `INSERT INTO ento_Schema(Name,Alias,VersionMajor,VersionWrite,VersionMinor,DisplayLabel,Description,Json)
        VALUES(?1,?2,?3,?4,?5,?6,?7,?8) ON CONFLICT(Name) DO UPDATE SET Alias=?2,VersionMajor=?3,VersionWrite=?4,
        VersionMinor=?5,DisplayLabel=?6,Description=?7,Json=?8`,
      schema.name,
      schema.alias,
      read,
      write,
      minor,
      schema.label ?? null,
      schema.description ?? null,
      JSON.stringify(document),
    );
    // Asked for by name, because an upsert that ends in an update doesn't set the last inserted
    // rowid.
    const id = this.schemaId(schema.name);
    // Clearing the old references first also drops those that the new document no longer has.
    this.connection.write("DELETE FROM ento_SchemaReference WHERE SchemaId=?", id);
    for (const { name } of references ?? [])
      this.connection.write("INSERT OR IGNORE INTO ento_SchemaReference VALUES(?,?)", id, this.schemaId(name));
    this.removeMissingItems(id, schema);
    for (const item of this.catalog.itemsOf(schema.name)) {
      if (isClass(item)) this.storeClass(id, item);
      else this.storeItem(id, item);
    }
  }

  private removeMissingItems(schemaId: number, schema: SchemaProps): void {
    // Goes to SQLite as a single parameter, which `json_each` turns into rows. For a schema
    // without items it is `[]`, so no name is in it and whatever the schema had is removed.
    const names = JSON.stringify(Object.keys(schema.items ?? {}).map((name) => name.toLowerCase()));
    const isGone = "SchemaId=? AND lower(Name) NOT IN (SELECT value FROM json_each(?))";
    for (const [id, name] of this.connection.readRows(
      `SELECT Id,Name FROM ento_Class WHERE ${isGone}`,
      schemaId,
      names,
    )) {
      removeClass(this.connection, Number(id));
      // Otherwise `classId` would still give out the id of the deleted row.
      this.classIds.delete(`${schema.name}.${name}`.toLowerCase());
    }
    this.connection.write(`DELETE FROM ento_Item WHERE ${isGone}`, schemaId, names);
  }

  /** Removes a property and its place in the tables, for derived classes too: they may have it through a mixin. */
  private forgetProperty(classId: number, id: number, name: string): void {
    removeProperty(this.connection, id);
    // For "size", the first condition finds the path "size" and the second finds those below it,
    // such as "size.x". The dot in the comparison keeps "sizes" out. Derived classes come from
    // `ento_cache_ClassHierarchy`, which is only read here.
    this.connection.write(
      `DELETE FROM ento_Map WHERE (Path=?1 OR substr(Path,1,length(?1)+1)=?1||'.' COLLATE NOCASE)
        AND ClassId IN (SELECT ClassId FROM ento_cache_ClassHierarchy WHERE BaseClassId=?2)`,
      name,
      classId,
    );
  }

  private storeClass(schemaId: number, item: CatalogClass): void {
    const { properties: _, ...document } = item.props;
    const key = item.fullName.toLowerCase();
    // A known class keeps its id, so rows that refer to it stay right. The map has to learn a new
    // id at once, because the later passes look it up there.
    const id = this.classIds.get(key) ?? ++this.lastItemId;
    this.classIds.set(key, id);
    // On a conflict, `SchemaId` and `Kind` stay as they were. `Kind` is the index of the type in
    // `classTypes`, for example 2 for a mixin.
    this.connection.write(
      `INSERT INTO ento_Class(Id,SchemaId,Name,Kind,Modifier,DisplayLabel,Description,Json) VALUES(?1,?2,?3,?4,?5,?6,?7,?8)
        ON CONFLICT(Id) DO UPDATE SET Name=?3,Modifier=?5,DisplayLabel=?6,Description=?7,Json=?8`,
      id,
      schemaId,
      item.name,
      classTypes.indexOf(item.type),
      parseClassModifier(item.props.modifier ?? "None") ?? 0,
      item.props.label ?? null,
      item.props.description ?? null,
      JSON.stringify(document),
    );
  }

  private storeItem(schemaId: number, item: CatalogItem): void {
    const known = this.connection.readRow("SELECT Id FROM ento_Item WHERE SchemaId=? AND Name=?", schemaId, item.name);
    this.connection.write(
      `INSERT INTO ento_Item(Id,SchemaId,Type,Name,DisplayLabel,Json) VALUES(?1,?2,?3,?4,?5,?6)
        ON CONFLICT(Id) DO UPDATE SET Type=?3,Name=?4,DisplayLabel=?5,Json=?6`,
      known ? Number(known[0]) : ++this.lastItemId,
      schemaId,
      item.type,
      item.name,
      item.props.label ?? null,
      JSON.stringify(item.props),
    );
  }

  private storeClassProperties(item: CatalogClass): void {
    const { connection } = this;
    const classId = this.classId(item.fullName);
    const { baseClass, properties = [], customAttributes } = item.props;
    // The base class has ordinal 0 and mixins start at 1. Without a base class the `undefined`
    // keeps its place and is skipped below, so two mixins still get 1 and 2.
    const bases = [baseClass, ...((item.props as EntityClassProps).mixins ?? [])];
    connection.write("DELETE FROM ento_ClassBase WHERE ClassId=?", classId);
    for (const [ordinal, name] of bases.entries())
      if (name !== undefined)
        connection.write("INSERT INTO ento_ClassBase VALUES(?,?,?)", classId, ordinal, this.classId(name));

    // Names are compared in lower case: a property that changes from "Width" to "width" keeps its
    // id and just gets the new name.
    const names = new Set(properties.map(({ name }) => name.toLowerCase()));
    const known = new Map<string, number>();
    for (const [id, name] of connection.readRows("SELECT Id,Name FROM ento_Property WHERE ClassId=?", classId)) {
      const key = String(name).toLowerCase();
      if (names.has(key)) known.set(key, Number(id));
      else this.forgetProperty(classId, Number(id), key);
    }
    for (const [ordinal, property] of properties.entries())
      this.storeProperty(classId, ordinal, property, known.get(property.name.toLowerCase()));

    // Has to come after the first pass of `store`, as the custom attributes name their classes.
    this.storeCustomAttributes(classContainers[classTypes.indexOf(item.type)], classId, customAttributes);
    if (item.type !== SchemaItemType.RelationshipClass) return;
    const { source, target } = item.props as RelationshipClassProps;
    this.storeCustomAttributes(constraintContainers[0], classId, source.customAttributes);
    this.storeCustomAttributes(constraintContainers[1], classId, target.customAttributes);
  }

  /**
   * Updates the property with `knownId`, or inserts a new one when that is `undefined`: the NULL
   * id then makes SQLite choose one. `TypeName` holds the relationship for a navigation property,
   * and the type for the other kinds.
   */
  private storeProperty(classId: number, ordinal: number, property: PropertyProps, knownId: number | undefined): void {
    const kind = propertyKindOf(property);
    const { lastInsertRowid } = this.connection.write(
      `INSERT INTO ento_Property(Id,ClassId,Ordinal,Name,Kind,TypeName,ExtendedTypeName,DisplayLabel,Json)
        VALUES(?1,?2,?3,?4,?5,?6,?7,?8,?9) ON CONFLICT(Id) DO UPDATE SET Ordinal=?3,Name=?4,Kind=?5,TypeName=?6,
        ExtendedTypeName=?7,DisplayLabel=?8,Json=?9`,
      knownId ?? null,
      classId,
      ordinal,
      property.name,
      kind,
      (kind === PropertyKind.Navigation ? (property as NavigationPropertyProps).relationshipName : property.typeName) ??
        null,
      (property as PrimitivePropertyProps).extendedTypeName ?? null,
      property.label ?? null,
      JSON.stringify(property),
    );
    // The rowid is meaningful only after an insert, so a known id goes first.
    const id = knownId ?? Number(lastInsertRowid);
    this.storeCustomAttributes(propertyContainers[kind], id, property.customAttributes);
  }

  private storeCustomAttributes(container: number, containerId: number, customAttributes?: CustomAttribute[]): void {
    // Runs even when there are no custom attributes, so that those of an earlier import go away.
    removeAttributes(this.connection, container, containerId);
    for (const [ordinal, instance] of (customAttributes ?? []).entries())
      this.connection.write(
        "INSERT OR REPLACE INTO ento_CustomAttribute VALUES(?,?,?,?,?)",
        container,
        containerId,
        this.classId(instance.className),
        ordinal,
        JSON.stringify(instance),
      );
  }

  /**
   * Takes "Schema:Class" as well as "Schema.Class". It throws for an unknown class, so that no row
   * is written with a made-up id.
   */
  private classId(fullName: string): number {
    const id = this.classIds.get(fullName.replace(":", ".").toLowerCase());
    if (id === undefined) throw new Error(`There is no class ${fullName}`);
    return id;
  }

  private schemaId(name: string): number {
    return this.readNumber("SELECT Id FROM ento_Schema WHERE Name=?", name);
  }

  /**
   * Gives 0 both for a missing row and for NULL.
   */
  private readNumber(sql: string, ...values: string[]): number {
    return Number(this.connection.readRow(sql, ...values)?.[0] ?? 0);
  }
}

/** Forgets a class with all that belongs to it. Its instances have to be gone. */
export function removeClass(connection: SqliteConnection, id: number): void {
  // The rows of the properties lead to their custom attributes, so they are read before anything
  // is deleted.
  for (const [propertyId] of connection.readRows("SELECT Id FROM ento_Property WHERE ClassId=?", id))
    removeProperty(connection, Number(propertyId));
  // The set drops the second `EntityClass`, which is in `classContainers` for mixins too.
  for (const container of new Set([...classContainers, ...constraintContainers]))
    removeAttributes(connection, container, id);
  connection.write("DELETE FROM ento_ClassBase WHERE ClassId=?", id);
  connection.write("DELETE FROM ento_Map WHERE ClassId=?", id);
  connection.write("DELETE FROM ento_Class WHERE Id=?", id);
}

function removeProperty(connection: SqliteConnection, id: number): void {
  // The kind of the property isn't known here, so each container type for properties is tried.
  for (const container of Object.values(propertyContainers)) removeAttributes(connection, container, id);
  connection.write("DELETE FROM ento_Property WHERE Id=?", id);
}

function removeAttributes(connection: SqliteConnection, container: number, id: number): void {
  connection.write("DELETE FROM ento_CustomAttribute WHERE ContainerType=? AND ContainerId=?", container, id);
}
