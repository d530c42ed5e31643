import { LogCategory } from "#common/host/LogCategory.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { closeConnection } from "./closeConnection.ts";
import { downloadAndOpenOnce, type OpenHandle, type OpenRequest } from "./downloadAndOpenOnce.ts";

interface InFlightOpen {
  readonly request: OpenRequest;
  /** What the callers get. */
  readonly started: Promise<OpenHandle>;
  /** Settles with the connection, and never fails. */
  readonly finished: Promise<void>;
}

/** Keyed by model id. */
const inFlightOpens = new Map<string, InFlightOpen>();

/**
 * Opens a shared model in place of the one that is open. One that is still being opened is cancelled or closed first, so
 * that none keeps its local copy to itself. Equal requests for a model share one attempt.
 */
export function downloadAndOpenBriefcase(request: OpenRequest): Promise<OpenHandle> {
  const { varnixId } = request;
  const before = inFlightOpens.get(varnixId);
  if (before && canShare(before.request, request)) return before.started;
  const others = [...inFlightOpens.values()].filter((entry) => entry.request.varnixId !== varnixId);
  const start = async () => {
    await before?.finished;
    for (const other of others) await supersede(other);
    return downloadAndOpenOnce(request);
  };
  const started = start();
  const finished = started.then(({ downloadOpenPromise }) => downloadOpenPromise).then(ignore, ignore);
  const entry = { request, started, finished };
  inFlightOpens.set(varnixId, entry);
  void finished.then(() => {
    if (inFlightOpens.get(varnixId) === entry) inFlightOpens.delete(varnixId);
  });
  return started;
}

function ignore(): void {}

/** Progress goes only to who has started a download. */
function canShare(before: OpenRequest, after: OpenRequest): boolean {
  const [a = {}, b = {}] = [before.openFileProps, after.openFileProps];
  return (
    before.daxelId === after.daxelId &&
    before.upgradeSchemas === after.upgradeSchemas &&
    a.key === b.key &&
    Boolean(a.readonly) === Boolean(b.readonly) &&
    Boolean(a.watchForChanges) === Boolean(b.watchForChanges) &&
    Boolean(before.reuseIfOpen) === Boolean(after.reuseIfOpen) &&
    !after.downloadProps?.progressCallback
  );
}

async function supersede({ request: { varnixId }, started }: InFlightOpen): Promise<void> {
  const handle = await started.catch(ignore);
  if (!handle) return;
  Logger.logInfo(LogCategory.Frontend, "downloadAndOpenBriefcase: superseding an in-flight open", { varnixId });
  if (await handle.requestCancel()) return;
  const connection = await handle.downloadOpenPromise.catch(ignore);
  if (!connection?.isOpen) return;
  await closeConnection("changingVarnix");
  if (connection.isOpen) {
    const reason = "was not closed, so it would keep its briefcase locked.";
    throw new VarnixError(VarnixStatus.AlreadyOpen, `Varnix ${varnixId} ${reason}`);
  }
}
