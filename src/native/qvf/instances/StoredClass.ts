import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { ClassModel, FileSchemas } from "#native/schema/FileSchemas.ts";
import { findNavigationTarget, findRelationshipEnds, type RelationshipEnd } from "#native/schema/navigationTargets.ts";
import { fullNameOf } from "#native/schema/readClassMetadata.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection, SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import { createFields, type Field } from "./Field.ts";
import type { InstanceRow } from "./InstanceRow.ts";
import { RowQuery } from "./RowQuery.ts";

/** The values of all columns of a class; `undefined` where a row has no member for them. */
export type ColumnValues = (SqliteValue | undefined)[];

/** A member that points at an instance, with the place of the id among the column values. */
export interface Reference {
  readonly key: string;
  readonly index: number;
  readonly target: RelationshipEnd;
}

interface PlacedField extends Field {
  readonly start: number;
  readonly readSql: string;
}

interface ColumnsStatement {
  readonly columns: readonly number[];
  readonly sql: string;
}

interface StoredTable {
  readonly name: string;
  /** The columns by their place among the column values. */
  readonly start: number;
  readonly columns: readonly string[];
  readonly hasLastMod: boolean;
  readonly insertSql: string;
  /** The update and the read that ran last: mostly the next ones are about the same columns. */
  lastUpdate: ColumnsStatement | undefined;
  lastRead: ColumnsStatement | undefined;
  /** Whether it takes more than the row itself to write a column: an index or a trigger depends on it. */
  costly: readonly boolean[] | undefined;
}

/** How the instances of one class are written and read. Serves as long as the schemas stay. */
export class StoredClass {
  readonly entoClass: ClassModel;
  /** "Schema:Class". */
  readonly fullName: string;
  /** Whether instances may have a row in the table of geometry. */
  readonly hasGeometry: boolean;
  readonly references: readonly Reference[];
  private readonly connection: SqliteConnection;
  private readonly tables: readonly StoredTable[];
  private readonly fields: readonly PlacedField[];
  private readonly starts: ReadonlyMap<string, number>;
  private readonly width: number;
  /** The members of rows that need no warning. */
  private readonly expectedKeys: Set<string>;
  private readonly schemas: FileSchemas;
  private knownQuery: RowQuery | undefined;
  private hasWarnedOfGeometry = false;

  constructor(connection: SqliteConnection, schemas: FileSchemas, entoClass: ClassModel) {
    this.connection = connection;
    this.schemas = schemas;
    this.entoClass = entoClass;
    this.fullName = fullNameOf(entoClass);
    this.hasGeometry = [...entoClass.properties.values()].some(({ columns }) => columns.at(0)?.table === geometryTable);
    const fields = createFields(entoClass, schemas);
    const placed: PlacedField[] = [];
    let width = 0;
    this.tables = entoClass.tables.map((name) => {
      const start = width;
      const columns: string[] = [];
      for (const field of fields) {
        if (field.table !== name) continue;
        const readSql = `SELECT ${field.columns.map(quote)} FROM ${quote(name)} WHERE Id=?`;
        placed.push({ ...field, start: width, readSql });
        columns.push(...field.columns);
        width += field.columns.length;
      }
      const hasLastMod = tablesWithLastMod.has(name);
      return {
        name,
        start,
        columns,
        hasLastMod,
        insertSql: insertSqlOf(name, entoClass.id, columns, hasLastMod),
        lastUpdate: undefined,
        lastRead: undefined,
        costly: undefined,
      };
    });
    this.fields = placed;
    // The first of two fields with one key is that of the root table.
    this.starts = new Map(placed.toReversed().map(({ key, start }) => [key, start]));
    this.width = width;
    this.expectedKeys = new Set([...this.starts.keys(), ...keysWithoutColumns]);
    this.references = this.findReferences();
  }

  private findReferences(): Reference[] {
    const { schemas, entoClass } = this;
    const ends = entoClass.kind === "Relationship" ? findRelationshipEnds(schemas, entoClass) : undefined;
    return this.fields.flatMap(({ key, start, property }) => {
      if (!property) return [];
      const ownEnd = key === "sourceId" ? ends?.source : key === "targetId" ? ends?.target : undefined;
      const target = ownEnd ?? findNavigationTarget(schemas, property);
      return target ? [{ key, index: start, target }] : [];
    });
  }

