import type { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { QvfDb } from "#native/QvfDb.ts";

/** Undoes the last transactions of a file, as many as wanted or as there are. */
export function undo({ txns }: QvfDb, count = 1): VarnixStatus {
  return txns.replayTxns(txns.findLast(count), true);
}

/** Redoes the transaction that was undone last. */
export function redo({ txns }: QvfDb): VarnixStatus {
  return txns.replayTxns(txns.findReversed(), false);
}
