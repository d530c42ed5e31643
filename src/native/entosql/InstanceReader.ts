import type { ClassModel } from "#native/schema/FileSchemas.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { ClassSource } from "./ClassSource.ts";
import { lowerFirst, type RowOptions, RowReader } from "./RowReader.ts";
import type { SchemaFinder, SelectedColumn } from "./SelectTranslator.ts";
import { joinSql, writeSql } from "./Sql.ts";
import { limitBytes } from "./Value.ts";

/** How all properties of an instance of one class are read. */
interface InstanceQuery {
  readonly sql: string;
  readonly columns: readonly SelectedColumn[];
  readonly names: readonly string[];
}

/** Keyed by class and `largestBytes`. Classes are made again when schemas change, and their queries with them. */
const queries = new WeakMap<ClassModel, Map<number, InstanceQuery>>();

/** Reads whole instances: all properties of the class that an instance is of, whatever class a query asked for. */
export class InstanceReader {
  private readonly connection: SqliteConnection;
  private readonly schemasOf: SchemaFinder;
  private readonly options: RowOptions;
  private readonly largestBytes: number;
  private readonly readers = new Map<ClassModel, RowReader>();

  /** @param largestBytes longer binary values are replaced by their length */
  constructor(
    connection: SqliteConnection,
    schemasOf: SchemaFinder,
    options: RowOptions = {},
    largestBytes = Number.POSITIVE_INFINITY,
  ) {
    this.connection = connection;
    this.schemasOf = schemasOf;
    this.options = { ...options, useJsName: true };
    this.largestBytes = largestBytes;
  }

  /** The properties that have a value, with small first letters, besides `id` and `className` ("Schema.Class"). */
  read(id: bigint, classId: number, space = ""): Record<string, unknown> | null {
    const entoClass = this.schemasOf(space)?.classById(classId);
    if (!entoClass || entoClass.tables.length === 0) return null;
    const { sql, columns, names } = queryOf(entoClass, space, this.largestBytes);
    const row = this.connection.readRow(sql, id);
    if (!row) return null;
    let reader = this.readers.get(entoClass);
    if (!reader) {
      reader = new RowReader(columns, this.options, { schemasOf: this.schemasOf, readInstance: () => null });
      this.readers.set(entoClass, reader);
    }
    const instance: Record<string, unknown> = {
      id: idFromInteger(id),
      className: `${entoClass.schema.name}.${entoClass.name}`,
    };
    const values = reader.read(row);
    for (let i = 0; i < values.length; i++) if (values[i] !== null) instance[names[i]] = values[i];
    return instance;
  }
}

function queryOf(entoClass: ClassModel, space: string, largestBytes: number): InstanceQuery {
  const known = queries.get(entoClass) ?? new Map<number, InstanceQuery>();
  queries.set(entoClass, known);
  let query = known.get(largestBytes);
  if (!query) {
    const source = new ClassSource(entoClass, { alias: undefined, sqlAlias: "s", space, isOnly: false });
    const columns = source.properties().map(({ name, value }) => ({
      name,
      value: Number.isFinite(largestBytes) ? limitBytes(value, largestBytes) : value,
      isAliased: false,
    }));
    const id = source.find(["EntoInstanceId"])?.columns ?? "NULL";
    const list = columns.length > 0 ? columns.flatMap(({ value }) => value.columns) : ["1"];
    const wanted = { key: "1", expects: "id" } as const;
    const { text } = writeSql([
      "SELECT ",
      joinSql(list, ","),
      " FROM ",
      () => source.from(),
      " WHERE ",
      id,
      "=",
      wanted,
    ]);
    query = { sql: text, columns, names: columns.map(({ name }) => lowerFirst(name)) };
    known.set(largestBytes, query);
  }
  return query;
}
