// biome-ignore-all lint/a11y/useSemanticElements: the parts of the table are flexible boxes with the roles of a table
import { type ComponentPropsWithRef, type CSSProperties, memo, type ReactNode, type Ref } from "react";
import { useIntersection } from "#ui/kit/foundation/elementHooks.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import {
  type CellProps,
  type Density,
  getCellStyle,
  getStickyStyle,
  getSubRowStyle,
  getValue,
  type ShownColumn,
} from "./Column.ts";
import type { TableRow } from "./rows.ts";
import { SubRowExpander } from "./SubRowExpander.tsx";
import { isSlotColumn } from "./slotColumns.tsx";
import type { TableTexts } from "./Table.tsx";

/** What rows call. One object for all of them, which never changes. */
export interface RowActions<Data> {
  /**
   * These take the row as an argument instead of being made for each row, so that the props of a
   * row stay equal between drawings and memo can skip it.
   */
  readonly toggleExpanded: (row: TableRow<Data>) => void;
  readonly toggleSelected: (row: TableRow<Data>) => void;
  readonly press: (event: React.MouseEvent, row: TableRow<Data>) => void;
  /** Called when the row comes into view. */
  readonly see: (row: TableRow<Data>, isLast: boolean) => void;
}

export interface RowViewProps<Data> {
  readonly row: TableRow<Data>;
  /**
   * Counts the shown rows from 0, with expanded contents among them.
   */
  readonly index: number;
  readonly isLast: boolean;
  readonly columns: readonly ShownColumn<Data>[];
  readonly actions: RowActions<Data>;
  readonly density: Density;
  /**
   * Plain booleans rather than the sets of all selected rows: a change of selection then redraws
   * only the rows it concerns.
   */
  readonly isSelected: boolean;
  readonly isPartlySelected: boolean;
  readonly isExpanded: boolean;
  readonly isDisabled: boolean;
  readonly isResizing: boolean;
  readonly isSelectable: boolean;
  /** Whether a press on the row does something that no control in it does. */
  readonly isPressable: boolean;
  /** Whether rows are indented by their depth, and have an expander when something is below them. */
  readonly hasAnySubRows: boolean;
  /**
   * Without it the intersection hook still runs, but its ref isn't attached to the row.
   */
  readonly isWatched: boolean;
  readonly intersectionMargin: number;
  readonly texts: TableTexts;
  /**
   * Its className and style are merged with the row's own, and its handlers for clicks and keys
   * run first. Attributes that the row sets itself win over it.
   */
  readonly rowProps?: (row: TableRow<Data>) => ComponentPropsWithRef<"div">;
  readonly expanderCell?: (cellProps: CellProps<Data>) => ReactNode;
  readonly measure?: Ref<HTMLDivElement>;
  /** Pixels below the header, where only some rows are drawn. */
  readonly offset?: number;
}

/** Returns the style of a row that isn't placed by those before it. */
export function getPlaceStyle(offset: number | undefined): CSSProperties | undefined {
  // An offset of 0 is a place too, that of the first row, hence the comparison with undefined.
  return offset === undefined ? undefined : { position: "absolute", insetInline: 0, translate: `0 ${offset}px` };
}

