/*
 * Turns a table's data and state into what is drawn, in steps that are each memoized on their own
 * inputs. `instance` holds all rows after filtering, sorting and grouping; the page is cut from
 * those, and expanded rows are listed last. Selection marks and selectable ids come from the full
 * `rows`, so they also cover the other pages.
 */
import { useMemo } from "react";
import { applyFilters } from "./filtering.ts";
import { buildRows, groupRows, listAllRows, listShownRows, sortRows } from "./rows.ts";
import { markSelection, normalizeSelection } from "./selection.ts";
import type { TableProps } from "./Table.tsx";
import { listRowIds, type TableInstance, type TableState } from "./TableState.ts";

interface TableRowsOptions {
  readonly state: TableState;
  readonly hasPages: boolean;
  /** Whether several rows can be selected. */
  readonly isMultiple: boolean;
}

/** Returns the rows of a table as its state has them: filtered, sorted, grouped, those of the page, and which are selected. */
export function useTableRows<Data>(
  {
    columns: givenColumns,
    data,
    getRowId,
    getSubRows,
    isRowDisabled,
    isArrangedByOwner = false,
    selectSubRows = true,
    subComponent,
  }: TableProps<Data>,
  { state, hasPages, isMultiple }: TableRowsOptions,
) {
  const { filters, sortOrder, groupBy, expanded, selectedRowIds, pageSize, pageIndex } = state;
  const hasContentColumn = subComponent !== undefined;
  // A `getRowId` or `getSubRows` that is made anew on each render rebuilds the rows and every step
  // that follows from them.
  const initialRows = useMemo(() => buildRows(data, { getRowId, getSubRows }), [data, getRowId, getSubRows]);
  const instance = useMemo<TableInstance<Data>>(() => {
    // An owner that arranges the rows itself gets them unfiltered and unsorted, though `groupBy`
    // still applies.
    const filteredRows = isArrangedByOwner ? initialRows : applyFilters(initialRows, givenColumns, filters);
    // Gives a list, so an id without a column yields nothing: the sort is skipped, and the
    // grouping leaves it out.
    const find = (id: string) => givenColumns.filter((column) => column.id === id);
    const [sorted] = sortOrder && !isArrangedByOwner ? find(sortOrder.id) : [];
    const sortedRows = sorted ? sortRows(filteredRows, sorted, sortOrder?.isDescending ?? false) : filteredRows;
    const rows = groupRows(sortedRows, groupBy.flatMap(find));
    return { columns: givenColumns, initialRows, filteredRows, rows, selectSubRows };
  }, [initialRows, givenColumns, filters, sortOrder, isArrangedByOwner, groupBy, selectSubRows]);
  const { rows } = instance;

  // The state may name a page that filtering has removed. With 45 rows, a `pageSize` of 20 and a
  // `pageIndex` of 5, the last page is ceil(2.25) − 1 = 2, which holds rows 40 to 44. No rows
  // would give −1, hence the `Math.max` with 0.
  const shownPage = hasPages ? Math.min(pageIndex, Math.max(Math.ceil(rows.length / pageSize) - 1, 0)) : 0;
  const shown = useMemo(() => {
    // Cut before expanding, so opening a row doesn't push others onto the next page.
    const pageRows = hasPages ? rows.slice(shownPage * pageSize, (shownPage + 1) * pageSize) : rows;
    return listShownRows(pageRows, expanded, hasContentColumn);
  }, [rows, hasPages, pageSize, shownPage, expanded, hasContentColumn]);
  const hasAnySubRows = useMemo(
    () =>
      groupBy.length > 0 || (!hasContentColumn && initialRows.some(({ initialSubRows }) => initialSubRows.length > 0)),
    [initialRows, groupBy, hasContentColumn],
  );

  const marks = useMemo(() => markSelection(rows, listRowIds(selectedRowIds)), [rows, selectedRowIds]);
  // Without those that can't be selected.
  const selectable = useMemo<ReadonlySet<string>>(() => {
    if (!isMultiple) return new Set();
    return normalizeSelection(new Set(listAllRows(rows).map(({ id }) => id)), instance, isRowDisabled);
  }, [isMultiple, rows, instance, isRowDisabled]);
  return { instance, rows, shown, shownPage, hasAnySubRows, marks, selectable };
}
