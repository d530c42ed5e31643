import { existsSync } from "node:fs";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { FileSchemas } from "./FileSchemas.ts";
import { loadFileSchemas } from "./loadFileSchemas.ts";

/** Other files that are open beside the main one. Queries reach their classes as "alias.Schema.Class". */
export class AttachedFiles {
  private readonly connection: SqliteConnection;
  private readonly schemas = new Map<string, FileSchemas>();

  constructor(connection: SqliteConnection) {
    this.connection = connection;
  }

  attach(path: string, alias: string): void {
    // SQLite would make a new file.
    if (!existsSync(path)) throw new CorvaneError(DbResult.QO_SQLITE_CANTOPEN, `There is no file ${path}`);
    this.connection.readRows("ATTACH DATABASE ? AS ?", path, alias);
    try {
      this.schemas.set(alias.toLowerCase(), loadFileSchemas(this.connection, alias));
    } catch (error) {
      this.connection.execute(`DETACH DATABASE ${quote(alias)}`);
      throw error;
    }
  }

  /** Statements on the file must be at rest, and no transaction may have touched it. */
  detach(alias: string): void {
    this.connection.clearStatements();
    this.connection.execute(`DETACH DATABASE ${quote(alias)}`);
    this.schemas.delete(alias.toLowerCase());
  }

  /** The schemas of an attached file; nothing for an alias that is not in use. */
  schemasOf(alias: string): FileSchemas | undefined {
    return this.schemas.get(alias.toLowerCase());
  }
}
