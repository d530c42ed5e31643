/*
 * Turns the content of the base class into categories and records for a property grid and
 * remembers the result. `getData` goes through `createData`, which answers for features by itself
 * and otherwise hands the first item of the content to a builder. The builder calls back into the
 * protected methods, through which subclasses hide, sort and favour fields. `invalidateCache` is
 * the one way to make the data out of date: changed keys, rules, formats and favourites all end
 * there, and it tells the listeners.
 */
import { DefaultContentDisplayTypes } from "#common/presentation/DescriptorProps.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { ELEMENT_PROPERTIES_RULESET } from "#common/presentation/rulesets/ELEMENT_PROPERTIES_RULESET.ts";
import { assert } from "#core/assert.ts";
import type { CategoryDescription } from "#features/presentation/content/CategoryDescription.ts";
import { type Item, Value } from "#features/presentation/content/Content.ts";
import { createContentTraverser } from "#features/presentation/content/createContentTraverser.ts";
import type { Field } from "#features/presentation/content/fields.ts";
import { findField } from "#features/presentation/content/records/findField.ts";
import { FavoritePropertiesScope } from "#features/presentation/favorites/FavoritePropertiesManager.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { presentationTexts } from "#features/presentation/presentationTexts.ts";
import { findFeatures, stripToolGraphics } from "#features/presentation/selection/viewFeatures.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import {
  createEmptyPropertyData,
  favoriteCategoryName,
  type IPropertyDataProvider,
  type PropertyData,
  PropertyDataChangeEvent,
} from "#ui/property/grid/PropertyData.ts";
import {
  type CacheInvalidationProps,
  ContentDataProvider,
  type ContentDataProviderProps,
} from "./ContentDataProvider.ts";
import { createFeatureData } from "./featureData.ts";
import { MemoizedRequests } from "./MemoizedRequests.ts";
import { PropertyDataBuilder } from "./PropertyDataBuilder.ts";

/**
 * Numbers within labels are compared by value, so "Wall 2" comes before "Wall 10".
 */
const { compare } = new Intl.Collator(undefined, { numeric: true });

/** All that is known of an instance, with that of its aspects and its type. */
export const DEFAULT_PROPERTY_GRID_RULESET = ELEMENT_PROPERTIES_RULESET;

export interface PresentationPropertyDataProviderProps
  extends Omit<ContentDataProviderProps, "ruleset" | "displayType"> {
  readonly ruleset?: Ruleset | string;
  readonly disableFavoritesCategory?: boolean;
}

/** Gives a property grid what is known of the instances of its keys. */
export class PresentationPropertyDataProvider extends ContentDataProvider implements IPropertyDataProvider {
  readonly onDataChanged = new PropertyDataChangeEvent();
  /**
   * These three settings are read while the data is built. A change after that has no effect until
   * the cache is invalidated.
   */
  includeFieldsWithNoValues = true;
  includeFieldsWithCompositeValues = true;
  isNestedPropertyCategoryGroupingEnabled = true;
  private readonly hasFavorites: boolean;
  /**
   * The request takes no arguments, so there is one answer at a time, and callers that come while
   * it is being made share it.
   */
  private readonly data = new MemoizedRequests(() => this.createData());
  private stopFollowingFavorites: (() => void) | undefined;

  constructor({
    ruleset = DEFAULT_PROPERTY_GRID_RULESET.id,
    disableFavoritesCategory = false,
    ...props
  }: PresentationPropertyDataProviderProps) {
    super({ ...props, ruleset, displayType: DefaultContentDisplayTypes.PropertyPane });
    this.hasFavorites = !disableFavoritesCategory;
  }

  override [Symbol.dispose](): void {
    // There is nothing to stop when `getData` was not called or favourites are disabled.
    this.stopFollowingFavorites?.();
    super[Symbol.dispose]();
  }

  getData(): Promise<PropertyData> {
    // The listener is added once, on the first call. Its empty props leave descriptor and content
    // remembered, so a changed favourite rebuilds the data without a new request for content.
    if (this.hasFavorites)
      this.stopFollowingFavorites ??= Presentation.favoriteProperties.onFavoritesChanged.addListener(() =>
        this.invalidateCache({}),
      );
    return this.data.get();
  }

