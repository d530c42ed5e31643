/**
 * Schemas of a model as the backend hands them out: UTF-8 JSON of this record. Schemas come whole, each after those
 * that it refers to, and their items in the same order. Items refer to schemas, enumerations, categories, kinds of
 * quantity and to the classes of properties by id, and to base classes, mixins and the classes of constraints by name.
 */
export interface SchemaViewFragment {
  readonly schemas: readonly SchemaRecord[];
  readonly enumerations: readonly EnumerationRecord[];
  readonly kindsOfQuantity: readonly KindOfQuantityRecord[];
  readonly propertyCategories: readonly PropertyCategoryRecord[];
  readonly classes: readonly ClassRecord[];
}

/** An id that queries know as `EntoInstanceId`: "0x1c". */
type RowId = string;
type ClassName = readonly [schema: string, name: string];

interface NamedRecord {
  readonly id: RowId;
  readonly name: string;
  readonly label?: string;
  readonly description?: string;
}

export interface SchemaRecord extends NamedRecord {
  readonly alias: string;
  /** Read, write and minor version. */
  readonly version: readonly [number, number, number];
}

interface ItemRecord extends NamedRecord {
  readonly schema: RowId;
}

export interface EnumerationRecord extends ItemRecord {
  readonly type: "int" | "string";
  readonly isStrict: boolean;
  readonly enumerators: readonly {
    readonly name: string;
    readonly value: number | string;
    readonly label?: string;
    readonly description?: string;
  }[];
}

export interface KindOfQuantityRecord extends ItemRecord {
  readonly persistenceUnit: string;
  readonly presentationUnits?: readonly string[];
  readonly relativeError: number;
}

export interface PropertyCategoryRecord extends ItemRecord {
  readonly priority?: number;
}

export interface ClassRecord extends ItemRecord {
  /** "EntityClass", "Mixin" and so on, as in a schema's document. */
  readonly type: string;
  /** A class modifier of schemas: 0 none, 1 abstract, 2 sealed. */
  readonly modifier: number;
  readonly baseClass?: ClassName;
  readonly mixins?: readonly ClassName[];
  /** Left out where the class says nothing about it. */
  readonly isHidden?: boolean;
  /** What the class defines itself, in order. */
  readonly properties: readonly PropertyRecord[];
  readonly relationship?: {
    /** Codes of schemas. */
    readonly strength: number;
    readonly direction: number;
    readonly source: ConstraintRecord;
    readonly target: ConstraintRecord;
  };
}

export interface PropertyRecord {
  readonly name: string;
  /** 0 primitive, 1 struct, 2 list of primitives, 3 list of structs, 4 navigation. */
  readonly kind: number;
  readonly label?: string;
  readonly description?: string;
  readonly priority?: number;
  /** A primitive type of schemas; that of its values for an enumeration. */
  readonly primitiveType?: number;
  readonly extendedType?: string;
  readonly enumeration?: RowId;
  readonly structClass?: RowId;
  readonly kindOfQuantity?: RowId;
  readonly category?: RowId;
  readonly isReadOnly?: boolean;
  readonly isHidden?: boolean;
  readonly minOccurs?: number;
  readonly maxOccurs?: number;
  readonly relationship?: RowId;
  /** A direction of schemas: 1 forward, 2 backward. */
  readonly direction?: number;
}

export interface ConstraintRecord {
  /** As documents write it: "(0..*)". */
  readonly multiplicity: string;
  readonly polymorphic: boolean;
  readonly roleLabel?: string;
  readonly abstractConstraint?: ClassName;
  readonly classes: readonly ClassName[];
}
