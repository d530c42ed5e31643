import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";

const reserved = new Set(["main", "schema_sync_db", "entochange", "temp"]);

/** Refuses names under which the system itself has files open. */
export function checkAttachAlias(alias: string): void {
  if (reserved.has(alias.toLowerCase()))
    throw new VarnixError(DbResult.QO_SQLITE_ERROR, "Reserved tablespace name cannot be used");
}
