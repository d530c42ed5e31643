import type { Id64String } from "#core/ids/Id64.ts";
import { idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection, SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import { findParts } from "./isLargeElement.ts";
import { readPlacementRow, readStream } from "./walkElement.ts";

/** An element or part as the connection that writes sees it. Other connections, in threads, see what is saved. */
export interface UnsavedElement {
  /** See `readPlacementRow`. */
  readonly placement: SqliteRow | undefined;
  readonly stream: UnsavedStream | undefined;
}

/** Threads share the bytes: to copy those of a large mesh takes longer than to snap to it. */
export interface UnsavedStream {
  /** When the element was changed last: its `LastMod`. */
  readonly changed: number;
  readonly bytes: Uint8Array;
}

export type UnsavedElements = ReadonlyMap<bigint, UnsavedElement>;

/** Reads elements that the running transaction has changed. Keeps their streams until they change again or are saved. */
export class UnsavedElementReader {
  private readonly streams = new Map<bigint, UnsavedStream>();

  /** Returns those of some elements, and of the parts that they show, that have changed. */
  read(connection: SqliteConnection, ids: readonly Id64String[]): UnsavedElements {
    const { streams } = this;
    const unsaved = new Map<bigint, UnsavedElement>();
    if (!connection.isInTransaction) {
      streams.clear();
      return unsaved;
    }
    const since = connection.transactionStart / 1000;
    const pending = new Set(ids.map(idToInteger));
    for (const id of pending) {
      for (const part of findParts(connection, id)) pending.add(part);
      const row = connection.readRow(
        "SELECT LastMod FROM fundo_Element WHERE Id=? AND LastMod>=julianday(?,'unixepoch')",
        id,
        since,
      );
      if (row)
        unsaved.set(id, {
          placement: readPlacementRow(connection, id),
          stream: this.readStream(connection, id, Number(row[0])),
        });
    }
    return unsaved;
  }

  private readStream(connection: SqliteConnection, id: bigint, changed: number): UnsavedStream | undefined {
    const known = this.streams.get(id);
    if (known?.changed === changed) return known;
    const stored = readStream(connection, id);
    if (!stored) return undefined;
    const bytes = new Uint8Array(new SharedArrayBuffer(stored.length));
    bytes.set(stored);
    const stream = { changed, bytes };
    this.streams.set(id, stream);
    return stream;
  }
}
