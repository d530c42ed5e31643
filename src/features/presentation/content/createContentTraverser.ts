/*
 * Walks through records in depth and reports them to a visitor as nested calls: content, item,
 * categories, field, then lists, structs and plain values. A start call that returns false skips
 * what is inside together with its finish call, while one that returns true is followed by its
 * finish call even when something throws. Related records are shown as a list of structs. Just the
 * visitor and the arranged fields are kept between calls; the rest, such as the combined name of
 * the parent fields, is handed down as arguments.
 */
import type { NestedRecordProps } from "#common/presentation/ContentProps.ts";
import { PropertyValueFormat, type TypeDescription } from "#common/presentation/DescriptorProps.ts";
import { assert } from "#core/assert.ts";
import { CategoryDescription } from "./CategoryDescription.ts";
import { DisplayValue, type Item, Value } from "./Content.ts";
import type { ArrayValueProps, ContentVisitor } from "./ContentVisitor.ts";
import type { Descriptor } from "./Descriptor.ts";
import { combineFieldNames, createFieldHierarchies, type FieldHierarchy } from "./fieldHierarchies.ts";
import type { Field } from "./fields.ts";

/**
 * Returns a function that shows all values of some records to the visitor, by category and field. The fields of a
 * descriptor are arranged once, however many pages of records follow.
 */
export function createContentTraverser(
  visitor: ContentVisitor,
): (descriptor: Descriptor, items: readonly Item[]) => void;
export function createContentTraverser(
  visitor: ContentVisitor,
  descriptor: Descriptor,
): (items: readonly Item[]) => void;
export function createContentTraverser(visitor: ContentVisitor, ownDescriptor?: Descriptor) {
  const traverser = new ContentTraverser(visitor);
  if (ownDescriptor) return (items: readonly Item[]) => traverser.traverse(ownDescriptor, items);
  return (descriptor: Descriptor, items: readonly Item[]) => traverser.traverse(descriptor, items);
}

class ContentTraverser {
  private readonly visitor: ContentVisitor;
  /**
   * The arrangement for the latest descriptor. Going back and forth between two descriptors
   * arranges the fields each time.
   */
  private arranged: { readonly descriptor: Descriptor; readonly hierarchies: FieldHierarchy[] } | undefined;

  constructor(visitor: ContentVisitor) {
    this.visitor = visitor;
  }

  traverse(descriptor: Descriptor, items: readonly Item[]): void {
    const { visitor } = this;
    // Stands before the try, so that a start call that refuses or throws isn't followed by
    // finishContent.
    if (!visitor.startContent({ descriptor })) return;
    try {
      const hierarchies = this.arrangeFields(descriptor);
      for (const item of items) this.visitItem(item, hierarchies);
    } finally {
      visitor.finishContent();
    }
  }

  private arrangeFields(descriptor: Descriptor): readonly FieldHierarchy[] {
    // Compares by identity: an equal copy of the descriptor is arranged again.
    if (this.arranged?.descriptor !== descriptor) {
      const hierarchies = createFieldHierarchies(descriptor.selectedFields);
      // The visitor gets the very array that is kept, so it can sort it in place, and that order
      // then holds for all later pages with this descriptor. If it throws, nothing is kept and the
      // next call starts over.
      this.visitor.processFieldHierarchies({ hierarchies });
      this.arranged = { descriptor, hierarchies };
    }
    return this.arranged.hierarchies;
  }

  private visitItem(item: Item, hierarchies: readonly FieldHierarchy[]): void {
    if (!this.visitor.startItem({ item })) return;
    try {
      for (const hierarchy of hierarchies) this.visitInCategories(item, hierarchy);
    } finally {
      this.visitor.finishItem();
    }
  }

  private visitInCategories(item: Item, hierarchy: FieldHierarchy): void {
    // The whole path is opened and closed for each field, so a visitor meets the same category
    // again with the next field in it.
    const categories = CategoryDescription.getPath(hierarchy.field.category);
    // Counts what was really opened. If the second of three categories is refused, the field is
    // skipped and just the first is closed.
    let startedCount = 0;
    try {
      for (const category of categories) {
        if (!this.visitor.startCategory({ category })) return;
        startedCount++;
      }
      this.visitRootField(item, hierarchy);
    } finally {
      for (; startedCount > 0; startedCount--) this.visitor.finishCategory();
    }
  }