function RowViewInner<Data>(props: RowViewProps<Data>) {
  const { row, index, isLast, columns, actions, density, isSelected, isExpanded, isDisabled, texts, measure } = props;
  const see = () => actions.see(row, isLast);
  // The margin widens the view: with 300 a row is reported when it is still 300 pixels away.
  const watch = useIntersection<HTMLDivElement>(see, { rootMargin: `${props.intersectionMargin}px` });
  const { className, style, onClick, onKeyDown, ...attributes } = props.rowProps?.(row) ?? {};
  // The checkbox and content columns may come first; title, expander and indentation belong to the
  // first column behind them. It is -1 if there is none, which no column index equals.
  const firstData = columns.findIndex((column) => !isSlotColumn(column));

  const drawCell = (column: ShownColumn<Data>, columnIndex: number) => {
    const cellProps: CellProps<Data> = {
      value: getValue(column, row.original),
      row,
      column,
      isExpanded,
      isSelected,
      isSomeSelected: props.isPartlySelected,
      isDisabled,
      toggleRowExpanded: () => actions.toggleExpanded(row),
      toggleRowSelected: () => actions.toggleSelected(row),
    };
    const isFirst = columnIndex === firstData;
    // Only one cell of a row carries the expander, even though all cells are drawn by this
    // function.
    const hasExpander = isFirst && props.hasAnySubRows && row.subRows.length > 0;
    // Rows without an expander stand where the text of the others does.
    const indentation =
      isFirst && props.hasAnySubRows && getSubRowStyle({ density, depth: row.depth + (hasExpander ? 0 : 1) });
    // A group's row ends with its title, which stands for all data columns. With a checkbox
    // column, Name and Power, firstData is 1: the row draws the first two cells, and the title
    // spans 3 - 1 = 2 columns.
    const isGroupTitle = isFirst && row.group !== undefined;
    const cellRole = {
      role: props.isPressable ? "gridcell" : "cell",
      "aria-colspan": isGroupTitle ? columns.length - firstData : undefined,
    };
    // The title has no column width, as it fills the room of the cells left out behind it.
    const size = isGroupTitle ? { flex: 1 } : getCellStyle(column, props.isResizing);
    return (
      <div
        key={column.id}
        {...cellRole}
        className={joinClasses("dxu-table-cell", column.cellClassName)}
        data-dxu-sticky={column.stickySide}
        style={{ ...size, ...getStickyStyle(column, columns), ...indentation }}
      >
        {hasExpander && (
          <SubRowExpander
            cell={cellProps}
            cellProps={cellProps}
            isDisabled={isDisabled}
            expanderCell={props.expanderCell}
            density={density}
            aria-label={texts.toggleSubRows}
          />
        )}
        {isGroupTitle ? <GroupTitle row={row} columns={columns} /> : drawContent(cellProps)}
      </div>
    );
  };
  return (
    <div
      {...attributes}
      onKeyDown={(event) => {
        // The owner's handler comes first, but cancelling the event there doesn't stop the press
        // below; only onClick looks at that.
        onKeyDown?.(event);
        const { key, target, currentTarget } = event;
        // Only keys pressed on the row itself count. Space on a checkbox or Enter on a button
        // inside it bubbles up here as well and must not press the row.
        if (!props.isPressable || target !== currentTarget || (key !== "Enter" && key !== " ")) return;
        // Space would scroll the page.
        event.preventDefault();
        // A real click event, so that keys take the same way as the pointer: the owner's onClick,
        // then the check for disabled rows.
        currentTarget.click();
      }}
      ref={useRefs(measure, props.isWatched ? watch : undefined)}
      role="row"
      aria-selected={props.isSelectable ? isSelected : undefined}
      aria-disabled={isDisabled || undefined}
      aria-rowindex={index + 2}
      tabIndex={props.isPressable ? -1 : undefined}
      data-dxu-index={index}
      className={joinClasses("dxu-table-row", row.group && "dxu-table-group", className)}
      style={{ ...getPlaceStyle(props.offset), ...style }}
      onClick={(event) => {
        // The owner can keep the row from being pressed by calling preventDefault. It is called
        // for disabled rows too, which go no further than this.
        onClick?.(event);
        if (!isDisabled && !event.defaultPrevented) actions.press(event, row);
      }}
    >
      {(row.group ? columns.slice(0, firstData + 1) : columns).map(drawCell)}
    </div>
  );
}

/** Drawn again only when something of the row itself has changed. */
export const RowView = memo(RowViewInner) as typeof RowViewInner;

/**
 * A column's own cell function replaces everything here, the cutting of long texts included.
 */
function drawContent<Data>(cellProps: CellProps<Data>): ReactNode {
  const { column, value } = cellProps;
  return column.cell ? column.cell(cellProps) : <span className="dxu-cut">{formatValue(value)}</span>;
}

interface GroupTitleProps<Data> {
  readonly row: TableRow<Data>;
  readonly columns: readonly ShownColumn<Data>[];
}

/** What the rows of a group have in common, and how many there are. */
function GroupTitle<Data>({ row: { group, subRows }, columns }: GroupTitleProps<Data>) {
  // The header is looked up by the id of the grouped column. The dash stands for values that give
  // an empty text, such as null; a 0 has already become "0" and is shown as such.
  return (
    <span className="dxu-cut">
      {columns.find(({ id }) => id === group?.columnId)?.header}: {formatValue(group?.value) || "–"}{" "}
      <span className="dxu-table-group-count">{subRows.length.toLocaleString()}</span>
    </span>
  );
}

/**
 * Turns null and undefined into an empty text instead of the words. Dates and numbers follow the
 * reader's locale, so 1234 reads 1,234 in American English; anything else goes through String.
 */
function formatValue(value: unknown): string {
  if (value === undefined || value === null) return "";
  if (value instanceof Date) return value.toLocaleDateString(undefined, { dateStyle: "medium" });
  return typeof value === "number" ? value.toLocaleString() : String(value);
}
