import type { CustomAttribute } from "#schema/json/SchemaProps.ts";
import type { Schema } from "#schema/Schema.ts";

/** Custom attributes by the full name of their class, in the order in which they were added. */
export type CustomAttributeSet = ReadonlyMap<string, CustomAttribute>;

/** What carries custom attributes: schemas, classes, properties and relationship constraints. */
export interface CustomAttributeContainer {
  readonly fullName: string;
  readonly schema: Schema;
  /** The custom attributes applied here, without any that are inherited; `undefined` before the first one. */
  readonly customAttributes?: CustomAttributeSet;
  /** Adds an attribute, and replaces one of the same class. */
  addCustomAttribute(customAttribute: CustomAttribute): void;
}

/** Keeps custom attributes. Classes have theirs themselves, as they are schema items first. */
export abstract class CustomAttributeOwner {
  // `declare`: most owners have none, and what is never set should take no room.
  declare protected ownCustomAttributes?: Map<string, CustomAttribute>;

  get customAttributes(): CustomAttributeSet | undefined {
    return this.ownCustomAttributes;
  }

  addCustomAttribute(customAttribute: CustomAttribute): void {
    this.ownCustomAttributes ??= new Map();
    this.ownCustomAttributes.set(customAttribute.className, customAttribute);
  }
}

export function isCustomAttributeContainer(value: unknown): value is CustomAttributeContainer {
  return (
    typeof value === "object" &&
    value !== null &&
    "addCustomAttribute" in value &&
    typeof value.addCustomAttribute === "function"
  );
}

/** The custom attributes as a list for the JSON form; `undefined` when there are none. */
export function serializeCustomAttributes(customAttributes?: CustomAttributeSet): CustomAttribute[] | undefined {
  if (customAttributes === undefined || customAttributes.size === 0) return undefined;
  return Array.from(customAttributes.values(), (customAttribute) => ({ ...customAttribute }));
}
