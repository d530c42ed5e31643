import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { SchemaItemType } from "#schema/EntoObjects.ts";
import type { PropertyProps } from "#schema/json/SchemaProps.ts";
import { coreSchemaName, coreTableOf, geometryColumn } from "./coreMapping.ts";
import { columnsOf, sqlTypeOf, type WantedColumn } from "./propertyColumns.ts";
import { type CatalogClass, isClass, type SchemaCatalog } from "./SchemaCatalog.ts";
import { applyTableChanges, type NewColumn, type TableChange } from "./tableChanges.ts";

/** Past this number of columns a branch goes on in another table; SQLite itself ends at 2,000. */
const columnLimit = 500;

interface Table {
  readonly name: string;
  /** Keyed by name in lower case. */
  readonly columns: Map<string, Column>;
  /** The top class of the branch that the table serves; none for a table of the core. */
  readonly branch: CatalogClass | undefined;
  readonly isNew: boolean;
  readonly newColumns: NewColumn[];
}

/** What a column holds, and the classes whose properties are in it: no instance belongs to two of them. */
interface Column {
  readonly storage: string | undefined;
  readonly users: CatalogClass[];
}

/** Whether a path of `ento_Map` names a table in which each instance of the class has a row, not a property. */
function isTablePath(path: string): boolean {
  return path === "" || path.startsWith(".");
}

/**
 * Finds tables and columns for the properties of stored classes, and makes those that are missing.
 *
 * The top class of a domain below the core has a table that also takes the columns of all classes below it, so a
 * query touches one or two tables however many classes there are. A class has a row there only when it has a column
 * there. What is mapped once stays where it is.
 */
export class TableMapper {
  private readonly connection: SqliteConnection;
  private readonly catalog: SchemaCatalog;
  private readonly classIds: ReadonlyMap<string, number>;
  /** Keyed by name in lower case. */
  private readonly tables = new Map<string, Table>();
  /** The tables that a class itself brings in, by its full name. */
  private readonly opened = new Map<string, Table[]>();
  private readonly openedNow: { readonly entoClass: CatalogClass; readonly table: Table }[] = [];
  private readonly paths = new Map<number, Set<string>>();
  /** The names of all properties of the classes that are done, in lower case. */
  private readonly propertyNames = new Map<string, ReadonlySet<string>>();

  /** `classIds` are the ids of all classes of the catalog by full name in lower case. */
  constructor(connection: SqliteConnection, catalog: SchemaCatalog, classIds: ReadonlyMap<string, number>) {
    this.connection = connection;
    this.catalog = catalog;
    this.classIds = classIds;
    this.readMap();
  }

  private readMap(): void {
    const classes = new Map<number, CatalogClass>();
    for (const [fullName, id] of this.classIds) {
      const entoClass = this.catalog.findClass(fullName);
      if (entoClass) classes.set(id, entoClass);
    }
    // Paths of tables sort before those of properties: each table is known before its columns.
    for (const row of this.connection.readRows(
      "SELECT ClassId,Path,TableName,ColumnName,Storage FROM ento_Map ORDER BY Path",
    )) {
      const [classId, [path, tableName, columnName, storage]] = [Number(row[0]), row.slice(1).map(String)];
      const entoClass = classes.get(classId);
      if (!entoClass) continue;
      if (isTablePath(path)) {
        this.addOpened(entoClass, this.existingTable(tableName, entoClass));
        continue;
      }
      this.pathsOf(classId).add(path.toLowerCase());
      const { columns } = this.existingTable(tableName, undefined);
      const users = columns.get(columnName.toLowerCase())?.users ?? [];
      columns.set(columnName.toLowerCase(), { storage, users: [...users, entoClass] });
    }
  }

  /**
   * Maps all classes of the catalog and changes the tables accordingly. Instances that are there already, those of
   * classes up to `lastOldClassId`, get their rows in new tables.
   */
  mapAll(lastOldClassId: number): TableChange[] {
    for (const schema of this.catalog.allSchemas())
      for (const item of this.catalog.itemsOf(schema.name)) if (isClass(item)) this.mapClass(item);
    const changes: TableChange[] = [];
    for (const { name, isNew, newColumns } of this.tables.values())
      if (isNew || newColumns.length > 0) changes.push({ table: name, isNew, columns: newColumns });
    applyTableChanges(this.connection, changes);
    if (lastOldClassId > 0) this.addMissingRows(lastOldClassId);
    return changes;
  }

