/*
 * Tidies schema items that come out of queries, so that empty lists are left out instead of
 * written as `[]` or `null`. Each parser changes the item that it is given, then hands it to its
 * parent class through `super.parse`, and returns that same object.
 */
import { containerTypeToString } from "#schema/EntoObjects.ts";
import type {
  ClassProps,
  CustomAttribute,
  CustomAttributeClassProps,
  MixinProps,
  RelationshipClassProps,
  SchemaItemProps,
} from "#schema/json/SchemaProps.ts";

/** Turns an item as queries answer it into its JSON form, in place. */
export class SchemaItemParser<T extends SchemaItemProps = SchemaItemProps> {
  parse(item: T): T {
    return item;
  }
}

export class ClassParser<T extends ClassProps = ClassProps> extends SchemaItemParser<T> {
  override parse(item: T): T {
    if (item.properties?.length === 0) delete item.properties;
    for (const property of item.properties ?? []) removeIfEmpty(property);
    return super.parse(item);
  }
}

export class MixinParser extends ClassParser<MixinProps> {
  override parse(item: MixinProps): MixinProps {
    // Drops the mixin's own empty list; the parent class looks only at those of the properties.
    removeIfEmpty(item);
    return super.parse(item);
  }
}

export class CustomAttributeClassParser extends ClassParser<CustomAttributeClassProps> {
  /** Containers come by number or by text. */
  override parse(item: CustomAttributeClassProps): CustomAttributeClassProps {
    const appliesTo: unknown = item.appliesTo;
    // Covers 0, `null`, a missing value and empty text alike. A number such as 0 must be caught
    // here, before the conversion of numbers below.
    if (!appliesTo) item.appliesTo = "Any";
    else if (typeof appliesTo === "number") item.appliesTo = containerTypeToString(appliesTo);
    return super.parse(item);
  }
}

export class RelationshipClassParser extends ClassParser<RelationshipClassProps> {
  override parse(item: RelationshipClassProps): RelationshipClassProps {
    for (const constraint of [item.source, item.target]) if (constraint) removeIfEmpty(constraint);
    return super.parse(item);
  }
}

function removeIfEmpty(container: { customAttributes?: CustomAttribute[] }): void {
  // `!length` is true for `null`, `undefined` and `[]`, and `delete` takes the key away
  // altogether.
  if (!container.customAttributes?.length) delete container.customAttributes;
}
