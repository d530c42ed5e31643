import type { FileSchemas } from "#native/schema/FileSchemas.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { SchemaSelection } from "#schema/view/SchemaSelection.ts";
import type { SchemaViewBlob } from "#schema/view/SchemaViewBlob.ts";
import type { SchemaFinder } from "./SelectTranslator.ts";

/** Where other threads can read what is saved of a file, and of those that are attached to it. */
export interface SavedFile {
  readonly path: string;
  /** Paths by alias. */
  readonly attached: ReadonlyMap<string, string>;
}

/** An open file as queries need it. */
export interface QueriedFile {
  readonly isOpen: boolean;
  readonly connection: SqliteConnection;
  /** The schemas as they are now. */
  readonly schemas: FileSchemas;
  /** Returns the schemas of a file that is attached under an alias. */
  schemasOf(alias: string): FileSchemas | undefined;
  /** Notices schemas that others have imported into the file. */
  lookForNewSchemas(): void;
  /** `undefined` for files that only their own connection reads. */
  readonly savedFile?: SavedFile | undefined;
  /** Writes schemas as a blob for `SchemaView`. */
  readSchemaView?(selection: SchemaSelection): SchemaViewBlob;
}

/** Finds the schemas of the file, and of those attached to it, as they are from now on. */
export function schemaFinderOf(file: QueriedFile): SchemaFinder {
  file.lookForNewSchemas();
  return (space) => (space === "" || space === "main" ? file.schemas : file.schemasOf(space));
}