  private mapClass(entoClass: CatalogClass): ReadonlySet<string> {
    const done = this.propertyNames.get(entoClass.fullName);
    if (done) return done;
    const base = this.catalog.baseOf(entoClass);
    const names = new Set(base && this.mapClass(base));
    this.propertyNames.set(entoClass.fullName, names);
    const isStored = this.isStored(entoClass);
    if (isStored) this.openRootTable(entoClass, base);
    for (const source of [...this.catalog.mixinsOf(entoClass), entoClass])
      for (const property of source.props.properties ?? []) {
        const name = property.name.toLowerCase();
        // What redefines an inherited property keeps its columns.
        const isInherited = names.has(name);
        names.add(name);
        if (isStored && !isInherited) this.mapProperty(entoClass, property);
      }
    return names;
  }

  private isStored(entoClass: CatalogClass): boolean {
    if (entoClass.type === SchemaItemType.EntityClass) return true;
    if (entoClass.type !== SchemaItemType.RelationshipClass) return false;
    for (const next of this.catalog.lineOf(entoClass)) if (coreTableOf(next.fullName)) return true;
    return false;
  }

  private openRootTable(entoClass: CatalogClass, base: CatalogClass | undefined): void {
    const coreTable = coreTableOf(entoClass.fullName);
    if (coreTable === undefined) {
      if (!base && !this.opened.has(entoClass.fullName)) this.openBranchTable(entoClass, 0);
      return;
    }
    for (const next of this.catalog.lineOf(entoClass))
      if (this.opened.get(next.fullName)?.some((table) => table.name === coreTable)) return;
    this.open(entoClass, this.existingTable(coreTable, undefined));
  }

  private mapProperty(entoClass: CatalogClass, property: PropertyProps): void {
    const id = this.idOf(entoClass);
    const paths = this.pathsOf(id);
    const missing = columnsOf(property, this.catalog).filter(({ path }) => !paths.has(path.toLowerCase()));
    if (missing.length === 0) return;
    const isCore = entoClass.schema.name === coreSchemaName;
    if (isCore && property.name === geometryColumn.path) {
      this.writeRow(id, geometryColumn.path, geometryColumn.table, geometryColumn.column, "geometry");
      return;
    }
    const coreTable = coreTableOf(entoClass.fullName);
    const table = coreTable
      ? this.existingTable(coreTable, undefined)
      : this.openBranchTable(entoClass, missing.length);
    for (const column of missing) {
      const name =
        coreTable && table.columns.has(column.name.toLowerCase())
          ? column.name
          : this.findColumn(table, column, entoClass);
      this.writeRow(id, column.path, table.name, name, column.storage);
    }
  }

  /** The table for more columns of a class that has none of its own in the core. */
  private openBranchTable(entoClass: CatalogClass, columnCount: number): Table {
    const hasRoom = (table: Table) => table.columns.size + columnCount <= columnLimit;
    const isCore = entoClass.schema.name === coreSchemaName;
    let top = entoClass;
    for (const next of this.catalog.lineOf(entoClass)) {
      if ((next.schema.name === coreSchemaName) !== isCore || coreTableOf(next.fullName)) break;
      const table = this.opened.get(next.fullName)?.findLast(hasRoom);
      if (table) return table;
      if (!isCore) top = next;
    }
    const stem = `${top.schema.alias}_${top.name}`.replace(/^sqlite_/i, "x$&");
    for (let number = 1; ; number++) {
      const name = number === 1 ? stem : `${stem}_${number}`;
      const table = this.tables.get(name.toLowerCase()) ?? this.newTable(name, top);
      if (table && table.branch === top && hasRoom(table)) return this.open(entoClass, table);
    }
  }

  /** A new table of that name, unless the file has something else of the same name. */
  private newTable(name: string, branch: CatalogClass): Table | undefined {
    if (this.connection.readRow("SELECT 1 FROM sqlite_schema WHERE name=? COLLATE NOCASE", name)) return undefined;
    const table = { name, columns: new Map(["id", "entoclassid"].map(taken)), branch, isNew: true, newColumns: [] };
    this.tables.set(name.toLowerCase(), table);
    return table;
  }

