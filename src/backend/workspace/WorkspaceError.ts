import { DaxelError } from "#core/errors/DaxelError.ts";

export type WorkspaceErrorKey = "no-cloud-container" | "load-errors" | "no-resource";

/** Failures of workspaces and of the databases that they use. */
export const WorkspaceError = {
  scope: "daxel-Workspace",
  /** What stands beside the message goes to the log. */
  throwError(
    key: WorkspaceErrorKey,
    { message, ...metadata }: { readonly message: string; readonly [x: string]: unknown },
  ): never {
    DaxelError.throwError({ daxelErrorId: { scope: WorkspaceError.scope, key }, message, metadata });
  },
  isError: (error: unknown, key?: WorkspaceErrorKey): boolean => DaxelError.isError(error, WorkspaceError.scope, key),
} as const;
