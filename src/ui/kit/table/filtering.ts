import { type Column, getValue } from "./Column.ts";
import type { TableRow } from "./rows.ts";
import type { FilterValue, TableInstance, TableState } from "./TableState.ts";

/** Tells whether a value passes a filter. */
export type ColumnFilter = (value: unknown, filterValue: unknown) => boolean;

const includesText: ColumnFilter = (value, filterValue) => foldCase(value ?? "").includes(foldCase(filterValue));

/** Accents may be signs of their own in one text, and not in the other. */
const foldCase = (text: unknown) => String(text).normalize().toLowerCase();

/** `Number` and `Date` would read them as 0. */
const isMissing = (value: unknown) => value === undefined || value === null || value === "";

/** Keeps numbers in a range [min, max], both included. Anything that isn't a number leaves its side open. */
export const between: ColumnFilter = (value, filterValue) => {
  if (isMissing(value)) return false;
  const [from, to] = Array.isArray(filterValue) ? filterValue : [];
  const toBound = (bound: unknown, open: number) =>
    isMissing(bound) || Number.isNaN(Number(bound)) ? open : Number(bound);
  const min = toBound(from, Number.NEGATIVE_INFINITY);
  const max = toBound(to, Number.POSITIVE_INFINITY);
  const number = Number(value);
  return number >= Math.min(min, max) && number <= Math.max(min, max);
};

/** The earliest and latest times that there are, in milliseconds. */
const endOfTime = 8.64e15;

/** Keeps dates in a range [from, to], both included. Anything that isn't a date leaves its side open. */
export const betweenDate: ColumnFilter = (value, filterValue) => {
  if (isMissing(value)) return false;
  const [from, to] = Array.isArray(filterValue) ? filterValue : [];
  const toTime = (bound: unknown, open: number) => {
    const time = isMissing(bound) ? Number.NaN : new Date(bound as Date | string | number).getTime();
    return Number.isNaN(time) ? open : time;
  };
  const time = new Date(value as Date | string | number).getTime();
  return time >= toTime(from, -endOfTime) && time <= toTime(to, endOfTime);
};

/** The filters that a column can name. */
const columnFilters = { text: includesText, between, betweenDate } as const;
export type FilterType = keyof typeof columnFilters;

function getFilter<Data>({ filter = "text" }: Column<Data>): ColumnFilter {
  return typeof filter === "string" ? columnFilters[filter] : filter;
}

/** Keeps the rows that pass, with all above them. Of those, only the sub-rows that pass are shown. */
function filterRows<Data>(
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
  filters: readonly FilterValue[],
): readonly TableRow<Data>[] {
  const active = filters.flatMap(({ id, value }) => {
    const column = columns.find((candidate) => candidate.id === id);
    return column ? [{ column, value, passes: getFilter(column) }] : [];
  });
  if (active.length === 0) return rows;
  return filterRows(rows, ({ original }) =>
    active.every(({ column, value, passes }) => passes(getValue(column, original), value)),
  );
}

/** A filter as the owner of a table gets it. */
export interface TableFilter extends FilterValue {
  /** The kind of the column's values. */
  readonly fieldType: string;
  /** The name of the column's filter; "custom" for a function. */
  readonly filterType: string;
}

export interface FilterAction {
  readonly columnId: string;
  readonly filterValue: unknown;
}

/** Returns the filters to report: the present list itself when the value of the column is the same as before. */
export function onFilterHandler<Data>(
  newState: TableState,
  { columnId, filterValue }: FilterAction,
  previousState: TableState,
  currentFilters: readonly TableFilter[],
  { columns }: Pick<TableInstance<Data>, "columns">,
): readonly TableFilter[] {
  const previous = previousState.filters.find(({ id }) => id === columnId)?.value;
  if (isSameValue(previous, filterValue)) return currentFilters;
  return newState.filters.map(({ id, value }) => {
    const { fieldType = "text", filter = "text" } = columns.find((column) => column.id === id) ?? {};
    return { id, value, fieldType, filterType: typeof filter === "string" ? filter : "custom" };
  });
}

/** A number is the same as its text, and nothing the same as nothing. */
function isSameValue(first: unknown, second: unknown): boolean {
  if (typeof first === "object" && first !== null) return first === second;
  return String(first ?? "") === String(second ?? "") && typeof second !== "object";
}
