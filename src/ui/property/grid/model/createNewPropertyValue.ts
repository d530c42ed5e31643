import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";

/** Returns an array or a struct with other items or members. Another value is copied. */
export function createNewPropertyValue(value: PropertyValue, newChildren: readonly PropertyRecord[]): PropertyValue {
  switch (value.valueFormat) {
    case PropertyValueFormat.Primitive:
      return { ...value };
    case PropertyValueFormat.Array:
      return { valueFormat: value.valueFormat, itemsTypeName: value.itemsTypeName, items: newChildren };
    case PropertyValueFormat.Struct:
      return {
        valueFormat: value.valueFormat,
        members: Object.fromEntries(newChildren.map((child) => [child.property.name, child])),
      };
  }
}
