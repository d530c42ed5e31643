/*
 * Collects finished records and folds those of a list or struct into a single one. A composite
 * appender gathers records through `append` until `finish` is called, then builds its value with
 * `createValue`, sets the attributes and appends the result to its parent, which may be a
 * composite too. The parent given at construction is thus the only link between levels.
 * `applyPropertyRecordAttributes` serves simple and composite records alike, before they are
 * appended.
 */
import { PropertyValueFormat as TypeFormat } from "#common/presentation/DescriptorProps.ts";
import { assert } from "#core/assert.ts";
import type { Item } from "#features/presentation/content/Content.ts";
import type { FieldHierarchy } from "#features/presentation/content/fieldHierarchies.ts";
import type { Field } from "#features/presentation/content/fields.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isArrayValue, type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { createPropertyDescriptionFromFieldInfo, type FieldInfo } from "./FieldInfo.ts";

export interface FieldHierarchyRecord {
  readonly record: PropertyRecord;
  readonly fieldHierarchy: FieldHierarchy;
}

/** Takes the records of what it represents: an item, a list or a struct. */
export interface IPropertiesAppender {
  append(record: FieldHierarchyRecord): void;
}

export interface IRootPropertiesAppender extends IPropertiesAppender {
  readonly item: Item;
}

/**
 * Shares its name with the interface, so one import gives both type and check. The check looks for
 * a property called `item`: an appender that isn't a root must not have one, while `items` of the
 * array appender does no harm.
 */
export const IPropertiesAppender = {
  isRoot: (appender: IPropertiesAppender): appender is IRootPropertiesAppender => "item" in appender,
} as const;

/** Is given each finished record, and may change it. */
export type PropertyRecordsProcessor = (record: PropertyRecord) => void;

/** Sets what a record has from its field and from the item. */
export function applyPropertyRecordAttributes(
  record: PropertyRecord,
  field: Field,
  displayValue: string | undefined,
  itemExtendedData: Item["extendedData"],
  propertyRecordsProcessor?: PropertyRecordsProcessor,
): void {
  if (displayValue !== undefined) record.description = displayValue;
  // Nested content that is shown as a list can't be edited, even if its field could be. The flag
  // is only ever raised here, not lowered.
  if (field.isReadonly || (field.isNestedContentField() && isArrayValue(record.value))) record.isReadonly = true;
  if (field.isNestedContentField() && field.autoExpand) record.autoExpand = true;
  // The item wins where both have a key: { a: 1, b: 1 } of the field and { b: 2 } of the item give
  // { a: 1, b: 2 }. The new object leaves both sources unchanged.
  if (field.extendedData || itemExtendedData) record.extendedData = { ...field.extendedData, ...itemExtendedData };
  // Comes last, so that the processor sees all attributes and its changes aren't overwritten.
  propertyRecordsProcessor?.(record);
}

/** Makes one record of those of a list or a struct. */
abstract class CompositeAppender implements IPropertiesAppender {
  private readonly parent: IPropertiesAppender;
  private readonly fieldHierarchy: FieldHierarchy;
  private readonly fieldInfo: FieldInfo;
  private readonly processor: PropertyRecordsProcessor | undefined;

  constructor(
    parent: IPropertiesAppender,
    fieldHierarchy: FieldHierarchy,
    fieldInfo: FieldInfo,
    propertyRecordsProcessor?: PropertyRecordsProcessor,
  ) {
    this.parent = parent;
    this.fieldHierarchy = fieldHierarchy;
    this.fieldInfo = fieldInfo;
    this.processor = propertyRecordsProcessor;
  }

  abstract append(record: FieldHierarchyRecord): void;
  protected abstract createValue(type: FieldInfo["type"]): PropertyValue;

  /**
   * To be called once, after the last `append`: a second call would give the parent another
   * record.
   */
  finish(): void {
    const { parent, fieldHierarchy, fieldInfo } = this;
    const description = createPropertyDescriptionFromFieldInfo(fieldInfo);
    const record = new PropertyRecord(this.createValue(fieldInfo.type), description);
    const extendedData = IPropertiesAppender.isRoot(parent) ? parent.item.extendedData : undefined;
    applyPropertyRecordAttributes(record, fieldHierarchy.field, undefined, extendedData, this.processor);
    parent.append({ record, fieldHierarchy });
  }
}

export class ArrayItemsAppender extends CompositeAppender {
  private readonly items: PropertyRecord[] = [];

  append({ record }: Pick<FieldHierarchyRecord, "record">): void {
    this.items.push(record);
  }

  protected createValue(type: FieldInfo["type"]): PropertyValue {
    // Narrows the type, so that `memberType` can be read. The name of the items' type comes from
    // there, so an empty list has it too.
    assert(type.valueFormat === TypeFormat.Array, `${type.typeName} is no list`);
    return { valueFormat: PropertyValueFormat.Array, itemsTypeName: type.memberType.typeName, items: this.items };
  }
}

export class StructMembersAppender extends CompositeAppender {
  private readonly members: Record<string, PropertyRecord> = {};

  append({ record, fieldHierarchy }: FieldHierarchyRecord): void {
    // Members are kept by field name, so a second record of the same name replaces the first.
    this.members[fieldHierarchy.field.name] = record;
  }

  protected createValue(): PropertyValue {
    return { valueFormat: PropertyValueFormat.Struct, members: this.members };
  }
}
