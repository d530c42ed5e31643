import { VarnixDb } from "#backend/db/VarnixDb.ts";
import { hostState } from "#backend/state/hostState.ts";
import { RpcTrace } from "#backend/state/RpcTrace.ts";
import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import type { VarnixConnectionProps } from "#common/element/Varnix.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { RpcPendingResponse } from "#common/rpc/RpcControlResponse.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { BriefcaseDb } from "./BriefcaseDb.ts";
import { BriefcaseManager } from "./BriefcaseManager.ts";
import { CheckpointManager } from "./CheckpointManager.ts";
import { SnapshotDb } from "./SnapshotDb.ts";

/** How an opened model follows its history. */
export const SyncMode = {
  /** It stays at one changeset, and is only read. */
  FixedVersion: 1,
  /** It is written to, and follows others. */
  PullAndPush: 2,
  /** It is only read, and follows others. */
  PullOnly: 3,
} as const;
export type SyncMode = (typeof SyncMode)[keyof typeof SyncMode];

export interface OpenSharedModelArgs {
  /** The model, and the changeset where that matters: the latest unless given. */
  readonly tokenProps: Pick<VarnixRpcProps, "daxelId" | "varnixId"> & {
    readonly changeset?: Partial<ChangesetIdWithIndex>;
  };
  readonly syncMode: SyncMode;
}

/** How long a request waits for a model to open, in milliseconds, before the page has to ask again. */
const defaultTimeout = 1000;

/** The models that are being opened. */
const opens = new Map<string, Promise<VarnixDb>>();

/** Opens shared models by their ids. */
export const RpcBriefcaseUtility = {
  /** Finds the open model that a request of a user is about. Throws the response that the RPC layer sends as "not found". */
  async findOpenVarnix(accessToken: string, { key }: Pick<VarnixRpcProps, "key">): Promise<VarnixDb> {
    const db = VarnixDb.findByKey(key);
    await db.refreshContainerForRpc(accessToken);
    return db;
  },

  /** Downloads a model where needed and opens it. Concurrent calls for the same model and changeset share one result. */
  openBriefcase(args: OpenSharedModelArgs): Promise<VarnixDb> {
    const { varnixId, changeset } = args.tokenProps;
    const key = [varnixId, changeset?.id, changeset?.index, args.syncMode].join(":");
    let open = opens.get(key);
    if (!open) {
      open = downloadAndOpen(args).finally(() => opens.delete(key));
      opens.set(key, open);
    }
    return open;
  },

  /** Throws `RpcPendingResponse` after `timeout` milliseconds. The next call joins the operation under way. */
  async openWithTimeout(args: OpenSharedModelArgs, timeout = defaultTimeout): Promise<VarnixConnectionProps> {
    const { varnixId } = args.tokenProps;
    if (varnixId !== undefined) await hostState.tileStorage?.initialize(varnixId);
    const { promise: timeUp, reject } = Promise.withResolvers<never>();
    const timer = setTimeout(reject, timeout, new RpcPendingResponse("The model is being downloaded"));
    try {
      return (await Promise.race([RpcBriefcaseUtility.openBriefcase(args), timeUp])).getConnectionProps();
    } finally {
      clearTimeout(timer);
    }
  },
} as const;

async function downloadAndOpen({ tokenProps, syncMode }: OpenSharedModelArgs): Promise<VarnixDb> {
  const { varnixId, daxelId = "", changeset } = tokenProps;
  if (varnixId === undefined) throw new VarnixError(VarnixStatus.BadArg, "A shared model is opened by its id");
  if (syncMode === SyncMode.FixedVersion) {
    const checkpoint = await CheckpointManager.toCheckpointProps({ varnixId, daxelId, changeset });
    const open = VarnixDb.tryFindByKey(CheckpointManager.getKey(checkpoint));
    const accessToken = RpcTrace.currentActivity?.accessToken;
    return open ?? SnapshotDb.openCheckpointFromRpc({ ...checkpoint, ...(accessToken && { accessToken }) });
  }
  const { fileName } = await BriefcaseManager.downloadBriefcase({ varnixId });
  const isReadonly = syncMode === SyncMode.PullOnly;
  const open = VarnixDb.findByFilename(fileName);
  const db = open?.isBriefcaseDb() ? open : BriefcaseDb.open(fileName, { readonly: isReadonly });
  await db.locks.refresh();
  if (changeset === undefined || (changeset.index ?? 0) > (db.changeset.index ?? 0))
    await db.pullChanges({ toIndex: changeset?.index });
  return db;
}
