import { ErrorFamily } from "./ErrorFamily.ts";

export type ViewStoreErrorKey =
  "no-owner" | "invalid-member" | "not-found" | "invalid-value" | "no-viewstore" | "not-unique";

/** Failures around views that people share outside of a model file. */
export const ViewStoreError: ErrorFamily<ViewStoreErrorKey> = new ErrorFamily("daxel-ViewStore");
