/*
 * Gives struct classes their item type and the checks that tell them from other items. The type
 * guard answers with a boolean, and the assertion builds on it and throws, so both judge by the
 * same `schemaItemType` that an instance carries.
 */
import { SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { EntoClass } from "./EntoClass.ts";

/** The type of struct properties: a record without identity. */
export class StructClass extends EntoClass {
  static override get schemaItemType(): typeof SchemaItemType.StructClass {
    return SchemaItemType.StructClass;
  }

  readonly schemaItemType = SchemaItemType.StructClass;

  static isStructClass(item: unknown): item is StructClass {
    return EntoClass.isEntoClass(item) && item.schemaItemType === SchemaItemType.StructClass;
  }

  static assertIsStructClass(item: unknown): asserts item is StructClass {
    if (!StructClass.isStructClass(item))
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidSchemaItemType,
        `Expected '${SchemaItemType.StructClass}' (StructClass)`,
      );
  }
}
