import { CloudCaches, type GetCacheProps } from "#backend/workspace/cloud/CloudCaches.ts";
import { CloudSqlite, type ContainerProps } from "#backend/workspace/cloud/CloudSqlite.ts";
import type { NativeCloudCache, NativeCloudContainer } from "#native/VarnixNative.ts";

/** A container that several workspaces use at the same time. */
export interface WorkspaceCloudContainer extends NativeCloudContainer {
  /** How many users are connected. */
  connectCount: number;
  /** Returns whether this was the first user, whose call has connected the container. */
  sharedConnect(): Promise<boolean>;
  sharedDisconnect(): void;
}

export interface WorkspaceCloudCache extends NativeCloudCache {
  /** The containers in use, by their full ids. */
  readonly workspaceContainers: Map<string, WorkspaceCloudContainer>;
}

/** Fails as busy when another process has the cache. */
export function makeWorkspaceCloudCache(props: GetCacheProps): WorkspaceCloudCache {
  const cache = CloudCaches.getCache(props);
  if (isWorkspaceCache(cache)) return cache;
  return CloudSqlite.addHiddenProperty(cache, "workspaceContainers", new Map<string, WorkspaceCloudContainer>());
}

function isWorkspaceCache(cache: NativeCloudCache): cache is WorkspaceCloudCache {
  return "workspaceContainers" in cache;
}

/** Tells containers of all stores apart. */
export function fullIdOf({ baseUri, containerId }: Pick<ContainerProps, "baseUri" | "containerId">): string {
  return `${baseUri}/${containerId}`;
}

/** The one container for its properties that all workspaces share. Each user connects and disconnects it. */
export function getWorkspaceCloudContainer(props: ContainerProps, cache: WorkspaceCloudCache): WorkspaceCloudContainer {
  const { workspaceContainers } = cache;
  const fullId = fullIdOf(props);
  const known = workspaceContainers.get(fullId);
  if (known) return known;

  let connecting: Promise<void> | undefined;
  const container: WorkspaceCloudContainer = Object.assign(CloudSqlite.createCloudContainer(props), {
    connectCount: 0,
    async sharedConnect(): Promise<boolean> {
      const isFirst = ++container.connectCount === 1;
      if (isFirst) connecting = container.connect(cache);
      try {
        await connecting;
        if (!isFirst) await CloudSqlite.lookForChanges(container);
      } catch (error) {
        container.sharedDisconnect();
        throw error;
      }
      return isFirst;
    },
    sharedDisconnect(): void {
      if (--container.connectCount > 0) return;
      container.disconnect();
      workspaceContainers.delete(fullId);
      container.connectCount = 0;
    },
  });
  workspaceContainers.set(fullId, container);
  return container;
}
