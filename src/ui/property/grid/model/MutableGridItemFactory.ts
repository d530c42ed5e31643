/*
 * Turns categories and records into a tree of grid items, one level at a time. The top categories
 * are made at once; what lies in a category, array or struct comes from the createChildren closure
 * on its item, which runs when getChildren first needs it. Each closure hands its item's selection
 * key down, so keys grow from parent to child.
 */
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import type { PropertyCategory, PropertyData } from "#ui/property/grid/PropertyData.ts";
import { getArrayItemNames } from "#ui/property/grid/rows/PropertyRows.tsx";
import {
  FlatGridItemType,
  MutableCategorizedPrimitiveProperty,
  MutableCategorizedProperty,
  MutableCustomGridCategory,
  MutableGridCategory,
  type MutableGridItem,
} from "./GridItem.ts";

/** Called with each item that is made, before anybody else gets it. */
type OnCreated = (item: MutableGridItem) => void;

/** Makes the items of a grid from its data. */
export class MutableGridItemFactory {
  createItems({ categories, records }: PropertyData, onCreated: OnCreated): readonly MutableGridItem[] {
    return this.createCategories(categories, records, onCreated);
  }

  private createCategories(
    categories: readonly PropertyCategory[],
    records: PropertyData["records"],
    onCreated: OnCreated,
    parentSelectionKey?: string,
    depth = 0,
  ): MutableGridCategory[] {
    return withoutDoubles(categories, ({ name }) => name).map((category) => {
      const Category = category.renderer ? MutableCustomGridCategory : MutableGridCategory;
      const item = new Category(category, parentSelectionKey, depth);
      const { selectionKey } = item;
      // Records are looked up by the category's name alone, wherever it is nested. A name without
      // an entry gives no properties.
      const createRecords = () =>
        withoutDoubles(records[category.name] ?? [], ({ property }) => property.name).map((record) =>
          this.createProperty(record, onCreated, selectionKey, selectionKey, 0),
        );
      // Properties come before nested categories. A renderer replaces only the properties; nested
      // categories are still made.
      item.createChildren = () => [
        ...(category.renderer ? [] : createRecords()),
        ...this.createCategories(category.childCategories ?? [], records, onCreated, selectionKey, depth + 1),
      ];
      // For nested items this runs when their parent's children are first made, so the callback
      // must keep working after createItems has returned.
      onCreated(item);
      return item;
    });
  }

  private createProperty(
    record: PropertyRecord,
    onCreated: OnCreated,
    ...place: readonly [parent: string, category: string, depth: number, name?: string, displayLabel?: string]
  ): MutableCategorizedProperty {
    const { value } = record;
    // A primitive leaves here, without createChildren and without a call to onCreated.
    if (value.valueFormat === PropertyValueFormat.Primitive)
      return new MutableCategorizedPrimitiveProperty(record, ...place);
    const isArray = value.valueFormat === PropertyValueFormat.Array;
    const item = new MutableCategorizedProperty(
      isArray ? FlatGridItemType.Array : FlatGridItemType.Struct,
      record,
      ...place,
    );
    const [, category, depth] = place;
    const create = (child: PropertyRecord, name?: string, displayLabel?: string) =>
      this.createProperty(child, onCreated, item.selectionKey, category, depth + 1, name, displayLabel);
    // Taken from the derived record, so that an overridden name carries on: item 0 of `a` is
    // `a_0`, and item 1 of that is `a_0_1`.
    const { name } = item.derivedRecord.property;
    item.createChildren = () =>
      isArray
        ? value.items.map((child, index) => {
            const names = getArrayItemNames(name, index);
            return create(child, names.name, names.displayLabel);
          })
        : Object.values(value.members).map((child) => create(child));
    onCreated(item);
    return item;
  }
}

/** Returns the things without those that repeat a name: names tell the lines apart. */
function withoutDoubles<T>(things: readonly T[], getName: (thing: T) => string): readonly T[] {
  const names = new Set<string>();
  return things.filter((thing) => {
    const name = getName(thing);
    // Set.add returns the set, which is truthy, so the first of each name stays: a, b, a leaves
    // the first a and b.
    return !names.has(name) && names.add(name);
  });
}
