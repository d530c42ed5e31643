import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { DelayedPromiseWithProps } from "#schema/model/DelayedPromiseWithProps.ts";
import type { Schema } from "#schema/Schema.ts";
import { InvertedUnit } from "./InvertedUnit.ts";
import { Unit } from "./Unit.ts";

/** A reference to the unit or inverted unit of that full name, which is looked for when it is awaited. */
export function createUnitReference(schema: Schema, fullName: string): DelayedPromiseWithProps<Unit | InvertedUnit> {
  const key = schema.getSchemaItemKey(fullName);
  return new DelayedPromiseWithProps<Unit | InvertedUnit>(key, async () => {
    const unit = (await schema.lookupItem(key, Unit)) ?? (await schema.lookupItem(key, InvertedUnit));
    if (unit === undefined)
      throw new EntoSchemaError(EntoSchemaStatus.InvalidEntoJson, `Unable to locate the unit ${fullName}.`);
    return unit;
  });
}
