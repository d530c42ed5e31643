import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ElementTreeDeleter } from "./ElementTreeDeleter.ts";

export interface DeleteElementTreeArgs {
  readonly varnix: VarnixDb;
  readonly txn?: EditTxn;
  readonly topElement: Id64String;
  readonly maxPasses?: number;
}

/**
 * Deletes an element with all below it: its children, its model, and so on. What others still use can take several
 * passes; what is in use from outside the tree stays, with all that it is a part of.
 */
export function deleteElementTree(txn: EditTxn, topElement: Id64String, maxPasses?: number): void;
export function deleteElementTree(varnix: VarnixDb, topElement: Id64String): void;
export function deleteElementTree(args: DeleteElementTreeArgs): void;
export function deleteElementTree(
  first: EditTxn | VarnixDb | DeleteElementTreeArgs,
  topElementId?: Id64String,
  passes?: number,
): void {
  const { varnix, txn, topElement, maxPasses = 5 } = toArgs(first, topElementId, passes);
  for (let pass = 1; ; pass++) {
    const deleter = new ElementTreeDeleter(txn ?? varnix.implicitTxn);
    deleter.deleteNormalElements(topElement);
    deleter.deleteSpecialElements(topElement);
    if (pass >= maxPasses || !varnix.elements.tryGetElement(topElement)) return;
  }
}

function toArgs(
  first: EditTxn | VarnixDb | DeleteElementTreeArgs,
  topElement = "",
  maxPasses?: number,
): DeleteElementTreeArgs {
  if (first instanceof EditTxn) return { varnix: first.varnix, txn: first, topElement, maxPasses };
  return "topElement" in first ? first : { varnix: first, topElement };
}
