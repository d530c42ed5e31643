import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { hostState } from "#backend/state/hostState.ts";
import { CloudCaches } from "#backend/workspace/cloud/CloudCaches.ts";
import { CloudSqlite } from "#backend/workspace/cloud/CloudSqlite.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { NativeCloudCache, NativeCloudContainer } from "#native/VarnixNative.ts";
import type { CheckpointProps, DownloadRequest } from "./CheckpointManager.ts";
import { getHub } from "./getHub.ts";
import type { CloudCheckpointProps } from "./hub/HubAccess.ts";

const cloudCacheName = "checkpoints";
const containers = new Map<string, NativeCloudContainer>();

/** Reads and downloads checkpoints that a hub keeps in cloud containers. */
export const V2CheckpointManager = {
  /** Raised before a checkpoint is transferred. */
  onDownloadV2: new QoEvent<(request: DownloadRequest) => void>(),

  /** The default folder of the cache. */
  getFolder(): string {
    const folder = join(hostState.cacheDir, cloudCacheName);
    mkdirSync(folder, { recursive: true });
    return folder;
  },

  /** A folder that a running cache daemon manages is shared with it. Otherwise, the profile has a cache of its own. */
  get cloudCache(): NativeCloudCache {
    const folder = process.env.CHECKPOINT_CACHE_DIR ?? V2CheckpointManager.getFolder();
    const cacheDir = existsSync(join(folder, "portnumber.bcv")) ? folder : undefined;
    return CloudCaches.getCache({ cacheName: cloudCacheName, cacheSize: "50G", cacheDir });
  },

  /**
   * Returns the connected container of a checkpoint. It asks the hub for new tokens by itself, unless the checkpoint was
   * asked for with the access token of a user: then, each request of a user renews the token.
   */
  async getContainer(props: CloudCheckpointProps, checkpoint: CheckpointProps): Promise<NativeCloudContainer> {
    const { baseUri, containerId, storageType, sasToken: accessToken } = props;
    let container = containers.get(containerId);
    if (container) container.accessToken = accessToken;
    else {
      const tokenFn = () => V2CheckpointManager.requestToken(checkpoint);
      const renewal = checkpoint.accessToken === undefined ? { tokenFn } : { tokenRefreshSeconds: -1 };
      const logId = process.env.POD_NAME;
      const place = { baseUri, containerId, storageType };
      container = CloudSqlite.createCloudContainer({ ...place, accessToken, logId, ...renewal });
      containers.set(containerId, container);
    }
    if (!container.isConnected) await container.connect(V2CheckpointManager.cloudCache);
    return container;
  },

  /** Returns a new token for the container of a checkpoint. */
  async requestToken(checkpoint: CheckpointProps): Promise<string> {
    return (await queryCloudCheckpoint(checkpoint)).sasToken;
  },

  /** Makes a checkpoint ready to be opened from its container. Asks the hub where that is, unless `known` says so. */
  async attach(
    checkpoint: CheckpointProps,
    known?: CloudCheckpointProps,
  ): Promise<{ readonly dbName: string; readonly container: NativeCloudContainer }> {
    const props = known ?? (await queryCloudCheckpoint(checkpoint));
    const container = await V2CheckpointManager.getContainer(props, checkpoint);
    await container.load(props.dbName);
    return { dbName: props.dbName, container };
  },

  /** Downloads the checkpoint of the changeset, or the last one before it, into a file. */
  async performDownload(request: DownloadRequest, targetFile: string): Promise<void> {
    const { checkpoint, onProgress } = request;
    const props = await queryCloudCheckpoint(checkpoint, true);
    V2CheckpointManager.onDownloadV2.raiseEvent(request);
    const container = await V2CheckpointManager.getContainer(props, checkpoint);
    const transfer = { dbName: props.dbName, localFileName: targetFile, onProgress };
    await CloudSqlite.transferDb("download", container, transfer);
  },

  /** Call it at shutdown, after all models are closed. */
  cleanup(): void {
    for (const container of containers.values()) if (container.isConnected) container.disconnect({ detach: true });
    containers.clear();
    CloudCaches.dropCache(cloudCacheName)?.destroy();
  },
} as const;

async function queryCloudCheckpoint(
  { varnixId, changeset, accessToken }: CheckpointProps,
  allowPreceding = false,
): Promise<CloudCheckpointProps> {
  const props = await getHub().queryV2Checkpoint?.({ varnixId, changeset, accessToken, allowPreceding });
  if (!props) throw new VarnixError(VarnixStatus.NotFound, "V2 checkpoint not found");
  return props;
}
