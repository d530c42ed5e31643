/*
 * Collects the records that a traversal of content yields for one item, groups them by category
 * and turns them into the data of a property grid. Favourites are found before the builder exists,
 * because asking for them is asynchronous; they are then put in front of the ordinary fields, and
 * the filters run as fields are visited. The end of the item starts the asynchronous sorting,
 * whose promise is kept for getPropertyData. So the order is create, one traversal of one item,
 * then getPropertyData.
 */
import { assert } from "#core/assert.ts";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import type { CategoryDescription } from "#features/presentation/content/CategoryDescription.ts";
import type { Item } from "#features/presentation/content/Content.ts";
import type { ArrayValueProps, PrimitiveValueProps } from "#features/presentation/content/ContentVisitor.ts";
import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import { createFieldHierarchies, type FieldHierarchy } from "#features/presentation/content/fieldHierarchies.ts";
import { type Field, isPrimitiveField } from "#features/presentation/content/fields.ts";
import type {
  FieldHierarchyRecord,
  IRootPropertiesAppender,
} from "#features/presentation/content/records/appenders.ts";
import { createLabelRecord } from "#features/presentation/content/records/createLabelRecord.ts";
import { InternalPropertyRecordsBuilder } from "#features/presentation/content/records/InternalPropertyRecordsBuilder.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { PropertyData } from "#ui/property/grid/PropertyData.ts";
import { createFavoriteFieldsList } from "./createFavoriteFieldsList.ts";
import { destructureRecords } from "./destructureRecords.ts";
import { PropertyCategoriesCache } from "./PropertyCategoriesCache.ts";

/** What the owner of a builder decides. */
export interface PropertyDataCallbacks {
  isFavorite(field: Field): Promise<boolean>;
  isHidden(field: Field): boolean;
  /** Brings the list into order. */
  sortCategories(categories: CategoryDescription[]): void;
  /** Brings the list into order. */
  sortFields(category: CategoryDescription, fields: Field[]): Promise<void>;
}

export interface PropertyDataBuilderProps {
  readonly varnix: VarnixConnection;
  readonly descriptor: Descriptor;
  readonly includeWithNoValues: boolean;
  /** Also shows fields that hold lists and structs. */
  readonly includeWithCompositeValues: boolean;
  readonly wantNestedCategories: boolean;
  readonly favoritesLabel: string;
  readonly callbacks: PropertyDataCallbacks;
}

/** Makes what a property grid shows of one item. */
export class PropertyDataBuilder extends InternalPropertyRecordsBuilder {
  private readonly props: PropertyDataBuilderProps;
  private readonly categories: PropertyCategoriesCache;
  private readonly favorites: readonly FieldHierarchy[];
  /**
   * Holds the names of the favourites and of all that is in them, so that fields nested in a
   * favourite pass the filters too.
   */
  private readonly favoriteNames: ReadonlySet<string>;
  private readonly recordsByCategory: Map<string, FieldHierarchyRecord[]>;
  private item: Item | undefined;
  private result: Promise<PropertyData> | undefined;

  private constructor(
    props: PropertyDataBuilderProps,
    categories: PropertyCategoriesCache,
    favorites: readonly FieldHierarchy[],
  ) {
    // A local variable, because the appender needs the map and `this` can't be used before super
    // returns. The class field set below refers to the same map.
    const recordsByCategory = new Map<string, FieldHierarchyRecord[]>();
    const varnixKey = createVarnixKey(props.varnix);
    const createRootAppender = (item: Item): IRootPropertiesAppender => ({
      item,
      append(appended) {
        const { name } = appended.fieldHierarchy.field.category;
        const records = recordsByCategory.get(name) ?? [];
        recordsByCategory.set(name, records);
        records.push(appended);
      },
    });
    super(createRootAppender, (record) => {
      record.varnixKey = varnixKey;
    });
    this.props = props;
    this.categories = categories;
    this.favorites = favorites;
    this.favoriteNames = new Set(favorites.flatMap(listNames));
    this.recordsByCategory = recordsByCategory;
  }

  static async create(props: PropertyDataBuilderProps): Promise<PropertyDataBuilder> {
    const { descriptor, callbacks } = props;
    const categories = new PropertyCategoriesCache(descriptor.categories, props);
    const hierarchies = createFieldHierarchies(descriptor.selectedFields);
    const favorites = await createFavoriteFieldsList(
      hierarchies,
      (field) => callbacks.isFavorite(field),
      (category) => categories.getFavoriteCategory(category),
    );
    return new PropertyDataBuilder(props, categories, favorites);
  }