  /** The instances whose values made a record of the data. */
  async getPropertyRecordInstanceKeys(record: PropertyRecord): Promise<InstanceKey[]> {
    // Asks without a page, as `createData` does, so both share one remembered answer.
    const content = await this.getContent();
    const field = content && findField(content.descriptor, record.property.name);
    if (!field) return [];
    let items: readonly Pick<Item, "primaryKeys" | "values">[] = content.contentSet;
    // Values of a nested field lie within the records of its ancestors. The walk goes from the
    // outermost ancestor inwards and replaces the items by their nested records at each step. A
    // field without ancestors gives the primary keys of the content's own items.
    for (const { name } of field.getAncestors().reverse())
      items = items.flatMap(({ values }) => {
        // An item without records for this ancestor adds nothing to the result.
        const nested = values[name] ?? [];
        assert(Value.isNestedContent(nested), `${name} should have records`);
        return nested;
      });
    return items.flatMap(({ primaryKeys }) => primaryKeys);
  }

  override invalidateCache(props: CacheInvalidationProps): void {
    // The order matters: a listener may call `getData` at once, and must find both the content and
    // the data made from it already forgotten. If the event came first, it would get the old
    // promise.
    super.invalidateCache(props);
    this.data.clear();
    this.onDataChanged.raiseEvent();
  }

  // What subclasses may change

  protected isFieldHidden(_field: Field): boolean {
    return false;
  }

  protected async isFieldFavoriteAsync(field: Field): Promise<boolean> {
    const { hasFavorites, varnix } = this;
    // With favourites disabled, this is `false` without asking the manager.
    return hasFavorites && Presentation.favoriteProperties.hasAsync(field, varnix, FavoritePropertiesScope.Varnix);
  }

  /** Brings categories into order. */
  protected sortCategories(categories: CategoryDescription[]): void {
    // A higher priority comes first, and the label decides between equals: priorities 5 for "A",
    // 10 for "C" and 10 for "B" give B, C, A.
    categories.sort((a, b) => b.priority - a.priority || compare(a.label, b.label));
  }

  /** Brings the fields of a category into order. A subclass that replaces this also decides on the favourites. */
  protected sortFields(_category: CategoryDescription, fields: Field[]): void {
    fields.sort((a, b) => b.priority - a.priority || compare(a.label, b.label));
  }

  private async sortFieldsAsync(category: CategoryDescription, fields: Field[]): Promise<void> {
    // A subclass that overrides `sortFields` is recognised by its method differing from the one on
    // this prototype. Then the order of the user isn't applied to the favourites.
    const isReplaced = this.sortFields !== PresentationPropertyDataProvider.prototype.sortFields;
    if (category.name === favoriteCategoryName && !isReplaced)
      await Presentation.favoriteProperties.sortFieldsAsync(this.varnix, fields);
    else this.sortFields(category, fields);
  }

  private async createData(): Promise<PropertyData> {
    // The graphics of tools are taken out first, because the number of the remaining keys is
    // compared with that of the features below.
    const keys = stripToolGraphics(this.varnix, this.keys);
    const features = findFeatures(this.varnix, keys);
    // Features and elements have nothing in common.
    if (features.length > 0)
      return features.length < keys.size ? createEmptyPropertyData() : createFeatureData(features);
    const content = await this.getContent();
    // One item fills the grid. Without keys there is no content, and the grid gets empty data
    // rather than an error.
    const item = content?.contentSet.at(0);
    if (!content || !item) return createEmptyPropertyData();
    const builder = await PropertyDataBuilder.create({
      varnix: this.varnix,
      descriptor: content.descriptor,
      includeWithNoValues: this.includeFieldsWithNoValues,
      includeWithCompositeValues: this.includeFieldsWithCompositeValues,
      wantNestedCategories: this.isNestedPropertyCategoryGroupingEnabled,
      favoritesLabel: presentationTexts.translate("favorites"),
      callbacks: {
        // The arrow functions keep `this` and look the methods up when called, so overrides in
        // subclasses take effect.
        isFavorite: (field) => this.isFieldFavoriteAsync(field),
        isHidden: (field) => this.isFieldHidden(field),
        sortCategories: (categories) => this.sortCategories(categories),
        sortFields: (category, fields) => this.sortFieldsAsync(category, fields),
      },
    });
    // The traverser fills the builder with the item, so it has to run before the data is taken
    // from the builder.
    createContentTraverser(builder, content.descriptor)([item]);
    return builder.getPropertyData();
  }
}
