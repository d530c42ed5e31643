// biome-ignore-all lint/a11y/useSemanticElements: the parts of the table are flexible boxes with the roles of a table
import { type DragEvent, type KeyboardEvent, type PointerEvent, type ReactNode, useRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
import { SvgCaretDownSmall, SvgCaretUpSmall, SvgFilter, SvgFilterHollow, SvgGroupBy } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { Popover } from "#ui/kit/overlay/Popover.tsx";
import { getCellStyle, getStickyStyle, type ShownColumn } from "./Column.ts";
import type { SortOrder } from "./rows.ts";
import type { TableTexts } from "./Table.tsx";

export interface HeaderCellProps<Data> {
  readonly column: ShownColumn<Data>;
  /**
   * All shown columns in order, because the sticky style of one column is worked out with the
   * others.
   */
  readonly columns: readonly ShownColumn<Data>[];
  readonly texts: TableTexts;
  /**
   * The order of the whole table, not of this column: the header compares its id with its own.
   */
  readonly sortOrder: SortOrder | undefined;
  /** Absent when the column isn't sorted by. */
  readonly onSort?: () => void;
  /**
   * Takes undefined to clear the filter; any other value, even an empty one, counts as a filter.
   */
  readonly onFilter: (value: unknown) => void;
  readonly isGrouped: boolean;
  /** Absent when rows aren't grouped by the column. */
  readonly onGroup?: () => void;
  /** Moves the border behind the column. Absent when it has none. */
  readonly onResize?: (distance: number, isFirst: boolean) => void;
  readonly isResizing: boolean;
  /** Puts another column in this one's place, or this one elsewhere. Absent when the order is fixed. */
  readonly onReorder?: (columnId: string, step?: number) => void;
  /** Drawn in place of the column's name. */
  readonly children?: ReactNode;
}

/**
 * Keys that aren't listed give undefined, which both key handlers take as "not mine".
 */
const steps: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 };

/**
 * Plays a whole drag in one go: the first call marks the starting point, the second gives the
 * distance from it. ArrowLeft has step -1 and so sends 0, then -10. Each press starts afresh, so
 * two of them add up to -20.
 */
function resizeBy(step: number, onResize: (distance: number, isFirst: boolean) => void): void {
  onResize(0, true);
  onResize(10 * step, false);
}

/**
 * In lower case because the browser lowers the types it stores, and the check in onDragOver
 * compares exactly.
 */
const dragType = "application/x-table-column";

/**
 * The children take the place of the name and its sort button only; the buttons to group and
 * filter and the border to drag still follow them.
 */
export function HeaderCell<Data>({
  column,
  columns,
  texts,
  sortOrder,
  onSort,
  onFilter,
  isGrouped,
  onGroup,
  onResize,
  isResizing,
  onReorder,
  children,
}: HeaderCellProps<Data>) {
  const isSorted = sortOrder?.id === column.id;
  // The caret points up in unsorted columns too; only data-dxu-sorted tells them from an ascending
  // one.
  const SortIcon = isSorted && sortOrder.isDescending ? SvgCaretDownSmall : SvgCaretUpSmall;
  // Compared with undefined, so that 0, false or an empty text still shows as an active filter.
  const isFiltered = column.filterValue !== undefined;
  const label = <span className="dxu-cut">{column.header}</span>;
  // The same buttons stand in each column.
  const name = (text: string) => (typeof column.header === "string" ? `${text}: ${column.header}` : text);
  // Stays undefined without onReorder. Spreading that adds nothing, so the header can then neither
  // be dragged nor dropped on.
  const drag = onReorder && {
    draggable: true,
    onDragStart: (event: DragEvent) => event.dataTransfer.setData(dragType, column.id),
    onDragOver: (event: DragEvent) => {
      // The browser allows a drop only where this event is cancelled. During the drag just the
      // types can be read, not the id, and the check keeps dragged files and texts from being
      // accepted.
      if (event.dataTransfer.types.includes(dragType)) event.preventDefault();
    },
    onDrop: (event: DragEvent) => {
      event.preventDefault();
      // Passes the id of the dragged column without a step: that column comes to this place. The
      // keyboard passes this column's own id with a step instead.
      onReorder(event.dataTransfer.getData(dragType));
    },
  };
  // What the pointer drags, the keyboard moves too: the column with Alt, its border with Shift.
  const onKeyDown = (event: KeyboardEvent) => {
    const step = steps[event.key];
    // React lets events bubble out of portals to the parent component. Without this check an arrow
    // key pressed in a popover drawn elsewhere in the document could move the column.
    const isInside = event.currentTarget.contains(event.target as Node);
    if (!step || !isInside || event.defaultPrevented) return;
    // Alt wins when Shift is held too, as long as columns can be reordered.
    if (event.altKey && onReorder) onReorder(column.id, step);
    else if (event.shiftKey && onResize) resizeBy(step, onResize);
    else return;
    // Reached only when something was moved, so other arrow keys keep their meaning. Alt with an
    // arrow would otherwise go through the history in some browsers.
    event.preventDefault();
  };
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: only headers with a name are sorted by
    <div
      {...drag}
      {...{ onKeyDown }}
      // A header without a name would be none.
      role={children || column.header ? "columnheader" : "cell"}
      aria-sort={isSorted ? (sortOrder.isDescending ? "descending" : "ascending") : undefined}
      className={joinClasses("dxu-table-cell", column.columnClassName)}
      data-dxu-sticky={column.stickySide}
      data-column={column.id}
      style={{ ...getCellStyle(column, isResizing), ...getStickyStyle(column, columns) }}
    >
      {children ||
        (onSort ? (
          <button type="button" className="dxu-table-sort" data-dxu-sorted={isSorted || undefined} onClick={onSort}>
            {label}
            <SortIcon />
          </button>
        ) : (
          label
        ))}
      {onGroup && (
        <IconButton
          styleType="borderless"
          size="small"
          label={name(texts.groupBy)}
          aria-pressed={isGrouped}
          className="dxu-group-button"
          onClick={onGroup}
        >
          <SvgGroupBy />
        </IconButton>
      )}
      {column.filterForm && (
        <FilterButton label={name(texts.filterColumn)} isActive={isFiltered}>
          {(close) =>
            column.filterForm?.({
              column,
              translatedLabels: texts,
              setFilter: (value) => {
                onFilter(value);
                close();
              },
              clearFilter: () => {
                // The same undefined that isFiltered looks for.
                onFilter(undefined);
                close();
              },
            })
          }
        </FilterButton>
      )}
      {onResize && <Resizer label={name(texts.resizeColumn)} onResize={onResize} />}
    </div>
  );
}

