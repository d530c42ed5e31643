import { ChangesetCursor } from "./ChangesetCursor.ts";

/** Copies the changes of some tables. `onRow` is called for each row before, and may change its bytes. */
export function selectTables(
  changeset: Uint8Array,
  isWanted: (tableName: string) => boolean,
  onRow?: (cursor: ChangesetCursor) => void,
): Uint8Array {
  const cursor = new ChangesetCursor(changeset);
  const runs: Uint8Array[] = [];
  let { table } = cursor;
  let runStart = 0;
  const endRun = (end: number) => {
    if (end > runStart && isWanted(table.name)) runs.push(cursor.bytes.subarray(runStart, end));
  };
  while (cursor.next()) {
    if (cursor.table !== table) {
      const tableStart = cursor.start - cursor.table.header.length;
      endRun(tableStart);
      table = cursor.table;
      runStart = tableStart;
    }
    onRow?.(cursor);
  }
  endRun(cursor.end);
  return Buffer.concat(runs);
}
