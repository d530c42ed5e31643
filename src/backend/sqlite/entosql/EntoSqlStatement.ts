import { type PropertyMetaData, PropertyMetaDataMap } from "#common/query/PropertyMetaDataMap.ts";
import type { SerializedQueryArgs } from "#common/query/QueryBinder.ts";
import { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { type QueriedFile, type RowOptions, VarnixNative } from "#native/VarnixNative.ts";
import { EntoSqlValue } from "./EntoSqlValue.ts";

type NativeStatement = InstanceType<typeof VarnixNative.EntoSqlStatement>;
type StatementStatus = ReturnType<NativeStatement["prepare"]>;

/** The row that a statement stands on, with its values in the order of the columns. */
export interface StatementRow {
  readonly data: unknown[];
}

/** One prepared EntoSql statement. Its text can be another one after each `dispose`. */
export class EntoSqlStatement {
  private statement: NativeStatement | undefined;
  private text = "";
  private answersRows = false;
  /** Column metadata, keyed by the row options that it depends on. */
  private readonly metadata = new Map<string, readonly PropertyMetaData[]>();
  /** What rows are formatted with. */
  private rowColumns: readonly PropertyMetaData[] | undefined;

  get sql(): string {
    return this.text;
  }

  get isPrepared(): boolean {
    return this.statement !== undefined;
  }

  /** Whether the statement returns rows; it inserts otherwise. */
  get isQuery(): boolean {
    return this.answersRows;
  }

  /** Returns what is wrong with the text; the statement then stays unprepared. */
  tryPrepare(database: QueriedFile, sql: string, logErrors = false): StatementStatus {
    if (this.isPrepared) throw new Error("EntoSqlStatement is already prepared");
    this.text = sql;
    this.metadata.clear();
    this.rowColumns = undefined;
    const statement = new VarnixNative.EntoSqlStatement();
    const result = statement.prepare(database, sql, logErrors);
    if (result.status === DbResult.QO_SQLITE_OK) {
      this.statement = statement;
      this.answersRows = statement.getMetadata().length > 0;
    }
    return result;
  }

  prepare(database: QueriedFile, sql: string, logErrors = false): void {
    const { status, message } = this.tryPrepare(database, sql, logErrors);
    if (status !== DbResult.QO_SQLITE_OK) throw new Error(message);
  }

  /** The columns of the rows that `toRow` returns with the same options. The caller may change them. */
  getMetadata(options: RowOptions = {}): PropertyMetaDataMap {
    const statement = this.requireStatement();
    const { abbreviateBlobs, classIdsToClassNames, useJsName, doNotConvertClassIdsToClassNamesWhenAliased } = options;
    const key = [abbreviateBlobs, classIdsToClassNames, useJsName, doNotConvertClassIdsToClassNamesWhenAliased]
      .map(String)
      .join("|");
    let properties = this.metadata.get(key);
    if (!properties) {
      properties = statement.getMetadata(options);
      this.metadata.set(key, properties);
    }
    return new PropertyMetaDataMap(properties.map((property) => ({ ...property })));
  }

  /** Binds all parameters for the coming rows, in place of those bound before. */
  bindParams(args: SerializedQueryArgs): void {
    const statement = this.requireStatement();
    statement.reset();
    statement.clearBindings();
    const { status, message } = statement.bindParams(args);
    if (status !== DbResult.QO_SQLITE_OK) throw new Error(`Failed to bind parameters: ${message}`);
  }

  /** `QO_SQLITE_ROW` while there are rows, then `QO_SQLITE_DONE`; any other result is a failure. */
  step(): DbResult {
    return this.requireStatement().step();
  }

  /** Runs a statement that inserts. `QO_SQLITE_DONE` with the id of the new instance, or what went wrong. */
  stepForInsert(): ReturnType<NativeStatement["stepForInsert"]> {
    return this.requireStatement().stepForInsert();
  }

  /** The current row. Passing the same options for each row is fastest. */
  toRow(options: RowOptions): StatementRow {
    return this.requireStatement().toRow(options);
  }

  /** One value of the current row. */
  getValue(column: number): EntoSqlValue {
    return new EntoSqlValue(this.toRow(valueOptions).data[column]);
  }

  /** The row in the shape of a format. Objects leave out what is null. */
  formatCurrentRow(row: StatementRow, format: QueryRowFormat = QueryRowFormat.UseJsPropertyNames): unknown {
    const statement = this.requireStatement();
    if (format === QueryRowFormat.UseEntoSqlPropertyIndexes) return row.data;
    this.rowColumns ??= statement.getMetadata();
    const formatted: Record<string, unknown> = {};
    for (const { index, name, jsonName } of this.rowColumns) {
      const value = row.data[index];
      if (value === null || value === undefined) continue;
      formatted[format === QueryRowFormat.UseJsPropertyNames ? jsonName : name] = value;
    }
    return formatted;
  }

  /** Back to before the first row; the parameters stay. */
  reset(): void {
    this.statement?.reset();
  }

  clearBindings(): void {
    this.statement?.clearBindings();
  }

  dispose(): void {
    this.statement?.dispose();
    this.statement = undefined;
  }

  private requireStatement(): NativeStatement {
    if (!this.statement) throw new Error("EntoSqlStatement is not prepared");
    return this.statement;
  }
}

const valueOptions: RowOptions = {};
