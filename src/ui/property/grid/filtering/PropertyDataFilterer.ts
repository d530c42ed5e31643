import { QoEvent } from "#core/events/QoEvent.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { PropertyCategory } from "#ui/property/grid/PropertyData.ts";

/** Which part of an item matched. */
export const FilteredType = { Category: 0, Label: 1, Value: 2 } as const;
export type FilteredType = (typeof FilteredType)[keyof typeof FilteredType];

export interface PropertyDataFilterResult {
  readonly matchesFilter: boolean;
  /** Whether all that the item stands in is to be opened. */
  readonly shouldExpandNodeParents?: boolean;
  /** Whether all that is in the item stays, too. */
  readonly shouldForceIncludeDescendants?: boolean;
  /** How often the item matches, for going from match to match. */
  readonly matchesCount?: number;
  readonly filteredTypes?: readonly FilteredType[];
}

/** Decides which categories and properties are shown. */
export interface IPropertyDataFilterer {
  /** Whether it filters at all. */
  readonly isActive: boolean;
  /** Raised when it may decide otherwise than before. */
  readonly onFilterChanged: QoEvent;
  recordMatchesFilter(record: PropertyRecord): Promise<PropertyDataFilterResult>;
  categoryMatchesFilter(category: PropertyCategory): Promise<PropertyDataFilterResult>;
  /** What it has an opinion of. It leaves all else to the filterers that it is joined with. */
  readonly decides: { readonly records: boolean; readonly categories: boolean };
}

abstract class FiltererBase implements IPropertyDataFilterer {
  readonly onFilterChanged = new QoEvent();
  abstract readonly decides: IPropertyDataFilterer["decides"];
  abstract get isActive(): boolean;

  async recordMatchesFilter(_record: PropertyRecord): Promise<PropertyDataFilterResult> {
    return { matchesFilter: !this.isActive };
  }

  async categoryMatchesFilter(_category: PropertyCategory): Promise<PropertyDataFilterResult> {
    return { matchesFilter: !this.isActive };
  }
}

/** A filterer of properties. */
export abstract class PropertyRecordDataFiltererBase extends FiltererBase {
  readonly decides = { records: true, categories: false };
  abstract override recordMatchesFilter(record: PropertyRecord): Promise<PropertyDataFilterResult>;
}

/** A filterer of categories. */
export abstract class PropertyCategoryDataFiltererBase extends FiltererBase {
  readonly decides = { records: false, categories: true };
  abstract override categoryMatchesFilter(category: PropertyCategory): Promise<PropertyDataFilterResult>;
}
