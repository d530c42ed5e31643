// biome-ignore-all lint/a11y/useSemanticElements: the parts of the table are flexible boxes with the roles of a table
import {
  type ComponentPropsWithRef,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { useVirtualScroll } from "#ui/kit/foundation/useVirtualScroll.ts";
import { SvgChevronLeft, SvgChevronRight } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { Checkbox } from "#ui/kit/input/Checkbox.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import {
  type Column,
  type ColumnWidths,
  type Density,
  isNewColumnWidthsValid,
  isNewTableWidthValid,
  resolveSticky,
  type ShownColumn,
} from "./Column.ts";
import { applyFilters } from "./filtering.ts";
import { HeaderCell } from "./HeaderCell.tsx";
import { type RowActions, RowView } from "./RowView.tsx";
import { buildRows, listShownRows, type RowSource, type SortOrder, sortRows, type TableRow } from "./rows.ts";
import {
  findPartlySelected,
  getSelectedData,
  normalizeSelection,
  type Selection,
  selectRange,
  selectRow,
} from "./selection.ts";
import "./Table.css";

const textNames = [
  "selectAll",
  "selectRow",
  "toggleSubRows",
  "toggleContent",
  "filterColumn",
  "resizeColumn",
  "filter",
  "clear",
  "from",
  "to",
  "previousPage",
  "nextPage",
  "loading",
] as const;
export type TableTexts = Readonly<Record<(typeof textNames)[number], string>>;

