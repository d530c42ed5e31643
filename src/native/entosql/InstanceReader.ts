import { idFromInteger } from "#native/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { ClassSource } from "./ClassSource.ts";
import { lowerFirst, type RowOptions, RowReader } from "./RowReader.ts";
import type { SchemaFinder, SelectedColumn } from "./SelectTranslator.ts";
import { joinSql, writeSql } from "./Sql.ts";

interface InstanceQuery {
  readonly sql: string;
  readonly names: readonly string[];
  readonly reader: RowReader;
}

/**
 * Reads whole instances: all properties of the class that an instance is of, whatever class a query asked for.
 * Has to be made anew when schemas change.
 */
export class InstanceReader {
  private readonly connection: SqliteConnection;
  private readonly schemasOf: SchemaFinder;
  private readonly options: RowOptions;
  private readonly queries = new Map<string, InstanceQuery | undefined>();

  constructor(connection: SqliteConnection, schemasOf: SchemaFinder, options: RowOptions = {}) {
    this.connection = connection;
    this.schemasOf = schemasOf;
    this.options = { ...options, useJsName: true };
  }

  /** The properties that have a value, with small first letters, besides `id` and `className` ("Schema.Class"). */
  read(id: bigint, classId: number, space = ""): Record<string, unknown> | null {
    const entoClass = this.schemasOf(space)?.classById(classId);
    if (!entoClass) return null;
    const key = `${space}:${classId}`;
    let query = this.queries.get(key);
    if (!query) {
      query = this.createQuery(classId, space);
      this.queries.set(key, query);
    }
    const row = query && this.connection.readRow(query.sql, id);
    if (!query || !row) return null;
    const instance: Record<string, unknown> = {
      id: idFromInteger(id),
      className: `${entoClass.schema.name}.${entoClass.name}`,
    };
    const values = query.reader.read(row);
    for (let i = 0; i < values.length; i++) if (values[i] !== null) instance[query.names[i]] = values[i];
    return instance;
  }

  private createQuery(classId: number, space: string): InstanceQuery | undefined {
    const entoClass = this.schemasOf(space)?.classById(classId);
    if (!entoClass || entoClass.tables.length === 0) return undefined;
    const source = new ClassSource(entoClass, { alias: undefined, sqlAlias: "s", space, isOnly: false });
    const columns: SelectedColumn[] = source.properties().map((column) => ({ ...column, isAliased: false }));
    const id = source.find(["EntoInstanceId"])?.columns ?? "NULL";
    const list = columns.length > 0 ? columns.flatMap(({ value }) => value.columns) : ["1"];
    const sql = writeSql(["SELECT ", joinSql(list, ","), " FROM ", () => source.from(), " WHERE ", id, "=?1"]);
    const context = { schemasOf: this.schemasOf, readInstance: () => null };
    return {
      sql: sql.text,
      names: columns.map(({ name }) => lowerFirst(name)),
      reader: new RowReader(columns, this.options, context),
    };
  }
}
