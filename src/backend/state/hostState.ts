import { join } from "node:path";
import type { HubAccess } from "#backend/sync/hub/HubAccess.ts";
import type { SettingsSchemasImpl } from "#backend/workspace/SettingsSchemasImpl.ts";
import type { WorkspaceImpl, WorkspaceOpts } from "#backend/workspace/WorkspaceImpl.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { FormatSet } from "#quantity/format/FormatsProvider.ts";
import type { TileObjectStore, TileStorage } from "./TileStorage.ts";

/** With what the host of a backend process starts. */
export interface VarnixHostConfiguration {
  /** The root of all that the backend keeps on the disk apart from models; several profiles can share it. */
  readonly cacheDir?: string;
  /** "default" unless given. One process at a time runs a profile. */
  readonly profileName?: string;
  readonly workspace?: WorkspaceOpts;
  /** Where tiles go that pages fetch by themselves. Then none are kept on this machine's disk. */
  readonly tileCacheStorage?: TileObjectStore;
  /** Like `tileCacheStorage`, in an account of Azure Blob Storage. `baseUrl` is that of the account unless given. */
  readonly tileCacheAzureCredentials?: {
    readonly account: string;
    readonly accessKey: string;
    readonly baseUrl?: string;
  };
  /** How many bytes tiles of models may take on the disk; 1 GB unless given, and none are kept with 0. */
  readonly maxTileCacheDbSize?: number;
  /** Where models are shared; a folder in `cacheDir` unless given. */
  readonly hubAccess?: HubAccess;
  /** Signs the user in; needed to create containers. */
  readonly authorizationClient?: {
    getAccessToken(): Promise<string>;
    /** `undefined` while nobody is signed in. Also without the network. */
    getUserId?(): Promise<string | undefined>;
  };
  /** Lets people import schemas into their copies of a model at the same time: a pull imports those made here again. */
  readonly useSemanticRebase?: boolean;
  /** With "enabled", the schemas of models are handed out before their items are read. */
  readonly incrementalSchemaLoading?: string;
  /** Makes the file layer create the records of models, instead of the classes of the models. */
  readonly disableThinnedNativeInstanceWorkflow?: boolean;
  /** With false, applications write only to the channels that they name. */
  readonly allowSharedChannel?: boolean;
}

/** Finds the file that a page means by a name; `undefined` when there is none, or none for pages. */
export interface SnapshotFileNameResolver {
  tryResolveFileName(name: string): string | undefined;
}

class HostState {
  /** While the host runs. */
  configuration: VarnixHostConfiguration | undefined;
  /** The root of all caches. */
  cacheDir = "";
  profileName = "";
  /** What belongs to this profile alone: no other process uses it at the same time. */
  profileDir = "";
  /** Where people share models, while the host runs. */
  hubAccess: HubAccess | undefined;
  /** The workspace of the application, while the host runs. */
  appWorkspace: WorkspaceImpl | undefined;
  /** All settings that are known, while the host runs. */
  settingsSchemas: SettingsSchemasImpl | undefined;
  /** The name that others see when the user of this process holds a lock. */
  userMoniker: string | undefined;
  /** What this process calls itself in the metadata of what it uploads. */
  readonly applicationId: string = "lumaro-backend";
  /** Where finished tiles go, when the host is configured with a store for them. */
  tileStorage: TileStorage | undefined;
  /** How long clients wait for a tile or a tree before they have to ask again, in milliseconds. */
  readonly tileTreeRequestTimeout = 20_000;
  readonly tileContentRequestTimeout = 20_000;
  /** The key of the briefcase that people work on, as the page says. */
  activeBriefcaseKey: string | undefined;
  /** In which units and formats people want quantities in texts, as the page says. */
  formatSet: FormatSet | undefined;
  /** Format sets of apps, keyed by the ids that fields in texts name them with. */
  readonly formatSets = new Map<string, FormatSet>();
  /** Without one, pages open no files. */
  snapshotFileNameResolver: SnapshotFileNameResolver | undefined;
  /** Raised when the workspace of the application is ready: the moment to load default settings. */
  readonly onWorkspaceStartup = new QoEvent();
  /** Raised first when the host shuts down. Open models close. */
  readonly onBeforeShutdown = new QoEvent();

  /** The model files that pages may open. */
  get modelDir(): string {
    return join(this.profileDir, "Models");
  }

  /** Whether pages fetch tiles from a store instead of this process. */
  get usingExternalTileCache(): boolean {
    return this.tileStorage !== undefined;
  }

  /** The access token of the user; empty when not signed in. */
  async getAccessToken(): Promise<string> {
    return (await this.configuration?.authorizationClient?.getAccessToken()) ?? "";
  }

  /** Tells those apart who sign in to this profile; `undefined` while nobody is signed in. */
  async getUserId(): Promise<string | undefined> {
    return this.configuration?.authorizationClient?.getUserId?.();
  }
}

/**
 * What the host knows, for those that it is made of itself. `VarnixHost` is this very object with the operations that
 * start and end it.
 */
export const hostState = new HostState();
