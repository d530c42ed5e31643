import type { Id64String } from "#core/ids/Id64.ts";
import type { InstanceFilterDefinition, RelationshipStepProps } from "./InstanceFilterDefinition.ts";
import type { Ruleset } from "./Ruleset.ts";

/** Bits that say how content is made. */
export const ContentFlags = {
  /** Records have labels. */
  ShowLabels: 1,
  /** Records have no fields. */
  NoFields: 2,
  /** All instances make one record. */
  MergeRecords: 4,
} as const;

/** What content is made for. It decides on the flags when a request has none. */
export const DefaultContentDisplayTypes = {
  /** Merges records, and has labels. */
  PropertyPane: "PropertyPane",
  Grid: "Grid",
  List: "List",
  Viewport: "Viewport",
} as const;

export const SortDirection = { Ascending: "Ascending", Descending: "Descending" } as const;
export type SortDirection = (typeof SortDirection)[keyof typeof SortDirection];

export const PropertyValueFormat = { Primitive: "Primitive", Array: "Array", Struct: "Struct" } as const;
export type PropertyValueFormat = (typeof PropertyValueFormat)[keyof typeof PropertyValueFormat];

export const FieldDescriptorType = { Properties: "Properties" } as const;
export type FieldDescriptorType = (typeof FieldDescriptorType)[keyof typeof FieldDescriptorType];

/** A class with its full name, "Schema:Class". */
export interface ClassInfo {
  readonly id: Id64String;
  readonly name: string;
  readonly label: string;
}

/** Classes by their ids. Other records name a class by its id alone. */
export type ClassesMap = Readonly<Record<Id64String, Omit<ClassInfo, "id">>>;

export type TypeDescription =
  | { readonly valueFormat: typeof PropertyValueFormat.Primitive; readonly typeName: string }
  | {
      readonly valueFormat: typeof PropertyValueFormat.Array;
      readonly typeName: string;
      readonly memberType: TypeDescription;
    }
  | {
      readonly valueFormat: typeof PropertyValueFormat.Struct;
      readonly typeName: string;
      readonly members: readonly {
        readonly name: string;
        readonly label: string;
        readonly type: TypeDescription;
      }[];
    };

export interface CategoryProps {
  readonly name: string;
  readonly label: string;
  /** The greatest comes first. */
  readonly priority: number;
  /** Name of the category that this one is in. */
  readonly parent?: string;
}

/** A step to a related class. The classes are ids of `ClassesMap`. */
export interface RelatedClassInfoProps {
  readonly sourceClassInfo: Id64String;
  readonly targetClassInfo: Id64String;
  readonly relationshipInfo: Id64String;
  readonly isForwardRelationship: boolean;
}

export interface KindOfQuantityInfo {
  /** "Schema.Item". */
  readonly name: string;
  readonly label: string;
  /** "Schema.Unit": what raw values are in. */
  readonly persistenceUnit: string;
}

export interface EnumerationInfo {
  readonly choices: readonly { readonly label: string; readonly value: string | number }[];
  /** Whether a value must be one of the choices. */
  readonly isStrict: boolean;
}

export interface PropertyValueConstraints {
  readonly minimumValue?: number;
  readonly maximumValue?: number;
  /** The shortest text that is allowed. */
  readonly minimumLength?: number;
  readonly maximumLength?: number;
}

export interface PropertyInfoProps {
  /** Id of the class that declares the property. */
  readonly classInfo: Id64String;
  readonly name: string;
  readonly type: string;
  readonly kindOfQuantity?: KindOfQuantityInfo;
  readonly enumerationInfo?: EnumerationInfo;
  readonly constraints?: PropertyValueConstraints;
  readonly navigationPropertyInfo?: {
    /** Id of the relationship class. */
    readonly classInfo: Id64String;
    readonly isForwardRelationship: boolean;
    readonly targetClassInfo: Id64String;
    readonly isTargetPolymorphic: boolean;
  };
}

interface FieldMembers {
  /**
   * Unique in the descriptor, over all levels but the members of structs. It has letters, digits, "_", "." and ":" alone,
   * and so has that of the category: other signs can join names.
   */
  readonly name: string;
  readonly label: string;
  readonly type: TypeDescription;
  /** Name of a category of the descriptor. */
  readonly category: string;
  readonly isReadonly: boolean;
  /** The greatest comes first. */
  readonly priority: number;
  readonly renderer?: { readonly name: string };
  readonly editor?: { readonly name: string };
}

/** A field of one property, or of those of several classes that look the same. */
export interface PropertiesFieldProps extends FieldMembers {
  readonly properties: readonly { readonly property: PropertyInfoProps }[];
  /** In an array: the field of one entry. */
  readonly itemsField?: PropertiesFieldProps;
  /** In a struct: the fields of its members. */
  readonly memberFields?: readonly PropertiesFieldProps[];
}

/** A field whose value are related records. */
export interface NestedContentFieldProps extends FieldMembers {
  /** From the class of the nested records to that of the record that they are in. */
  readonly pathToPrimaryClass: readonly RelatedClassInfoProps[];
  readonly nestedFields: readonly FieldProps[];
  readonly autoExpand: boolean;
}

export type FieldProps = PropertiesFieldProps | NestedContentFieldProps;

export interface SelectClassProps {
  readonly selectClassInfo: Id64String;
  readonly isPolymorphic: boolean;
}

/** How content looks. Members without a value are left out. */
export interface DescriptorProps {
  readonly displayType?: string;
  readonly contentFlags?: number;
  readonly categories: readonly CategoryProps[];
  readonly fields: readonly FieldProps[];
  readonly selectClasses: readonly SelectClassProps[];
  readonly classesMap: ClassesMap;
  /** Empty when there is none. */
  readonly connectionId: string;
  /** Empty when there is none. */
  readonly inputKeysHash: string;
  readonly sortingFieldName?: string;
  readonly sortDirection?: SortDirection;
  readonly fieldsFilterExpression?: string;
  readonly instanceFilter?: InstanceFilterDefinition;
  /** Gives this content again for the same keys. */
  readonly ruleset?: Ruleset;
}

/** Names a field whatever the request is. */
export interface FieldDescriptor {
  readonly type: FieldDescriptorType;
  readonly pathFromSelectToPropertyClass: readonly RelationshipStepProps[];
  readonly properties: readonly { readonly class: string; readonly name: string }[];
}

/** What a request changes in the content that the rules give. */
export interface DescriptorOverrides {
  readonly displayType?: string;
  readonly contentFlags?: number;
  /** An expression over the display values of fields, such as `[SampleBuilding.Wall.Length] ~ "3" OR DisplayLabel ~ "a"`. */
  readonly fieldsFilterExpression?: string;
  readonly instanceFilter?: InstanceFilterDefinition;
  readonly sorting?: { readonly field: FieldDescriptor; readonly direction: SortDirection };
  readonly fieldsSelector?: { readonly type: "include" | "exclude"; readonly fields: readonly FieldDescriptor[] };
}
