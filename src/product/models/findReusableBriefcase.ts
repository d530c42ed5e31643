/*
 * Decides whether the model on screen can serve a request to open one, which spares
 * `downloadAndOpenOnce` the download. The checks narrow down from no open connection to one with
 * the right id that is a briefcase and may be reused. Whoever fails one of these gets undefined,
 * and the caller goes on to download. Only after them is the way it is open compared, and a
 * mismatch there throws. Nothing is closed here.
 */
import { LogCategory } from "#common/host/LogCategory.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import type { OpenRequest } from "./downloadAndOpenOnce.ts";

const prefix = "downloadAndOpenBriefcase:";

/** Returns the open model if it is the one that is asked for. Throws when it is, but open in another way. */
export function findReusableBriefcase({
  varnixId,
  openFileProps,
  reuseIfOpen,
}: Pick<OpenRequest, "varnixId" | "openFileProps" | "reuseIfOpen">): BriefcaseConnection | undefined {
  const connection = UiFramework.getVarnixConnection();
  if (!connection?.isOpen) return undefined;
  if (connection.varnixId !== varnixId) {
    const details = { varnixId, openVarnixId: connection.varnixId };
    Logger.logInfo(LogCategory.Frontend, `${prefix} a different Varnix is open, and is closed first`, details);
    return undefined;
  }
  if (!(connection instanceof BriefcaseConnection)) return undefined;
  // Leaving out `reuseIfOpen` counts as a no. `openSharedModel` passes false for a read-only
  // connection, so that it is opened anew.
  if (!reuseIfOpen) {
    const advice = "pass 'reuseIfOpen' to reuse it, or close it first.";
    Logger.logWarning(LogCategory.Frontend, `${prefix} Varnix is already open; ${advice}`, { varnixId });
    return undefined;
  }
  const conflict = describeReuseConflict(connection, openFileProps);
  if (conflict) throw new VarnixError(VarnixStatus.AlreadyOpen, `Varnix ${varnixId} ${conflict}. Close it first.`);
  Logger.logInfo(LogCategory.Frontend, `${prefix} reusing the open briefcase`, { varnixId });
  return connection;
}

function describeReuseConflict(
  { key, isReadonly }: Pick<BriefcaseConnection, "key" | "isReadonly">,
  wanted: OpenRequest["openFileProps"] = {},
): string | undefined {
  if (wanted.watchForChanges) return "is already open and cannot be reused to watch it for changes";
  // A request without a key accepts the connection under whatever key it has.
  if (wanted.key !== undefined && wanted.key !== key) return "is already open under a different key";
  const describe = (readonly: boolean) => (readonly ? "read-only" : "read-write");
  // Leaving out `readonly` asks for read-write: a read-only connection then conflicts even when
  // there are no `openFileProps`.
  const [state, wish] = [describe(isReadonly), describe(wanted.readonly === true)];
  return state === wish ? undefined : `is already open ${state} and cannot be reused to open it ${wish}`;
}
