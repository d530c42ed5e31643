import { mkdirSync } from "node:fs";
import { userInfo } from "node:os";
import { join, normalize } from "node:path";
import { hostLink } from "#backend/db/hostLink.ts";
import { EditTxn } from "#backend/elements/txn/EditTxn.ts";
import { closeBackend, onBackendShutdown } from "#backend/process/shutdown.ts";
import { CloudCaches } from "#backend/workspace/cloud/CloudCaches.ts";
import { cloudHost } from "#backend/workspace/cloud/cloudHost.ts";
import { SettingsPriority } from "#backend/workspace/SettingsPriority.ts";
import { constructSettingsSchemas } from "#backend/workspace/SettingsSchemasImpl.ts";
import { WorkspaceImpl, type WorkspaceOpts } from "#backend/workspace/WorkspaceImpl.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { defaultCacheDir, KnownLocations } from "./KnownLocations.ts";
import { RpcTrace } from "./RpcTrace.ts";
import { ApplicationSettings } from "./settings/ApplicationSettings.ts";
import { deleteSettingDictionary, getDaxelWorkspace, saveSettingDictionary } from "./settings/daxelSettings.ts";

/** With what the host of a backend process starts. */
export interface VarnixHostConfiguration {
  /** The root of all that the backend keeps on the disk beside models; several profiles can share it. */
  readonly cacheDir?: string;
  /** "default" unless given. One process at a time runs a profile. */
  readonly profileName?: string;
  readonly workspace?: WorkspaceOpts;
  /** Makes local changes anew by their meaning when others have changed the model. */
  readonly useSemanticRebase?: boolean;
  /** With "enabled", the schemas of models are handed out before their items are read. */
  readonly incrementalSchemaLoading?: string;
  /** Signs the user in. */
  readonly authorizationClient?: { getAccessToken(): Promise<string> };
}

/** Finds the file that a page means by a name; nothing when there is none, or none for pages. */
export interface SnapshotFileNameResolver {
  tryResolveFileName(name: string): string | undefined;
}

const logCategory = "Backend.VarnixHost";

/** The host of the backend's library: one in a process, started once and shut down once. */
export const VarnixHost = {
  /** While the host runs. */
  configuration: undefined as VarnixHostConfiguration | undefined,
  cacheDir: "",
  profileName: "",
  /** What belongs to this profile alone. */
  profileDir: "",
  /** The workspace of the application, while the host runs. */
  appWorkspace: undefined as WorkspaceImpl | undefined,
  /** Without one, pages open no files. */
  snapshotFileNameResolver: undefined as SnapshotFileNameResolver | undefined,
  /** Raised when the workspace of the application is ready: the moment to load default settings. */
  onWorkspaceStartup: new QoEvent(),
  /** Raised first when the host shuts down. */
  onBeforeShutdown: new QoEvent(),

  getDaxelWorkspace,
  saveSettingDictionary,
  deleteSettingDictionary,

  /** All settings that are known, while the host runs. */
  get settingsSchemas() {
    return cloudHost.settingsSchemas;
  },

  /** The token of the user; empty when nobody is signed in. */
  async getAccessToken(): Promise<string> {
    return (await VarnixHost.configuration?.authorizationClient?.getAccessToken()) ?? "";
  },

  /** Fails when another process runs the same profile. */
  async startup(configuration: VarnixHostConfiguration = {}): Promise<void> {
    if (VarnixHost.configuration) throw new Error("The host runs already");
    VarnixHost.configuration = configuration;
    removeCloser = onBackendShutdown(VarnixHost.shutdown);
    process.on("beforeExit", closeBackend);
    hostLink.useSemanticRebase = configuration.useSemanticRebase === true;
    hostLink.loadSchemasIncrementally = configuration.incrementalSchemaLoading === "enabled";
    RpcTrace.start();
    try {
      setUpCacheDir(configuration);
      initializeWorkspace(configuration);
    } catch (error) {
      await VarnixHost.shutdown();
      throw error;
    }
  },

  /** A second call does nothing. */
  async shutdown(): Promise<void> {
    if (!VarnixHost.configuration) return;
    VarnixHost.configuration = undefined;
    VarnixHost.onBeforeShutdown.raiseEvent();
    EditTxn.implicitWriteEnforcement = "allow";
    const { appWorkspace } = VarnixHost;
    VarnixHost.appWorkspace = undefined;
    hostLink.appSettings = undefined;
    hostLink.useSemanticRebase = undefined;
    hostLink.loadSchemasIncrementally = undefined;
    appWorkspace?.close();
    if (appWorkspace?.settings instanceof ApplicationSettings) appWorkspace.settings.close();
    CloudCaches.destroy();
    for (const name of Object.keys(cloudHost)) delete cloudHost[name as keyof typeof cloudHost];
    process.off("beforeExit", closeBackend);
    removeCloser();
  },
};

let removeCloser = () => {};

function setUpCacheDir({ cacheDir = defaultCacheDir(), profileName = "default" }: VarnixHostConfiguration): void {
  VarnixHost.cacheDir = normalize(cacheDir);
  VarnixHost.profileName = profileName;
  VarnixHost.profileDir = join(VarnixHost.cacheDir, "profiles", profileName);
  mkdirSync(VarnixHost.profileDir, { recursive: true });
  Logger.logInfo(logCategory, `cacheDir: [${VarnixHost.cacheDir}], profileDir: [${VarnixHost.profileDir}]`);
}

function initializeWorkspace({ workspace, authorizationClient }: VarnixHostConfiguration): void {
  const { cacheDir, profileDir } = VarnixHost;
  const assets = join(KnownLocations.packageAssetsDir, "Settings");
  const settingsSchemas = constructSettingsSchemas();
  settingsSchemas.addDirectory(join(assets, "Schemas"));
  Object.assign(cloudHost, { cacheDir, profileDir, settingsSchemas, authorizationClient, userMoniker: findUserName() });
  const settings = new ApplicationSettings(settingsSchemas);
  const appWorkspace = new WorkspaceImpl(settings, workspace);
  VarnixHost.appWorkspace = appWorkspace;
  claimProfile(appWorkspace);
  settings.addDirectory(assets, SettingsPriority.defaults);
  hostLink.appSettings = settings;
  VarnixHost.onWorkspaceStartup.raiseEvent();
}

/** The cache of the workspace belongs to one process at a time, and the profile with it. */
function claimProfile(appWorkspace: WorkspaceImpl): void {
  try {
    appWorkspace.getCloudCache();
  } catch (error) {
    if (!CorvaneError.isError(error, DbResult.QO_SQLITE_BUSY)) throw error;
    const message = `Profile [${VarnixHost.profileDir}] is already in use by another process`;
    throw new VarnixError(DbResult.QO_SQLITE_BUSY, message);
  }
}

/** The system may not know the name of its user. */
function findUserName(): string | undefined {
  try {
    return userInfo().username;
  } catch {
    return undefined;
  }
}