  /** The place of a member's first column among the column values; -1 when the class doesn't have it. */
  indexOf(key: string): number {
    return this.starts.get(key) ?? -1;
  }

  /** Whether the values say anything about a member. */
  isGiven(key: string, values: ColumnValues): boolean {
    const field = this.fields.find((next) => next.key === key);
    return field?.columns.some((_, i) => values[field.start + i] !== undefined) === true;
  }

  /** Fills in what an instance has for a member. */
  readMember(id: bigint, key: string, values: ColumnValues): void {
    const field = this.fields.find((next) => next.key === key);
    if (!field) return;
    const row = this.connection.readRow(field.readSql, id) ?? [];
    for (let i = 0; i < row.length; i++) values[field.start + i] = row[i];
  }

  /** Checks a row and turns it into column values. Members that the class doesn't have are passed over, with a warning. */
  toValues(row: InstanceRow): ColumnValues {
    // Classes of the core have behaviour that reads more than their properties.
    if (this.entoClass.schema.name !== "FundoCore")
      for (const key in row) if (!this.expectedKeys.has(key) && row[key] !== undefined) this.warnOfUnknown(key);
    const values: ColumnValues = new Array(this.width).fill(undefined);
    for (const { key, columns, start, write } of this.fields) {
      const value = row[key];
      if (value === null) values.fill(null, start, start + columns.length);
      else if (value !== undefined) write(value, values, start);
    }
    return values;
  }

  /** Says once what isn't stored: mostly the name has a slip of the pen, or the capital that the schema gives it. */
  private warnOfUnknown(key: string): void {
    this.expectedKeys.add(key);
    const name = EntoJsNames.toJsName(key);
    const hint = this.starts.has(name) ? `. Records have "${name}"` : "";
    Logger.logWarning("VarnixNative.Qvf", `${this.fullName} has no "${key}": its value isn't stored${hint}`);
  }

  /** Says once that an instance has geometry of which nothing is drawn: mostly a member of an entry is misspelt. */
  warnOfEmptyGeometry(): void {
    if (this.hasWarnedOfGeometry) return;
    this.hasWarnedOfGeometry = true;
    Logger.logWarning("VarnixNative.Qvf", `The geometry of a ${this.fullName} has nothing that can be drawn`);
  }

  /** Writes a new instance; what the values leave open has no value. */
  insert(id: bigint, values: ColumnValues): void {
    for (const { start, columns, insertSql } of this.tables) {
      const used: SqliteValue[] = [id];
      for (let i = 0; i < columns.length; i++) used.push(values[start + i] ?? null);
      this.connection.write(insertSql, ...used);
    }
  }

  /** Whether all values that are given lie in the root table. */
  isWithinRoot(values: ColumnValues): boolean {
    for (let i = this.tables[0].columns.length; i < values.length; i++) if (values[i] !== undefined) return false;
    return true;
  }

  /** Leaves open what an instance has already, as far as writing it costs more than looking. */
  dropUnchanged(id: bigint, values: ColumnValues): void {
    for (const table of this.tables) {
      const { start, columns } = table;
      const costly = table.costly ?? this.findCostly(table);
      const given: number[] = [];
      for (let i = 0; i < columns.length; i++) if (costly[i] && values[start + i] !== undefined) given.push(i);
      if (given.length === 0) continue;
      const stored = this.connection.readRow(findReadSql(table, given), id);
      if (!stored) continue;
      for (let i = 0; i < given.length; i++) {
        const at = start + given[i];
        if (isSameValue(stored[i], values[at])) values[at] = undefined;
      }
    }
  }

  private findCostly(table: StoredTable): readonly boolean[] {
    const sql = "SELECT DISTINCT c.name FROM pragma_index_list(?) i JOIN pragma_index_info(i.name) c";
    const indexed = new Set(this.connection.readRows(sql, table.name).map(([name]) => name));
    const isDrawn = table.name.startsWith("fundo_GeometricElement");
    table.costly = table.columns.map((column) => isDrawn || indexed.has(column));
    return table.costly;
  }

