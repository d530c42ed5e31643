/*
 * Copies a changeset and rewrites it in one pass, so that inserts become deletes and the reverse,
 * while updates exchange their old and new values.
 */
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { ChangesetCursor, ValueType } from "./ChangesetCursor.ts";

/** The changeset that takes another one back. */
export function invertChangeset(changeset: Uint8Array): Uint8Array {
  const cursor = new ChangesetCursor(changeset);
  const { bytes } = cursor;
  // Inverting moves values but adds none.
  const inverted = Buffer.from(bytes);
  while (cursor.next()) {
    const { start, opcode, oldAt, newAt, table } = cursor;
    if (opcode !== DbOpcode.Update) {
      inverted[start] = opcode === DbOpcode.Insert ? DbOpcode.Delete : DbOpcode.Insert;
      continue;
    }
    // Key values stay in the old record, as they find the row. With Id 1 and Size from 9 to 5, old
    // (1, 9) and new (none, 5) become old (1, 5) and new (none, 9).
    let at = start + 2;
    for (let column = 0; column < table.columnCount; column++) {
      const from = table.keyFlags[column] === 0 ? newAt : oldAt;
      at += bytes.copy(inverted, at, from[column], from[column + 1]);
    }
    for (let column = 0; column < table.columnCount; column++) {
      if (table.keyFlags[column] === 0) at += bytes.copy(inverted, at, oldAt[column], oldAt[column + 1]);
      else inverted[at++] = ValueType.None;
    }
  }
  return inverted;
}
