/*
 * Defines the constants of the schema model and converts them to and from their texts. Look-up
 * tables are built once while the module loads; the parsers search them without regard to case and
 * answer `undefined` for unknown texts, whereas the functions that write texts throw an
 * `EntoSchemaError` for invalid values. Property types and container types are sets of bits, so
 * they are tested and combined with bitwise operators, while the other enumerations hold single
 * values. The order of the tables matters, both for loading and for how sets are written.
 */
import { EntoSchemaError, EntoSchemaStatus } from "./EntoSchemaError.ts";

/** The kinds of schema items. The values are their texts in the JSON form. */
export const SchemaItemType = {
  EntityClass: "EntityClass",
  Mixin: "Mixin",
  StructClass: "StructClass",
  CustomAttributeClass: "CustomAttributeClass",
  RelationshipClass: "RelationshipClass",
  Enumeration: "Enumeration",
  KindOfQuantity: "KindOfQuantity",
  PropertyCategory: "PropertyCategory",
  Unit: "Unit",
  InvertedUnit: "InvertedUnit",
  Constant: "Constant",
  Phenomenon: "Phenomenon",
  UnitSystem: "UnitSystem",
  Format: "Format",
} as const;
/**
 * The type shares its name with the object above and is the union of its values, so one import
 * serves for both.
 */
export type SchemaItemType = (typeof SchemaItemType)[keyof typeof SchemaItemType];

/** Groups of item kinds, for look-ups that accept any of them. */
export const AbstractSchemaItemType = {
  /** Any of the five kinds of class. */
  Class: "Class",
  /** Any item. */
  SchemaItem: "SchemaItem",
} as const;
export type AbstractSchemaItemType = (typeof AbstractSchemaItemType)[keyof typeof AbstractSchemaItemType];

/**
 * `None` is 0, as is `StrengthType.Referencing` below. Compare what their parsers return with
 * `undefined`: a truth test would take these members for unknown texts.
 */
export const EntoClassModifier = { None: 0, Abstract: 1, Sealed: 2 } as const;
export type EntoClassModifier = (typeof EntoClassModifier)[keyof typeof EntoClassModifier];

/**
 * The flags of a property type. A type is a set of them; the bits 0xFF00 hold the primitive type of a
 * primitive property.
 */
export const PropertyFlags = {
  Primitive: 0x01,
  Struct: 0x02,
  Array: 0x04,
  Navigation: 0x08,
  Enumeration: 0x10,
} as const;

/** Each carries the `Primitive` flag, so that it serves as a property type as it is. */
export const PrimitiveType = {
  Binary: 0x0101,
  Boolean: 0x0201,
  DateTime: 0x0301,
  Double: 0x0401,
  Integer: 0x0501,
  Long: 0x0601,
  Point2d: 0x0701,
  Point3d: 0x0801,
  String: 0x0901,
  IGeometry: 0x0a01,
} as const;
export type PrimitiveType = (typeof PrimitiveType)[keyof typeof PrimitiveType];

/** A set of `PropertyFlags`, or a primitive type with or without the `Array` flag. */
export type PropertyType = number;

export const StrengthType = { Referencing: 0, Holding: 1, Embedding: 2 } as const;
export type StrengthType = (typeof StrengthType)[keyof typeof StrengthType];

export const StrengthDirection = { Forward: 1, Backward: 2 } as const;
export type StrengthDirection = (typeof StrengthDirection)[keyof typeof StrengthDirection];

export const RelationshipEnd = { Source: 0, Target: 1 } as const;
export type RelationshipEnd = (typeof RelationshipEnd)[keyof typeof RelationshipEnd];

/** What custom attributes can be applied to; values combine by bitwise or. */
export const CustomAttributeContainerType = {
  Schema: 0x001,
  EntityClass: 0x002,
  CustomAttributeClass: 0x004,
  StructClass: 0x008,
  RelationshipClass: 0x010,
  AnyClass: 0x01e,
  PrimitiveProperty: 0x020,
  StructProperty: 0x040,
  PrimitiveArrayProperty: 0x080,
  StructArrayProperty: 0x100,
  NavigationProperty: 0x200,
  AnyProperty: 0x3e0,
  SourceRelationshipConstraint: 0x400,
  TargetRelationshipConstraint: 0x800,
  AnyRelationshipConstraint: 0xc00,
  Any: 0xfff,
} as const;
/**
 * A plain number, since a combination such as Schema with EntityClass, 0x003, is no member of the
 * object.
 */
export type CustomAttributeContainerType = number;