  /** Writes the values that are given into an instance that is there. */
  update(id: bigint, values: ColumnValues): void {
    for (const table of this.tables) {
      const { start, columns, hasLastMod } = table;
      const given: number[] = [];
      const used: SqliteValue[] = [];
      for (let i = 0; i < columns.length; i++) {
        const value = values[start + i];
        if (value === undefined) continue;
        given.push(i);
        used.push(value);
      }
      if (given.length === 0 && !hasLastMod) continue;
      used.push(id);
      this.connection.write(findUpdateSql(table, given), ...used);
    }
  }

  delete(id: bigint): void {
    for (const { name } of this.tables) this.connection.write(`DELETE FROM ${quote(name)} WHERE Id=?`, id);
    if (this.hasGeometry) this.connection.write("DELETE FROM fundo_Geometry WHERE Id=?", id);
  }

  /** Like `delete`, for many instances. `ids` is a JSON list. */
  deleteAll(ids: string): void {
    const { connection } = this;
    const areMeant = "WHERE Id IN (SELECT value FROM json_each(?))";
    for (const { name } of this.tables) connection.write(`DELETE FROM ${quote(name)} ${areMeant}`, ids);
    if (!this.hasGeometry) return;
    const [bytes] = connection.readRow(`SELECT total(length(Stream)) FROM fundo_Geometry ${areMeant}`, ids) ?? [];
    connection.noteGrowth(Number(bytes));
    connection.write(`DELETE FROM fundo_Geometry ${areMeant}`, ids);
  }

  /** `undefined` when no instance of this class has the id. */
  read(id: bigint, wantGeometry = false): InstanceRow | undefined {
    this.knownQuery ??= new RowQuery(this.connection, this.schemas, this.entoClass);
    return this.knownQuery.read(id, wantGeometry && this.hasGeometry);
  }
}

function isAbout(columns: readonly number[], last: ColumnsStatement | undefined): last is ColumnsStatement {
  return last?.columns.length === columns.length && columns.every((column, i) => column === last.columns[i]);
}

function findReadSql(table: StoredTable, columns: readonly number[]): string {
  if (isAbout(columns, table.lastRead)) return table.lastRead.sql;
  const sql = `SELECT ${columns.map((column) => quote(table.columns[column]))} FROM ${quote(table.name)} WHERE Id=?`;
  table.lastRead = { columns, sql };
  return sql;
}

function findUpdateSql(table: StoredTable, columns: readonly number[]): string {
  if (isAbout(columns, table.lastUpdate)) return table.lastUpdate.sql;
  const assignments = columns.map((column) => `${quote(table.columns[column])}=?`);
  if (table.hasLastMod) assignments.push("LastMod=julianday('now')");
  const sql = `UPDATE ${quote(table.name)} SET ${assignments} WHERE Id=?`;
  table.lastUpdate = { columns, sql };
  return sql;
}

/** Integers are read as BigInt, but may be written as numbers. */
function isSameValue(stored: SqliteValue, value: SqliteValue | undefined): boolean {
  if (typeof stored === "bigint" && typeof value === "number") return Number(stored) === value;
  if (stored instanceof Uint8Array && value instanceof Uint8Array) return Buffer.compare(stored, value) === 0;
  return stored === value;
}

/** What records have besides the properties of their class. */
const keysWithoutColumns = ["id", "classFullName", "code", "geom", "elementGeometryBuilderParams", "lastMod"];
const geometryTable = "fundo_Geometry";
const tablesWithLastMod = new Set(["fundo_Element", "fundo_Model"]);

function insertSqlOf(table: string, classId: number, columns: readonly string[], hasLastMod: boolean): string {
  const names = ["Id", "EntoClassId", ...(hasLastMod ? ["LastMod"] : []), ...columns.map(quote)];
  const marks = ["?", classId, ...(hasLastMod ? ["julianday('now')"] : []), ...columns.map(() => "?")];
  return `INSERT INTO ${quote(table)}(${names}) VALUES(${marks})`;
}
