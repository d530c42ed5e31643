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
  /** Notices schemas that others have imported into the file. */
  lookForNewSchemas(): void;
  /** Writes schemas as a blob for `SchemaView`. */
  readSchemaView?(selection: SchemaSelection): SchemaViewBlob;
}

/** Finds the schemas of the file, and of those attached to it, as they are from now on. */
export function schemaFinderOf(file: QueriedFile): SchemaFinder {
  file.lookForNewSchemas();
  return (space) => (space === "" || space === "main" ? file.schemas : file.schemasOf(space));
}
