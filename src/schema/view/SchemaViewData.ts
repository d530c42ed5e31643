import type { Id64String } from "#core/ids/Id64.ts";
import type { EntoClassModifier, PrimitiveType, StrengthDirection, StrengthType } from "#schema/EntoObjects.ts";
import type { PropertyKind } from "#schema/PropertyKind.ts";

/** The kinds of classes. A view class shows what a query finds, and inherits nothing. */
export const ClassType = { Entity: 0, Relationship: 1, Mixin: 2, Struct: 3, CustomAttribute: 4, View: 5 } as const;
export type ClassType = (typeof ClassType)[keyof typeof ClassType];

/**
 * The schemas of a model as flat tables that refer to each other by position.
 *
 * - A `…StringIdx` is a position in `strings`; 0 means no text.
 * - An `…Idx` is a position in the table of that kind of item; -1 means none. A class may also lie past the end of
 *   its table, when its schema was left out: readers take it for absent.
 * - A start and a count say which entries of a list belong to the owner.
 * - Tables only grow, so a position holds for as long as the tables live.
 * - No class reaches itself through base classes and mixins.
 */
export interface SchemaViewData {
  /** Begins with the empty text. */
  readonly strings: readonly string[];
  /** `strings` in lower case, position by position. */
  readonly lowerStrings: readonly string[];
  readonly schemas: readonly SchemaRecord[];
  readonly classes: readonly ClassRecord[];
  /** Classes; -1 for a mixin of a schema that was left out. */
  readonly classMixins: readonly number[];
  readonly propDefs: readonly PropertyDef[];
  readonly propertyRefs: readonly PropertyRef[];
  readonly relConstraints: readonly RelConstraintRecord[];
  /** Classes, as in `classMixins`. */
  readonly constraintClassRefs: readonly number[];
  readonly enumerations: readonly EnumerationRecord[];
  readonly enumerators: readonly EnumeratorRecord[];
  readonly koqs: readonly KindOfQuantityRecord[];
  readonly propCategories: readonly PropertyCategoryRecord[];

  // Positions by name in lower case; those of items are in a map of their own for each schema.
  readonly schemaByName: ReadonlyMap<string, number>;
  readonly schemaByAlias: ReadonlyMap<string, number>;
  readonly classByName: ItemsByName;
  readonly enumByName: ItemsByName;
  readonly koqByName: ItemsByName;
  readonly catByName: ItemsByName;
}

export type ItemsByName = ReadonlyMap<number, ReadonlyMap<string, number>>;

/** The items of one kind that a schema owns: they lie side by side in their table. */
export interface ItemRange {
  start: number;
  count: number;
}

export interface SchemaRecord {
  /** The schema's id in the model's schema tables. */
  readonly entoInstanceId: Id64String;
  readonly nameStringIdx: number;
  readonly aliasStringIdx: number;
  readonly labelStringIdx: number;
  readonly descriptionStringIdx: number;
  readonly readVersion: number;
  readonly writeVersion: number;
  readonly minorVersion: number;
  readonly classes: ItemRange;
  readonly enumerations: ItemRange;
  readonly koqs: ItemRange;
  readonly propCategories: ItemRange;
}

interface ItemRecord {
  readonly schemaIdx: number;
  readonly nameStringIdx: number;
  readonly labelStringIdx: number;
  readonly descriptionStringIdx: number;
}

export interface ClassRecord extends ItemRecord {
  readonly type: ClassType;
  readonly modifier: EntoClassModifier;
  readonly baseClassIdx: number;
  /** In `classMixins`, in the order in which the class declares them. */
  readonly mixinStartIdx: number;
  readonly mixinCount: number;
  /** In `propertyRefs`: what the class declares itself, in order. */
  readonly ownPropStart: number;
  readonly ownPropCount: number;
  /** `undefined` where the class says nothing: then its base class decides. */
  readonly isHidden: boolean | undefined;
  /** Strength, direction and constraints have a meaning for relationships alone. */
  readonly strength: StrengthType;
  readonly strengthDirection: StrengthDirection;
  readonly sourceConstraintIdx: number;
  readonly targetConstraintIdx: number;
}

/** What a property is, whichever classes declare it: equal ones are stored once. */
export interface PropertyDef {
  readonly nameStringIdx: number;
  readonly kind: PropertyKind;
  /** The type of primitive properties and arrays of them; 0 for others. */
  readonly primitiveType: PrimitiveType | 0;
  readonly extTypeStringIdx: number;
  readonly enumIdx: number;
  readonly koqIdx: number;
  readonly structClassIdx: number;
  readonly navRelClassIdx: number;
  /** 0 where there is no relationship. */
  readonly navDirection: StrengthDirection | 0;
  readonly categoryIdx: number;
  readonly isReadOnly: boolean;
  readonly isHidden: boolean;
  readonly arrayMinOccurs: number;
  readonly arrayMaxOccurs: number;
  readonly descriptionStringIdx: number;
}

/** One class's declaration of a property. */
export interface PropertyRef {
  readonly defIdx: number;
  readonly labelStringIdx: number;
  readonly priority: number;
}

export interface RelConstraintRecord {
  readonly abstractConstraintIdx: number;
  readonly polymorphic: boolean;
  readonly multiplicityLower: number;
  /** 0 means unbounded. */
  readonly multiplicityUpper: number;
  readonly roleLabelStringIdx: number;
  /** In `constraintClassRefs`. */
  readonly classRefStart: number;
  readonly classRefCount: number;
}

export interface EnumerationRecord extends ItemRecord {
  readonly type: typeof PrimitiveType.Integer | typeof PrimitiveType.String;
  readonly isStrict: boolean;
  /** In `enumerators`. */
  readonly enumeratorStart: number;
  readonly enumeratorCount: number;
}

export interface EnumeratorRecord {
  readonly nameStringIdx: number;
  readonly labelStringIdx: number;
  readonly descriptionStringIdx: number;
  readonly value: number | string;
}

export interface KindOfQuantityRecord extends ItemRecord {
  readonly persistenceUnitStringIdx: number;
  readonly relativeError: number;
  /** Format strings, the preferred one first. */
  readonly presentationStringIdxs: readonly number[];
}

export interface PropertyCategoryRecord extends ItemRecord {
  /** The category's id in the model's schema tables. */
  readonly entoInstanceId: Id64String;
  readonly priority: number;
}
