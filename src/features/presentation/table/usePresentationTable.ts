import { useMemo } from "react";
import type { TableRowDefinition } from "./RowsBuilder.ts";
import { type TableColumnDefinition, useColumns } from "./useColumns.ts";
import { type UseRowsProps, type UseRowsResult, useRows } from "./useRows.ts";
import { type UseTableOptionsResult, useTableOptions } from "./useTableOptions.ts";

export interface UsePresentationTableProps<Column, Row> extends Omit<UseRowsProps, "options"> {
  /** Makes the columns of the table that shows them. */
  readonly columnMapper: (column: TableColumnDefinition) => Column;
  readonly rowMapper: (row: TableRowDefinition) => Row;
}

export interface UsePresentationTableResult<Column, Row>
  extends Omit<UseRowsResult, "rows">,
    Omit<UseTableOptionsResult, "options"> {
  /** `undefined` until the first ones are there. */
  readonly columns: readonly Column[] | undefined;
  readonly rows: readonly Row[];
}

/** Returns what is known of some instances, for a table. All but `options` should stay the same between renders. */
export function usePresentationTable<Column, Row>({
  columnMapper,
  rowMapper,
  pageSize,
  ...source
}: UsePresentationTableProps<Column, Row>): UsePresentationTableResult<Column, Row> {
  const columns = useColumns(source);
  const { options, sort, filter } = useTableOptions({ columns });
  const { rows, ...loading } = useRows({ ...source, pageSize, options });
  return {
    columns: useMemo(() => columns?.map(columnMapper), [columns, columnMapper]),
    rows: useMemo(() => rows.map(rowMapper), [rows, rowMapper]),
    ...loading,
    sort,
    filter,
  };
}
