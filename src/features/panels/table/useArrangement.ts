import { useEffect, useState } from "react";
import type { KeySet } from "#features/presentation/keys/KeySet.ts";
import { type ColumnValues, createValuesExpression } from "#features/presentation/table/ColumnValuesFilter.tsx";
import type { UseTableOptionsResult } from "#features/presentation/table/useTableOptions.ts";
import type { TableState } from "#ui/kit/table/TableState.ts";

interface Arrangement {
  /** The instances that the table was about. */
  readonly keys: KeySet;
  readonly state: TableState;
}

const kept = new WeakMap<object, Arrangement>();

export interface UseArrangementProps extends Pick<UseTableOptionsResult, "sort" | "filter"> {
  readonly owner: object;
  readonly keys: KeySet;
  readonly columns: readonly unknown[] | undefined;
}

export interface UseArrangementResult {
  /** How the table begins, where people have arranged it before. */
  readonly initialState: TableState | undefined;
  /** Call it with each change that people make. */
  readonly keep: (state: TableState) => void;
}

/** Keeps how people have sorted and filtered a table, and which rows they have chosen, for that of the next screen. */
export function useArrangement({ owner, keys, columns, sort, filter }: UseArrangementProps): UseArrangementResult {
  const [first, setFirst] = useState<{ readonly columns: unknown; readonly state?: TableState }>();
  if (!first && columns && columns.length > 0) {
    const before = kept.get(owner);
    const state = before?.keys.size === keys.size && before.keys.hasKeySet(keys, "all") ? before.state : undefined;
    setFirst({ columns, state });
    if (state) {
      sort(state.sortOrder?.id, state.sortOrder?.isDescending);
      filter(createFilterExpression(state.filters));
    }
  }
  const isFirst = first?.columns === columns;
  useEffect(() => {
    // Something else was selected: it starts again.
    if (first && !isFirst) kept.delete(owner);
  }, [first, isFirst, owner]);
  return { initialState: isFirst ? first?.state : undefined, keep: (state) => kept.set(owner, { keys, state }) };
}

/** Writes what rows must have to pass all filters; see `createValuesExpression`. */
export function createFilterExpression(filters: TableState["filters"]): string {
  return filters.map(({ id, value }) => createValuesExpression({ name: id }, value as ColumnValues)).join(" AND ");
}
