import type { ChangesetIdWithIndex } from "./ChangesetProps.ts";

/** Names an open model in calls to the backend. */
export interface VarnixRpcProps {
  /** The key that the backend opened the model under. */
  readonly key: string;
  /** The project that the model belongs to. */
  readonly daxelId?: string;
  readonly varnixId?: string;
  readonly changeset?: ChangesetIdWithIndex;
}

/** Whether a parameter of a call is a model token: one that names the model and its project. */
export function isModelToken(value: unknown): value is VarnixRpcProps {
  return (
    typeof value === "object" && value !== null && Object.hasOwn(value, "varnixId") && Object.hasOwn(value, "daxelId")
  );
}
