/*
 * Turns a walk over content into property records by keeping a stack of appenders. `startItem`
 * puts the item's root appender at the bottom, and a struct or array that starts goes on top, with
 * the one below as its parent. Primitive and merged values become records at once and go to the
 * top appender. When a struct or array ends, its appender comes off the stack and hands one record
 * to its parent, so inner values are done before outer ones. A value needs a started item, and
 * `finishItem` empties the stack.
 */
import { assert } from "#core/assert.ts";
import type { Item } from "#features/presentation/content/Content.ts";
import type {
  CompositeValueProps,
  ContentVisitor,
  MergedValueProps,
  PrimitiveValueProps,
} from "#features/presentation/content/ContentVisitor.ts";
import type { FieldHierarchy } from "#features/presentation/content/fieldHierarchies.ts";
import type { Field } from "#features/presentation/content/fields.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PropertyValueFormat, type RawValue } from "#frontend/property/PropertyValue.ts";
import {
  ArrayItemsAppender,
  applyPropertyRecordAttributes,
  IPropertiesAppender,
  type IRootPropertiesAppender,
  type PropertyRecordsProcessor,
  StructMembersAppender,
} from "./appenders.ts";
import { createFieldInfo, createPropertyDescriptionFromFieldInfo } from "./FieldInfo.ts";

/**
 * Makes property records of content, for grids and tables. Each item has an appender of its own, which is given the
 * records of its fields; lists and structs are one record each.
 */
export class InternalPropertyRecordsBuilder implements ContentVisitor {
  private readonly createRootAppender: (item: Item) => IRootPropertiesAppender;
  private readonly processor: PropertyRecordsProcessor | undefined;
  /** From that of the item to that of the value that is being put together. */
  private readonly appenders: IPropertiesAppender[] = [];

  constructor(
    createRootAppender: (item: Item) => IRootPropertiesAppender,
    propertyRecordsProcessor?: PropertyRecordsProcessor,
  ) {
    this.createRootAppender = createRootAppender;
    this.processor = propertyRecordsProcessor;
  }

  startContent(): boolean {
    return true;
  }

  finishContent(): void {}

  /**
   * Nothing is kept here, as struct and array calls bring their own hierarchy.
   */
  processFieldHierarchies(_props: { readonly hierarchies: FieldHierarchy[] }): void {}

  startItem({ item }: { readonly item: Item }): boolean {
    this.appenders.push(this.createRootAppender(item));
    return true;
  }

  finishItem(): void {
    this.appenders.length = 0;
  }

  startCategory(_props: Parameters<ContentVisitor["startCategory"]>[0]): boolean {
    return true;
  }

  finishCategory(): void {}

  startField(_props: Parameters<ContentVisitor["startField"]>[0]): boolean {
    return true;
  }

  finishField(): void {}

  startStruct({ hierarchy, valueType, parentFieldName }: CompositeValueProps): boolean {
    // `valueType` comes after the spread and so replaces the type that `createFieldInfo` gave.
    const fieldInfo = { ...createFieldInfo(hierarchy.field, parentFieldName), type: valueType };
    this.appenders.push(new StructMembersAppender(this.current, hierarchy, fieldInfo, this.processor));
    return true;
  }

  finishStruct(): void {
    this.finishComposite();
  }

  startArray({ hierarchy, valueType, parentFieldName }: CompositeValueProps): boolean {
    const fieldInfo = { ...createFieldInfo(hierarchy.field, parentFieldName), type: valueType };
    // `current` is read before the push, so the parent is the appender that was on top until now.
    // For an array in a struct, the stack goes from [root, struct] to [root, struct, array].
    this.appenders.push(new ArrayItemsAppender(this.current, hierarchy, fieldInfo, this.processor));
    return true;
  }

  finishArray(): void {
    this.finishComposite();
  }

  processMergedValue({ requestedField, parentFieldName }: MergedValueProps): void {
    const record = this.createRecord(requestedField, parentFieldName);
    // Such a record has neither value nor text, just this mark.
    record.isMerged = true;
    this.appendRecord(record, requestedField);
  }

  processPrimitiveValue({ field, parentFieldName, rawValue, displayValue }: PrimitiveValueProps): void {
    // `String(undefined)` would give the text "undefined", which would end up as the description
    // of the record.
    const text = displayValue === undefined ? undefined : String(displayValue);
    this.appendRecord(this.createRecord(field, parentFieldName, rawValue as RawValue | undefined, text), field, text);
  }

  private get current(): IPropertiesAppender {
    const appender = this.appenders.at(-1);
    assert(appender, "A value comes outside of all items");
    return appender;
  }

  private createRecord(field: Field, parentFieldName?: string, value?: RawValue, displayValue?: string) {
    // The checks are against `undefined`, so 0, false and an empty text are kept, while a missing
    // value leaves no key behind.
    return new PropertyRecord(
      {
        valueFormat: PropertyValueFormat.Primitive,
        ...(value !== undefined && { value }),
        ...(displayValue !== undefined && { displayValue }),
      },
      createPropertyDescriptionFromFieldInfo(createFieldInfo(field, parentFieldName)),
    );
  }

  private appendRecord(record: PropertyRecord, field: Field, displayValue?: string): void {
    const { current } = this;
    // Only a record directly below the item takes the item's extended data. In a list of three
    // texts, the list's record gets it in `finish`, and the three inside go without.
    const extendedData = IPropertiesAppender.isRoot(current) ? current.item.extendedData : undefined;
    applyPropertyRecordAttributes(record, field, displayValue, extendedData, this.processor);
    current.append({ record, fieldHierarchy: { field, childFields: [] } });
  }

  private finishComposite(): void {
    const appender = this.appenders.pop();
    // A root appender has no `finish`; the check also tells the compiler which ones do.
    if (appender instanceof ArrayItemsAppender || appender instanceof StructMembersAppender) appender.finish();
  }
}
