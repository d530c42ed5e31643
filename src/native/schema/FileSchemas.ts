import type { PropertyKind } from "#schema/PropertyKind.ts";

// What a model file knows of its schemas while it is open: classes with the tables and columns that hold their instances.

/**
 * How a column keeps a value: `dateTime` as a Julian day, `boolean` as 0 or 1, `guid` as 16 bytes in text order,
 * `id` and `classId` as integers, `json` (arrays and lists of structs) as text.
 */
export type Storage =
  "id" | "classId" | "integer" | "double" | "boolean" | "string" | "binary" | "guid" | "dateTime" | "geometry" | "json";

/** Where a value lies. Schemas may name things by SQL's own words: quote both names. */
export interface ColumnModel {
  /** One of the class's `tables`, or one in which only some instances have a row: that of the geometry. */
  readonly table: string;
  readonly name: string;
  readonly storage: Storage;
  /** What the column holds of its property: "" for the whole, else "x", "y", "z", "id" or "relClassId". */
  readonly part: "" | "x" | "y" | "z" | "id" | "relClassId";
}

export interface PropertyModel {
  readonly id: number;
  readonly name: string;
  readonly kind: PropertyKind;
  /**
   * A primitive type as schemas write it ("string", "point3d"), or the full name of a struct, an enumeration or the
   * relationship that a navigation property follows.
   */
  readonly typeName: string;
  readonly extendedTypeName?: string;
  readonly definedBy: ClassModel;
  /** Columns in the order of their parts; those of a struct are its members'. */
  readonly columns: readonly ColumnModel[];
  /** The members of a struct. */
  readonly members?: readonly PropertyModel[];
  /** The relationship that a navigation property follows; a fixed one has no column of its own. */
  readonly relationship?: ClassModel;
}

export type ClassKind = "Entity" | "Relationship" | "Mixin" | "Struct" | "CustomAttribute";

export interface ClassModel {
  readonly id: number;
  readonly schema: SchemaModel;
  readonly name: string;
  readonly kind: ClassKind;
  readonly isAbstract: boolean;
  readonly label?: string;
  /** Mixins don't count. */
  readonly base: ClassModel | undefined;
  /** The base class, then the mixins. */
  readonly bases: readonly ClassModel[];
  /** Own and inherited properties by their lower-case names, the base's first. */
  readonly properties: ReadonlyMap<string, PropertyModel>;
  /** The tables in which each instance has a row, the root table first; empty where instances aren't stored. */
  readonly tables: readonly string[];
  /** The tables that hold instances of this class and its descendants and no others. */
  readonly ownTables: ReadonlySet<string>;
  /** The column that holds the instance id in each of the tables. */
  readonly idColumn: string;
  /** The column that holds the class id; none where all rows are of this very class. */
  readonly classIdColumn: string | undefined;
  /** The ids of this class and all that derive from it. */
  readonly descendants: ReadonlySet<number>;
}

export interface SchemaModel {
  readonly id: number;
  readonly name: string;
  readonly alias: string;
  readonly version: { readonly major: number; readonly write: number; readonly minor: number };
  readonly classes: ReadonlyMap<string, ClassModel>;
}

/** The tables that keep documents of schemas as JSON. */
export type DocumentTable = "ento_Schema" | "ento_Class" | "ento_Property" | "ento_Item";

/**
 * The documents of schemas, classes, properties and other items. In place of a damaged one there is what its row and the other
 * documents say of it, or nothing where that isn't enough: so it harms no other.
 */
export interface SchemaDocuments {
  read<T extends object>(table: DocumentTable, id: number): T | undefined;
  /** Whether a class, one that it derives from, or a property of these may have lost something. */
  isDamaged(entoClass: ClassModel): boolean;
}

/** The schemas of one open file. A new one is made after each import, so holders ask the file for it each time. */
export interface FileSchemas {
  /** Changes with every import. */
  readonly token: string;
  readonly schemas: readonly SchemaModel[];
  readonly documents: SchemaDocuments;
  /** Finds a class by schema name or alias, and class name, in any case. */
  findClass(schemaNameOrAlias: string, className: string): ClassModel | undefined;
  /** Finds a class by "Schema.Class" or "Schema:Class". */
  findClassByFullName(fullName: string): ClassModel | undefined;
  classById(id: number): ClassModel | undefined;
}
