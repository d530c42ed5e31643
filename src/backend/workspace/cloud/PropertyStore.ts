/*
 * Stores JSON values under text names in one SQLite table, and gives users access to it through a
 * container. `PropertyDb` does the work on an open database, while `CloudAccess` ties it to a
 * fixed database name and takes its turns, connection and locking from `DbAccess`.
 */
import { SQLiteDb } from "#backend/sqlite/SQLiteDb.ts";
import type { Setting } from "#common/host/Setting.ts";
import type { ContainerProps } from "./CloudSqlite.ts";
import { type CreateContainerArgs, DbAccess } from "./DbAccess.ts";

/**
 * Existing containers hold their database under this name; with another one, `CloudAccess` would
 * look for a database that they don't have.
 */
const defaultDbName = "PropertyDb";

/** Named values that users share. */
class PropertyDb extends SQLiteDb {
  /**
   * `DbAccess` builds its reader and write locker from this list, so a method that isn't named
   * here can't be called through them.
   */
  static readonly operations = [
    "getProperty",
    "queryPropertyNames",
    "saveProperties",
    "deleteProperties",
  ] as const satisfies readonly (keyof PropertyDb)[];

  static createNewDb(path: string): void {
    const db = new PropertyDb();
    db.createDb(path);
    // The primary key makes `REPLACE` overwrite the row of a name instead of adding a second one.
    db.createTable({ tableName: "properties", columns: "name TEXT NOT NULL PRIMARY KEY,value TEXT NOT NULL" });
    db.closeDb(true);
  }

  /** `undefined` when there is no such property. */
  getProperty(name: string): Setting | undefined {
    return this.withPreparedSqliteStatement("SELECT value FROM properties WHERE name=?", (statement) => {
      statement.bindString(1, name);
      // A stored JSON `null` comes back as `null`, which tells it apart from a missing name.
      return statement.nextRow() ? (JSON.parse(statement.getValueString(0)) as Setting) : undefined;
    });
  }

  /** The names that begin with a text, in order. */
  queryPropertyNames(prefix = ""): string[] {
    // Unlike `LIKE`, this takes `%` and `_` literally and heeds case: "ui/" finds "ui/a" but not
    // "UI/a".
    return this.withPreparedSqliteStatement(
      "SELECT name FROM properties WHERE substr(name,1,length(?1))=?1 ORDER BY name",
      (statement) => {
        statement.bindString(1, prefix);
        const names: string[] = [];
        while (statement.nextRow()) names.push(statement.getValueString(0));
        return names;
      },
    );
  }

  /** Sets properties, by their names, all of them or none. */
  saveProperties(properties: Readonly<Record<string, Setting>>): void {
    this.withSavePoint("saveProperties", () => {
      for (const [name, value] of Object.entries(properties))
        this.withPreparedSqliteStatement("REPLACE INTO properties VALUES(?,?)", (statement) => {
          statement.bindValues([name, JSON.stringify(value)]);
          statement.stepForWrite();
        });
    });
  }

  /** Names that aren't there are no error. */
  deleteProperties(names: readonly string[]): void {
    // A name given twice matches no row the second time, which SQLite accepts.
    for (const name of names)
      this.withPreparedSqliteStatement("DELETE FROM properties WHERE name=?", (statement) => {
        statement.bindString(1, name);
        statement.stepForWrite();
      });
  }
}

/** The properties in one container. */
class CloudAccess extends DbAccess<PropertyDb> {
  constructor(props: ContainerProps) {
    super({ dbType: PropertyDb, props, dbName: defaultDbName });
  }

  /** Makes a container with no properties yet. */
  static createNewContainer({ scope, metadata }: CreateContainerArgs): Promise<ContainerProps> {
    // The type comes after the spread, so it wins over a `containerType` from the caller.
    const typed = { ...metadata, containerType: "property-store" };
    return DbAccess._createNewContainer({ scope, metadata: typed, dbType: PropertyDb, dbName: defaultDbName });
  }
}

export const PropertyStore = { PropertyDb, defaultDbName, CloudAccess } as const;
