import type { InternetConnectivityStatus } from "./InternetConnectivityStatus.ts";

/** What a storage keeps under a key. */
export type StorageValue = null | undefined | number | string | boolean | Uint8Array;
export type StorageValueType = "null" | "number" | "string" | "boolean" | "Uint8Array";

/**
 * What a page may ask of the backend of a desktop application, on `nativeAppStrings.functionChannel`. Storages are
 * named by ids of the page's own, and made when they are first used.
 */
export interface NativeAppFunctions {
  storageGet(storageId: string, key: string): Promise<StorageValue>;
  storageSet(storageId: string, key: string, value: StorageValue): Promise<void>;
  storageRemove(storageId: string, key: string): Promise<void>;
  storageRemoveAll(storageId: string): Promise<void>;
  storageKeys(storageId: string): Promise<string[]>;
  /** `undefined` when the key isn't there. */
  storageGetValueType(storageId: string, key: string): Promise<StorageValueType | undefined>;
  checkInternetConnectivity(): Promise<InternetConnectivityStatus>;
  /** Says whether the internet can be reached. Everybody goes by it until the next time. */
  overrideInternetConnectivity(status: InternetConnectivityStatus): Promise<void>;
}

/** What the backend tells the page, on `nativeAppStrings.notifyChannel`. */
export interface NativeAppNotifications {
  notifyInternetConnectivityChanged(status: InternetConnectivityStatus): void;
}
