import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { FileProperties } from "./FileProperties.ts";

/** The file property that names the container through which the briefcases of a model share their schemas. */
export const schemaSyncProperty = { namespace: "qvf_SchemaSync", name: "Container" } as const;

export function isSchemaSyncEnabled(connection: SqliteConnection): boolean {
  return new FileProperties(connection).queryString(schemaSyncProperty) !== undefined;
}
