import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { AttachedFiles } from "./AttachedFiles.ts";
import { dropSchemas } from "./dropSchemas.ts";
import type { FileSchemas } from "./FileSchemas.ts";
import { importSchemas, type SchemaImport } from "./importSchemas.ts";
import { loadFileSchemas } from "./loadFileSchemas.ts";
import { readSchemaView } from "./readSchemaView.ts";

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

  /** The schemas of an attached file; nothing for an alias that is not in use. */
  schemasOf(alias: string): FileSchemas | undefined {
    return this.attached.schemasOf(alias);
  }

  /** The schemas that are named, or all, as bytes for other processes; see `SchemaViewFragment`. */
  readSchemaView(schemaNames?: readonly string[]): { data: Uint8Array; schemaToken: string } {
    return readSchemaView(this.connection, this.schemas, schemaNames);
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
