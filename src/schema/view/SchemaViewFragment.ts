import type { Id64String } from "#core/ids/Id64.ts";
import type { EntoClassModifier, PrimitiveType, StrengthDirection, StrengthType } from "#schema/EntoObjects.ts";
import type { PropertyKind } from "#schema/PropertyKind.ts";
import type { ClassType } from "./SchemaViewData.ts";

/**
 * Schemas of a model as they go into a blob. They come whole, each after those that it refers to, and their items in the
 * same order. Items refer to schemas, enumerations, categories, kinds of quantity and to the classes of properties by
 * id, and to base classes, mixins and the classes of constraints by name.
 */
export interface SchemaViewFragment {
  readonly schemas: readonly FragmentSchema[];
  readonly enumerations: readonly FragmentEnumeration[];
  readonly kindsOfQuantity: readonly FragmentKindOfQuantity[];
  readonly propertyCategories: readonly FragmentPropertyCategory[];
  readonly classes: readonly FragmentClass[];
}

export type FragmentClassName = readonly [schemaName: string, className: string];

interface Named {
  readonly name: string;
  readonly label?: string;
  readonly description?: string;
}

export interface FragmentSchema extends Named {
  /** An id of the schema tables, as the others here: queries know it as `EntoInstanceId`. */
  readonly id: Id64String;
  readonly alias: string;
  /** Read, write and minor version. */
  readonly version: readonly [number, number, number];
}

interface FragmentItem extends Named {
  readonly id: Id64String;
  readonly schema: Id64String;
}

export interface FragmentEnumeration extends FragmentItem {
  readonly type: typeof PrimitiveType.Integer | typeof PrimitiveType.String;
  readonly isStrict: boolean;
  readonly enumerators: readonly (Named & { readonly value: number | string })[];
}

export interface FragmentKindOfQuantity extends FragmentItem {
  readonly persistenceUnit: string;
  /** Format strings, the preferred one first. */
  readonly presentationUnits?: readonly string[];
  readonly relativeError: number;
}

export interface FragmentPropertyCategory extends FragmentItem {
  readonly priority?: number;
}

export interface FragmentClass extends FragmentItem {
  readonly type: ClassType;
  readonly modifier: EntoClassModifier;
  readonly baseClass?: FragmentClassName;
  readonly mixins?: readonly FragmentClassName[];
  /** Left out where the class says nothing about it. */
  readonly isHidden?: boolean;
  /** What the class declares itself, in order. */
  readonly properties: readonly FragmentProperty[];
  readonly relationship?: {
    readonly strength: StrengthType;
    readonly direction: StrengthDirection;
    readonly source: FragmentConstraint;
    readonly target: FragmentConstraint;
  };
}

export interface FragmentProperty extends Named {
  readonly kind: PropertyKind;
  readonly priority?: number;
  /** For an enumeration, the type of its values. */
  readonly primitiveType?: PrimitiveType;
  readonly extendedType?: string;
  readonly enumeration?: Id64String;
  readonly structClass?: Id64String;
  readonly kindOfQuantity?: Id64String;
  readonly category?: Id64String;
  readonly isReadOnly?: boolean;
  readonly isHidden?: boolean;
  readonly minOccurs?: number;
  readonly maxOccurs?: number;
  readonly relationship?: Id64String;
  readonly direction?: StrengthDirection;
}

export interface FragmentConstraint {
  readonly multiplicityLower: number;
  /** 0 means unbounded. */
  readonly multiplicityUpper: number;
  readonly polymorphic: boolean;
  readonly roleLabel?: string;
  readonly abstractConstraint?: FragmentClassName;
  readonly classes: readonly FragmentClassName[];
}
