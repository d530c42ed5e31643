import { LocalStateStorage, type UiStateStorage } from "#ui/kit/foundation/UiStateStorage.ts";

let storage: UiStateStorage | undefined;

/** Returns where people's layouts and settings are kept: in the page's local storage unless an app has another place. */
export function getUiStateStorage(): UiStateStorage {
  storage ??= new LocalStateStorage();
  return storage;
}

/** Dispatch `UiStateStorageChanged` afterwards: what is on the screen then reads the new storage. */
export function setUiStateStorage(uiStateStorage: UiStateStorage | undefined): void {
  storage = uiStateStorage;
}
