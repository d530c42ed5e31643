import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { throwIfCancelled } from "#backend/state/cancellation.ts";
import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { readChangesetFile } from "#native/VarnixNative.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { getHub } from "./getHub.ts";
import { findKeptChangeset } from "./keptChangesets.ts";
import { moveStashesBack } from "./stashFiles.ts";

type ReturnedChangeset = Omit<ChangesetFileProps, "index">;

/**
 * Gives back the changesets whose files the hub has lost, as far as this briefcase has them. A failure is only logged, unless
 * the hub can't be reached at all.
 */
export async function returnLostFiles({ varnixId, pathName }: BriefcaseDb): Promise<void> {
  const hub = getHub();
  try {
    for (const { id } of await hub.queryLostChangesets({ varnixId })) {
      const changeset = readKept(pathName, id);
      if (changeset) await hub.returnChangeset({ varnixId, changeset });
    }
  } catch (error) {
    throwIfCancelled();
    if (VarnixError.isError(error, VarnixHubStatus.NoAnswer)) throw error;
    Logger.logWarning(BackendLoggerCategory.BriefcaseManager, "The hub has got no lost changesets back", { error });
  }
}

/**
 * Lets a briefcase go on with a hub that lacks its last changeset, as when an older copy of the hub is put back. The
 * hub gets back what follows its own last changeset. When others have pushed in the meantime, the rest becomes local
 * transactions: the next push brings it. Returns the index of the briefcase's last changeset then.
 */
export async function rejoinHistory(briefcase: BriefcaseDb): Promise<number> {
  const { varnixId, pathName, nativeDb } = briefcase;
  const hub = getHub();
  const history = new Map((await hub.queryChangesets({ varnixId })).map(({ id, index }) => [id, index]));
  const lost: ReturnedChangeset[] = [];
  let { id } = briefcase.changeset;
  while (id !== "" && !history.has(id)) {
    const changeset = readKept(pathName, id);
    if (!changeset) throw lacksChangeset(briefcase);
    lost.unshift(changeset);
    id = changeset.parentId;
  }
  let index = history.get(id) ?? 0;
  while (lost.length > 0) {
    try {
      index = await hub.returnChangeset({ varnixId, changeset: lost[0] });
    } catch (error) {
      if (!VarnixError.isError(error, VarnixHubStatus.PullIsRequired)) throw error;
      break;
    }
    lost.shift();
  }
  if (lost.length === 0) return index;
  const paths = lost.map(({ pathname }) => pathname);
  nativeDb.changesets.recover(paths, index);
  briefcase.changeset = nativeDb.getCurrentChangeset();
  moveStashesBack(briefcase);
  briefcase.txns.rebaser.raise("onChangesRecovered");
  return index;
}

function lacksChangeset({ changeset, pathName }: BriefcaseDb): VarnixError {
  return new VarnixError(
    VarnixStatus.NotFound,
    `The hub lacks changeset ${changeset.index} of ${pathName}, as happens when an older copy of the hub is put back. Whoever has made the missing changesets gives them back by getting or sending changes: ask them to do that, and try again. If nobody has them, delete this copy, download the model again, and repeat the changes that are missing`,
  );
}

/** `undefined` for a changeset that isn't kept, or is damaged. */
function readKept(briefcasePath: string, id: string): ReturnedChangeset | undefined {
  const pathname = findKeptChangeset(briefcasePath, id);
  if (pathname === undefined) return undefined;
  try {
    const { parentId, changesType, description, briefcaseId, size, changes, ...content } = readChangesetFile(pathname);
    if (content.id !== id) return undefined;
    const props = { id, parentId, changesType, description, briefcaseId, size, uncompressedSize: changes.length };
    return { ...props, pathname, pushDate: "", userCreated: "" };
  } catch (error) {
    Logger.logException(BackendLoggerCategory.BriefcaseManager, error);
    return undefined;
  }
}
