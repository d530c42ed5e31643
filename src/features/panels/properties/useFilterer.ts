import { useEffect, useMemo } from "react";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import {
  CompositeFilterType,
  CompositePropertyDataFilterer,
} from "#ui/property/grid/filtering/CompositePropertyDataFilterer.ts";
import {
  FilteredType,
  type IPropertyDataFilterer,
  type PropertyDataFilterResult,
  PropertyRecordDataFiltererBase,
} from "#ui/property/grid/filtering/PropertyDataFilterer.ts";
import {
  DisplayValuePropertyDataFilterer,
  LabelPropertyDataFilterer,
  PropertyCategoryLabelFilterer,
} from "#ui/property/grid/filtering/textFilterers.ts";

const { And, Or } = CompositeFilterType;

export interface FiltererProps {
  readonly showEmptyValues: boolean;
  readonly filterText: string;
}

/** Finds a text in values, properties and headings, among all properties or those that have a value. */
export function useFilterer({ showEmptyValues, filterText }: FiltererProps): IPropertyDataFilterer {
  const { filterer, texts } = useMemo(() => createFilterer(showEmptyValues), [showEmptyValues]);
  useEffect(() => {
    // The grid keeps its filterer while people type, and so what it shows until there is a result.
    for (const text of texts) text.filterText = filterText;
  }, [texts, filterText]);
  return filterer;
}

function createFilterer(showEmptyValues: boolean) {
  const values = new DisplayValuePropertyDataFilterer();
  const labels = new LabelPropertyDataFilterer();
  const categories = new PropertyCategoryLabelFilterer();
  const records = new CompositePropertyDataFilterer(values, Or, labels);
  const search = new CompositePropertyDataFilterer(records, Or, categories);
  const filterer = showEmptyValues
    ? search
    : new CompositePropertyDataFilterer(search, And, new NonEmptyValuesPropertyDataFilterer());
  return { filterer, texts: [values, labels, categories] };
}

/** Lets properties through that have a value, or several that differ. */
export class NonEmptyValuesPropertyDataFilterer extends PropertyRecordDataFiltererBase {
  override readonly isActive = true;

  override async recordMatchesFilter({ value, isMerged }: PropertyRecord): Promise<PropertyDataFilterResult> {
    const hasValue = isPrimitiveValue(value) && (isMerged || (value.value ?? "") !== "");
    if (!hasValue) return { matchesFilter: false, matchesCount: 0 };
    return { matchesFilter: true, matchesCount: 1, filteredTypes: [FilteredType.Value] };
  }
}
