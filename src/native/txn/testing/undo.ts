import { expect } from "vitest";
import type { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { readContent } from "./modelContent.ts";

/** Undoes the last transactions of a file, as many as wanted or as there are. */
export function undo({ txns }: QvfDb, count = 1): VarnixStatus {
  return txns.replayTxns(txns.findLast(count), true);
}

/** Redoes the transaction that was undone last. */
export function redo({ txns }: QvfDb): VarnixStatus {
  return txns.replayTxns(txns.findReversed(), false);
}

/** Returns what a file has without its local transactions. These are undone and redone, which must change nothing. */
export function readWithoutTxns(db: QvfDb): ReturnType<typeof readContent> {
  const { connection, txns } = db;
  const before = readContent(connection);
  const undone = txns.findAll();
  txns.replayTxns(undone, true);
  const content = readContent(connection);
  for (const _ of undone) redo(db);
  expect(readContent(connection)).toEqual(before);
  return content;
}
