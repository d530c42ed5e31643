// biome-ignore-all lint/a11y/useSemanticElements: the parts of the table are flexible boxes with the roles of a table
import {
  type ComponentPropsWithRef,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { Checkbox } from "#ui/kit/input/Checkbox.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import {
  type CellProps,
  type Column,
  type ColumnWidths,
  type Density,
  isNewColumnWidthsValid,
  isNewTableWidthValid,
  resolveSticky,
  type ShownColumn,
} from "./Column.ts";
import { applyFilters, onFilterHandler, type TableFilter } from "./filtering.ts";
import { HeaderCell } from "./HeaderCell.tsx";
import { getPlaceStyle, type RowActions, RowView } from "./RowView.tsx";
import {
  buildRows,
  groupRows,
  listAllRows,
  listShownRows,
  type RowSource,
  type SortOrder,
  sortRows,
  type TableRow,
} from "./rows.ts";
import {
  markSelection,
  normalizeSelection,
  onSelectHandler,
  onShiftSelectHandler,
  onSingleSelectHandler,
  onToggleSelectHandler,
} from "./selection.ts";
import { createSelectionColumn, ExpanderColumn, selectionColumnId } from "./slotColumns.tsx";
import { type PaginatorRendererProps, TablePaginator } from "./TablePaginator.tsx";
import { initialTableState, listRowIds, type TableInstance, type TableState, toRowIds } from "./TableState.ts";
import { useScrollToRow } from "./useScrollToRow.ts";
import { type RowPlace, VirtualRows } from "./VirtualRows.tsx";
import "./Table.css";

const textNames = [
  "selectAll",
  "selectRow",
  "toggleSubRows",
  "filterColumn",
  "groupBy",
  "resizeColumn",
  "filter",
  "clear",
  "from",
  "to",
  "loading",
] as const;
export type TableTexts = Readonly<Record<(typeof textNames)[number], string>>;

export interface TableProps<Data> extends RowSource<Data>, Omit<ComponentPropsWithRef<"div">, "onSelect"> {
  readonly columns: readonly Column<Data>[];
  readonly data: readonly Data[];
  /** Where the table begins: sorted, grouped, with some rows selected. */
  readonly initialState?: Partial<TableState>;
  readonly emptyTableContent?: ReactNode;
  readonly isLoading?: boolean;
  /** Whether rows are missing that the owner loads later: not all can be selected at once then. */
  readonly hasMoreRows?: boolean;
  readonly isSelectable?: boolean;
  readonly selectionMode?: "multi" | "single";
  readonly selectSubRows?: boolean;
  readonly isRowDisabled?: (data: Data) => boolean;
  readonly onSelect?: (selectedData: readonly Data[], state: TableState) => void;
  readonly isSortable?: boolean;
  readonly onSort?: (order: SortOrder | undefined, state: TableState) => void;
  readonly onFilter?: (filters: readonly TableFilter[], state: TableState) => void;
  /** Whether the owner sorts and filters the rows when it is notified: it may have only some of them yet. */
  readonly isArrangedByOwner?: boolean;
  /** Lets people put rows with the same value together. */
  readonly isGroupable?: boolean;
  /** Makes what an expanded row shows below it; `undefined` for rows without any. */
  readonly subComponent?: (row: TableRow<Data>) => ReactNode;
  /** Draws the expander of rows with sub-rows. */
  readonly expanderCell?: (cellProps: CellProps<Data>) => ReactNode;
  readonly density?: Density;
  /** Draws only the rows in view. The table then needs a height. */
  readonly enableVirtualization?: boolean;
  /** Shows so many rows at a time. */
  readonly pageSize?: number;
  /** Draws what leads through the pages: a `TablePaginator` when there is only a `pageSize`. */
  readonly paginatorRenderer?: (props: PaginatorRendererProps) => ReactNode;
  /** Returns the index of the row to scroll to; negative for none. A new function scrolls anew. */
  readonly scrollToRow?: (page: readonly TableRow<Data>[], data: readonly Data[]) => number;
  readonly isResizable?: boolean;
  /** Whether the next column gives what one takes, or the table grows. */
  readonly columnResizeMode?: "fit" | "expand";
  readonly enableColumnReordering?: boolean;
  readonly onRowClick?: (event: MouseEvent, row: TableRow<Data>) => void;
  readonly rowProps?: (row: TableRow<Data>) => ComponentPropsWithRef<"div">;
  readonly onRowInViewport?: (data: Data) => void;
  readonly onBottomReached?: () => void;
  /** Pixels before the edge of the view at which a row counts as seen. */
  readonly intersectionMargin?: number;
  readonly texts?: Partial<TableTexts>;
}

