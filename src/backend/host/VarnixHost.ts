/*
 * Starts the backend once in a process and takes it down again, filling the state that the backend
 * shares. The exported object is that state itself with methods added, so both names show the same
 * fields. The steps of startup build on each other: folders, tile cache, workspace, then the
 * sharing of models and containers. When a step fails, startup goes through shutdown, which
 * therefore has to cope with a host that is only partly set up.
 */
import { mkdirSync } from "node:fs";
import { userInfo } from "node:os";
import { join, normalize } from "node:path";
import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { hostState, type VarnixHostConfiguration } from "#backend/state/hostState.ts";
import { defaultCacheDir, KnownLocations } from "#backend/state/KnownLocations.ts";
import { RpcTrace } from "#backend/state/RpcTrace.ts";
import { TileStorage } from "#backend/state/TileStorage.ts";
import { AzureServerStorage } from "#backend/storage/azure/AzureServerStorage.ts";
import { FolderHub } from "#backend/sync/hub/FolderHub.ts";
import { finishLargeChanges } from "#backend/sync/LargeChanges.ts";
import { V2CheckpointManager } from "#backend/sync/V2CheckpointManager.ts";
import { BlobContainer } from "#backend/workspace/cloud/BlobContainerService.ts";
import { CloudCaches } from "#backend/workspace/cloud/CloudCaches.ts";
import { FolderBlobService } from "#backend/workspace/cloud/FolderBlobService.ts";
import { SettingsPriority } from "#backend/workspace/SettingsPriority.ts";
import { constructSettingsSchemas } from "#backend/workspace/SettingsSchemasImpl.ts";
import { WorkspaceImpl } from "#backend/workspace/WorkspaceImpl.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { VarnixNative } from "#native/VarnixNative.ts";
import { ApplicationSettings } from "./settings/ApplicationSettings.ts";
import { deleteSettingDictionary, getDaxelWorkspace, saveSettingDictionary } from "./settings/daxelSettings.ts";

const logCategory = "Backend.VarnixHost";

/** How many bytes of tiles are kept on the disk, for all models together. */
const defaultMaxTileCacheDbSize = 2 ** 30;

/**
 * True from the first moment of startup to the first moment of shutdown, so it doesn't tell that
 * startup has finished.
 */
let isValid = false;
/** Set when no other service for containers was there. */
let folderService: FolderBlobService | undefined;

/** The host of the backend's library: one in a process, started once and shut down once. */
export const VarnixHost = Object.assign(hostState, {
  getDaxelWorkspace,
  saveSettingDictionary,
  deleteSettingDictionary,

  /** Fails when another process runs the same profile. */
  async startup(configuration: VarnixHostConfiguration = {}): Promise<void> {
    if (isValid) throw new Error("The host runs already");
    // Set before anything is awaited, so that a second startup fails even while the first is still
    // under way.
    isValid = true;
    hostState.configuration = configuration;
    registerCoreClasses();
    // Node raises this event when the process has nothing left to do, and waits for work begun in
    // it. A call of process.exit doesn't raise it.
    process.on("beforeExit", VarnixHost.shutdown);
    RpcTrace.start();
    try {
      // The order matters: the tile cache needs the cache folder, and sharing needs the user's
      // name that the workspace step looks up.
      setUpCacheDir(configuration);
      await setUpTileCache(configuration);
      initializeWorkspace(configuration);
      shareThroughFolders(configuration);
    } catch (error) {
      // Clears what the finished steps have set, so that startup can be tried again, and then
      // passes on the first error.
      await VarnixHost.shutdown();
      throw error;
    }
  },

  /** A second call does nothing. */
  async shutdown(): Promise<void> {
    if (!isValid) return;
    // Cleared before the first await: a call made meanwhile returns at once, without waiting for
    // this one to finish.
    isValid = false;
    // Kept here because the fields are emptied before the objects are closed.
    const { appWorkspace, hubAccess } = hostState;
    // Large changes under way are awaited before listeners hear of the shutdown and while the hub
    // is still there.
    await finishLargeChanges();
    hostState.onBeforeShutdown.raiseEvent();
    hostState.configuration = undefined;
    hostState.hubAccess = undefined;
    // A hub of another kind is left to the application that gave it. A FolderHub is closed even
    // when it came with the configuration.
    if (hubAccess instanceof FolderHub) hubAccess.close();
    // A service that the application has set stays. If none was made here, the two are equal only
    // when there is no service at all.
    if (BlobContainer.service === folderService) BlobContainer.service = undefined;
    folderService = undefined;
    hostState.tileStorage = undefined;
    EditTxn.implicitWriteEnforcement = "allow";
    hostState.appWorkspace = undefined;
    hostState.settingsSchemas = undefined;
    appWorkspace?.close();
    if (appWorkspace?.settings instanceof ApplicationSettings) appWorkspace.settings.close();
    V2CheckpointManager.cleanup();
    CloudCaches.destroy();
    // Works because it is the same function that startup passed. Otherwise each restart would
    // leave one more listener.
    process.off("beforeExit", VarnixHost.shutdown);
  },
});

