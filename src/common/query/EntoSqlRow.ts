import type { PropertyMetaDataMap } from "./PropertyMetaDataMap.ts";
import { QueryRowFormat } from "./QueryRowFormat.ts";

/** A row of a query. Its values are members too, by position (`row[0]`) and by the name of the column (`row.id`). */
export interface EntoSqlRow {
  /** The row as an object of its own, without the columns that are null. */
  toRow(): Record<string, unknown>;
  /** The values in the order of the columns. */
  toArray(): unknown[];
  readonly [column: string | number]: unknown;
}

/** What a column is called in the rows of a format. */
export type RowNaming = "name" | "jsonName";

export function namingOf(format: QueryRowFormat): RowNaming {
  return format === QueryRowFormat.UseJsPropertyNames ? "jsonName" : "name";
}

/** An object of the values that aren't null, by the names of their columns. */
export function toNamedRow(
  columns: PropertyMetaDataMap,
  values: readonly unknown[],
  naming: RowNaming,
): Record<string, unknown> {
  const row: Record<string, unknown> = {};
  for (const column of columns) {
    const value = values[column.index];
    if (value !== undefined && value !== null) row[column[naming]] = value;
  }
  return row;
}

/**
 * Makes rows for one set of columns. Their members are on a common prototype, so that a row costs no more than its
 * values, and reading one is as fast as any other member.
 */
export function createRowFactory(
  columns: PropertyMetaDataMap,
  naming: RowNaming,
): (values: readonly unknown[]) => EntoSqlRow {
  class Row {
    readonly #values: readonly unknown[];

    constructor(values: readonly unknown[]) {
      this.#values = values;
    }

    toRow(): Record<string, unknown> {
      return toNamedRow(columns, this.#values, naming);
    }

    toArray(): unknown[] {
      return Array.from(columns, ({ index }) => this.#values[index] ?? null);
    }

    static define(key: string, index: number): void {
      if (Object.hasOwn(Row.prototype, key) && key !== "constructor") return;
      Object.defineProperty(Row.prototype, key, {
        configurable: true,
        get(this: Row) {
          return this.#values[index];
        },
      });
    }
  }
  for (const column of columns) {
    Row.define(String(column.index), column.index);
    Row.define(column[naming], column.index);
  }
  return (values) => new Row(values) as Row & EntoSqlRow;
}
