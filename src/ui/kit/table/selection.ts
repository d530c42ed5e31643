import { listAllRows, type TableRow } from "./rows.ts";
import { listRowIds, type TableInstance, type TableState, toRowIds } from "./TableState.ts";

type IsRowDisabled<Data> = (data: Data) => boolean;
export type OnSelect<Data> = (selectedData: readonly Data[], state: TableState) => void;

/**
 * Brings a selection in order, tells `onSelect` of it and returns the new state: no disabled row is selected, and with
 * `selectSubRows` a parent exactly when all its sub-rows are.
 */
export function onSelectHandler<Data>(
  newState: TableState,
  instance: TableInstance<Data>,
  onSelect?: OnSelect<Data>,
  isRowDisabled?: IsRowDisabled<Data>,
): TableState {
  return select(newState, listRowIds(newState.selectedRowIds), instance, onSelect, isRowDisabled);
}

/** Like `onSelectHandler`, for rows that aren't in the state yet. Of many rows, a set is much faster than a record. */
function select<Data>(
  state: TableState,
  ids: ReadonlySet<string>,
  instance: TableInstance<Data>,
  onSelect?: OnSelect<Data>,
  isRowDisabled?: IsRowDisabled<Data>,
): TableState {
  const selected = normalizeSelection(ids, instance, isRowDisabled);
  const newState = { ...state, selectedRowIds: toRowIds(selected) };
  onSelect?.(getSelectedData(selected, instance), newState);
  return newState;
}

/** Returns the ids of those rows that can be selected together. */
export function normalizeSelection<Data>(
  ids: ReadonlySet<string>,
  { initialRows, filteredRows, selectSubRows }: TableInstance<Data>,
  isRowDisabled?: IsRowDisabled<Data>,
): ReadonlySet<string> {
  const selected = new Set<string>();
  // While there are filters, a parent whose sub-rows are all hidden is selected alone.
  const shown =
    filteredRows === initialRows ? undefined : new Map(listAllRows(filteredRows).map((row) => [row.id, row]));
  const visit = (row: TableRow<Data>): boolean => {
    if (isRowDisabled?.(row.original)) return false;
    let areAllSelected = true;
    for (const subRow of row.initialSubRows) if (!visit(subRow)) areAllSelected = false;
    const { length } = shown ? (shown.get(row.id)?.subRows ?? []) : row.subRows;
    const isSelected = length > 0 && areAllSelected ? true : ids.has(row.id) && (!selectSubRows || length === 0);
    if (isSelected) selected.add(row.id);
    return isSelected;
  };
  for (const row of initialRows) visit(row);
  return selected;
}

export interface SelectAction {
  readonly id: string;
}

/** Selects one row alone, with `selectSubRows` also what is shown below it. */
export function onSingleSelectHandler<Data>(
  state: TableState,
  { id }: SelectAction,
  instance: TableInstance<Data>,
  onSelect?: OnSelect<Data>,
  isRowDisabled?: IsRowDisabled<Data>,
): TableState {
  const row = findRow(instance.rows, id);
  const ids = new Set(row && listWithSubRows(row, instance));
  return select({ ...state, lastSelectedRowId: id }, ids, instance, onSelect, isRowDisabled);
}

/** Selects a row in addition to the others, or deselects it. */
export function onToggleSelectHandler<Data>(
  state: TableState,
  { id }: SelectAction,
  instance: TableInstance<Data>,
  onSelect?: OnSelect<Data>,
  isRowDisabled?: IsRowDisabled<Data>,
): TableState {
  const row = findRow(instance.rows, id);
  if (!row) return state;
  const rowIds = listWithSubRows(row, instance);
  // With its sub-rows, a row counts as selected when all of them are that can be.
  const counted = rowIds.length > 1 ? listSelectableLeaves(row, isRowDisabled) : rowIds;
  const ids = new Set(listRowIds(state.selectedRowIds));
  const isAdding = !counted.every((other) => ids.has(other));
  for (const other of rowIds) {
    if (isAdding) ids.add(other);
    else ids.delete(other);
  }
  return select({ ...state, lastSelectedRowId: id }, ids, instance, onSelect, isRowDisabled);
}

