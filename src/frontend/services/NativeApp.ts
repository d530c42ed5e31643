import { createCaller } from "#common/host/createCaller.ts";
import { type CatalogFunctions, catalogChannel } from "#common/ipc/CatalogFunctions.ts";
import type { InternetConnectivityStatus } from "#common/ipc/InternetConnectivityStatus.ts";
import { nativeAppStrings } from "#common/ipc/ipcChannels.ts";
import type {
  NativeAppFunctions,
  NativeAppNotifications,
  StorageValue,
  StorageValueType,
} from "#common/ipc/NativeAppFunctions.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "./FrontendLoggerCategory.ts";
import { IpcApp } from "./IpcApp.ts";
import { NotificationHandler } from "./NotificationHandler.ts";

let removeHandler: (() => void) | undefined;

/** What only the page of a desktop application has: storages for its settings, and news of the network. */
export const NativeApp = {
  onInternetConnectivityChanged: new QoEvent<(status: InternetConnectivityStatus) => void>(),

  /** Whether `startup` has been called. */
  get isValid(): boolean {
    return removeHandler !== undefined;
  },

  /** Begins to listen to the backend, for which `IpcApp` must have started. */
  startup(): void {
    removeHandler ??= NativeAppNotifyHandler.register();
  },

  shutdown(): void {
    removeHandler?.();
    removeHandler = undefined;
  },

  nativeAppIpc: createCaller<NativeAppFunctions>((methodName, ...args) =>
    IpcApp.invoke(nativeAppStrings.functionChannel, methodName, ...args),
  ),

  /** What the backend offers for catalogs in containers: locks and new versions. */
  catalogIpc: IpcApp.makeIpcProxy<CatalogFunctions>(catalogChannel),

  checkInternetConnectivity(): Promise<InternetConnectivityStatus> {
    return NativeApp.nativeAppIpc.checkInternetConnectivity();
  },

  /** Says whether the internet can be reached. Everybody goes by it until the next time. */
  async overrideInternetConnectivity(status: InternetConnectivityStatus): Promise<void> {
    await NativeApp.nativeAppIpc.overrideInternetConnectivity(status);
  },
};

class NativeAppNotifyHandler extends NotificationHandler implements NativeAppNotifications {
  readonly channelName = nativeAppStrings.notifyChannel;

  notifyInternetConnectivityChanged(status: InternetConnectivityStatus): void {
    Logger.logInfo(FrontendLoggerCategory.NativeApp, "Internet connectivity changed", { status });
    NativeApp.onInternetConnectivityChanged.raiseEvent(status);
  }
}

/** Settings that the backend keeps for the page, by name. Made when first used. */
export class Storage {
  readonly id: string;

  constructor(id: string) {
    this.id = id;
  }

  /** `undefined` when the key isn't there. */
  getValueType(key: string): Promise<StorageValueType | undefined> {
    return NativeApp.nativeAppIpc.storageGetValueType(this.id, key);
  }

  getData(key: string): Promise<StorageValue> {
    return NativeApp.nativeAppIpc.storageGet(this.id, key);
  }

  setData(key: string, value: StorageValue): Promise<void> {
    return NativeApp.nativeAppIpc.storageSet(this.id, key, value);
  }

  /** Returns all keys, which takes a while in a large storage. */
  getKeys(): Promise<string[]> {
    return NativeApp.nativeAppIpc.storageKeys(this.id);
  }

  removeData(key: string): Promise<void> {
    return NativeApp.nativeAppIpc.storageRemove(this.id, key);
  }

  removeAll(): Promise<void> {
    return NativeApp.nativeAppIpc.storageRemoveAll(this.id);
  }
}