/** Texts that the readers and writers share. */
export const EntoStringConstants = {
  RELATIONSHIP_END_SOURCE: "Source",
  RELATIONSHIP_END_TARGET: "Target",
  CONTAINERTYPE_SCHEMA: "Schema",
  CONTAINERTYPE_ENTITYCLASS: "EntityClass",
  CONTAINERTYPE_CUSTOMATTRIBUTECLASS: "CustomAttributeClass",
  CONTAINERTYPE_STRUCTCLASS: "StructClass",
  CONTAINERTYPE_RELATIONSHIPCLASS: "RelationshipClass",
  CONTAINERTYPE_ANYCLASS: "AnyClass",
  CONTAINERTYPE_PRIMITIVEPROPERTY: "PrimitiveProperty",
  CONTAINERTYPE_STRUCTPROPERTY: "StructProperty",
  CONTAINERTYPE_PRIMITIVEARRAYPROPERTY: "ArrayProperty",
  CONTAINERTYPE_STRUCTARRAYPROPERTY: "StructArrayProperty",
  CONTAINERTYPE_NAVIGATIONPROPERTY: "NavigationProperty",
  CONTAINERTYPE_ANYPROPERTY: "AnyProperty",
  CONTAINERTYPE_SOURCERELATIONSHIPCONSTRAINT: "SourceRelationshipConstraint",
  CONTAINERTYPE_TARGETRELATIONSHIPCONSTRAINT: "TargetRelationshipConstraint",
  CONTAINERTYPE_ANYRELATIONSHIPCONSTRAINT: "AnyRelationshipConstraint",
  CONTAINERTYPE_ANY: "Any",
} as const;

/**
 * Serves both directions: `primitiveTypes` below is filled from these texts. A primitive type
 * without an entry here would make `primitiveTypeToString` throw while the module loads.
 */
const primitiveTypeTexts: ReadonlyMap<number, string> = new Map<number, string>([
  [PrimitiveType.Binary, "binary"],
  [PrimitiveType.Boolean, "boolean"],
  [PrimitiveType.DateTime, "dateTime"],
  [PrimitiveType.Double, "double"],
  [PrimitiveType.Integer, "int"],
  [PrimitiveType.Long, "long"],
  [PrimitiveType.Point2d, "point2d"],
  [PrimitiveType.Point3d, "point3d"],
  [PrimitiveType.String, "string"],
  [PrimitiveType.IGeometry, "Corvane.Geometry.Common.IGeometry"],
]);

/** In the order in which a set is written: groups before their members. */
const containerTypeTexts: readonly (readonly [number, string])[] = [
  [CustomAttributeContainerType.Any, EntoStringConstants.CONTAINERTYPE_ANY],
  [CustomAttributeContainerType.AnyClass, EntoStringConstants.CONTAINERTYPE_ANYCLASS],
  [CustomAttributeContainerType.AnyProperty, EntoStringConstants.CONTAINERTYPE_ANYPROPERTY],
  [CustomAttributeContainerType.AnyRelationshipConstraint, EntoStringConstants.CONTAINERTYPE_ANYRELATIONSHIPCONSTRAINT],
  [CustomAttributeContainerType.Schema, EntoStringConstants.CONTAINERTYPE_SCHEMA],
  [CustomAttributeContainerType.EntityClass, EntoStringConstants.CONTAINERTYPE_ENTITYCLASS],
  [CustomAttributeContainerType.CustomAttributeClass, EntoStringConstants.CONTAINERTYPE_CUSTOMATTRIBUTECLASS],
  [CustomAttributeContainerType.StructClass, EntoStringConstants.CONTAINERTYPE_STRUCTCLASS],
  [CustomAttributeContainerType.RelationshipClass, EntoStringConstants.CONTAINERTYPE_RELATIONSHIPCLASS],
  [CustomAttributeContainerType.PrimitiveProperty, EntoStringConstants.CONTAINERTYPE_PRIMITIVEPROPERTY],
  [CustomAttributeContainerType.StructProperty, EntoStringConstants.CONTAINERTYPE_STRUCTPROPERTY],
  [CustomAttributeContainerType.PrimitiveArrayProperty, EntoStringConstants.CONTAINERTYPE_PRIMITIVEARRAYPROPERTY],
  [CustomAttributeContainerType.StructArrayProperty, EntoStringConstants.CONTAINERTYPE_STRUCTARRAYPROPERTY],
  [CustomAttributeContainerType.NavigationProperty, EntoStringConstants.CONTAINERTYPE_NAVIGATIONPROPERTY],
  [
    CustomAttributeContainerType.SourceRelationshipConstraint,
    EntoStringConstants.CONTAINERTYPE_SOURCERELATIONSHIPCONSTRAINT,
  ],
  [
    CustomAttributeContainerType.TargetRelationshipConstraint,
    EntoStringConstants.CONTAINERTYPE_TARGETRELATIONSHIPCONSTRAINT,
  ],
];

/**
 * Holds each kind under its exact name and under the lower-case one, so that the usual spelling is
 * found without converting it.
 */
