import type { SaveChangesArgs, VarnixDb } from "#backend/db/VarnixDb.ts";
import { EditTxn } from "./EditTxn.ts";

type Work<T> = (txn: EditTxn) => T;

/**
 * Runs a piece of work in a transaction of its own. What it writes is saved when it is done, a promise when it
 * settles; when it fails, nothing of it stays.
 */
export function withEditTxn<T>(varnix: VarnixDb, work: Work<T>): T;
export function withEditTxn<T>(varnix: VarnixDb, args: string | SaveChangesArgs | undefined, work: Work<T>): T;
export function withEditTxn<T>(
  varnix: VarnixDb,
  argsOrWork: string | SaveChangesArgs | undefined | Work<T>,
  callback?: Work<T>,
): T {
  const work = typeof argsOrWork === "function" ? argsOrWork : callback;
  const args = typeof argsOrWork === "function" ? undefined : argsOrWork;
  if (!work) throw new Error("withEditTxn requires a callback");
  const txn = new EditTxn(varnix, "");
  txn.start();
  const save = <R>(result: R): R => {
    txn.end("save", args);
    return result;
  };
  const abandon = (error: unknown): never => {
    if (txn.isActive) txn.end("abandon");
    throw error;
  };
  try {
    const result = work(txn);
    // A save that fails ends the transaction too: the model has one at a time, and the caller has no way to end it.
    if (result instanceof Promise) return result.then(save).catch(abandon) as T;
    return save(result);
  } catch (error) {
    return abandon(error);
  }
}
