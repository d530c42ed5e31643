import { useEffect, useState } from "react";
import type { KeySet } from "#features/presentation/keys/KeySet.ts";
import type { SelectionStorage } from "#features/presentation/selection/SelectionStorage.ts";
import { initUnifiedSelectionFromPresentationFrontend, initUnifiedSelectionFromStorage } from "./followSelection.ts";
import type { PresentationPropertyDataProvider } from "./PresentationPropertyDataProvider.ts";

/** Up to here, what instances have in common is there at once. */
export const DEFAULT_REQUESTED_CONTENT_INSTANCES_LIMIT = 250_000;

export interface UsePropertyDataProviderWithUnifiedSelectionProps {
  readonly dataProvider: PresentationPropertyDataProvider;
  /** The selection to follow; that of the presentation manager unless given. */
  readonly selectionStorage?: SelectionStorage | undefined;
  readonly requestedContentInstancesLimit?: number;
}

/** Makes a provider show what is selected. */
export function usePropertyDataProviderWithUnifiedSelection({
  dataProvider,
  selectionStorage,
  requestedContentInstancesLimit: limit = DEFAULT_REQUESTED_CONTENT_INSTANCES_LIMIT,
}: UsePropertyDataProviderWithUnifiedSelectionProps): {
  readonly isOverLimit: boolean;
  readonly numSelectedElements: number;
  /** What the provider shows; `undefined` over the limit. */
  readonly keys: KeySet | undefined;
} {
  const [selected, setSelected] = useState<KeySet | number>(0);
  const [failure, setFailure] = useState<{ readonly error: unknown }>();
  // The nearest error boundary shows it.
  if (failure) throw failure.error;
  useEffect(() => {
    const { varnix, rulesetId } = dataProvider;
    const onSelectionChanged = (selection: KeySet | number) => {
      setSelected(selection);
      if (typeof selection !== "number") dataProvider.keys = selection;
    };
    const props = { varnix, limit, onSelectionChanged, onError: (error: unknown) => setFailure({ error }) };
    return selectionStorage
      ? initUnifiedSelectionFromStorage({ ...props, selectionStorage })
      : initUnifiedSelectionFromPresentationFrontend({ ...props, rulesetId });
  }, [dataProvider, selectionStorage, limit]);
  const numSelectedElements = typeof selected === "number" ? selected : selected.size;
  return {
    isOverLimit: numSelectedElements > limit,
    numSelectedElements,
    keys: typeof selected === "number" ? undefined : selected,
  };
}