  /** A table that the file has; a branch table serves the branch of the class that brings it in. */
  private existingTable(name: string, openedBy: CatalogClass | undefined): Table {
    let table = this.tables.get(name.toLowerCase());
    if (!table) {
      const rows = this.connection.readRows("SELECT name FROM pragma_table_info(?)", name);
      const columns = new Map(rows.map(([column]) => taken(String(column).toLowerCase())));
      const branch = openedBy && !coreTableOf(openedBy.fullName) ? this.topOf(openedBy) : undefined;
      table = { name, columns, branch, isNew: false, newColumns: [] };
      this.tables.set(name.toLowerCase(), table);
    }
    return table;
  }

  /** The top class of a domain class's branch. In the core, each class with columns begins one. */
  private topOf(entoClass: CatalogClass): CatalogClass {
    let top = entoClass;
    if (entoClass.schema.name !== coreSchemaName)
      for (const next of this.catalog.lineOf(entoClass)) if (next.schema.name !== coreSchemaName) top = next;
    return top;
  }

  private open(entoClass: CatalogClass, table: Table): Table {
    const count = this.addOpened(entoClass, table);
    this.openedNow.push({ entoClass, table });
    const hasClassId = table.columns.has("entoclassid");
    this.writeRow(
      this.idOf(entoClass),
      count === 1 ? "" : `.${count}`,
      table.name,
      "Id",
      hasClassId ? "classId" : "id",
    );
    return table;
  }

  private addOpened(entoClass: CatalogClass, table: Table): number {
    const tables = this.opened.get(entoClass.fullName) ?? [];
    this.opened.set(entoClass.fullName, tables);
    return tables.push(table);
  }

  private writeRow(classId: number, path: string, table: string, column: string, storage: string): void {
    this.connection.write("INSERT INTO ento_Map VALUES(?,?,?,?,?)", classId, path, table, column, storage);
  }

  /**
   * A column under the property's own name. Classes that have no instance in common share it if they keep the same
   * kind of value there; otherwise the class's name goes in front.
   */
  private findColumn(table: Table, { name, storage, isIndexed }: WantedColumn, entoClass: CatalogClass): string {
    for (let number = 0; ; number++) {
      const free = [name, `${entoClass.name}_${name}`][number] ?? `${entoClass.name}_${name}_${number}`;
      const column = table.columns.get(free.toLowerCase());
      if (!column) {
        table.columns.set(free.toLowerCase(), { storage, users: [entoClass] });
        table.newColumns.push({ name: free, type: sqlTypeOf(storage), ...(isIndexed && { isIndexed }) });
        return free;
      }
      const isApart = (user: CatalogClass) =>
        !this.catalog.derivesFrom(user, entoClass) && !this.catalog.derivesFrom(entoClass, user);
      if (column.storage === storage && column.users.every(isApart)) {
        column.users.push(entoClass);
        return free;
      }
    }
  }

  private addMissingRows(lastOldClassId: number): void {
    for (const { entoClass, table } of this.openedNow) {
      const rootTable = Array.from(this.catalog.lineOf(entoClass), (next) => this.opened.get(next.fullName)?.[0])
        .filter((first) => first !== undefined)
        .at(-1);
      if (!rootTable || rootTable === table) continue;
      this.connection.write(
        `INSERT OR IGNORE INTO ${quote(table.name)}(Id,EntoClassId) SELECT Id,EntoClassId FROM ${quote(rootTable.name)}
          WHERE EntoClassId IN (SELECT ClassId FROM ento_cache_ClassHierarchy WHERE BaseClassId=? AND ClassId<=?)`,
        this.idOf(entoClass),
        lastOldClassId,
      );
    }
  }

  private idOf(entoClass: CatalogClass): number {
    const id = this.classIds.get(entoClass.fullName.toLowerCase());
    if (id === undefined) throw new Error(`${entoClass.fullName} has no id`);
    return id;
  }

  private pathsOf(classId: number): Set<string> {
    let paths = this.paths.get(classId);
    if (!paths) {
      paths = new Set();
      this.paths.set(classId, paths);
    }
    return paths;
  }
}

/** A column that no other property may use. */
function taken(name: string): [string, Column] {
  return [name, { storage: undefined, users: [] }];
}
