import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import type { SchemaSelection } from "#schema/view/SchemaSelection.ts";
import type { SchemaViewBlob } from "#schema/view/SchemaViewBlob.ts";
import { AttachedFiles } from "./AttachedFiles.ts";
import { dropSchemas } from "./dropSchemas.ts";
import type { FileSchemas } from "./FileSchemas.ts";
import { importSchemas, type SchemaImport } from "./importSchemas.ts";
import { loadFileSchemas, readSchemaToken } from "./loadFileSchemas.ts";
import { readSchemaView } from "./readSchemaView.ts";

/** An open file with its schemas and those of the files attached to it: what model files and others have in common. */
export class EntoFile {
  readonly connection: SqliteConnection;
  readonly attached: AttachedFiles;
  private loadedSchemas: FileSchemas | undefined;
  private wholeView: SchemaViewBlob | undefined;
  private foreignChanges = 0n;

  constructor(connection: SqliteConnection) {
    this.connection = connection;
    this.attached = new AttachedFiles(connection);
  }

  /** The schemas as they are now, loaded when first asked for: ask each time. */
  get schemas(): FileSchemas {
    this.loadedSchemas ??= loadFileSchemas(this.connection);
    return this.loadedSchemas;
  }

  /** The schemas of an attached file; `undefined` for an alias that is not in use. */
  schemasOf(alias: string): FileSchemas | undefined {
    return this.attached.schemasOf(alias);
  }

  /** Schemas as a blob for `SchemaView`, which other processes read them with. */
  readSchemaView(selection: SchemaSelection): SchemaViewBlob {
    if (selection.wanted !== "all" || selection.known.length > 0)
      return readSchemaView(this.connection, this.schemas, selection);
    // Every page that opens the model asks for this one.
    this.wholeView ??= readSchemaView(this.connection, this.schemas, selection);
    return this.wholeView;
  }

  /** Notices schemas that others have imported into the file. */
  lookForNewSchemas(): void {
    const { foreignChanges } = this.connection;
    if (foreignChanges === this.foreignChanges) return;
    this.foreignChanges = foreignChanges;
    if (this.loadedSchemas && this.loadedSchemas.token !== readSchemaToken(this.connection)) this.clearCache();
  }

  /**
   * Forgets what is known of the schemas. Call this when something else than this file's own operations has changed
   * them.
   */
  clearCache(): void {
    this.loadedSchemas = undefined;
    this.wholeView = undefined;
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
