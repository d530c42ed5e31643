/*
 * Runs the backend for a desktop application and answers the page's calls for storages and
 * connectivity. Startup brings up the IPC host and then registers the handlers; shutdown goes the
 * other way, storages first. Each storage call finds its storage by id in a folder of the profile.
 * The connectivity status is kept in state shared by the backend, and a change made here is also
 * sent to the page.
 */
import { join } from "node:path";
import { getOnlineStatus, setOnlineStatus } from "#backend/state/onlineStatus.ts";
import { InternetConnectivityStatus } from "#common/ipc/InternetConnectivityStatus.ts";
import { nativeAppStrings } from "#common/ipc/ipcChannels.ts";
import type {
  NativeAppFunctions,
  NativeAppNotifications,
  StorageValue,
  StorageValueType,
} from "#common/ipc/NativeAppFunctions.ts";
import { CatalogVarnixHandler } from "./CatalogVarnixHandler.ts";
import { IpcHandler } from "./IpcHandler.ts";
import { IpcHost, type IpcHostOpts } from "./IpcHost.ts";
import { NativeAppStorage } from "./NativeAppStorage.ts";
import { VarnixHost } from "./VarnixHost.ts";

/** The backend's library in a desktop application: it also keeps storages for the page, and knows of the internet. */
export const NativeHost = {
  /** The files of storages. */
  get appSettingsCacheDir(): string {
    // Computed at each access, because the profile's folder is known only once the host has
    // started.
    return join(VarnixHost.profileDir, "appSettings");
  },

  async startup(options: IpcHostOpts = {}): Promise<void> {
    await IpcHost.startup(options);
    // Handlers are registered only on a valid IPC host. Without one, startup still succeeds.
    if (!IpcHost.isValid) return;
    NativeAppHandler.register();
    CatalogVarnixHandler.register();
  },

  async shutdown(): Promise<void> {
    NativeAppStorage.closeAll();
    await IpcHost.shutdown();
  },

  checkInternetConnectivity(): InternetConnectivityStatus {
    return getOnlineStatus() ? InternetConnectivityStatus.Online : InternetConnectivityStatus.Offline;
  },

  /**
   * Overrides the status for everybody from now on: the root and the page see more of the network than this process.
   */
  overrideInternetConnectivity(status: InternetConnectivityStatus): void {
    // The page hears of changes only: Offline after Offline ends here.
    if (status === NativeHost.checkInternetConnectivity()) return;
    // The state changes before the page is told, so a page that asks back at once gets the new
    // status.
    setOnlineStatus(status === InternetConnectivityStatus.Online);
    const method: keyof NativeAppNotifications = "notifyInternetConnectivityChanged";
    IpcHost.notify(nativeAppStrings.notifyChannel, method, status);
  },
};

/**
 * The methods are async, so whatever a storage throws, such as for an unsupported value, becomes a
 * rejected promise.
 */
class NativeAppHandler extends IpcHandler implements NativeAppFunctions {
  readonly channelName = nativeAppStrings.functionChannel;

  async storageGet(storageId: string, key: string): Promise<StorageValue> {
    return findStorage(storageId).getData(key);
  }

  async storageSet(storageId: string, key: string, value: StorageValue): Promise<void> {
    findStorage(storageId).setData(key, value);
  }

  async storageRemove(storageId: string, key: string): Promise<void> {
    findStorage(storageId).removeData(key);
  }

  async storageRemoveAll(storageId: string): Promise<void> {
    findStorage(storageId).removeAll();
  }

  async storageKeys(storageId: string): Promise<string[]> {
    return findStorage(storageId).getKeys();
  }

  async storageGetValueType(storageId: string, key: string): Promise<StorageValueType | undefined> {
    return findStorage(storageId).getValueType(key);
  }

  async checkInternetConnectivity(): Promise<InternetConnectivityStatus> {
    return NativeHost.checkInternetConnectivity();
  }

  async overrideInternetConnectivity(status: InternetConnectivityStatus): Promise<void> {
    NativeHost.overrideInternetConnectivity(status);
  }
}

/**
 * Opens a storage on first use, so the page needs no call for that; later calls with the same id
 * get the one that is open. An id that can't be a file name throws.
 */
function findStorage(storageId: string): NativeAppStorage {
  return NativeAppStorage.open(storageId, NativeHost.appSettingsCacheDir);
}
