import { type Column, getValue } from "./Column.ts";
import type { TableRow } from "./rows.ts";

/** Tells whether a value passes a filter. */
export type ColumnFilter = (value: unknown, filterValue: unknown) => boolean;

export const includesText: ColumnFilter = (value, filterValue) =>
  String(value ?? "")
    .toLowerCase()
    .includes(String(filterValue).toLowerCase());

/** Keeps numbers in a range [min, max], both included. What is no number leaves its side open. */
export const between: ColumnFilter = (value, filterValue) => {
  const [from, to] = Array.isArray(filterValue) ? filterValue : [];
  const toBound = (bound: unknown, open: number) =>
    bound === undefined || bound === null || bound === "" || Number.isNaN(Number(bound)) ? open : Number(bound);
  const min = toBound(from, Number.NEGATIVE_INFINITY);
  const max = toBound(to, Number.POSITIVE_INFINITY);
  const number = Number(value);
  return number >= Math.min(min, max) && number <= Math.max(min, max);
};

/** The earliest and latest times that there are, in milliseconds. */
const endOfTime = 8.64e15;

/** Keeps dates in a range [from, to], both included. What is no date leaves its side open. */
export const betweenDate: ColumnFilter = (value, filterValue) => {
  const [from, to] = Array.isArray(filterValue) ? filterValue : [];
  const toTime = (bound: unknown, open: number) => {
    const time = bound instanceof Date || typeof bound === "string" ? new Date(bound).getTime() : Number.NaN;
    return Number.isNaN(time) ? open : time;
  };
  const time = new Date(value as Date | string | number).getTime();
  return time >= toTime(from, -endOfTime) && time <= toTime(to, endOfTime);
};

/** Keeps the rows that pass, with all above them. Of those, only the sub-rows that pass are shown. */
export function filterRows<Data>(
  rows: readonly TableRow<Data>[],
  keeps: (row: TableRow<Data>) => boolean,
): readonly TableRow<Data>[] {
  return rows.flatMap((row) => {
    const subRows = filterRows(row.initialSubRows, keeps);
    return subRows.length > 0 || keeps(row) ? [{ ...row, subRows }] : [];
  });
}

/** Filters by all columns that have a filter value. */
export function applyFilters<Data>(
  rows: readonly TableRow<Data>[],
  columns: readonly Column<Data>[],
  filters: ReadonlyMap<string, unknown>,
): readonly TableRow<Data>[] {
  const active = columns.filter(({ id }) => filters.has(id));
  if (active.length === 0) return rows;
  return filterRows(rows, ({ original }) =>
    active.every((column) => (column.filter ?? includesText)(getValue(column, original), filters.get(column.id))),
  );
}
