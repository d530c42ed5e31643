import { type Column, getValue } from "./Column.ts";
import type { RowIds } from "./TableState.ts";

/** A row with what is below it. */
export interface TableRow<Data> {
  readonly id: string;
  /** The record that the row shows; for a group, that of its first row. */
  readonly original: Data;
  readonly depth: number;
  /** The sub-rows that the filters keep. */
  readonly subRows: readonly TableRow<Data>[];
  readonly initialSubRows: readonly TableRow<Data>[];
  /** For a row that represents all those with one value in a column. They are its sub-rows. */
  readonly group?: RowGroup;
}

export interface RowGroup {
  readonly columnId: string;
  readonly value: unknown;
}

export interface RowSource<Data> {
  /** The place among its siblings, such as "2.0", when absent. */
  readonly getRowId?: (data: Data) => string;
  readonly getSubRows?: (data: Data) => readonly Data[] | undefined;
}

export function buildRows<Data>(
  data: readonly Data[],
  { getRowId, getSubRows }: RowSource<Data>,
  depth = 0,
  prefix = "",
): readonly TableRow<Data>[] {
  return data.map((original, index) => {
    const id = getRowId?.(original) ?? `${prefix}${index}`;
    const subData = getSubRows?.(original);
    const subRows = subData?.length ? buildRows(subData, { getRowId, getSubRows }, depth + 1, `${id}.`) : noRows;
    return { id, original, depth, subRows, initialSubRows: subRows };
  });
}

/** One for all rows without any. */
const noRows: readonly TableRow<never>[] = [];

export interface SortOrder {
  readonly id: string;
  readonly isDescending: boolean;
}

const collator = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });

/** Sorts rows within their parents. What has no value comes last in either direction. */
export function sortRows<Data>(
  rows: readonly TableRow<Data>[],
  column: Column<Data>,
  isDescending: boolean,
): readonly TableRow<Data>[] {
  const sign = isDescending ? -1 : 1;
  return rows
    .map((row) => ({ row, value: getValue(column, row.original) }))
    .sort((first, second) => {
      const isFirstEmpty = first.value === undefined || first.value === null;
      const isSecondEmpty = second.value === undefined || second.value === null;
      if (isFirstEmpty || isSecondEmpty) return Number(isFirstEmpty) - Number(isSecondEmpty);
      return sign * compareValues(first.value, second.value);
    })
    .map(({ row }) =>
      row.subRows.length > 0 ? { ...row, subRows: sortRows(row.subRows, column, isDescending) } : row,
    );
}

function compareValues(first: unknown, second: unknown): number {
  const isOrdered = (value: unknown) =>
    typeof value === "number" || typeof value === "boolean" || value instanceof Date;
  if (isOrdered(first) && isOrdered(second)) return Number(first) - Number(second);
  return collator.compare(String(first), String(second));
}

/** Puts rows with the same value in a column together under a row of their own, and within it those with the same in the next one. */
export function groupRows<Data>(
  rows: readonly TableRow<Data>[],
  columns: readonly Column<Data>[],
  depth = 0,
  prefix = "",
): readonly TableRow<Data>[] {
  const [column, ...others] = columns;
  if (!column) return depth > 0 ? rows.map((row) => moveDown(row, depth)) : rows;
  const members = Map.groupBy(rows, ({ original }) => String(getValue(column, original) ?? ""));
  return Array.from(members, ([key, found]) => {
    const id = `${prefix}${column.id}:${key}`;
    const { original } = found[0];
    const subRows = groupRows(found, others, depth + 1, `${id}/`);
    const group = { columnId: column.id, value: getValue(column, original) };
    return { id, original, depth, subRows, initialSubRows: subRows, group };
  });
}

function moveDown<Data>(row: TableRow<Data>, levels: number): TableRow<Data> {
  const subRows = row.subRows.map((subRow) => moveDown(subRow, levels));
  return { ...row, depth: row.depth + levels, subRows };
}

/** Lists rows with all that is below them, each parent before its children. */
export function listAllRows<Data>(
  rows: readonly TableRow<Data>[],
  list: TableRow<Data>[] = [],
): readonly TableRow<Data>[] {
  for (const row of rows) {
    list.push(row);
    if (row.subRows.length > 0) listAllRows(row.subRows, list);
  }
  return list;
}

export interface ShownRow<Data> {
  readonly row: TableRow<Data>;
  /** Whether this is what belongs to the row above, drawn over its whole width. */
  readonly isContent: boolean;
}

/** Lists what is drawn: the rows whose parents are expanded, and the content of expanded ones. */
export function listShownRows<Data>(
  rows: readonly TableRow<Data>[],
  expanded: RowIds,
  hasContent: boolean,
): readonly ShownRow<Data>[] {
  return rows.flatMap((row) => {
    const shown = { row, isContent: false };
    if (!expanded[row.id]) return [shown];
    const content = hasContent && !row.group ? [{ row, isContent: true }] : [];
    return [shown, ...content, ...listShownRows(row.subRows, expanded, hasContent)];
  });
}
