import type { Id64String } from "#core/ids/Id64.ts";
import { idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

/** In bytes: a mesh of some 3,000 facets. */
const largeSize = 200_000;

/** Whether the stream of an element is large, or that of a part that it shows. */
export function isLargeElement(connection: SqliteConnection, id: Id64String): boolean {
  return (
    connection.readRow(
      `SELECT 1 FROM json_each(?) j CROSS JOIN fundo_Geometry s ON s.Id=j.value WHERE length(s.Stream)>${largeSize}`,
      `[${[idToInteger(id), ...findParts(connection, idToInteger(id))]}]`,
    ) !== undefined
  );
}

/** Returns the ids of the parts that an element shows; none for one that has much geometry of its own. */
export function findParts(connection: SqliteConnection, id: bigint): readonly bigint[] {
  const [stream] =
    connection.readRow(`SELECT Stream FROM fundo_Geometry WHERE Id=? AND length(Stream)<=${largeSize}`, id) ?? [];
  const text = stream instanceof Uint8Array ? Buffer.from(stream.buffer, stream.byteOffset, stream.length) : undefined;
  if (!text?.includes('"geomPart"')) return [];
  const parts = new Set(Array.from(text.toString("latin1").matchAll(/"part":"(0x[0-9a-f]+)"/g), ([, part]) => part));
  return Array.from(parts, idToInteger);
}
