// biome-ignore-all lint/a11y/useSemanticElements: the parts of the table are flexible boxes with the roles of a table
import { useRef } from "react";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { Checkbox } from "#ui/kit/input/Checkbox.tsx";
import type { ShownColumn } from "./Column.ts";
import { onFilterHandler, type TableFilter } from "./filtering.ts";
import { HeaderCell } from "./HeaderCell.tsx";
import { onSelectHandler } from "./selection.ts";
import { selectionColumnId } from "./slotColumns.tsx";
import type { TableProps, TableTexts } from "./Table.tsx";
import { type TableState, toRowIds } from "./TableState.ts";
import type { useColumns } from "./useColumns.ts";
import type { useTableRows } from "./useTableRows.ts";

interface TableHeaderProps<Data> {
  /** What the table's owner has given it. */
  readonly props: TableProps<Data>;
  readonly state: TableState;
  readonly setState: (state: TableState) => void;
  readonly columns: readonly ShownColumn<Data>[];
  /**
   * The result is spread last into each header cell, so it wins over props of the same name
   * written before it.
   */
  readonly columnProps: ReturnType<typeof useColumns<Data>>["columnProps"];
  readonly isResizing: boolean;
  readonly rows: ReturnType<typeof useTableRows<Data>>;
  readonly texts: TableTexts;
}

/** The row of a table that names its columns, and sorts, filters, groups and selects the others. */
export function TableHeader<Data>({
  props,
  state,
  setState,
  columns,
  columnProps,
  isResizing,
  rows: { instance, marks, selectable },
  texts,
}: TableHeaderProps<Data>) {
  const {
    hasMoreRows = false,
    isSortable = false,
    isGroupable = false,
    isResizable = false,
    enableColumnReordering = false,
    isRowDisabled,
    onSelect,
    onSort,
    onFilter,
  } = props;
  const { filters, sortOrder, groupBy, selectedRowIds } = state;
  // The size is checked because every() holds for an empty set, which would show a table without
  // selectable rows as fully selected. While more rows are to come this stays false.
  const isAllSelected = !hasMoreRows && selectable.size > 0 && Array.from(selectable).every((id) => selectedRowIds[id]);
  const isAnySelected = marks.selected.size + marks.partly.size > 0;

  // Repeated calls with one id lead from ascending to descending to no order. Another id starts at
  // ascending and replaces the old order, so one column sorts at a time.
  const sortBy = (id: string) => {
    // Up, down, and as it was.
    const next =
      sortOrder?.id !== id
        ? { id, isDescending: false }
        : sortOrder.isDescending
          ? undefined
          : { id, isDescending: true };
    const newState = { ...state, sortOrder: next };
    setState(newState);
    onSort?.(next, newState);
  };
  // The list reported last. Its identity matters: when the same array comes back from the handler,
  // there is nothing to report.
  const reportedFilters = useRef<readonly TableFilter[]>([]);
  // An undefined value removes the column's filter; another one replaces it and moves to the end
  // of the list. The first page is shown again, since fewer rows may leave the present one empty.
  const filterBy = (columnId: string, filterValue: unknown) => {
    const others = filters.filter(({ id }) => id !== columnId);
    const next = filterValue === undefined ? others : [...others, { id: columnId, value: filterValue }];
    const newState = { ...state, filters: next, pageIndex: 0 };
    setState(newState);
    const action = { columnId, filterValue };
    // Compares the column's value in the old state with the new one. Going from 5 to "5" sets the
    // state, but onFilter isn't called.
    const reported = onFilterHandler(newState, action, state, reportedFilters.current, instance);
    if (reported === reportedFilters.current) return;
    reportedFilters.current = reported;
    onFilter?.(reported, newState);
  };
  // A new id becomes the innermost group. With a and b grouped, toggling c gives a, b, c, and
  // toggling a leaves b.
  const toggleGroupBy = (id: string) =>
    setState({
      ...state,
      groupBy: groupBy.includes(id) ? groupBy.filter((other) => other !== id) : [...groupBy, id],
      pageIndex: 0,
    });
  const selectAll = () => {
    // Replaces the whole selection, and only clears it while more rows are to come. The record
    // remembers the set it was made from, so selectable must not be changed afterwards.
    const next = toRowIds(isAllSelected || hasMoreRows ? new Set() : selectable);
    setState(onSelectHandler({ ...state, selectedRowIds: next }, instance, onSelect, isRowDisabled));
  };

  const header = useRef<HTMLDivElement>(null);
  // Otherwise the Tab key would stop several times at each column before it comes to the rows.
  const moveFocus = useRovingFocus(header, { selector: "button, input" });
  // Each cell gets its filter value from the state, not from the column. While more rows are to
  // come, the checkbox is enabled only when something is selected, because it can then only clear.
  return (
    <div role="rowgroup" className="dxu-table-header">
      {/* biome-ignore lint/a11y/useFocusableInteractive: its cells take the focus */}
      <div ref={header} role="row" className="dxu-table-row" aria-rowindex={1} onKeyDown={moveFocus}>
        {columns.map((column) => (
          <HeaderCell
            key={column.id}
            column={{ ...column, filterValue: filters.find(({ id }) => id === column.id)?.value }}
            columns={columns}
            texts={texts}
            sortOrder={sortOrder}
            onSort={isSortable && !column.disableSorting ? () => sortBy(column.id) : undefined}
            onFilter={(value) => filterBy(column.id, value)}
            isGrouped={groupBy.includes(column.id)}
            onGroup={isGroupable && !column.disableGroupBy ? () => toggleGroupBy(column.id) : undefined}
            isResizing={isResizing}
            {...columnProps(column, isResizable, enableColumnReordering)}
          >
            {column.id === selectionColumnId && (
              <Checkbox
                aria-label={texts.selectAll}
                checked={isAllSelected}
                indeterminate={!isAllSelected && isAnySelected}
                disabled={hasMoreRows ? !isAnySelected : selectable.size === 0}
                onChange={selectAll}
              />
            )}
          </HeaderCell>
        ))}
      </div>
    </div>
  );
}
