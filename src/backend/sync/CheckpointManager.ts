import { existsSync, mkdirSync, rmSync, utimesSync } from "node:fs";
import { dirname, join } from "node:path";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { deleteDbFile } from "#backend/sqlite/deleteDbFile.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { type ProgressFunction, readChecksum } from "#backend/state/copyFile.ts";
import { hostState } from "#backend/state/hostState.ts";
import { BriefcaseIdValue } from "#common/element/BriefcaseIdValue.ts";
import type { ChangesetFileProps, ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { Logger } from "#core/logging/Logger.ts";
import { type NativeCloudContainer, renameDbFile, VarnixNative } from "#native/VarnixNative.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { bringToChangeset } from "./bringToChangeset.ts";
import { getHub } from "./getHub.ts";
import { deleteLeftovers } from "./hub/deleteLeftovers.ts";
import { V2CheckpointManager } from "./V2CheckpointManager.ts";

/** A model as it was after one changeset. */
export interface CheckpointProps {
  readonly varnixId: GuidString;
  readonly daxelId: GuidString;
  readonly changeset: ChangesetIdWithIndex;
  /** The token of the user who asks, when that isn't the one who runs this process. */
  readonly accessToken?: string;
  /** How long before the end of its token the access to the checkpoint is renewed. */
  readonly reattachSafetySeconds?: number;
}

export interface DownloadRequest {
  readonly checkpoint: CheckpointProps;
  /** Where the file goes. When one of `aliasFiles` is the checkpoint already, that one is put here. */
  localFile: string;
  readonly aliasFiles?: readonly string[];
  readonly onProgress?: ProgressFunction;
  /** Called with the changesets that follow the checkpoint which was found, before they are merged with it. */
  readonly onChangesets?: (changesets: readonly ChangesetFileProps[]) => void;
}

/** A checkpoint is made when this many changesets have come since the last one. */
const changesetsBetweenCheckpoints = 500;

/** Checkpoints that nobody has opened for so long are deleted from this computer. */
const unusedDays = 30;

/** The start of the names of checkpoints that are on their way to the hub. */
const uploadStart = "checkpoint-";

const { logInfo } = Logger;
const category = BackendLoggerCategory.Checkpoints;

/** The downloads under way, by the path of the file. */
const downloads = new Map<string, { readonly key: string; readonly promise: Promise<void> }>();

/** The models whose new checkpoint is being uploaded. */
const uploads = new Set<GuidString>();

/** Downloads models as they were after a changeset. */
export const CheckpointManager = {
  /** Raised before a checkpoint is transferred from a cloud container. */
  onDownloadV2: V2CheckpointManager.onDownloadV2,

  /** The key under which a checkpoint is open. */
  getKey: ({ varnixId, changeset }: CheckpointProps): string => `${varnixId}:${changeset.id}`,

  /** Makes `request.localFile` hold the checkpoint. A file there that is no earlier download is left alone. */
  async downloadCheckpoint(request: DownloadRequest): Promise<void> {
    const { checkpoint, aliasFiles = [] } = request;
    const found = [request.localFile, ...aliasFiles].find((path) =>
      CheckpointManager.verifyCheckpoint(checkpoint, path),
    );
    if (found !== undefined) request.localFile = found;
    else await downloadOnce(request);
  },

  verifyCheckpoint(checkpoint: CheckpointProps, fileName: string): boolean {
    return findOut(checkpoint, fileName) === "checkpoint";
  },

  /** Returns the complete properties of a checkpoint: of the latest changeset unless one is given. */
  async toCheckpointProps({
    varnixId,
    daxelId,
    changeset,
  }: Omit<CheckpointProps, "changeset"> & {
    readonly changeset?: Partial<ChangesetIdWithIndex>;
  }): Promise<CheckpointProps> {
    const hub = getHub();
    const { id, index } = changeset
      ? await hub.queryChangeset({ varnixId, changeset })
      : await hub.getLatestChangeset({ varnixId });
    return { varnixId, daxelId, changeset: { id, index } };
  },

  /** Throws when an open model isn't the one that was asked for. */
  validateCheckpointGuids({ varnixId }: CheckpointProps, db: VarnixDb): void {
    if (db.varnixId !== varnixId)
      throw new VarnixError(VarnixStatus.ValidationFailed, `${db.pathName} is not a checkpoint of model ${varnixId}`);
  },

  /**
   * Makes a checkpoint ready to be opened for reading: in its cloud container, as a file of the hub, or as a copy that is
   * brought to the changeset.
   */
  async attach(
    checkpoint: CheckpointProps,
  ): Promise<{ readonly dbName: string; readonly container?: NativeCloudContainer }> {
    const { varnixId, changeset, accessToken } = checkpoint;
    const hub = getHub();
    const inCloud = await hub.queryV2Checkpoint?.({ varnixId, changeset, accessToken });
    if (inCloud) return V2CheckpointManager.attach(checkpoint, inCloud);
    const own = hub.queryV2Checkpoint ? undefined : await hub.findCheckpointFile({ varnixId, changeset });
    if (own !== undefined) return { dbName: own };
    const folder = join(hostState.profileDir, "checkpoints");
    const localFile = join(folder, varnixId, `${changeset.id || "version0"}.qvf`);
    await CheckpointManager.downloadCheckpoint({ checkpoint, localFile });
    const now = new Date();
    utimesSync(localFile, now, now);
    // Each is as large as the model.
    for (const path of [join(folder, varnixId), folder]) deleteLeftovers(path, () => true, unusedDays);
    return { dbName: localFile };
  },

  /** Uploads a new checkpoint in the background when there are many changesets since the last one. */
  uploadIfDue({ varnixId, daxelId, changeset }: BriefcaseDb): void {
    if (uploads.has(varnixId)) return;
    uploads.add(varnixId);
    uploadIfDue({ varnixId, daxelId, changeset })
      .catch((error) =>
        Logger.logWarning(BackendLoggerCategory.Checkpoints, "The hub has got no new checkpoint", { error }),
      )
      .finally(() => uploads.delete(varnixId));
  },
} as const;

async function uploadIfDue(checkpoint: CheckpointProps): Promise<void> {
  const hub = getHub();
  const { varnixId, changeset } = checkpoint;
  const { index = 0 } = changeset;
  const last = (await hub.queryCheckpoints({ varnixId, range: { end: index } })).at(-1) ?? 0;
  if (index - last < changesetsBetweenCheckpoints) return;
  // A process may have ended during an upload.
  deleteLeftovers(hostState.profileDir, (name) => name.startsWith(uploadStart));
  const localFile = join(hostState.profileDir, `${uploadStart}${varnixId}-${index}.qvf`);
  try {
    await CheckpointManager.downloadCheckpoint({ checkpoint, localFile });
    await hub.uploadCheckpoint({ varnixId, changesetIndex: index, localFile });
  } finally {
    rmSync(localFile, { force: true });
  }
}

/**
 * Tells what lies at a path: the checkpoint, an earlier download of another version, nothing that is a model (such as half
 * a download), or another model file.
 */
function findOut(
  { varnixId, changeset }: CheckpointProps,
  fileName: string,
): "checkpoint" | "outdated" | "nothing" | "other" {
  if (!existsSync(fileName)) return "nothing";
  const db = new VarnixNative.QvfDb();
  try {
    db.openVarnix(fileName, OpenMode.Readonly);
    const isCheckpoint = db.ids.briefcaseId === BriefcaseIdValue.Unassigned && db.txns.store.isEmpty;
    if (!isCheckpoint || db.getVarnixId() !== varnixId) return "other";
    return db.getCurrentChangeset().id === changeset.id ? "checkpoint" : "outdated";
  } catch (error) {
    return isDamage(error) ? "nothing" : "other";
  } finally {
    db.closeFile();
  }
}

function isDamage(error: unknown): boolean {
  const { QO_SQLITE_NOTADB, QO_SQLITE_CORRUPT } = DbResult;
  // Damaged indexes and the like have numbers of their own, with the general one in the lowest byte.
  const general = CorvaneError.isError(error) && error.errorNumber < 0x10000 ? error.errorNumber & 0xff : 0;
  return general === QO_SQLITE_NOTADB || general === QO_SQLITE_CORRUPT;
}

/** Concurrent requests for the same version of a file share one download. Other versions wait for it. */
function downloadOnce(request: DownloadRequest): Promise<void> {
  const { localFile } = request;
  const key = CheckpointManager.getKey(request.checkpoint);
  const current = downloads.get(localFile);
  if (current?.key === key) return current.promise;
  const promise = (current?.promise ?? Promise.resolve()).catch(() => {}).then(() => download(request));
  const entry = { key, promise };
  downloads.set(localFile, entry);
  const forget = () => {
    if (downloads.get(localFile) === entry) downloads.delete(localFile);
  };
  promise.then(forget, forget);
  return promise;
}

async function download(request: DownloadRequest): Promise<void> {
  const { checkpoint, localFile, onProgress } = request;
  const before = findOut(checkpoint, localFile);
  // An earlier request may have put it there by now.
  if (before === "checkpoint") return;
  if (before === "other")
    throw new VarnixError(VarnixStatus.AlreadyOpen, `${localFile} is another model, which no download replaces`);
  const { varnixId, changeset } = checkpoint;
  mkdirSync(dirname(localFile), { recursive: true });
  const unfinished = `${localFile}.download`;
  // A process may have ended during a download.
  deleteDbFile(unfinished);
  const start = performance.now();
  logInfo(category, `Starting download of V2 checkpoint with id [${changeset.id}]`);
  try {
    const hub = getHub();
    const fetch = async () => {
      if (hub.queryV2Checkpoint) await V2CheckpointManager.performDownload(request, unfinished);
      else {
        const checksum = await hub.downloadCheckpoint({ varnixId, changeset, targetFile: unfinished, onProgress });
        // Opening the file would read only some of it.
        if (checksum !== undefined && (await readChecksum(unfinished)) !== checksum)
          throw new VarnixError(DbResult.QO_SQLITE_CORRUPT, `${unfinished} isn't what the hub has sent`);
      }
      return bringToChangeset(hub, { ...checkpoint, fileName: unfinished }, request.onChangesets);
    };
    const downloaded = await fetch().catch((error) => {
      if (!isDamage(error)) throw error;
      // The hub has checked what it sent: the disk may have lost something on the way.
      Logger.logWarning(category, "A downloaded model was damaged, and is downloaded again", { error });
      deleteDbFile(unfinished);
      return fetch();
    });
    renameDbFile(unfinished, localFile);
    const seconds = ((performance.now() - start) / 1000).toFixed(1);
    logInfo(category, `Downloaded V2 checkpoint with id [${changeset.id}] (${seconds} seconds)`);
    const found = { varnixId, changesetId: downloaded.id, daxelId: checkpoint.daxelId };
    if (downloaded.id === changeset.id) logInfo(category, "Downloaded v2 checkpoint.", found);
    else
      logInfo(category, "Downloaded previous v2 checkpoint because requested checkpoint not found.", {
        requestedChangesetId: changeset.id,
        ...found,
      });
  } finally {
    deleteDbFile(unfinished);
  }
}