  /** A field that stands at the top may lie in others: its values are those of all records in these. */
  private visitRootField(item: Item, hierarchy: FieldHierarchy): void {
    const { field } = hierarchy;
    // The item itself is the first record. For a field inside Parts and a wall with two parts, the
    // loop replaces it by these two.
    let records: readonly NestedRecordProps[] = [item];
    let parentFieldName: string | undefined;
    // Reversed to begin with the outermost ancestor, as each step reads its records out of those
    // found by the step before.
    for (const ancestor of field.getAncestors().reverse()) {
      // One record with a merged ancestor is enough to show the field as merged, once, without
      // looking further down.
      if (records.some(({ mergedFieldNames }) => mergedFieldNames.includes(ancestor.name))) {
        this.visitMergedValue(hierarchy, ancestor, parentFieldName);
        return;
      }
      records = records.flatMap((record) => getNestedRecords(record, ancestor));
      parentFieldName = combineFieldNames(ancestor.name, parentFieldName);
    }
    // There is no related instance that could have a value.
    if (records.length === 0) return;
    this.visitOpened(
      this.visitor.startField({ hierarchy, parentFieldName }),
      () => {
        // A single record shows its value directly. With several, the records of a nested field
        // are joined into one list, while another field becomes a list with one entry per record:
        // Size of two parts gives two entries, and a field that is itself a list gives a list of
        // lists.
        if (records.length === 1) this.visitField(records[0], hierarchy, parentFieldName);
        else if (field.isNestedContentField())
          this.visitRecords(
            records.flatMap((record) => getNestedRecords(record, field)),
            hierarchy,
            parentFieldName,
          );
        else
          this.visitArray(
            {
              hierarchy,
              valueType: toArrayType(field.type),
              parentFieldName,
              rawValues: records.map(({ values }) => values[field.name]),
              displayValues: records.map(({ displayValues }) => displayValues[field.name]),
            },
            (index) => this.visitField(records[index], hierarchy, parentFieldName),
          );
      },
      () => this.visitor.finishField(),
    );
  }

  private visitMergedValue(hierarchy: FieldHierarchy, mergedField: Field, parentFieldName: string | undefined): void {
    this.visitOpened(
      this.visitor.startField({ hierarchy, parentFieldName }),
      () => this.visitor.processMergedValue({ mergedField, requestedField: hierarchy.field, parentFieldName }),
      () => this.visitor.finishField(),
    );
  }

  /**
   * Whether the field is merged is asked before its value is read, so a merged field needs no
   * valid value.
   */
  private visitField(record: NestedRecordProps, hierarchy: FieldHierarchy, parentFieldName: string | undefined): void {
    const { field } = hierarchy;
    if (record.mergedFieldNames.includes(field.name))
      this.visitor.processMergedValue({ mergedField: field, requestedField: field, parentFieldName });
    else if (field.isNestedContentField())
      this.visitRecords(getNestedRecords(record, field), hierarchy, parentFieldName);
    else
      this.visitValue(
        field.type,
        hierarchy,
        parentFieldName,
        record.values[field.name],
        record.displayValues[field.name],
      );
  }

  /** Shows related records as a list of structs, with the child fields as members. */
  private visitRecords(
    records: readonly NestedRecordProps[],
    hierarchy: FieldHierarchy,
    parentFieldName: string | undefined,
  ): void {
    const { field, childFields } = hierarchy;
    // The members come from the hierarchy and not from the field's own type, since a hierarchy may
    // hold the children of one category alone: Parts under "child" has Colour and Gloss but not
    // Size.
    const members = childFields.map((child) => ({
      name: child.field.name,
      label: child.field.label,
      type: child.field.type,
    }));
    const memberType: TypeDescription = {
      valueFormat: PropertyValueFormat.Struct,
      typeName: field.type.typeName,
      members,
    };
    // The children lie one level deeper than the list and struct around them, which still go by
    // the name of the parent.
    const fieldName = combineFieldNames(field.name, parentFieldName);
    const props = {
      hierarchy,
      valueType: toArrayType(memberType),
      parentFieldName,
      rawValues: records.map(({ values }) => values),
      displayValues: records.map(({ displayValues }) => displayValues),
    };
    this.visitArray(props, (index) =>
      this.visitStruct(memberType, hierarchy, parentFieldName, () => {
        for (const child of childFields)
          this.visitOpened(
            this.visitor.startField({ hierarchy: child, parentFieldName: fieldName }),
            () => this.visitField(records[index], child, fieldName),
            () => this.visitor.finishField(),
          );
      }),
    );
  }

