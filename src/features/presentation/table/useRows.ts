import { useEffect, useRef, useState } from "react";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { getRulesetId } from "#features/presentation/requests/getRulesetId.ts";
import { listenToFormats } from "#features/presentation/requests/listenToFormats.ts";
import { createRowsLoader, type RowsLoader, type RowsPage, type RowsSource } from "./createRowsLoader.ts";
import type { TableRowDefinition } from "./RowsBuilder.ts";

export interface UseRowsProps extends RowsSource {
  /** How many rows are loaded at a time. */
  readonly pageSize: number;
}

export interface UseRowsResult {
  readonly rows: readonly TableRowDefinition[];
  /** How many rows there are, loaded or not. */
  readonly total: number;
  readonly isLoading: boolean;
  /** Loads the next rows, if there are any. */
  readonly loadMoreRows: () => void;
}

type LoadedRows = Pick<UseRowsResult, "rows" | "total" | "isLoading">;

const noRows: LoadedRows = { rows: [], total: 0, isLoading: false };

/** Loads rows as people reach them, and again after a change of the model. */
export function useRows({ varnix, ruleset, keys, pageSize, options }: UseRowsProps): UseRowsResult {
  const [loaded, setLoaded] = useState(noRows);
  const [failure, setFailure] = useState<{ readonly error: unknown }>();
  const latest = useRef<{ readonly loader: RowsLoader; loaded: LoadedRows }>(undefined);
  useEffect(() => {
    const loader = createRowsLoader({
      ...{ varnix, ruleset, keys, pageSize, options },
      onPageLoadStart: () => update({ isLoading: true }),
    });
    const current = { loader, loaded: noRows };
    latest.current = current;
    const update = (changes: Partial<LoadedRows>) => {
      current.loaded = { ...current.loaded, ...changes };
      setLoaded(current.loaded);
    };
    setLoaded(noRows);
    const subscription = loader.observable.subscribe({
      next: (page) => update({ ...addPage(current.loaded.rows, page), isLoading: false }),
      error: (error: unknown) => setFailure({ error }),
    });
    loader.loadPage(0);
    const stopListening = listenToChanges(createVarnixKey(varnix), ruleset, () =>
      // There may be rows now where there were fewer, or none.
      loader.reload(Math.max(current.loaded.rows.length, pageSize)),
    );
    return () => {
      subscription.unsubscribe();
      stopListening();
    };
  }, [varnix, ruleset, keys, pageSize, options]);
  // The nearest error boundary shows it.
  if (failure) throw failure.error;
  const [loadMoreRows] = useState(() => () => {
    if (!latest.current) return;
    const { loader, loaded: current } = latest.current;
    if (!current.isLoading && current.rows.length < current.total) loader.loadPage(current.rows.length);
  });
  return { ...loaded, loadMoreRows };
}

/** Puts the rows of a page where they belong. Pages may come in any order. */
function addPage(rows: readonly TableRowDefinition[], { rowDefinitions, total, offset }: RowsPage) {
  const next = rows.slice(0, total);
  for (const [index, row] of rowDefinitions.entries()) next[offset + index] = row;
  return { rows: next, total };
}

/** Calls back when values, or their texts, may be others. */
function listenToChanges(varnixKey: string, ruleset: UseRowsProps["ruleset"], onChanged: () => void): () => void {
  const id = getRulesetId(ruleset);
  const listeners = [
    Presentation.presentation.onVarnixContentChanged.addListener((args) => {
      if (args.rulesetId === id && args.varnixKey === varnixKey) onChanged();
    }),
    listenToFormats(onChanged),
  ];
  return () => {
    for (const remove of listeners) remove();
  };
}
