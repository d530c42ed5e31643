import { useCallback, useMemo } from "react";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { loadRowKeys } from "./createRowsLoader.ts";
import type { TableRowDefinition } from "./RowsBuilder.ts";
import { type TableColumnDefinition, useColumns } from "./useColumns.ts";
import { type UseRowsProps, type UseRowsResult, useRows } from "./useRows.ts";
import { noOptions, type UseTableOptionsResult, useTableOptions } from "./useTableOptions.ts";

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
  readonly isFiltered: boolean;
  /** Loads the keys of all rows, also of those that aren't loaded. */
  readonly loadKeys: () => Promise<readonly InstanceKey[]>;
}

/** Returns what is known of some instances, for a table. All but `options` should stay the same between renders. */
export function usePresentationTable<Column, Row>({
  columnMapper,
  rowMapper,
  pageSize,
  ...source
}: UsePresentationTableProps<Column, Row>): UsePresentationTableResult<Column, Row> {
  const { columns, keys } = useColumns(source);
  const { options: chosen, sort, filter } = useTableOptions({ columns });
  // Other instances may lack the fields that people have sorted and filtered by.
  const options = keys === source.keys ? chosen : noOptions;
  const { rows, ...loading } = useRows({ ...source, pageSize, options });
  const { varnix, ruleset } = source;
  return {
    columns: useMemo(() => columns?.map(columnMapper), [columns, columnMapper]),
    rows: useMemo(() => rows.map(rowMapper), [rows, rowMapper]),
    ...loading,
    sort,
    filter,
    isFiltered: options.fieldsFilterExpression !== undefined,
    loadKeys: useCallback(
      () => loadRowKeys({ varnix, ruleset, keys: source.keys, options }),
      [varnix, ruleset, source.keys, options],
    ),
  };
}
