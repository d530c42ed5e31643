/*
 * Holds the sorting and the filter of a table as one options object, together with the columns
 * array they were chosen for. `sort` and `filter` both go through `change`, which replaces one
 * option and keeps the other. Columns are compared by identity, so a new array yields `noOptions`
 * in the very same render, without an effect that resets the state.
 */
import { useCallback, useState } from "react";
import { SortDirection } from "#common/presentation/DescriptorProps.ts";
import type { TableOptions } from "./createRowsLoader.ts";
import type { TableColumnDefinition } from "./useColumns.ts";

/**
 * One shared object, because effects that depend on the options would run again for a new `{}` in
 * each render.
 */
export const noOptions: TableOptions = {};

export interface UseTableOptionsResult {
  readonly options: TableOptions;
  /** Sorts by a column; without one, by the names of the instances. */
  readonly sort: (columnName?: string, descending?: boolean) => void;
  /** Leaves the rows for which an expression holds; see `DescriptorOverrides`. */
  readonly filter: (fieldsFilterExpression?: string) => void;
}

/** Holds how people have arranged a table. Other columns start again. */
export function useTableOptions({
  columns,
}: {
  readonly columns: readonly TableColumnDefinition[] | undefined;
}): UseTableOptionsResult {
  const [state, setState] = useState({ columns, options: noOptions });
  const options = state.columns === columns ? state.options : noOptions;
  const change = useCallback(
    (update: (options: TableOptions) => TableOptions) =>
      setState((before) => ({ columns, options: update(before.columns === columns ? before.options : noOptions) })),
    [columns],
  );
  const sort = useCallback(
    (columnName?: string, descending = false) => {
      // Without a name, or with one that no column has, there is no field, and the update below
      // just drops the sorting.
      const field = columns?.find(({ name }) => name === columnName)?.field;
      const direction = descending ? SortDirection.Descending : SortDirection.Ascending;
      change(({ sorting: _, ...others }) =>
        field?.isPropertiesField() ? { ...others, sorting: { field: field.getFieldDescriptor(), direction } } : others,
      );
    },
    [columns, change],
  );
  const filter = useCallback(
    (fieldsFilterExpression?: string) =>
      change(({ fieldsFilterExpression: _, ...others }) =>
        fieldsFilterExpression ? { ...others, fieldsFilterExpression } : others,
      ),
    [change],
  );
  return { options, sort, filter };
}