async function setUpTileCache(configuration: VarnixHostConfiguration): Promise<void> {
  const { tileCacheAzureCredentials: credentials, maxTileCacheDbSize = defaultMaxTileCacheDbSize } = configuration;
  let { tileCacheStorage } = configuration;
  if (credentials) {
    if (tileCacheStorage)
      throw new VarnixError(
        CorvaneStatus.ERROR,
        "Cannot use both Azure and custom cloud storage providers for tile cache.",
      );
    const { account, accessKey, baseUrl = `https://${account}.blob.core.windows.net` } = credentials;
    tileCacheStorage = await AzureServerStorage.create({ accountName: account, accountKey: accessKey, baseUrl });
  }
  hostState.tileStorage = tileCacheStorage && new TileStorage(tileCacheStorage);
  // With cloud storage the limit on the disk is 0; otherwise it is the configured one or 2 ** 30
  // bytes, 1 GiB. The place lies directly under the cache folder, so all profiles share it.
  VarnixNative.setMaxTileCacheSize(tileCacheStorage ? 0 : maxTileCacheDbSize, join(hostState.cacheDir, "tiles"));
}

/**
 * Unless configured otherwise, shared models and containers are kept in folders that all profiles of the machine use. They
 * need no sign-in.
 */
function shareThroughFolders(configuration: VarnixHostConfiguration): void {
  // If the system gave no user name, the profile's name is used for the hub.
  const { cacheDir, profileName, userMoniker = profileName } = hostState;
  hostState.hubAccess = configuration.hubAccess ?? new FolderHub(join(cacheDir, "hub"), userMoniker);
  // A service that was set before startup is kept, and then no default for sign-in is added
  // either.
  if (BlobContainer.service) return;
  folderService = new FolderBlobService(join(cacheDir, "containers"));
  BlobContainer.service = folderService;
  // The configuration is spread last, so its own client wins over this default.
  hostState.configuration = { authorizationClient: { getAccessToken: async () => "" }, ...configuration };
}

function setUpCacheDir({ cacheDir = defaultCacheDir(), profileName = "default" }: VarnixHostConfiguration): void {
  hostState.cacheDir = normalize(cacheDir);
  hostState.profileName = profileName;
  // A cache folder /c and the profile "default" give /c/profiles/default.
  hostState.profileDir = join(hostState.cacheDir, "profiles", profileName);
  // Copies of models lie there: on a server, others must not read them.
  mkdirSync(hostState.profileDir, { recursive: true, mode: 0o700 });
  Logger.logInfo(logCategory, `cacheDir: [${hostState.cacheDir}], profileDir: [${hostState.profileDir}]`);
}

function initializeWorkspace({ workspace }: VarnixHostConfiguration): void {
  const assets = join(KnownLocations.packageAssetsDir, "Settings");
  const settingsSchemas = constructSettingsSchemas();
  settingsSchemas.addDirectory(join(assets, "Schemas"));
  hostState.settingsSchemas = settingsSchemas;
  hostState.userMoniker = findUserName();
  const settings = new ApplicationSettings(settingsSchemas);
  const appWorkspace = new WorkspaceImpl(settings, workspace);
  // Set before the profile is claimed: if that fails, shutdown finds the workspace here and closes
  // it.
  hostState.appWorkspace = appWorkspace;
  claimProfile(appWorkspace);
  settings.addDirectory(assets, SettingsPriority.defaults);
  // Listeners find the workspace, the schemas and the default settings in place, but not yet the
  // hub, which is set in the step after this one.
  hostState.onWorkspaceStartup.raiseEvent();
}

/** The cache of the workspace belongs to one process at a time, and the profile with it. */
function claimProfile(appWorkspace: WorkspaceImpl): void {
  try {
    // Called for its effect: getting the cache fails as busy when another process holds it.
    appWorkspace.getCloudCache();
  } catch (error) {
    // Only the busy case gets a clearer message; other errors pass through unchanged.
    if (!CorvaneError.isError(error, DbResult.QO_SQLITE_BUSY)) throw error;
    const message = `Profile [${hostState.profileDir}] is already in use by another process`;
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
