/*
 * Puts a filtering provider between the given data provider and the grid. The grid asks that
 * provider for data, and the provider reports each newest result back here through onDataFiltered.
 * The report decides whether the empty message is shown and is passed on to the caller.
 */
import { type ReactNode, useCallback, useEffect, useState } from "react";
import { useDisposable, useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import {
  VirtualizedPropertyGridWithDataProvider,
  type VirtualizedPropertyGridWithDataProviderProps,
} from "#ui/property/grid/VirtualizedPropertyGridWithDataProvider.tsx";
import { UiComponents } from "#ui/property/UiComponents.ts";
import { type FilteredPropertyData, FilteringPropertyDataProvider } from "./FilteringPropertyDataProvider.ts";
import type { IPropertyDataFilterer } from "./PropertyDataFilterer.ts";
import "./FilteringPropertyGrid.css";

export interface FilteringPropertyGridProps extends VirtualizedPropertyGridWithDataProviderProps {
  readonly filterer: IPropertyDataFilterer;
  /** Called with what is shown, for going from match to match. */
  readonly onDataFiltered?: (data: FilteredPropertyData) => void;
  /** Shown when the filterer lets nothing through. */
  readonly emptyContent?: ReactNode;
}

/** A grid that shows what a filterer lets through. */
export function FilteringPropertyGrid({
  dataProvider,
  filterer,
  onDataFiltered,
  emptyContent,
  ...props
}: FilteringPropertyGridProps) {
  const { translate } = UiComponents.useTranslation();
  // useCallback keeps the factory the same until dataProvider or filterer is another object, so
  // callers should keep one filterer and change its text rather than make a new one for each
  // render.
  const provider = useDisposable(
    useCallback(() => new FilteringPropertyDataProvider(dataProvider, filterer), [dataProvider, filterer]),
  );
  const [isEmpty, setEmpty] = useState(false);
  const report = useUnreactiveCallback((data: FilteredPropertyData) => {
    setEmpty(data.categories.length === 0);
    onDataFiltered?.(data);
  });
  // addListener returns the function that removes the listener, which serves as the effect's
  // cleanup.
  useEffect(() => provider.onDataFiltered.addListener(report), [provider, report]);
  return (
    <div className="components-filtering-property-grid">
      {isEmpty && (emptyContent ?? <p role="status">{translate("general.noData")}</p>)}
      <VirtualizedPropertyGridWithDataProvider {...props} dataProvider={provider} />
    </div>
  );
}
