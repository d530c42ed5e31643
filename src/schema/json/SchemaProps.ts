import type { FormatProps } from "#quantity/format/FormatProps.ts";

/** A custom attribute: the full name of its class, and one value per property of that class that has one. */
export interface CustomAttribute {
  readonly className: string;
  readonly [propertyName: string]: unknown;
}

/** A schema as its JSON form writes it. */
export interface SchemaProps {
  $schema?: string;
  name: string;
  /** Three numbers, padded or not: "01.00.07". */
  version: string;
  alias: string;
  label?: string;
  description?: string;
  references?: SchemaReferenceProps[];
  customAttributes?: CustomAttribute[];
  /** The items by name. */
  items?: Record<string, SchemaItemProps>;
  /** The version of the specification that the source declares; never written. */
  originalEntoSpecMajorVersion?: number;
  originalEntoSpecMinorVersion?: number;
}

export interface SchemaReferenceProps {
  name: string;
  version: string;
}

/** What every item has. A reference from item to item is always a full name, "Schema.Item". */
export interface SchemaItemProps {
  $schema?: string;
  schema?: string;
  name?: string;
  schemaVersion?: string;
  schemaItemType?: string;
  label?: string;
  description?: string;
}

export interface ClassProps extends SchemaItemProps {
  modifier?: string;
  baseClass?: string;
  properties?: PropertyProps[];
  customAttributes?: CustomAttribute[];
  originalEntoSpecMajorVersion?: number;
  originalEntoSpecMinorVersion?: number;
}

export interface EntityClassProps extends ClassProps {
  mixins?: string[];
}

export interface MixinProps extends ClassProps {
  /** The entity class that may take the mixin on. */
  appliesTo: string;
}

export interface CustomAttributeClassProps extends ClassProps {
  /** The kinds of container that may carry the custom attribute. */
  appliesTo: string;
}

export interface RelationshipClassProps extends ClassProps {
  strength?: string;
  strengthDirection?: string;
  source: RelationshipConstraintProps;
  target: RelationshipConstraintProps;
}

export interface RelationshipConstraintProps {
  /** "(0..1)", "(1..*)" and the like. */
  multiplicity?: string;
  roleLabel?: string;
  polymorphic?: boolean;
  abstractConstraint?: string;
  constraintClasses?: string[];
  customAttributes?: CustomAttribute[];
}

/** What every property has. */
export interface PropertyProps {
  name: string;
  type?: string;
  description?: string;
  label?: string;
  isReadOnly?: boolean;
  category?: string;
  priority?: number;
  kindOfQuantity?: string;
  customAttributes?: CustomAttribute[];
  /** A primitive type, or the full name of an enumeration or of a struct class. */
  typeName?: string;
  minOccurs?: number;
  maxOccurs?: number;
}

export interface PrimitivePropertyProps extends PropertyProps {
  /** A narrower meaning that the values have, such as "Json". */
  extendedTypeName?: string;
  minLength?: number;
  maxLength?: number;
  minValue?: number;
  maxValue?: number;
}

export interface NavigationPropertyProps extends PropertyProps {
  relationshipName: string;
  direction: string;
}

export interface EnumeratorProps {
  name: string;
  value: number | string;
  label?: string;
  description?: string;
}

export interface EnumerationProps extends SchemaItemProps {
  /** "int" or "string". */
  type: string;
  isStrict: boolean;
  enumerators: EnumeratorProps[];
}

export interface KindOfQuantityProps extends SchemaItemProps {
  relativeError: number;
  persistenceUnit: string;
  /** Format strings: a format's full name, then "(precision)" and "[unit|label]" where they differ from the format. */
  presentationUnits?: string[];
}

export interface PropertyCategoryProps extends SchemaItemProps {
  priority?: number;
}

export interface UnitItemProps extends SchemaItemProps {
  phenomenon: string;
  unitSystem: string;
  definition: string;
  numerator?: number;
  denominator?: number;
  offset?: number;
}

export interface InvertedUnitProps extends SchemaItemProps {
  invertsUnit: string;
  unitSystem: string;
}

export interface ConstantProps extends SchemaItemProps {
  phenomenon: string;
  definition: string;
  numerator?: number;
  denominator?: number;
}

export interface PhenomenonProps extends SchemaItemProps {
  definition: string;
}

/** A quantity format as an item of a schema. */
export interface FormatItemProps extends SchemaItemProps, FormatProps {
  /** The full name of the format that a kind of quantity changes. A schema never holds one. */
  parent?: string;
}
