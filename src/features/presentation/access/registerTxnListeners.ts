import type { BriefcaseTxns } from "#frontend/connection/BriefcaseTxns.ts";

/**
 * Calls `onChanged` after each change of a model that has been saved, undone, redone or brought in from others.
 * Returns a function that ends that.
 */
export function registerTxnListeners(
  txns: Pick<BriefcaseTxns, "onCommit" | "onCommitted" | "onChangesApplied">,
  onChanged: () => void,
): () => void {
  let isPending = false;
  const removers = [
    txns.onCommit.addListener(() => {
      isPending = true;
    }),
    txns.onCommitted.addListener(() => {
      if (!isPending) return;
      isPending = false;
      onChanged();
    }),
    txns.onChangesApplied.addListener(() => onChanged()),
  ];
  return () => {
    for (const remove of removers) remove();
  };
}
