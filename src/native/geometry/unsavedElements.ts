import type { Id64String } from "#core/ids/Id64.ts";
import { idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection, SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import { findParts } from "./isLargeElement.ts";
import { readPlacementRow, readStream } from "./walkElement.ts";

/** An element or part as the connection that writes sees it. Other connections, in threads, see what is saved. */
export interface UnsavedElement {
  /** See `readPlacementRow`. */
  readonly placement: SqliteRow | undefined;
  readonly stream: Uint8Array | undefined;
}

export type UnsavedElements = ReadonlyMap<bigint, UnsavedElement>;

/** Reads those of some elements, and of the parts that they show, that the running transaction has changed. */
export function readUnsavedElements(connection: SqliteConnection, ids: readonly Id64String[]): UnsavedElements {
  const unsaved = new Map<bigint, UnsavedElement>();
  if (!connection.isInTransaction) return unsaved;
  const since = connection.transactionStart / 1000;
  const pending = new Set(ids.map(idToInteger));
  for (const id of pending) {
    for (const part of findParts(connection, id)) pending.add(part);
    const isChanged = connection.readRow(
      "SELECT 1 FROM fundo_Element WHERE Id=? AND LastMod>=julianday(?,'unixepoch')",
      id,
      since,
    );
    if (isChanged) unsaved.set(id, { placement: readPlacementRow(connection, id), stream: readStream(connection, id) });
  }
  return unsaved;
}
