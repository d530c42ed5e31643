import type { Id64String } from "#core/ids/Id64.ts";

/** A class of a model as plain data. Full names have a colon between schema and class. */
export interface EntityMetaDataProps {
  readonly classId: Id64String;
  /** The full name of the class. */
  readonly entoclass: string;
  readonly description?: string;
  readonly modifier?: string;
  readonly displayLabel?: string;
  /** The full names of the base class proper, then of the mixins. */
  readonly baseClasses: readonly string[];
  readonly customAttributes?: readonly object[];
  /** Own and inherited properties by their names in the schema. */
  readonly properties: Readonly<Record<string, PropertyMetaDataProps>>;
}

export interface PropertyMetaDataProps {
  /** A `PrimitiveType` of schemas; none for structs and navigation properties. */
  readonly primitiveType?: number;
  readonly structName?: string;
  readonly isArray?: boolean;
  readonly extendedType?: string;
  readonly description?: string;
  readonly displayLabel?: string;
  readonly readOnly?: boolean;
  readonly kindOfQuantity?: string;
  /** Whether the behaviour class of an instance reads and writes the property by code of its own. */
  readonly isCustomHandled?: boolean;
  readonly customAttributes?: readonly object[];
  /** The relationship that a navigation property follows, and the class at its other end. */
  readonly relationshipClass?: string;
  readonly direction?: string;
  readonly targetClass?: string;
}
