/*
 * Wraps a data provider and passes on only the categories and records that the filterer's
 * conditions leave, with a list of the matches among them. A change in the provider or the
 * filterer is announced through onDataChanged, and the next getData filters everything anew. Each
 * active pass has its own DataFilter, which walks down the categories, their records and what is
 * nested in these, and gathers kept records and matches on the way. Going down, it hands on which
 * conditions are already fulfilled; coming up, it reports whether something was found that has to
 * be visible.
 */
import type { IDisposable } from "#core/disposal/dispose.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isArrayValue, isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import type { HighlightInfo } from "#ui/property/grid/highlight.ts";
import { createNewPropertyValue } from "#ui/property/grid/model/createNewPropertyValue.ts";
import {
  type IPropertyDataProvider,
  type PropertyCategory,
  type PropertyData,
  PropertyDataChangeEvent,
} from "#ui/property/grid/PropertyData.ts";
import { getNestedRecords } from "#ui/property/grid/rows/PropertyRows.tsx";
import { getConditions } from "./CompositePropertyDataFilterer.ts";
import type { IPropertyDataFilterer, PropertyDataFilterResult } from "./PropertyDataFilterer.ts";

/** A match that people can go to. */
export type ActiveMatch = NonNullable<HighlightInfo["activeHighlight"]>;

export interface FilteredPropertyData extends PropertyData {
  readonly matchesCount: number;
  /** Returns a match by its place from top to bottom; nothing beyond the last one. */
  readonly getMatchByIndex: (index: number) => ActiveMatch | undefined;
}

/** Gives what a filterer lets through of another provider's data. */
export class FilteringPropertyDataProvider implements IPropertyDataProvider, IDisposable {
  readonly onDataChanged = new PropertyDataChangeEvent();
  /** Raised with the data that is given, unless newer data was asked for meanwhile. */
  readonly onDataFiltered = new QoEvent<(data: FilteredPropertyData) => void>();
  private readonly original: IPropertyDataProvider;
  private readonly filterer: IPropertyDataFilterer;
  private readonly stopListening: readonly (() => void)[];
  private requestCount = 0;

  constructor(original: IPropertyDataProvider, filterer: IPropertyDataFilterer) {
    this.original = original;
    this.filterer = filterer;
    const announce = () => this.onDataChanged.raiseEvent();
    this.stopListening = [original.onDataChanged.addListener(announce), filterer.onFilterChanged.addListener(announce)];
  }

  /**
   * Both sources may live longer than this provider and would go on calling it if the listeners
   * stayed.
   */
  dispose(): void {
    for (const stop of this.stopListening) stop();
  }

  async getData(): Promise<FilteredPropertyData> {
    const request = ++this.requestCount;
    const data = await this.filterData();
    // If a second call starts while the first still waits, requestCount is 2 and the first, with
    // request 1, raises nothing. Its caller gets its data all the same.
    if (request === this.requestCount) this.onDataFiltered.raiseEvent(data);
    return data;
  }

  private async filterData(): Promise<FilteredPropertyData> {
    const data = await this.original.getData();
    if (!this.filterer.isActive) return { ...data, matchesCount: 0, getMatchByIndex: () => undefined };
    // Inactive conditions are left out, so that they have no say in what stays. At least one is
    // left, because a composite is active only if one of its sides is.
    const filter = new DataFilter(
      getConditions(this.filterer).filter(({ isActive }) => isActive),
      data.records,
    );
    const categories = await filter.filterCategories(data.categories);
    // hasOpened is a plain boolean, so it has to be read after the pass has ended.
    const { matches, hasOpened } = filter;
    return {
      ...data,
      categories,
      records: filter.kept,
      // What a search has opened isn't what people have opened.
      reusePropertyDataState: data.reusePropertyDataState && !hasOpened,
      matchesCount: matches.length,
      getMatchByIndex: (index) => matches[index],
    };
  }
}

/** What is left of an item, and whether something in it is to be seen. */
interface Kept<T> {
  readonly item: T;
  readonly isWanted: boolean;
}

/** Goes once through data from top to bottom. */
class DataFilter {
  readonly kept: Record<string, readonly PropertyRecord[]> = {};
  readonly matches: ActiveMatch[] = [];
  hasOpened = false;
  /**
   * The results and the "fulfilled" lists have one entry for each condition, in this order, and
   * are matched by index.
   */
  private readonly conditions: readonly IPropertyDataFilterer[];
  private readonly records: PropertyData["records"];

  constructor(conditions: readonly IPropertyDataFilterer[], records: PropertyData["records"]) {
    this.conditions = conditions;
    this.records = records;
  }

  async filterCategories(categories: readonly PropertyCategory[]): Promise<PropertyCategory[]> {
    const none = this.conditions.map(() => false);
    return (await this.keepAll(categories, none, (category, fulfilled) => this.keepCategory(category, fulfilled)))
      .items;
  }

