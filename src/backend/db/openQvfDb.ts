import type { UpgradeOptions } from "#common/element/upgradeOptions.ts";
import type { OpenMode } from "#core/database/OpenMode.ts";
import { type NativeCloudContainer, type NativeQvfDb, VarnixNative } from "#native/VarnixNative.ts";
import { firstTiles } from "./firstTiles.ts";

export interface OpenDbOptions {
  /** What the model is found by while it is open. */
  readonly key?: string;
  readonly upgrade?: UpgradeOptions;
  /** For a model that lies in a container and was loaded from there: the path is its name then. */
  readonly container?: NativeCloudContainer;
}

/** Opens a model file. When that fails, nothing stays open. */
export function openQvfDb(path: string, openMode: OpenMode, { upgrade, container }: OpenDbOptions = {}): NativeQvfDb {
  const nativeDb = new VarnixNative.QvfDb();
  nativeDb.openVarnix(container?.localFile(path, openMode) ?? path, openMode, upgrade);
  firstTiles.forget(path);
  return nativeDb;
}

/** Makes the object above an open file; when that fails, the file is closed. */
export function closeOnFailure<T>(nativeDb: NativeQvfDb, make: () => T): T {
  try {
    return make();
  } catch (error) {
    nativeDb.closeFile();
    throw error;
  }
}
