import { createRowFactory, type EntoSqlRow, namingOf, toNamedRow } from "./EntoSqlRow.ts";
import { type PropertyMetaData, PropertyMetaDataMap } from "./PropertyMetaDataMap.ts";
import { QueryRowFormat } from "./QueryRowFormat.ts";

/** What readers of rows have in common: the columns, the format, and access to the current row. */
export abstract class EntoSqlReaderBase {
  protected rowFormat: QueryRowFormat = QueryRowFormat.UseEntoSqlPropertyIndexes;
  private columns = new PropertyMetaDataMap([]);
  private createRow: ((values: readonly unknown[]) => EntoSqlRow) | undefined;

  /** The values of the current row; `undefined` while there is none. */
  protected abstract getRowValues(): readonly unknown[] | undefined;

  /** The row that the last step came to. It stays as it is when the reader goes on. */
  get current(): EntoSqlRow {
    this.createRow ??= createRowFactory(this.columns, namingOf(this.rowFormat));
    return this.createRow(this.getRowValues() ?? []);
  }

  /** The columns; none before the first step. */
  get metadata(): PropertyMetaDataMap {
    return this.columns;
  }

  protected setColumns(properties: readonly PropertyMetaData[]): void {
    this.columns = new PropertyMetaDataMap(properties);
    this.createRow = undefined;
  }

  /** The row in the shape that the caller asked for. */
  protected formatRow(values: readonly unknown[]): unknown {
    if (this.rowFormat === QueryRowFormat.UseEntoSqlPropertyIndexes) return values;
    return toNamedRow(this.columns, values, namingOf(this.rowFormat));
  }
}