const schemaItemTypes = new Map([...Object.entries(SchemaItemType), ...byLowerCaseName(SchemaItemType)]);
const classModifiers = byLowerCaseName(EntoClassModifier);
const strengths = byLowerCaseName(StrengthType);
const strengthDirections = byLowerCaseName(StrengthDirection);
/**
 * Derived from the table for writing, so a container type added there can be read as well.
 */
const containerTypes = new Map(containerTypeTexts.map(([type, text]) => [text.toLowerCase(), type]));
/**
 * "bool" is accepted when reading, but `primitiveTypeToString` writes "boolean".
 */
const primitiveTypes = new Map<string, PrimitiveType>([["bool", PrimitiveType.Boolean]]);
// This runs at load and reads `primitiveTypeTexts`, which therefore has to stand above it. Keys
// are in lower case, as the parser's second look-up expects.
for (const type of Object.values(PrimitiveType)) primitiveTypes.set(primitiveTypeToString(type).toLowerCase(), type);

/**
 * Only the keys change: the values stay as the enumeration has them. Names that differ in case
 * alone would overwrite each other.
 */
function byLowerCaseName<T>(enumeration: Readonly<Record<string, T>>): ReadonlyMap<string, T> {
  return new Map(Object.entries(enumeration).map(([name, value]) => [name.toLowerCase(), value]));
}

// The parsers below ignore case, and return `undefined` for a text that they don't know.

export function parseSchemaItemType(text: string): SchemaItemType | undefined {
  return schemaItemTypes.get(text) ?? schemaItemTypes.get(text.toLowerCase());
}

export function parsePrimitiveType(text: string): PrimitiveType | undefined {
  // Texts in lower case, such as "int", are found at once. "dateTime" misses at first and is found
  // as "datetime".
  return primitiveTypes.get(text) ?? primitiveTypes.get(text.toLowerCase());
}

export function parseClassModifier(text: string): EntoClassModifier | undefined {
  return classModifiers.get(text.toLowerCase());
}

export function parseStrength(text: string): StrengthType | undefined {
  return strengths.get(text.toLowerCase());
}

export function parseStrengthDirection(text: string): StrengthDirection | undefined {
  return strengthDirections.get(text.toLowerCase());
}

/** Reads one container type, or several with a comma, semicolon or bar between them. */
export function parseCustomAttributeContainerType(text: string): CustomAttributeContainerType | undefined {
  let result = 0;
  // One unknown part makes the whole text unknown, rather than yielding a smaller set. That
  // includes an empty part, so an empty text or a trailing comma gives `undefined` too. "Schema |
  // EntityClass" gives 0x001 | 0x002 = 0x003.
  for (const part of text.split(/[,;|]/)) {
    const type = containerTypes.get(part.trim().toLowerCase());
    if (type === undefined) return undefined;
    result |= type;
  }
  return result;
}

export function classModifierToString(modifier: EntoClassModifier): string {
  return nameOf(EntoClassModifier, modifier, EntoSchemaStatus.InvalidModifier, "EntoClassModifier");
}

/**
 * Takes the bare primitive type. One with the `Array` flag, such as 0x0105, isn't in the map and
 * throws, so pass an array's type through `PropertyTypeUtils.getPrimitiveType` first.
 */
export function primitiveTypeToString(type: PrimitiveType): string {
  const text = primitiveTypeTexts.get(type);
  if (text === undefined)
    throw new EntoSchemaError(EntoSchemaStatus.InvalidPrimitiveType, "An invalid PrimitiveType has been provided.");
  return text;
}

export function relationshipEndToString(end: RelationshipEnd): string {
  return nameOf(RelationshipEnd, end, EntoSchemaStatus.InvalidRelationshipEnd, "RelationshipEnd");
}

export function strengthToString(strength: StrengthType): string {
  return nameOf(StrengthType, strength, EntoSchemaStatus.InvalidStrength, "Strength");
}

export function strengthDirectionToString(direction: StrengthDirection): string {
  return nameOf(StrengthDirection, direction, EntoSchemaStatus.InvalidStrengthDirection, "StrengthDirection");
}

/**
 * Finds the name by its value, the reverse of an enumeration look-up. It returns the first match,
 * so the values within an enumeration must differ. The caller's `status` and `kind` shape the
 * error for a value that has no name.
 */
function nameOf(
  enumeration: Readonly<Record<string, number>>,
  value: number,
  status: EntoSchemaStatus,
  kind: string,
): string {
  for (const name in enumeration) if (enumeration[name] === value) return name;
  throw new EntoSchemaError(status, `An invalid ${kind} has been provided.`);
}