const rowHeights: Readonly<Record<Density, number>> = { default: 40, condensed: 32, "extra-condensed": 26 };

/** Rows in columns, which people sort, filter, group, select, expand and arrange. */
export function Table<Data>(props: TableProps<Data>) {
  const {
    columns: givenColumns,
    data,
    initialState,
    getRowId,
    getSubRows,
    emptyTableContent,
    isLoading = false,
    hasMoreRows = false,
    isSelectable = false,
    selectionMode = "multi",
    selectSubRows = true,
    isRowDisabled,
    onSelect,
    isSortable = false,
    onSort,
    onFilter,
    isArrangedByOwner = false,
    isGroupable = false,
    subComponent,
    expanderCell,
    density = "default",
    enableVirtualization = false,
    pageSize: givenPageSize,
    paginatorRenderer = givenPageSize ? drawPaginator : undefined,
    scrollToRow,
    isResizable = false,
    columnResizeMode = "fit",
    enableColumnReordering = false,
    onRowClick,
    rowProps,
    onRowInViewport,
    onBottomReached,
    intersectionMargin = 300,
    texts: givenTexts,
    className,
    ...attributes
  } = props;
  const { translate } = useTranslation();
  const texts = useMemo<TableTexts>(() => {
    const own = Object.fromEntries(textNames.map((name) => [name, translate(`table.${name}`)]));
    return { ...(own as TableTexts), ...givenTexts };
  }, [translate, givenTexts]);
  const scroller = useRef<HTMLDivElement>(null);
  const [state, setState] = useState<TableState>(() => ({
    ...initialTableState,
    pageSize: givenPageSize ?? initialTableState.pageSize,
    ...initialState,
  }));
  const { filters, sortOrder, groupBy, expanded, selectedRowIds, pageSize, pageIndex } = state;
  const isMultiple = isSelectable && selectionMode === "multi";

  const hasContentColumn = subComponent !== undefined;
  const latestProps = useLatestRef({ subComponent, isRowDisabled });
  const allColumns = useMemo(() => {
    const content = ExpanderColumn<Data>({
      subComponent: (row) => latestProps.current.subComponent?.(row),
      isDisabled: (record) => latestProps.current.isRowDisabled?.(record) ?? false,
    });
    const hasOwn = givenColumns.some(({ id }) => id === content.id);
    return [
      ...(isMultiple ? [createSelectionColumn<Data>(texts.selectRow)] : []),
      ...(hasContentColumn && !hasOwn ? [content] : []),
      ...givenColumns,
    ];
  }, [givenColumns, isMultiple, hasContentColumn, texts.selectRow, latestProps]);
  const { columns, columnProps, isResizing } = useColumns(allColumns, scroller, columnResizeMode);

  const initialRows = useMemo(() => buildRows(data, { getRowId, getSubRows }), [data, getRowId, getSubRows]);
  const instance = useMemo<TableInstance<Data>>(() => {
    const filteredRows = isArrangedByOwner ? initialRows : applyFilters(initialRows, givenColumns, filters);
    const find = (id: string) => givenColumns.filter((column) => column.id === id);
    const [sorted] = sortOrder && !isArrangedByOwner ? find(sortOrder.id) : [];
    const sortedRows = sorted ? sortRows(filteredRows, sorted, sortOrder?.isDescending ?? false) : filteredRows;
    const rows = groupRows(sortedRows, groupBy.flatMap(find));
    return { columns: givenColumns, initialRows, filteredRows, rows, selectSubRows };
  }, [initialRows, givenColumns, filters, sortOrder, isArrangedByOwner, groupBy, selectSubRows]);
  const { rows } = instance;

  const hasPages = paginatorRenderer !== undefined;
  const shownPage = hasPages ? Math.min(pageIndex, Math.max(Math.ceil(rows.length / pageSize) - 1, 0)) : 0;
  const shown = useMemo(() => {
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
  const isAllSelected = !hasMoreRows && selectable.size > 0 && Array.from(selectable).every((id) => selectedRowIds[id]);
  const isAnySelected = marks.selected.size + marks.partly.size > 0;

  const latest = useLatestRef<RowActions<Data>>({
    toggleExpanded: ({ id }) => setState({ ...state, expanded: { ...expanded, [id]: !expanded[id] } }),
    toggleSelected: ({ id }) => setState(onToggleSelectHandler(state, { id }, instance, onSelect, isRowDisabled)),
    press: (event, row) => {
      onRowClick?.(event, row);
      if (!isSelectable || event.defaultPrevented) return;
      const { id } = row;
      const ctrlPressed = event.ctrlKey || event.metaKey;
      if (isMultiple && event.shiftKey)
        setState(onShiftSelectHandler(state, { id, ctrlPressed }, instance, onSelect, isRowDisabled));
      else {
        const select = isMultiple && ctrlPressed ? onToggleSelectHandler : onSingleSelectHandler;
        setState(select(state, { id }, instance, onSelect, isRowDisabled));
      }
    },
    see: (row, isLast) => {
      onRowInViewport?.(row.original);
      if (isLast) onBottomReached?.();
    },
  });
  const actions = useMemo<RowActions<Data>>(
    () => ({
      toggleExpanded: (row) => latest.current.toggleExpanded(row),
      toggleSelected: (row) => latest.current.toggleSelected(row),
      press: (event, row) => latest.current.press(event, row),
      see: (row, isLast) => latest.current.see(row, isLast),
    }),
    [latest],
  );

  const page = useMemo(() => shown.map(({ row }) => row), [shown]);
  const { scrollToIndex, tableRowRef } = useScrollToRow({
    data,
    enableVirtualization,
    page,
    paginatorRenderer,
    scrollToRow,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another function may want the same row once more
  const scrollTo = useMemo(
    () => (scrollToIndex === undefined ? undefined : { index: scrollToIndex }),
    [scrollToRow, scrollToIndex],
  );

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
  const reportedFilters = useRef<readonly TableFilter[]>([]);
  const filterBy = (columnId: string, filterValue: unknown) => {
    const others = filters.filter(({ id }) => id !== columnId);
    const next = filterValue === undefined ? others : [...others, { id: columnId, value: filterValue }];
    const newState = { ...state, filters: next, pageIndex: 0 };
    setState(newState);
    const action = { columnId, filterValue };
    const reported = onFilterHandler(newState, action, state, reportedFilters.current, instance);
    if (reported === reportedFilters.current) return;
    reportedFilters.current = reported;
    onFilter?.(reported, newState);
  };
  const toggleGroupBy = (id: string) =>
    setState({
      ...state,
      groupBy: groupBy.includes(id) ? groupBy.filter((other) => other !== id) : [...groupBy, id],
      pageIndex: 0,
    });
  const selectAll = () => {
    const next = toRowIds(isAllSelected || hasMoreRows ? new Set() : selectable);
    setState(onSelectHandler({ ...state, selectedRowIds: next }, instance, onSelect, isRowDisabled));
  };

  const isPressable = (isSelectable && !isMultiple) || onRowClick !== undefined;
  const body = useRef<HTMLDivElement>(null);
  const moveFocus = useRovingFocus(body, {
    orientation: "vertical",
    selector: '[role="row"]:not(.dxu-table-expanded-content)',
    isDisabled: !isPressable,
  });

  // With Shift the browser would select all texts between two rows.
  const keepTextUnselected = (event: MouseEvent) => {
    if (isMultiple && event.shiftKey && !(event.target as Element).closest("input, textarea")) event.preventDefault();
  };

  const drawRow = (index: number, place?: RowPlace) => {
    const { row, isContent } = shown[index];
    if (isContent)
      return (
        <div
          key={`${row.id}-content`}
          ref={place?.measure}
          role="row"
          tabIndex={-1}
          aria-disabled={isRowDisabled?.(row.original) || undefined}
          data-dxu-index={index}
          className="dxu-table-row dxu-table-expanded-content"
          style={getPlaceStyle(place?.offset)}
        >
          <div role="cell">{subComponent?.(row)}</div>
        </div>
      );
    return (
      <RowView
        key={row.id}
        row={row}
        index={index}
        isLast={index === shown.length - 1}
        columns={columns}
        actions={actions}
        density={density}
        isSelected={marks.selected.has(row.id)}
        isPartlySelected={marks.partly.has(row.id)}
        isExpanded={expanded[row.id] ?? false}
        isDisabled={!row.group && (isRowDisabled?.(row.original) ?? false)}
        isResizing={isResizing}
        isSelectable={isSelectable}
        isPressable={isPressable}
        hasAnySubRows={hasAnySubRows}
        isWatched={Boolean(onRowInViewport || onBottomReached)}
        intersectionMargin={intersectionMargin}
        texts={texts}
        rowProps={rowProps}
        expanderCell={expanderCell}
        measure={place ? place.measure : tableRowRef(row)}
        offset={place?.offset}
      />
    );
  };

  return (
    <div {...attributes} className={joinClasses("dxu-table-wrapper", className)} data-dxu-density={density}>
      <div ref={scroller} className="dxu-table-scroller" {...useStickyState(scroller, columns)}>
        <div
          role="table"
          aria-label={attributes["aria-label"]}
          aria-busy={isLoading}
          aria-rowcount={shown.length + 1}
          className="dxu-table"
        >
          <div role="rowgroup" className="dxu-table-header">
            {/* biome-ignore lint/a11y/useFocusableInteractive: its cells take the focus */}
            <div role="row" className="dxu-table-row" aria-rowindex={1}>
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
          {enableVirtualization ? (
            <VirtualRows
              ref={body}
              count={shown.length}
              rowHeight={rowHeights[density]}
              scrollTo={scrollTo}
              onKeyDown={moveFocus}
              onMouseDown={keepTextUnselected}
            >
              {drawRow}
            </VirtualRows>
          ) : (
            <div
              ref={body}
              role="rowgroup"
              onKeyDown={moveFocus}
              onMouseDown={keepTextUnselected}
              className="dxu-table-body"
            >
              {shown.map((_, index) => drawRow(index))}
            </div>
          )}
        </div>
        {isLoading && (
          <div className="dxu-table-empty">
            <ProgressRadial aria-label={texts.loading} role="status" />
          </div>
        )}
        {!isLoading && shown.length === 0 && <div className="dxu-table-empty">{emptyTableContent}</div>}
      </div>
      {paginatorRenderer?.({
        currentPage: shownPage,
        pageSize,
        totalRowsCount: rows.length,
        isLoading,
        onPageChange: (next) => setState({ ...state, pageIndex: next }),
        onPageSizeChange: (next) => setState({ ...state, pageSize: next, pageIndex: 0 }),
      })}
    </div>
  );
}

const drawPaginator = (props: PaginatorRendererProps) => <TablePaginator {...props} />;

/** Marks the table while columns are hidden behind the sticky ones. */
function useStickyState<Data>(scroller: React.RefObject<HTMLDivElement | null>, columns: readonly ShownColumn<Data>[]) {
  const [{ left, right }, setScrolled] = useState({ left: false, right: false });
  const hasSticky = columns.some(({ stickySide }) => stickySide !== undefined);
  const update = useCallback(() => {
    const { current } = scroller;
    if (!current || !hasSticky) return;
    const next = {
      right: current.scrollLeft !== 0,
      left: Math.ceil(current.scrollLeft) < current.scrollWidth - current.clientWidth,
    };
    setScrolled((last) => (last.left === next.left && last.right === next.right ? last : next));
  }, [scroller, hasSticky]);
  useLayoutEffect(update, [update]);
  return {
    onScroll: update,
    "data-dxu-scrolled-left": left || undefined,
    "data-dxu-scrolled-right": right || undefined,
  };
}

/** Keeps the order and the widths that somebody gave the columns. */
function useColumns<Data>(
  given: readonly Column<Data>[],
  scroller: React.RefObject<HTMLDivElement | null>,
  mode: "fit" | "expand",
) {
  const [order, setOrder] = useState<readonly string[]>([]);
  const [widths, setWidths] = useState<ColumnWidths>({});
  const [isResizing, setResizing] = useState(false);
  const columns = useMemo(() => {
    const rank = (id: string) =>
      order.includes(id) ? order.indexOf(id) : given.findIndex((column) => column.id === id);
    const sorted = given.toSorted((first, second) => rank(first.id) - rank(second.id));
    return resolveSticky(sorted.map((column) => ({ ...column, resizeWidth: widths[column.id] })));
  }, [given, order, widths]);

  const start = useRef<ColumnWidths>({});
  const resize = (column: ShownColumn<Data>) => (distance: number, isFirst: boolean) => {
    const { current } = scroller;
    if (!current) return;
    if (isFirst) {
      const cells = current.querySelectorAll<HTMLElement>("[data-column]");
      start.current = Object.fromEntries(
        Array.from(cells, (cell) => [cell.dataset.column ?? "", cell.getBoundingClientRect().width]),
      );
      setResizing(mode === "expand");
      return;
    }
    const present = start.current;
    const neighbour = findResizable(columns, column, 1) ?? findResizable(columns, column, -1);
    if (mode === "fit" && !neighbour) return;
    // As far as the limits allow, however fast the pointer goes.
    const [low, high] = getRoom(column, present[column.id]);
    const free = current.clientWidth - Object.values(present).reduce((sum, width) => sum + width, 0);
    const [back, forth] =
      mode === "fit" && neighbour ? getRoom(neighbour, present[neighbour.id]).map((room) => -room) : [Infinity, free];
    const step = Math.min(Math.max(distance, low, Math.min(forth, 0)), high, back);
    const next: Record<string, number> = { [column.id]: present[column.id] + step };
    if (mode === "fit" && neighbour) next[neighbour.id] = present[neighbour.id] - step;
    if (!isNewColumnWidthsValid(next, columns) || !isNewTableWidthValid(next, present, current.clientWidth, mode))
      return;
    setWidths(mode === "fit" ? { ...widths, ...next } : { ...present, ...next });
  };
  const reorder = (column: ShownColumn<Data>) => (movedId: string, step?: number) => {
    const ids = columns.map(({ id }) => id);
    const from = ids.indexOf(movedId);
    const to = step === undefined ? ids.indexOf(column.id) : from + step;
    if (from < 0 || to < 0 || to >= ids.length || columns[to].disableReordering) return;
    setOrder(ids.toSpliced(from, 1).toSpliced(to, 0, movedId));
  };
  const columnProps = (column: ShownColumn<Data>, isResizable: boolean, isReorderable: boolean) => {
    const hasNeighbour = mode === "expand" || findResizable(columns, column, 1) !== undefined;
    return {
      onResize: isResizable && !column.disableResizing && hasNeighbour ? resize(column) : undefined,
      onReorder: isReorderable && !column.disableReordering ? reorder(column) : undefined,
    };
  };
  return { columns, columnProps, isResizing };
}

/** Columns without a limit of their own can't be dragged narrower than this many pixels. */
const narrowest = 80;

/** Returns by how much a column can lose and gain width, as a negative and a positive number. */
function getRoom<Data>({ minWidth, maxWidth }: Column<Data>, width: number): readonly [low: number, high: number] {
  return [Math.min((minWidth ?? narrowest) - width, 0), Math.max((maxWidth ?? Number.POSITIVE_INFINITY) - width, 0)];
}

/** Returns the nearest column before (-1) or behind (1) another one that can be resized. */
function findResizable<Data>(
  columns: readonly ShownColumn<Data>[],
  column: ShownColumn<Data>,
  direction: 1 | -1,
): ShownColumn<Data> | undefined {
  const index = columns.indexOf(column);
  const others = direction === 1 ? columns.slice(index + 1) : columns.slice(0, index).reverse();
  return others.find(({ disableResizing }) => !disableResizing);
}
