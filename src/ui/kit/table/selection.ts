import { listAllRows, type TableRow } from "./rows.ts";

export interface SelectionOptions<Data> {
  /** Whether a row is selected exactly when all its sub-rows are. */
  readonly selectSubRows: boolean;
  readonly isRowDisabled?: (data: Data) => boolean;
}

export interface Selection {
  readonly ids: ReadonlySet<string>;
  /** Where a selection with Shift begins. */
  readonly anchorId?: string;
}

/** Brings a selection in order: no disabled row is in it, and parents follow their sub-rows. */
export function normalizeSelection<Data>(
  rows: readonly TableRow<Data>[],
  ids: ReadonlySet<string>,
  { selectSubRows, isRowDisabled }: SelectionOptions<Data>,
): ReadonlySet<string> {
  const selected = new Set<string>();
  const visit = (row: TableRow<Data>): boolean => {
    if (isRowDisabled?.(row.original)) return false;
    const areAllSelected = row.initialSubRows.map(visit).every(Boolean);
    const hasSubRows = row.subRows.length > 0;
    const isSelected = hasSubRows && areAllSelected ? true : ids.has(row.id) && (!selectSubRows || !hasSubRows);
    if (isSelected) selected.add(row.id);
    return isSelected;
  };
  rows.forEach(visit);
  return selected;
}

/** Selects one row alone, or with `isAdding` changes whether it is selected and leaves the others. */
export function selectRow<Data>(
  { ids }: Selection,
  row: TableRow<Data>,
  isAdding: boolean,
  { selectSubRows }: SelectionOptions<Data>,
): Selection {
  const rowIds = (selectSubRows ? listAllRows([row]) : [row]).map(({ id }) => id);
  if (!isAdding) return { ids: new Set(rowIds), anchorId: row.id };
  // With its sub-rows, a row counts as selected when they all are.
  const leaves = selectSubRows && row.subRows.length > 0 ? rowIds.slice(1) : rowIds;
  const wasSelected = leaves.every((id) => ids.has(id));
  const next = new Set(ids);
  for (const id of rowIds) {
    if (wasSelected) next.delete(id);
    else next.add(id);
  }
  return { ids: next, anchorId: row.id };
}

/** Gives all rows between the anchor and a row the state of the anchor. With `isAdding` the others keep theirs. */
export function selectRange<Data>(
  { ids, anchorId }: Selection,
  rows: readonly TableRow<Data>[],
  row: TableRow<Data>,
  isAdding: boolean,
): Selection {
  const all = listAllRows(rows);
  const indexOf = (wanted: string | undefined) =>
    Math.max(
      all.findIndex(({ id }) => id === wanted),
      0,
    );
  const [first, last] = [indexOf(anchorId), indexOf(row.id)].sort((a, b) => a - b);
  const range = [...all.slice(first, last + 1), ...listAllRows(all[last]?.subRows ?? [])];
  const isSelecting = anchorId === undefined || ids.has(anchorId);
  const next = new Set(isAdding ? ids : []);
  for (const { id } of range) {
    if (isSelecting) next.add(id);
    else next.delete(id);
  }
  return { ids: next, anchorId };
}

/** Returns the ids of rows of which only some sub-rows are selected. */
export function findPartlySelected<Data>(
  rows: readonly TableRow<Data>[],
  ids: ReadonlySet<string>,
): ReadonlySet<string> {
  const partly = new Set<string>();
  const visit = (row: TableRow<Data>): boolean => {
    const isAnyBelow = row.initialSubRows.map(visit).some(Boolean);
    if (isAnyBelow && !ids.has(row.id)) partly.add(row.id);
    return isAnyBelow || ids.has(row.id);
  };
  rows.forEach(visit);
  return partly;
}

/** Returns the data of the selected rows, parents before their children. */
export function getSelectedData<Data>(rows: readonly TableRow<Data>[], ids: ReadonlySet<string>): readonly Data[] {
  return rows.flatMap((row) => [
    ...(ids.has(row.id) ? [row.original] : []),
    ...getSelectedData(row.initialSubRows, ids),
  ]);
}
