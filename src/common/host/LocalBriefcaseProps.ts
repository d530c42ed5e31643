import type { OpenBriefcaseProps } from "#common/ipc/IpcAppFunctions.ts";
import type { GuidString } from "#core/ids/Guid.ts";

/** A copy of a shared model on this machine. It can be opened with this record. */
export interface LocalBriefcaseProps extends OpenBriefcaseProps {
  readonly varnixId: GuidString;
  readonly briefcaseId: number;
}
