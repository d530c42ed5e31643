import { pathToFileURL } from "node:url";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { FileSchemas } from "./FileSchemas.ts";
import { loadFileSchemas } from "./loadFileSchemas.ts";

/** Other files that are read in addition to the main one. Queries reach their classes as "alias.Schema.Class". */
export class AttachedFiles {
  private readonly connection: SqliteConnection;
  /** Keyed by alias, as it was given. */
  readonly paths = new Map<string, string>();
  private readonly schemas = new Map<string, FileSchemas>();

  constructor(connection: SqliteConnection) {
    this.connection = connection;
  }

  attach(path: string, alias: string): void {
    const url = pathToFileURL(path);
    // Otherwise, each transaction of the main file would lock this one too, and wait for its writers.
    url.search = "?mode=ro";
    this.connection.endSharedReads();
    this.connection.readRows("ATTACH DATABASE ? AS ?", url.href, alias);
    try {
      this.schemas.set(alias.toLowerCase(), loadFileSchemas(this.connection, alias));
      this.paths.set(alias, path);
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
    for (const known of this.paths.keys()) if (known.toLowerCase() === alias.toLowerCase()) this.paths.delete(known);
  }

  /** The schemas of an attached file; `undefined` for an alias that is not in use. */
  schemasOf(alias: string): FileSchemas | undefined {
    return this.schemas.get(alias.toLowerCase());
  }
}
