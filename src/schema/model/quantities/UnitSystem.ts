/*
 * Models a named group of units that has no data beyond what each schema item has, so reading and
 * writing are left to the base class. What it adds is its item type and two ways to test for it.
 */
import { SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";

/** A family of units that people use together, such as SI. */
export class UnitSystem extends SchemaItem {
  static override get schemaItemType(): typeof SchemaItemType.UnitSystem {
    return SchemaItemType.UnitSystem;
  }

  readonly schemaItemType = SchemaItemType.UnitSystem;

  static isUnitSystem(item: unknown): item is UnitSystem {
    return SchemaItem.isSchemaItem(item) && item.schemaItemType === SchemaItemType.UnitSystem;
  }

  /**
   * Narrows the type for the code after the call, and throws where `isUnitSystem` would return
   * false.
   */
  static assertIsUnitSystem(item: unknown): asserts item is UnitSystem {
    if (!UnitSystem.isUnitSystem(item))
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidSchemaItemType,
        `Expected '${SchemaItemType.UnitSystem}' (UnitSystem)`,
      );
  }
}