  private async keepCategory(
    category: PropertyCategory,
    fulfilled: readonly boolean[],
  ): Promise<Kept<PropertyCategory> | undefined> {
    const { name, childCategories = [] } = category;
    // A condition that doesn't decide on categories counts as not matching, so it can't keep an
    // empty category. Its records are still asked about one by one.
    const results = await Promise.all(
      this.conditions.map(
        async (condition): Promise<PropertyDataFilterResult> =>
          condition.decides.categories ? condition.categoryMatchesFilter(category) : { matchesFilter: false },
      ),
    );
    // The heading stands above its records, so its matches have to be added before theirs.
    this.addMatches(name, results);
    const within = getFulfilledWithin(results, fulfilled);
    const records = await this.keepAll(this.records[name] ?? [], within, (record, inner) =>
      this.keepRecord(record, inner),
    );
    const children = await this.keepAll(childCategories, within, (child, inner) => this.keepCategory(child, inner));
    const isMatch = results.every(({ matchesFilter }, index) => matchesFilter || fulfilled[index]);
    // A category stays for what is left in it, or for its own match even if nothing is left in it.
    if (records.items.length === 0 && children.items.length === 0 && !isMatch) return undefined;
    this.kept[name] = records.items;
    const isWanted = records.isWanted || children.isWanted;
    // Only what is found inside opens a category. Its own match is visible while it is closed, but
    // is reported in isWanted below, so that the category around it opens.
    this.hasOpened ||= isWanted;
    const item = { ...category, childCategories: children.items, expand: category.expand || isWanted };
    return { item, isWanted: isWanted || isAnyWanted(results) };
  }

  private async keepRecord(
    record: PropertyRecord,
    fulfilled: readonly boolean[],
  ): Promise<Kept<PropertyRecord> | undefined> {
    const { value, property } = record;
    const results = await Promise.all(this.conditions.map((condition) => condition.recordMatchesFilter(record)));
    // Each condition has to be met, either by the record itself or by something around it that
    // includes its descendants.
    const isMatch = results.every(({ matchesFilter }, index) => matchesFilter || fulfilled[index]);
    if (isPrimitiveValue(value)) {
      if (!isMatch) return undefined;
      this.addMatches(property.name, results);
      return { item: record, isWanted: isAnyWanted(results) };
    }
    const within = getFulfilledWithin(results, fulfilled);
    const nested = await this.keepAll(getNestedRecords(record), within, (child, inner) =>
      this.keepRecord(child, inner),
    );
    // A struct or array that doesn't match stays as long as something in it does.
    if (nested.items.length === 0 && !isMatch) return undefined;
    // The items of an array have numbers, which would be others without those that don't match.
    const item = isArrayValue(value)
      ? record.copyWithNewValue(value)
      : record.copyWithNewValue(createNewPropertyValue(value, nested.items));
    // Set on the copy, so that the record of the original provider isn't opened by a search.
    item.autoExpand ||= nested.isWanted;
    this.hasOpened ||= nested.isWanted;
    return { item, isWanted: nested.isWanted || isAnyWanted(results) };
  }

  /** One after the other, so that the matches are in the order in which they are shown. */
  private async keepAll<T>(
    items: readonly T[],
    fulfilled: readonly boolean[],
    keep: (item: T, fulfilled: readonly boolean[]) => Promise<Kept<T> | undefined>,
  ): Promise<{ readonly items: T[]; readonly isWanted: boolean }> {
    const kept: T[] = [];
    let isWanted = false;
    for (const item of items) {
      // Run side by side, the calls would push into the shared matches in whatever order the
      // filterers answer.
      const result = await keep(item, fulfilled);
      if (!result) continue;
      kept.push(result.item);
      isWanted ||= result.isWanted;
    }
    return { items: kept, isWanted };
  }

  private addMatches(name: string, results: readonly PropertyDataFilterResult[]): void {
    // Other filterers let things through that nobody searches for.
    const found = results.find(({ shouldExpandNodeParents, matchesCount }) => shouldExpandNodeParents && matchesCount);
    const count = found?.matchesCount ?? 0;
    // An item with two matches gives two entries with the same name and the indexes 0 and 1. The
    // index starts again at 0 for each item.
    for (let index = 0; index < count; index++)
      this.matches.push({ highlightedItemIdentifier: name, highlightIndex: index });
  }
}

/** Returns which conditions count as fulfilled by all that is in an item. */
function getFulfilledWithin(results: readonly PropertyDataFilterResult[], fulfilled: readonly boolean[]): boolean[] {
  // Once fulfilled, a condition stays so at all deeper levels. If a search matches a heading and a
  // second condition doesn't, [false, false] becomes [true, false]: the records below needn't
  // match the search, but still have to meet the second condition.
  return results.map(
    ({ matchesFilter, shouldForceIncludeDescendants = false }, index) =>
      fulfilled[index] || (matchesFilter && shouldForceIncludeDescendants),
  );
}

function isAnyWanted(results: readonly PropertyDataFilterResult[]): boolean {
  return results.some(({ matchesFilter, shouldExpandNodeParents }) => matchesFilter && shouldExpandNodeParents);
}
