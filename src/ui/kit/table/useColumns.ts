/*
 * Turns the given columns into those that are shown, in the order and with the widths that
 * dragging has left, and hands out the handlers that change both. A resize first measures the
 * drawn cells, and later calls work from that measurement, so the call with `isFirst` has to come
 * before the others. In "fit" mode a neighbour pays for each change of width; in "expand" mode the
 * table itself grows.
 */
import { type RefObject, useMemo, useRef, useState } from "react";
import {
  type Column,
  type ColumnWidths,
  isNewColumnWidthsValid,
  isNewTableWidthValid,
  resolveSticky,
  type ShownColumn,
} from "./Column.ts";

/** Keeps the order and the widths that somebody gave the columns. */
export function useColumns<Data>(
  given: readonly Column<Data>[],
  scroller: RefObject<HTMLDivElement | null>,
  mode: "fit" | "expand",
) {
  const [order, setOrder] = useState<readonly string[]>([]);
  const [widths, setWidths] = useState<ColumnWidths>({});
  const [isResizing, setResizing] = useState(false);
  const columns = useMemo(() => {
    // A column missing from `order` ranks by its given place. With the order c, a, b and the given
    // columns a, x, b, c, both a and x rank 1, and the stable sort keeps a before x: c, a, x, b.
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
    // The neighbour's room is mirrored, as it loses what the column gains. In "expand" mode a
    // column can shrink only by what the table exceeds its scroller.
    const [back, forth] =
      mode === "fit" && neighbour ? getRoom(neighbour, present[neighbour.id]).map((room) => -room) : [Infinity, free];
    // With a column of 150 and a neighbour of 120, both without limits of their own, a distance of
    // 100 is cut to 40, giving 190 and 80.
    const step = Math.min(Math.max(distance, low, Math.min(forth, 0)), high, back);
    const next: Record<string, number> = { [column.id]: present[column.id] + step };
    if (mode === "fit" && neighbour) next[neighbour.id] = present[neighbour.id] - step;
    if (!isNewColumnWidthsValid(next, columns) || !isNewTableWidthValid(next, present, current.clientWidth, mode))
      return;
    // "expand" stores every measured width, so that the other columns hold theirs while one
    // changes.
    setWidths(mode === "fit" ? { ...widths, ...next } : { ...present, ...next });
  };
  const reorder = (column: ShownColumn<Data>) => (movedId: string, step?: number) => {
    const ids = columns.map(({ id }) => id);
    const from = ids.indexOf(movedId);
    const to = step === undefined ? ids.indexOf(column.id) : from + step;
    if (from < 0 || to < 0 || to >= ids.length || columns[to].disableReordering) return;
    // `to` counts in the list before the removal. Moving a onto c in a, b, c, d gives b, c, a, d,
    // behind its target; moving d onto b puts it before.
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
  // The clamps to 0 keep a column that is already outside its limits from being forced to jump.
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
