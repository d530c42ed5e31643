import type { FileSchemas } from "#native/schema/FileSchemas.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { SchemaFinder } from "./SelectTranslator.ts";

/** The schemas of a file as one blob, and the text that changes with them. */
export interface SchemaViewBlob {
  readonly data: Uint8Array;
  readonly schemaToken: string;
}

/** An open file as queries need it. */
export interface QueriedFile {
  readonly isOpen: boolean;
  readonly connection: SqliteConnection;
  /** The schemas as they are now. */
  readonly schemas: FileSchemas;
  /** Those of a file that is attached under an alias. */
  schemasOf(alias: string): FileSchemas | undefined;
  /** Writes the blob of the schemas that are named, or of all. */
  readSchemaView?(schemaNames: readonly string[] | undefined): SchemaViewBlob;
}

export function schemaFinderOf(file: QueriedFile): SchemaFinder {
  return (space) => (space === "" || space === "main" ? file.schemas : file.schemasOf(space));
}