  /** The data of the item that was visited. */
  getPropertyData(): Promise<PropertyData> {
    assert(this.result, "No item was visited");
    return this.result;
  }

  override processFieldHierarchies({ hierarchies }: { readonly hierarchies: FieldHierarchy[] }): void {
    // Changes the given array in place. A favourite thus stands in it twice: first as the copy in
    // the category of favourites, then as the ordinary field in its own.
    hierarchies.unshift(...this.favorites);
  }

  override startItem(props: { readonly item: Item }): boolean {
    this.item = props.item;
    return super.startItem(props);
  }

  override startField(props: { readonly hierarchy: FieldHierarchy }): boolean {
    // Emptiness isn't judged here, so only being hidden or composite can hold a field back.
    return !this.shouldSkipField(props.hierarchy.field, () => false) && super.startField(props);
  }

  override startArray(props: ArrayValueProps): boolean {
    const isEmpty = () => props.rawValues.length === 0;
    return !this.shouldSkipField(props.hierarchy.field, isEmpty) && super.startArray(props);
  }

  override processPrimitiveValue(props: PrimitiveValueProps): void {
    // Only undefined and the empty string count as no value; 0 and false are values like others.
    const isEmpty = () => props.rawValue === undefined || props.rawValue === "";
    if (!this.shouldSkipField(props.field, isEmpty)) super.processPrimitiveValue(props);
  }

  override finishItem(): void {
    // The base class finishes first, since createData goes through recordsByCategory at once,
    // before its first await.
    super.finishItem();
    assert(!this.result, "A builder is for one item");
    this.result = this.createData();
  }

  /** Favourites are shown whatever they are. */
  private shouldSkipField(field: Field, isValueEmpty: () => boolean): boolean {
    const { callbacks, includeWithNoValues, includeWithCompositeValues } = this.props;
    // Tested before the favourites, so without composite values a favourite that holds a list is
    // left out as well. Favourites are spared only the tests for hidden and empty fields. They are
    // matched by name, so the ordinary field of a favourite passes along with its copy.
    if (!isPrimitiveField(field) && !includeWithCompositeValues) return true;
    if (this.favoriteNames.has(field.name)) return false;
    return callbacks.isHidden(field) || (!includeWithNoValues && isValueEmpty());
  }

  private async createData(): Promise<PropertyData> {
    const { item, recordsByCategory, categories, props } = this;
    assert(item, "No item was visited");
    const records: Record<string, readonly PropertyRecord[]> = {};
    const sorting = Array.from(recordsByCategory, async ([name, appended]) => {
      const sorted = await this.sortRecords(name, destructureRecords(appended));
      // Destructuring can leave a category with nothing. Its name then stays out of `records`, and
      // createPropertyCategories drops it unless a category below it is used.
      if (sorted.length > 0) records[name] = sorted;
    });
    // The lists must be in place before the categories are made, as `name in records` decides
    // which of those are used.
    await Promise.all(sorting);
    return {
      label: createLabelRecord(item.label, "label"),
      ...(item.classInfo && { description: item.classInfo.label }),
      categories: categories.createPropertyCategories(
        (name) => name in records,
        (list) => props.callbacks.sortCategories(list),
      ),
      records,
      reusePropertyDataState: true,
    };
  }

  private async sortRecords(
    categoryName: string,
    appended: readonly FieldHierarchyRecord[],
  ): Promise<PropertyRecord[]> {
    const category = this.categories.getEntry(categoryName)?.category;
    assert(category, `The descriptor has no category ${categoryName}`);
    const fields = appended.map(({ fieldHierarchy }) => fieldHierarchy.field);
    // The callback reorders `fields` in place. It must keep the same Field objects, because
    // records are found again by identity; a field that it takes out loses its record.
    await this.props.callbacks.sortFields(category, fields);
    // In a Map a later entry replaces an earlier one with the same key, so the reversal makes the
    // first record of a field the one that counts.
    const recordOf = new Map(appended.toReversed().map(({ record, fieldHierarchy }) => [fieldHierarchy.field, record]));
    return fields.flatMap((field) => recordOf.get(field) ?? []);
  }
}

/**
 * Goes down depth first: a field A with children B and C gives A, B, C.
 */
function listNames({ field, childFields }: FieldHierarchy): string[] {
  return [field.name, ...childFields.flatMap(listNames)];
}
