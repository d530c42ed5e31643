import type { VarnixDb } from "./VarnixDb.ts";

/** The way to the page that has a model open. The host sets `notifyTxns` while there is one. */
export const frontendLink: {
  notifyTxns?: (varnix: VarnixDb, methodName: string, ...args: unknown[]) => void;
} = {};
