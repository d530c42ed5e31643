import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { Schema } from "#schema/Schema.ts";
import { DelayedPromiseWithProps } from "./DelayedPromiseWithProps.ts";
import type { SchemaItem, SchemaItemFilter } from "./SchemaItem.ts";

/**
 * A reference to the item that a schema knows by this full name. The name's schema has to be the schema itself
 * or one that it references; the item is looked for when the reference is awaited, and `missing` says what
 * is wrong when it is not there.
 */
export function createItemReference<T extends SchemaItem>(
  schema: Schema,
  fullName: string,
  itemClass: SchemaItemFilter<T>,
  missing: () => string,
): DelayedPromiseWithProps<T> {
  const key = schema.getSchemaItemKey(fullName);
  return new DelayedPromiseWithProps(key, async () => {
    const item = await schema.lookupItem(key, itemClass);
    if (item === undefined) throw new EntoSchemaError(EntoSchemaStatus.InvalidEntoJson, missing());
    return item;
  });
}
