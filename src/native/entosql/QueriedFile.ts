import type { FileSchemas } from "#native/schema/FileSchemas.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { SchemaSelection } from "#schema/view/SchemaSelection.ts";
import type { SchemaViewBlob } from "#schema/view/SchemaViewBlob.ts";
import type { SchemaFinder } from "./SelectTranslator.ts";

/** An open file as queries need it. */
export interface QueriedFile {
  readonly isOpen: boolean;
  readonly connection: SqliteConnection;
  /** The schemas as they are now. */
  readonly schemas: FileSchemas;
  /** Those of a file that is attached under an alias. */
  schemasOf(alias: string): FileSchemas | undefined;
  /** Writes schemas as a blob for `SchemaView`. */
  readSchemaView?(selection: SchemaSelection): SchemaViewBlob;
}

export function schemaFinderOf(file: QueriedFile): SchemaFinder {
  return (space) => (space === "" || space === "main" ? file.schemas : file.schemasOf(space));
}