/** One container type by its name, several as their names with commas between them. */
export function containerTypeToString(type: CustomAttributeContainerType): string {
  const texts: string[] = [];
  let rest = type;
  for (const [member, text] of containerTypeTexts) {
    // All bits of the member have to be present, not just some. For 0x006, the group AnyClass,
    // 0x01e, is passed over, and EntityClass and CustomAttributeClass are written one by one.
    if ((rest & member) !== member) continue;
    texts.push(text);
    // Removing the bits keeps the members of a group from being written again after it. 0x01f
    // gives AnyClass, leaves 0x001, and ends as "AnyClass, Schema".
    rest &= ~member;
  }
  // Bits that belong to no member remain in `rest`, as with 0x1000. The value 0 leaves no rest but
  // has no text either, so it is refused as well.
  if (rest !== 0 || texts.length === 0)
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidType,
      `${type} is not a set of CustomAttributeContainerType values.`,
    );
  return texts.join(", ");
}

/** The element that holds an item of this kind in the XML form. */
export function schemaItemTypeToXmlString(type: SchemaItemType): string {
  switch (type) {
    case SchemaItemType.EntityClass:
    // A mixin shares the element of entity classes, so the element's name alone doesn't tell the
    // two apart.
    case SchemaItemType.Mixin:
      return "EntoEntityClass";
    case SchemaItemType.StructClass:
    case SchemaItemType.CustomAttributeClass:
    case SchemaItemType.RelationshipClass:
    case SchemaItemType.Enumeration:
      // The value of the kind is its name, so StructClass becomes "EntoStructClass".
      return `Ento${type}`;
    case SchemaItemType.KindOfQuantity:
    case SchemaItemType.PropertyCategory:
    case SchemaItemType.Unit:
    case SchemaItemType.InvertedUnit:
    case SchemaItemType.Constant:
    case SchemaItemType.Phenomenon:
    case SchemaItemType.UnitSystem:
    case SchemaItemType.Format:
      return type;
    // The cases cover all kinds, so only a value that bypassed the type check gets here. A kind
    // added to `SchemaItemType` needs a case above, or it ends here too.
    default:
      throw new EntoSchemaError(EntoSchemaStatus.InvalidSchemaItemType, "An invalid SchemaItemType has been provided.");
  }
}

/** The kind of a property as both forms name it; an enumeration property counts as primitive. */
export function propertyTypeToString(type: PropertyType): string {
  const array = PropertyTypeUtils.isArray(type) ? "Array" : "";
  // The primitive flag is tested first and decides even if others are set: 0x0905, a string array,
  // gives "PrimitiveArrayProperty". The array flag has no effect on the text of a navigation
  // property.
  if (PropertyTypeUtils.isPrimitive(type)) return `Primitive${array}Property`;
  if (PropertyTypeUtils.isStruct(type)) return `Struct${array}Property`;
  if (PropertyTypeUtils.isNavigation(type)) return "NavigationProperty";
  throw new EntoSchemaError(EntoSchemaStatus.InvalidType, "Invalid propertyType");
}

/** Whether an item of the kind `value` will do where `supported` is asked for. */
export function isSupportedSchemaItemType(
  value: SchemaItemType,
  supported: SchemaItemType | AbstractSchemaItemType,
): boolean {
  // An exact match is enough for any kind, and `SchemaItem` admits all of them. Beyond that only
  // the group `Class` is left to check: a Mixin passes for `Class` but not for EntityClass, and a
  // Unit passes for neither.
  if (value === supported || supported === AbstractSchemaItemType.SchemaItem) return true;
  if (supported !== AbstractSchemaItemType.Class) return false;
  return (
    value === SchemaItemType.EntityClass ||
    value === SchemaItemType.Mixin ||
    value === SchemaItemType.StructClass ||
    value === SchemaItemType.CustomAttributeClass ||
    value === SchemaItemType.RelationshipClass
  );
}

/**
 * Works on the bits of a property type and never changes its argument. As a constant it exists
 * only once the module has loaded this far, so code that runs at load above must not call
 * `propertyTypeToString`, which uses it.
 */
export const PropertyTypeUtils = {
  isArray: (type: PropertyType): boolean => (type & PropertyFlags.Array) !== 0,
  isPrimitive: (type: PropertyType): boolean => (type & PropertyFlags.Primitive) !== 0,
  isStruct: (type: PropertyType): boolean => (type & PropertyFlags.Struct) !== 0,
  isNavigation: (type: PropertyType): boolean => (type & PropertyFlags.Navigation) !== 0,
  isEnumeration: (type: PropertyType): boolean => (type & PropertyFlags.Enumeration) !== 0,
  // Setting the flag twice does no harm: 0x0901 becomes 0x0905 and then stays so.
  asArray: (type: PropertyType): PropertyType => type | PropertyFlags.Array,
  /** The type without its array, struct, navigation and enumeration flags. */
  getPrimitiveType: (type: PropertyType): number => type & 0xff01,
  fromPrimitiveType: (type: PrimitiveType): PropertyType => type,
};
