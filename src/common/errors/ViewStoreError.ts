import { ErrorFamily } from "./ErrorFamily.ts";

export type ViewStoreErrorKey =
  "no-owner" | "invalid-member" | "not-found" | "invalid-value" | "no-viewstore" | "not-unique";

/** Failures of view stores, which keep shared views outside of model files. */
export const ViewStoreError: ErrorFamily<ViewStoreErrorKey> = new ErrorFamily("daxel-ViewStore");