  private visitValue(
    valueType: TypeDescription,
    hierarchy: FieldHierarchy,
    parentFieldName: string | undefined,
    rawValue: Value,
    displayValue: DisplayValue,
  ): void {
    const { field } = hierarchy;
    // An undefined raw value skips both composite branches, whatever its type, and reaches the
    // visitor as a plain value.
    if (rawValue !== undefined && valueType.valueFormat === PropertyValueFormat.Array) {
      // Without display values the entries are still visited, each with an undefined display
      // value.
      const displayValues = displayValue ?? [];
      assert(Value.isArray(rawValue) && DisplayValue.isArray(displayValues), `${field.name} should have a list`);
      const isArray = field.isPropertiesField() && field.isArrayPropertiesField();
      // A field with an itemsField shows its entries under that field, one level deeper. Other
      // fields with a list type show the entries under themselves, so the parent name stays as it
      // is too.
      const itemHierarchy = isArray ? { field: field.itemsField, childFields: [] } : hierarchy;
      const itemParentName = isArray ? combineFieldNames(field.name, parentFieldName) : parentFieldName;
      const rawValues = rawValue as readonly Value[];
      this.visitArray({ hierarchy, valueType, parentFieldName, rawValues, displayValues }, (index) =>
        this.visitValue(valueType.memberType, itemHierarchy, itemParentName, rawValues[index], displayValues[index]),
      );
    } else if (rawValue !== undefined && valueType.valueFormat === PropertyValueFormat.Struct) {
      const displayValues = displayValue ?? {};
      assert(Value.isMap(rawValue) && DisplayValue.isMap(displayValues), `${field.name} should have members`);
      const fieldName = combineFieldNames(field.name, parentFieldName);
      // The members are taken from the field and not from the value type. A field without
      // memberFields gives a struct that is opened and closed with nothing inside.
      const memberFields = field.isPropertiesField() && field.isStructPropertiesField() ? field.memberFields : [];
      this.visitStruct(valueType, hierarchy, parentFieldName, () => {
        for (const member of memberFields) {
          const memberHierarchy = { field: member, childFields: [] };
          this.visitOpened(
            this.visitor.startField({ hierarchy: memberHierarchy, parentFieldName: fieldName }),
            () =>
              this.visitValue(
                member.type,
                memberHierarchy,
                fieldName,
                rawValue[member.name],
                displayValues[member.name],
              ),
            () => this.visitor.finishField(),
          );
        }
      });
    } else this.visitor.processPrimitiveValue({ field, valueType, parentFieldName, rawValue, displayValue });
  }

  private visitArray(props: ArrayValueProps, visitEntry: (index: number) => void): void {
    this.visitOpened(
      this.visitor.startArray(props),
      () => {
        // The raw values set the number of entries; display values beyond them are ignored.
        for (const index of props.rawValues.keys()) visitEntry(index);
      },
      () => this.visitor.finishArray(),
    );
  }

  private visitStruct(
    valueType: TypeDescription,
    hierarchy: FieldHierarchy,
    parentFieldName: string | undefined,
    visitMembers: () => void,
  ): void {
    this.visitOpened(this.visitor.startStruct({ hierarchy, valueType, parentFieldName }), visitMembers, () =>
      this.visitor.finishStruct(),
    );
  }

  /**
   * The start call has been made by the time its result arrives here as an argument. If it threw,
   * this method isn't reached and nothing is finished.
   */
  private visitOpened(isOpen: boolean, visit: () => void, finish: () => void): void {
    if (!isOpen) return;
    try {
      visit();
    } finally {
      finish();
    }
  }
}

function getNestedRecords(record: NestedRecordProps, field: Field): readonly NestedRecordProps[] {
  // A missing value counts as no related records; another value that isn't a list of records
  // fails.
  const value = record.values[field.name] ?? [];
  assert(Value.isNestedContent(value), `${field.name} should have records`);
  return value;
}

function toArrayType(memberType: TypeDescription): TypeDescription {
  // A member type named "string" gives a list type named "string[]".
  return { valueFormat: PropertyValueFormat.Array, typeName: `${memberType.typeName}[]`, memberType };
}