export interface ShiftSelectAction extends SelectAction {
  /** Leaves the other rows as they are. */
  readonly ctrlPressed: boolean;
}

/** Gives all rows from the anchor to a row the state of the anchor, with what is below the last of them. */
export function onShiftSelectHandler<Data>(
  state: TableState,
  { id, ctrlPressed }: ShiftSelectAction,
  instance: TableInstance<Data> | undefined,
  onSelect?: OnSelect<Data>,
  isRowDisabled?: IsRowDisabled<Data>,
): TableState {
  if (!instance) return state;
  const { selectedRowIds: selected, lastSelectedRowId: anchorId } = state;
  const all = listAllRows(instance.rows);
  const indexOf = (wanted: string | undefined) =>
    Math.max(
      all.findIndex((row) => row.id === wanted),
      0,
    );
  const [first, last] = [indexOf(anchorId), indexOf(id)].sort((a, b) => a - b);
  const range = [...all.slice(first, last + 1), ...listAllRows(all[last]?.subRows ?? [])];
  const isSelecting = anchorId === undefined || selected[anchorId] === true;
  const ids = new Set(ctrlPressed ? listRowIds(selected) : []);
  for (const row of range) {
    if (isSelecting) ids.add(row.id);
    else ids.delete(row.id);
  }
  return select(state, ids, instance, onSelect, isRowDisabled);
}

function findRow<Data>(rows: readonly TableRow<Data>[], id: string): TableRow<Data> | undefined {
  for (const row of rows) {
    const found = row.id === id ? row : findRow(row.subRows, id);
    if (found) return found;
  }
  return undefined;
}

/** A group is never selected alone. */
function listWithSubRows<Data>(row: TableRow<Data>, { selectSubRows }: TableInstance<Data>): readonly string[] {
  return (selectSubRows || row.group ? listAllRows([row]) : [row]).map(({ id }) => id);
}

function listSelectableLeaves<Data>(row: TableRow<Data>, isRowDisabled?: IsRowDisabled<Data>): readonly string[] {
  if (!row.group && isRowDisabled?.(row.original)) return [];
  if (row.subRows.length === 0) return [row.id];
  return row.subRows.flatMap((subRow) => listSelectableLeaves(subRow, isRowDisabled));
}

export interface SelectionMarks {
  /** The selected rows, and the groups whose rows all are. */
  readonly selected: ReadonlySet<string>;
  /** Rows that aren't selected, but something below them is. */
  readonly partly: ReadonlySet<string>;
}

/** Finds out how each row of a table is marked. */
export function markSelection<Data>(rows: readonly TableRow<Data>[], ids: ReadonlySet<string>): SelectionMarks {
  const selected = new Set<string>();
  const partly = new Set<string>();
  const visit = (row: TableRow<Data>): boolean => {
    let isAnyBelow = false;
    for (const subRow of row.initialSubRows) if (visit(subRow)) isAnyBelow = true;
    const isSelected = row.group ? row.subRows.every(({ id }) => selected.has(id)) : ids.has(row.id);
    if (isSelected) selected.add(row.id);
    else if (isAnyBelow) partly.add(row.id);
    return isSelected || partly.has(row.id);
  };
  for (const row of rows) visit(row);
  return { selected, partly };
}

/** Returns the data of the selected rows, parents before their children. */
export function getSelectedData<Data>(
  ids: ReadonlySet<string>,
  { initialRows }: Pick<TableInstance<Data>, "initialRows">,
): readonly Data[] {
  const list: Data[] = [];
  const visit = (row: TableRow<Data>) => {
    if (ids.has(row.id)) list.push(row.original);
    for (const subRow of row.initialSubRows) visit(subRow);
  };
  for (const row of initialRows) visit(row);
  return list;
}
