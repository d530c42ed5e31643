import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { AttachedFiles } from "./AttachedFiles.ts";
import { dropSchemas } from "./dropSchemas.ts";
import type { FileSchemas } from "./FileSchemas.ts";
import { importSchemas, type SchemaImport } from "./importSchemas.ts";
import { loadFileSchemas } from "./loadFileSchemas.ts";

/** An open file with its schemas and those of the files attached to it: what model files and others have in common. */
export class EntoFile {
  readonly connection: SqliteConnection;
  readonly attached: AttachedFiles;
  private loadedSchemas: FileSchemas | undefined;

  constructor(connection: SqliteConnection) {
    this.connection = connection;
    this.attached = new AttachedFiles(connection);
  }

  /** The schemas as they are now, loaded when first asked for: ask each time. */
  get schemas(): FileSchemas {
    this.loadedSchemas ??= loadFileSchemas(this.connection);
    return this.loadedSchemas;
  }

  /** Forgets what is known of the schemas: due when something else than this file's own operations changed them. */
  clearCache(): void {
    this.loadedSchemas = undefined;
    this.connection.clearStatements();
  }

  importSchemas(schemas: readonly SchemaProps[]): SchemaImport {
    const result = importSchemas(this.connection, schemas);
    this.clearCache();
    return result;
  }

  dropSchemas(names: readonly string[]): void {
    dropSchemas(this.connection, names);
    this.clearCache();
  }
}
