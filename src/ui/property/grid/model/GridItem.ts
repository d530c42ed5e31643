import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { PropertyCategory } from "#ui/property/grid/PropertyData.ts";

export const FlatGridItemType = { Category: 0, Primitive: 1, Array: 2, Struct: 3 } as const;
export type FlatGridItemType = (typeof FlatGridItemType)[keyof typeof FlatGridItemType];

/** A line of a grid: a category or a property. */
export type MutableGridItem = MutableGridCategory | MutableCategorizedProperty;

/** Stands between the names in a selection key. No name has it. */
export const keySeparator = "\u001f";

/** What all lines have. They only change while a model source modifies its model, and then as copies. */
abstract class GridItemBase {
  /** The names from the top down to the item. Unique within the model. */
  readonly selectionKey: string;
  isExpanded: boolean;
  /** What the data wants, whatever people have done since. */
  readonly isExpandedAtFirst: boolean;
  /** Makes what is in the item when it is first wanted: an array may have thousands of items. */
  createChildren: (() => readonly MutableGridItem[]) | undefined;
  private children: readonly MutableGridItem[] | undefined;

  constructor(parentSelectionKey: string | undefined, name: string, isExpanded: boolean) {
    this.selectionKey = parentSelectionKey === undefined ? name : `${parentSelectionKey}${keySeparator}${name}`;
    this.isExpanded = isExpanded;
    this.isExpandedAtFirst = isExpanded;
  }

  /** Names the item among all that are drawn. */
  get key(): string {
    return this.selectionKey;
  }

  getChildren(): readonly MutableGridItem[] {
    this.children ??= this.createChildren?.() ?? [];
    return this.children;
  }

  setChildren(children: readonly MutableGridItem[]): void {
    this.children = children;
  }
}

export class MutableGridCategory extends GridItemBase {
  readonly type = FlatGridItemType.Category;
  readonly name: string;
  /** How many categories it stands in. */
  readonly categoryDepth: number;
  private readonly category: PropertyCategory;

  constructor(category: PropertyCategory, parentSelectionKey?: string, depth = 0) {
    super(parentSelectionKey, category.name, category.expand);
    this.name = category.name;
    this.categoryDepth = depth;
    this.category = category;
  }

  /** The category as it is shown. */
  get derivedCategory(): PropertyCategory {
    return { ...this.category, expand: this.isExpanded };
  }
}

/** A category whose content isn't its properties. */
export class MutableCustomGridCategory extends MutableGridCategory {}

/** A property with all that is in it. */
export class MutableCategorizedProperty extends GridItemBase {
  readonly type: Exclude<FlatGridItemType, typeof FlatGridItemType.Category>;
  readonly parentCategorySelectionKey: string;
  readonly categoryDepth: number;
  /** How many arrays and structs it stands in. */
  readonly depth: number;
  /** The record as it is shown. */
  readonly derivedRecord: PropertyRecord;

  constructor(
    type: MutableCategorizedProperty["type"],
    record: PropertyRecord,
    parentSelectionKey: string,
    parentCategorySelectionKey: string,
    depth: number,
    overrideName?: string,
    overrideDisplayLabel?: string,
  ) {
    const { property } = record;
    const name = overrideName ?? property.name;
    super(parentSelectionKey, name, record.autoExpand ?? false);
    this.type = type;
    this.parentCategorySelectionKey = parentCategorySelectionKey;
    this.categoryDepth = parentCategorySelectionKey.split(keySeparator).length;
    this.depth = depth;
    const displayLabel = overrideDisplayLabel ?? property.displayLabel;
    const isSame = name === property.name && displayLabel === property.displayLabel;
    this.derivedRecord = isSame ? record : record.copyWithNewValue(record.value, { ...property, name, displayLabel });
  }
}

export class MutableCategorizedPrimitiveProperty extends MutableCategorizedProperty {
  constructor(
    record: PropertyRecord,
    parentSelectionKey: string,
    parentCategorySelectionKey: string,
    depth: number,
    overrideName?: string,
    overrideDisplayLabel?: string,
  ) {
    super(
      FlatGridItemType.Primitive,
      record,
      parentSelectionKey,
      parentCategorySelectionKey,
      depth,
      overrideName,
      overrideDisplayLabel,
    );
  }
}
