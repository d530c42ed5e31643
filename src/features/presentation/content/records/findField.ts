import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import { parseCombinedFieldNames } from "#features/presentation/content/fieldHierarchies.ts";
import type { Field } from "#features/presentation/content/fields.ts";

/** Finds the field that a property record was made of, by the name of its property. */
export function findField(descriptor: Descriptor, recordPropertyName: string): Field | undefined {
  let fields: readonly Field[] = descriptor.fields;
  let found: Field | undefined;
  for (const name of parseCombinedFieldNames(recordPropertyName)) {
    found = fields.find((field) => field.name === name);
    fields = found ? getInnerFields(found) : [];
  }
  return found;
}

/** The fields of the records, items or members that a field consists of. */
export function getInnerFields(field: Field): readonly Field[] {
  if (field.isNestedContentField()) return field.nestedFields;
  if (!field.isPropertiesField()) return [];
  if (field.isArrayPropertiesField()) return [field.itemsField];
  return field.isStructPropertiesField() ? field.memberFields : [];
}