interface FilterButtonProps {
  readonly label: string;
  readonly isActive: boolean;
  /**
   * Called at each drawing of the button, also while the popover is closed, and given what closes
   * it.
   */
  readonly children: (close: () => void) => ReactNode;
}

function FilterButton({ label, isActive, children }: FilterButtonProps) {
  const [isOpen, setOpen] = useControlledState(false, undefined);
  return (
    <Popover aria-label={label} visible={isOpen} onVisibleChange={setOpen} content={children(() => setOpen(false))}>
      <IconButton
        styleType="borderless"
        size="small"
        label={label}
        isActive={isActive}
        className={joinClasses("dxu-filter-button", isActive && "dxu-active")}
      >
        {isActive ? <SvgFilter /> : <SvgFilterHollow />}
      </IconButton>
    </Popover>
  );
}

function Resizer({
  label,
  onResize,
}: {
  readonly label: string;
  readonly onResize: NonNullable<HeaderCellProps<unknown>["onResize"]>;
}) {
  // The clientX where the drag began, undefined while there is none. Moves without a pressed
  // pointer are ignored by this, while 0 remains a valid start.
  const start = useRef<number>(undefined);
  return (
    <div
      role="separator"
      tabIndex={-1}
      aria-label={label}
      aria-orientation="vertical"
      aria-valuenow={0}
      className="dxu-resizer"
      draggable
      onDragStart={(event) => {
        // The column itself stays where it is.
        event.preventDefault();
        // Otherwise the header's own onDragStart would run for this event as well.
        event.stopPropagation();
      }}
      onPointerDown={(event: PointerEvent<HTMLElement>) => {
        // The border is narrow and a quick pointer leaves it at once; with the capture the moves
        // still arrive here.
        event.currentTarget.setPointerCapture(event.pointerId);
        start.current = event.clientX;
        // Marks the start. Later distances count from here and not from the last move: pressed at
        // 400, then moved to 380 and 370, it sends -20 and -30.
        onResize(0, true);
      }}
      onPointerMove={({ clientX }) => start.current !== undefined && onResize(clientX - start.current, false)}
      onLostPointerCapture={() => {
        // The capture is lost on release and also when the browser cancels the pointer, so this
        // one handler ends every drag.
        start.current = undefined;
      }}
      onKeyDown={(event) => {
        const step = steps[event.key];
        // With Alt the key is left to the header, which moves the column.
        if (event.altKey || !step) return;
        // Also tells the header, where the event bubbles next, that the key is used up. With Shift
        // it would otherwise resize a second time.
        event.preventDefault();
        resizeBy(step, onResize);
      }}
    />
  );
}
