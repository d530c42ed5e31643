import type { DaxelError } from "#core/errors/DaxelError.ts";
import { ErrorFamily } from "./ErrorFamily.ts";

export type EditTxnErrorKey =
  "already-active" | "unsaved-changes" | "not-active" | "wrong-varnix" | "implicit-txn-write-disallowed";

const family = new ErrorFamily<EditTxnErrorKey>("daxel-EditTxn");

/** Refusals of transactions. Each names the model by its key. */
export const EditTxnError = {
  create: (key: EditTxnErrorKey, message: string, varnixKey: string, description?: string): DaxelError =>
    family.create(key, { message, varnixKey, ...(description !== undefined && { description }) }),

  /** `description` is that of the other transaction that is in the way. */
  throwError(key: EditTxnErrorKey, message: string, varnixKey: string, description?: string): never {
    throw EditTxnError.create(key, message, varnixKey, description);
  },

  isError: (error: unknown, key?: EditTxnErrorKey): boolean => family.isError(error, key),
} as const;
