import type { LabelDefinition } from "#common/presentation/LabelDefinition.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";

/** Makes a record of what something is called. */
export function createLabelRecord(label: LabelDefinition, name: string): PropertyRecord {
  const { displayValue, typeName } = label;
  return new PropertyRecord(createValue(label), { name, displayLabel: displayValue, typename: typeName });
}

function createValue({ displayValue, rawValue }: LabelDefinition): PropertyValue {
  const value =
    typeof rawValue === "object" ? { separator: rawValue.separator, parts: rawValue.values.map(createPart) } : rawValue;
  return { valueFormat: PropertyValueFormat.Primitive, value, displayValue };
}

/** Records know no parts within parts: an inner label counts as its text. */
function createPart({ displayValue, rawValue, typeName }: LabelDefinition) {
  return { displayValue, rawValue: typeof rawValue === "object" ? displayValue : rawValue, typeName };
}