export interface TableProps<Data> extends RowSource<Data>, Omit<ComponentPropsWithRef<"div">, "onSelect"> {
  readonly columns: readonly Column<Data>[];
  readonly data: readonly Data[];
  readonly emptyTableContent?: ReactNode;
  readonly isLoading?: boolean;
  readonly isSelectable?: boolean;
  readonly selectionMode?: "multi" | "single";
  readonly selectSubRows?: boolean;
  readonly isRowDisabled?: (data: Data) => boolean;
  readonly onSelect?: (selectedData: readonly Data[]) => void;
  readonly isSortable?: boolean;
  readonly initialSortOrder?: SortOrder;
  readonly onSort?: (order: SortOrder | undefined) => void;
  readonly onFilter?: (filters: ReadonlyMap<string, unknown>) => void;
  /** Makes what an expanded row shows below it; `undefined` for rows without any. */
  readonly subComponent?: (data: Data) => ReactNode;
  readonly expanderCell?: (row: TableRow<Data>) => ReactNode;
  readonly density?: Density;
  /** Draws only the rows in view. The table then needs a height. */
  readonly enableVirtualization?: boolean;
  /** Shows so many rows at a time. */
  readonly pageSize?: number;
  /** Returns the index of the row to scroll to; negative for none. A new function scrolls anew. */
  readonly scrollToRow?: (rows: readonly TableRow<Data>[], data: readonly Data[]) => number;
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

/** Rows in columns, which people sort, filter, select, expand and arrange. */
export function Table<Data>(props: TableProps<Data>) {
  const {
    columns: givenColumns,
    data,
    getRowId,
    getSubRows,
    emptyTableContent,
    isLoading,
    isSelectable = false,
    selectionMode = "multi",
    selectSubRows = true,
    isRowDisabled,
    onSelect,
    isSortable = false,
    initialSortOrder,
    onSort,
    onFilter,
    subComponent,
    expanderCell,
    density = "default",
    enableVirtualization = false,
    pageSize,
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

  const { columns, columnProps, isResizing } = useColumns(givenColumns, scroller, columnResizeMode);
  const [sortOrder, setSortOrder] = useState(initialSortOrder);
  const [filters, setFilters] = useState<ReadonlyMap<string, unknown>>(new Map());
  const [expandedIds, setExpandedIds] = useState<ReadonlySet<string>>(new Set());
  const [page, setPage] = useState(0);

  const allRows = useMemo(() => buildRows(data, { getRowId, getSubRows }), [data, getRowId, getSubRows]);
  const rows = useMemo(() => {
    const kept = applyFilters(allRows, givenColumns, filters);
    const sorted = sortOrder && givenColumns.find(({ id }) => id === sortOrder.id);
    return sorted ? sortRows(kept, sorted, sortOrder.isDescending) : kept;
  }, [allRows, givenColumns, filters, sortOrder]);
  const pageCount = pageSize ? Math.max(Math.ceil(rows.length / pageSize), 1) : 1;
  const shownPage = Math.min(page, pageCount - 1);
  const hasContentColumn = subComponent !== undefined;
  const shown = useMemo(() => {
    const pageRows = pageSize ? rows.slice(shownPage * pageSize, (shownPage + 1) * pageSize) : rows;
    return listShownRows(pageRows, expandedIds, hasContentColumn);
  }, [rows, pageSize, shownPage, expandedIds, hasContentColumn]);
  const hasAnySubRows = useMemo(() => allRows.some(({ initialSubRows }) => initialSubRows.length > 0), [allRows]);

  const selectionOptions = { selectSubRows, isRowDisabled };
  const [selection, setSelection] = useState<Selection>({ ids: new Set() });
  const partlySelected = useMemo(() => findPartlySelected(allRows, selection.ids), [allRows, selection]);
  const select = (next: Selection) => {
    const ids = normalizeSelection(allRows, next.ids, selectionOptions);
    setSelection({ ...next, ids });
    onSelect?.(getSelectedData(allRows, ids));
  };
  const isMultiple = isSelectable && selectionMode === "multi";
  // Without those that can't be selected.
  const selectable = useMemo<ReadonlySet<string>>(
    () =>
      isMultiple ? normalizeSelection(allRows, new Set(listIds(rows)), { selectSubRows, isRowDisabled }) : new Set(),
    [isMultiple, allRows, rows, selectSubRows, isRowDisabled],
  );
  const isAllSelected = selectable.size > 0 && selectable.isSubsetOf(selection.ids);

  const latest = useLatestRef<RowActions<Data>>({
    toggleExpanded: ({ id }) => {
      const next = new Set(expandedIds);
      if (!next.delete(id)) next.add(id);
      setExpandedIds(next);
    },
    toggleSelected: (row) => select(selectRow(selection, row, true, selectionOptions)),
    press: (event, row) => {
      onRowClick?.(event, row);
      if (!isSelectable || event.defaultPrevented) return;
      const isAdding = isMultiple && (event.ctrlKey || event.metaKey);
      const isRange = isMultiple && event.shiftKey;
      select(
        isRange ? selectRange(selection, rows, row, isAdding) : selectRow(selection, row, isAdding, selectionOptions),
      );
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

  const headerHeight = rowHeights[density];
  const { virtualizer } = useVirtualScroll<HTMLDivElement, HTMLDivElement>({
    count: enableVirtualization ? shown.length : 0,
    getScrollElement: () => scroller.current,
    estimateSize: useCallback(() => rowHeights[density], [density]),
    // The header stands above the rows, and covers those that scroll below it.
    scrollMargin: headerHeight,
    scrollPaddingStart: headerHeight,
  });
  const measure = useMemo(() => (element: HTMLDivElement | null) => virtualizer.measureElement(element), [virtualizer]);

  const latestShown = useLatestRef({ shown, data });
  useEffect(() => {
    if (!scrollToRow || pageSize) return;
    const current = latestShown.current.shown.map(({ row }) => row);
    const index = scrollToRow(current, latestShown.current.data);
    if (index < 0) return;
    if (enableVirtualization) virtualizer.scrollToIndex(index);
    else scroller.current?.querySelector(`[data-dxu-index="${index}"]`)?.scrollIntoView({ block: "nearest" });
  }, [scrollToRow, pageSize, enableVirtualization, virtualizer, latestShown]);

  const sortBy = (id: string) => {
    // Up, down, and as it was.
    const next =
      sortOrder?.id !== id
        ? { id, isDescending: false }
        : sortOrder.isDescending
          ? undefined
          : { id, isDescending: true };
    setSortOrder(next);
    onSort?.(next);
  };
  const filterBy = (id: string, value: unknown) => {
    const next = new Map(filters);
    if (value === undefined) next.delete(id);
    else next.set(id, value);
    setFilters(next);
    setPage(0);
    onFilter?.(next);
  };

  const drawRow = (index: number, style?: React.CSSProperties) => {
    const { row, isContent } = shown[index];
    const measured = enableVirtualization ? measure : undefined;
    if (isContent)
      return (
        <div
          key={`${row.id}-content`}
          ref={measured}
          role="row"
          tabIndex={-1}
          data-dxu-index={index}
          className="dxu-table-row dxu-table-expanded-content"
          style={style}
        >
          <div role="cell">{subComponent?.(row.original)}</div>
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
        isSelected={selection.ids.has(row.id)}
        isPartlySelected={partlySelected.has(row.id)}
        isExpanded={expandedIds.has(row.id)}
        isDisabled={isRowDisabled?.(row.original) ?? false}
        isResizing={isResizing}
        isSelectable={isSelectable}
        hasSelectionColumn={isMultiple}
        hasContentColumn={hasContentColumn}
        hasContent={Boolean(subComponent?.(row.original))}
        hasAnySubRows={hasAnySubRows && !hasContentColumn}
        isWatched={Boolean(onRowInViewport || onBottomReached)}
        intersectionMargin={intersectionMargin}
        texts={texts}
        rowProps={rowProps}
        expanderCell={expanderCell}
        measure={measured}
        style={style}
      />
    );
  };

  return (
    <div {...attributes} className={joinClasses("dxu-table-wrapper", className)} data-dxu-density={density}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
      <div ref={scroller} className="dxu-table-scroller" tabIndex={0} {...useStickyState(scroller, columns)}>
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
              {isMultiple && (
                // biome-ignore lint/a11y/useFocusableInteractive: the box inside takes the focus
                <div role="columnheader" className="dxu-table-cell dxu-slot">
                  <Checkbox
                    aria-label={texts.selectAll}
                    checked={isAllSelected}
                    indeterminate={!isAllSelected && selection.ids.size > 0}
                    disabled={selectable.size === 0}
                    onChange={() => select({ ids: isAllSelected ? new Set() : selectable })}
                  />
                </div>
              )}
              {hasContentColumn && <div role="cell" className="dxu-table-cell dxu-slot" />}
              {columns.map((column) => (
                <HeaderCell
                  key={column.id}
                  column={column}
                  columns={columns}
                  texts={texts}
                  sortOrder={sortOrder}
                  onSort={isSortable && !column.disableSorting ? () => sortBy(column.id) : undefined}
                  filterValue={filters.get(column.id)}
                  onFilter={(value) => filterBy(column.id, value)}
                  isResizing={isResizing}
                  {...columnProps(column, isResizable, enableColumnReordering)}
                />
              ))}
            </div>
          </div>
          <div
            role="rowgroup"
            className="dxu-table-body"
            style={enableVirtualization ? { height: virtualizer.getTotalSize(), position: "relative" } : undefined}
          >
            {enableVirtualization
              ? virtualizer
                  .getVirtualItems()
                  .map(({ index, start }) =>
                    drawRow(index, { position: "absolute", insetInline: 0, translate: `0 ${start - headerHeight}px` }),
                  )
              : shown.map((_, index) => drawRow(index))}
          </div>
        </div>
        {isLoading && (
          <div className="dxu-table-empty">
            <ProgressRadial aria-label={texts.loading} role="status" />
          </div>
        )}
        {!isLoading && shown.length === 0 && <div className="dxu-table-empty">{emptyTableContent}</div>}
      </div>
      {pageSize && (
        <Paginator texts={texts} page={shownPage} pageSize={pageSize} count={rows.length} onPageChange={setPage} />
      )}
    </div>
  );
}

function listIds<Data>(rows: readonly TableRow<Data>[]): string[] {
  return rows.flatMap(({ id, subRows }) => [id, ...listIds(subRows)]);
}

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
    const next: Record<string, number> = { [column.id]: present[column.id] + distance };
    if (mode === "fit") {
      const neighbour = findResizable(columns, column, 1) ?? findResizable(columns, column, -1);
      if (!neighbour) return;
      next[neighbour.id] = present[neighbour.id] - distance;
    }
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

interface PaginatorProps {
  readonly texts: TableTexts;
  readonly page: number;
  readonly pageSize: number;
  readonly count: number;
  readonly onPageChange: (page: number) => void;
}

/** At the first and last page the buttons keep the focus, and do nothing. */
function Paginator({ texts, page, pageSize, count, onPageChange }: PaginatorProps) {
  const end = Math.min((page + 1) * pageSize, count);
  return (
    <div className="dxu-table-paginator">
      <IconButton
        styleType="borderless"
        label={texts.previousPage}
        aria-disabled={page === 0 || undefined}
        onClick={() => page > 0 && onPageChange(page - 1)}
      >
        <SvgChevronLeft />
      </IconButton>
      <span role="status">
        {count === 0 ? 0 : page * pageSize + 1}–{end} / {count}
      </span>
      <IconButton
        styleType="borderless"
        label={texts.nextPage}
        aria-disabled={end >= count || undefined}
        onClick={() => end < count && onPageChange(page + 1)}
      >
        <SvgChevronRight />
      </IconButton>
    </div>
  );
}
