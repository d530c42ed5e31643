import { type Column, getValue } from "./Column.ts";

/** A row with what is below it. */
export interface TableRow<Data> {
  readonly id: string;
  readonly original: Data;
  readonly depth: number;
  /** Those that the filters keep. */
  readonly subRows: readonly TableRow<Data>[];
  readonly initialSubRows: readonly TableRow<Data>[];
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
    const subData = getSubRows?.(original) ?? [];
    const subRows = buildRows(subData, { getRowId, getSubRows }, depth + 1, `${id}.`);
    return { id, original, depth, subRows, initialSubRows: subRows };
  });
}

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

/** Lists rows with all that is below them, each parent before its children. */
export function listAllRows<Data>(rows: readonly TableRow<Data>[]): readonly TableRow<Data>[] {
  return rows.flatMap((row) => (row.subRows.length > 0 ? [row, ...listAllRows(row.subRows)] : [row]));
}

export interface ShownRow<Data> {
  readonly row: TableRow<Data>;
  /** Whether this is what belongs to the row above, drawn over its whole width. */
  readonly isContent: boolean;
}

/** Lists what is drawn: the rows whose parents are expanded, and the content of expanded ones. */
export function listShownRows<Data>(
  rows: readonly TableRow<Data>[],
  expandedIds: ReadonlySet<string>,
  hasContent: boolean,
): readonly ShownRow<Data>[] {
  return rows.flatMap((row) => {
    const shown = { row, isContent: false };
    if (!expandedIds.has(row.id)) return [shown];
    const content = hasContent ? [{ row, isContent: true }] : [];
    return [shown, ...content, ...listShownRows(row.subRows, expandedIds, hasContent)];
  });
}
