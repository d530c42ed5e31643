import { ErrorFamily } from "./ErrorFamily.ts";

type WorkspaceErrorKey = "no-cloud-container" | "load-errors" | "no-resource";

/** Failures of workspaces and of the databases that they use. */
export const WorkspaceError: ErrorFamily<WorkspaceErrorKey> = new ErrorFamily("daxel-Workspace");
