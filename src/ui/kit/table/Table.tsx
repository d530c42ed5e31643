// biome-ignore-all lint/a11y/useSemanticElements: the parts of the table are flexible boxes with the roles of a table
import {
  type ComponentPropsWithRef,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useMemo,
  useRef,
  useState,
} from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import type { CellProps, Column, Density } from "./Column.ts";
import type { TableFilter } from "./filtering.ts";
import { getPlaceStyle, RowView } from "./RowView.tsx";
import type { RowSource, SortOrder, TableRow } from "./rows.ts";
import { createSelectionColumn, ExpanderColumn } from "./slotColumns.tsx";
import { TableHeader } from "./TableHeader.tsx";
import { type PaginatorRendererProps, TablePaginator } from "./TablePaginator.tsx";
import { initialTableState, type TableState } from "./TableState.ts";
import { useColumns } from "./useColumns.ts";
import { useRowActions } from "./useRowActions.ts";
import { useScrollToRow } from "./useScrollToRow.ts";
import { useStickyState } from "./useStickyState.ts";
import { useTableRows } from "./useTableRows.ts";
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
  /** Shows this many rows at a time. */
  readonly pageSize?: number;
  /** Draws what leads through the pages: a `TablePaginator` when there is only a `pageSize`. */
  readonly paginatorRenderer?: (props: PaginatorRendererProps) => ReactNode;
  /** Returns the index of the row to scroll to; negative for none. A new function scrolls again. */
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
  const { expanded, pageSize } = state;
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

  const hasPages = paginatorRenderer !== undefined;
  const found = useTableRows(props, { state, hasPages, isMultiple });
  const { instance, rows, shown, shownPage, hasAnySubRows, marks } = found;
  const actions = useRowActions(props, { state, setState, instance, isMultiple });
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

  // In other tables screen readers don't say which rows are selected.
  const role = isPressable ? "grid" : "table";
  const table = {
    role,
    "aria-label": attributes["aria-label"],
    "aria-rowcount": shown.length + 1,
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key === "Tab" && isPressable) passOverOtherRows(body.current, event.target as Element);
    },
  };
  return (
    <div {...attributes} className={joinClasses("dxu-table-wrapper", className)} data-dxu-density={density}>
      <div ref={scroller} className="dxu-table-scroller" {...useStickyState(scroller, columns)}>
        <div {...table} aria-busy={isLoading} className="dxu-table">
          <TableHeader
            props={props}
            state={state}
            setState={setState}
            columns={columns}
            columnProps={columnProps}
            isResizing={isResizing}
            rows={found}
            texts={texts}
          />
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

/** Call this when the Tab key is pressed: it then skips the boxes and links of all rows but the one that has the focus. */
function passOverOtherRows(body: HTMLElement | null, focused: Element): void {
  const rows = Array.from(body?.children ?? []) as HTMLElement[];
  const current = rows.find((row) => row.contains(focused)) ?? rows.find(({ tabIndex }) => tabIndex === 0);
  const isContent = (row: HTMLElement) => row.matches(".dxu-table-expanded-content");
  const others = rows.filter((row) => row !== current && !row.inert && !isContent(row));
  for (const row of others) row.inert = true;
  const { ownerDocument } = focused;
  const restore = () => {
    ownerDocument.removeEventListener("focusin", restore);
    for (const row of others) row.inert = false;
  };
  ownerDocument.addEventListener("focusin", restore);
  // The focus may go to the browser's own controls.
  setTimeout(restore);
}
