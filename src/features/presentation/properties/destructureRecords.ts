import type { FieldHierarchy } from "#features/presentation/content/fieldHierarchies.ts";
import type { FieldHierarchyRecord } from "#features/presentation/content/records/appenders.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isArrayValue, isStructValue } from "#frontend/property/PropertyValue.ts";

/**
 * Takes related records out of their lists where there is only one, so that people see its properties and not a list with
 * one entry. Lists without any leave nothing. Lists that a property itself holds stay as they are.
 */
export function destructureRecords(records: readonly FieldHierarchyRecord[]): FieldHierarchyRecord[] {
  return records.flatMap(destructure);
}

function destructure(appended: FieldHierarchyRecord): FieldHierarchyRecord[] {
  const { record, fieldHierarchy } = appended;
  const { value } = record;
  if (!isArrayValue(value) || !fieldHierarchy.field.isNestedContentField()) return [appended];
  if (value.items.length === 1) return getMembers(value.items[0], fieldHierarchy);
  if (value.items.length === 0) return [];
  const items = value.items.map((item) => {
    const members = getMembers(item, fieldHierarchy).map((member) => [member.fieldHierarchy.field.name, member.record]);
    return isStructValue(item.value)
      ? item.copyWithNewValue({ ...item.value, members: Object.fromEntries(members) })
      : item;
  });
  return [{ record: record.copyWithNewValue({ ...value, items }), fieldHierarchy }];
}

function getMembers({ value }: PropertyRecord, { childFields }: FieldHierarchy): FieldHierarchyRecord[] {
  if (!isStructValue(value)) return [];
  const members = childFields.flatMap((fieldHierarchy) => {
    const record = value.members[fieldHierarchy.field.name];
    return record ? [{ record, fieldHierarchy }] : [];
  });
  return destructureRecords(members);
}
