import type { Column } from "./Column.ts";
import type { SortOrder, TableRow } from "./rows.ts";

/** Which rows something holds for. One with `false` counts as absent. */
export type RowIds = Readonly<Record<string, boolean>>;

/** What somebody filters a column by. */
export interface FilterValue {
  readonly id: string;
  readonly value: unknown;
}

/** What people have done to a table. */
export interface TableState {
  readonly selectedRowIds: RowIds;
  /** The row at which a selection with Shift begins. */
  readonly lastSelectedRowId?: string;
  readonly expanded: RowIds;
  readonly filters: readonly FilterValue[];
  readonly sortOrder?: SortOrder;
  /** The columns by whose values rows are grouped, the outermost first. */
  readonly groupBy: readonly string[];
  readonly pageIndex: number;
  readonly pageSize: number;
}

export const initialTableState: TableState = {
  selectedRowIds: {},
  expanded: {},
  filters: [],
  groupBy: [],
  pageIndex: 0,
  pageSize: 25,
};

/** The rows of a table as they are now. */
export interface TableInstance<Data> {
  readonly columns: readonly Column<Data>[];
  /** All rows. */
  readonly initialRows: readonly TableRow<Data>[];
  /** The rows that the filters keep. */
  readonly filteredRows: readonly TableRow<Data>[];
  /** The rows that the filters keep, sorted and in their groups. */
  readonly rows: readonly TableRow<Data>[];
  /** Whether a row is selected exactly when all its sub-rows are. */
  readonly selectSubRows: boolean;
}

/** What records were made of. To read 100,000 ids from a record takes 50 ms. */
const sources = new WeakMap<RowIds, ReadonlySet<string>>();

/** Returns the ids that are marked. */
export function listRowIds(ids: RowIds): ReadonlySet<string> {
  const source = sources.get(ids);
  if (source) return source;
  const list = new Set<string>();
  for (const id in ids) if (ids[id]) list.add(id);
  return list;
}

/** The set isn't changed afterwards. */
export function toRowIds(ids: ReadonlySet<string>): RowIds {
  const marked: Record<string, boolean> = {};
  for (const id of ids) marked[id] = true;
  sources.set(marked, ids);
  return marked;
}
