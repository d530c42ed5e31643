/*
 * Exercises the key-value storages against real files in a temporary folder, then reaches them the
 * way a page does, through a fake socket. The storage tests close a storage and open it again by
 * its id, so that what they read comes from the file. The last test starts the whole host with a
 * socket that records what is sent and keeps the registered handlers, so calls need no window.
 */
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { getOnlineStatus } from "#backend/state/onlineStatus.ts";
import { InternetConnectivityStatus } from "#common/ipc/InternetConnectivityStatus.ts";
import type { IpcInvokeHandler, IpcSocketBackend } from "#common/ipc/IpcSocket.ts";
import { nativeAppStrings } from "#common/ipc/ipcChannels.ts";
import type { StorageValue } from "#common/ipc/NativeAppFunctions.ts";
import { NativeAppStorage } from "./NativeAppStorage.ts";
import { NativeHost } from "./NativeHost.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "native-"));
});
afterEach(() => {
  // Closing comes before the removal, because some systems refuse to delete a file that is still
  // open.
  NativeAppStorage.closeAll();
  rmSync(folder, { recursive: true });
});

describe("NativeAppStorage", () => {
  test("keeps values with their types", () => {
    // 2 ** 53 + 2 is above the safe integers but still exact as a double. A stored undefined keeps
    // its key and has the type "null". The number 7 comes last because the checks after the loop
    // expect to find it.
    const values: [StorageValue, string][] = [
      [1.5, "number"],
      [2 ** 53 + 2, "number"],
      [Number.NaN, "number"],
      [false, "boolean"],
      ["", "string"],
      [new Uint8Array([0, 255]), "Uint8Array"],
      [undefined, "null"],
      [7, "number"],
    ];
    for (const [value, type] of values) {
      const storage = NativeAppStorage.open("app.settings", folder);
      storage.setData("key", value);
      storage.close();
      const again = NativeAppStorage.open("app.settings", folder);
      expect([again.getData("key"), again.getValueType("key")]).toEqual([value, type]);
    }
    const storage = NativeAppStorage.open("app.settings", folder);
    // A refused value must leave the old one in place, here the 7 of the last round.
    expect(() => storage.setData("key", {} as string)).toThrow("Unsupported type object for value for key='key'");
    expect(storage.getData("key")).toBe(7);
    // For a key that was never set the type is undefined too, which tells it from a stored
    // undefined.
    expect([storage.getData("none"), storage.getValueType("none")]).toEqual([undefined, undefined]);
  });

  test("what is removed is gone after closing, and the file when asked for", () => {
    const storage = NativeAppStorage.open("s", folder);
    for (const key of ["b", "a", "c"]) storage.setData(key, 1);
    // An id that is open already gives the same object, not a second one on the same file.
    expect(NativeAppStorage.open("s", folder)).toBe(storage);
    storage.removeData("b");
    storage.close();
    const again = NativeAppStorage.open("s", folder);
    expect(again.getKeys()).toEqual(["a", "c"]);
    again.removeAll();
    expect(again.getKeys()).toEqual([]);
    again.close(true);
    expect(existsSync(join(folder, "s"))).toBe(false);
  });

  // An id becomes a file name in the folder. Refused are names that lead elsewhere, separators of
  // either system, drive prefixes, device names of Windows even with an extension, and a null
  // character.
  test.each(["", "..", "../s", "a/b", "a\\b", "C:x", "nul", "com1.txt", "a\0"])("no storage is called %j", (id) => {
    expect(() => NativeAppStorage.open(id, folder)).toThrow("no id for a storage");
  });
});

test("the page reaches storages, and learns of the internet", async () => {
  const handlers = new Map<string, IpcInvokeHandler>();
  const sent: unknown[] = [];
  const socket: IpcSocketBackend = {
    send: (...args) => void sent.push(args),
    handle: (channel, handler) => {
      handlers.set(channel, handler);
      return () => handlers.delete(channel);
    },
    addListener: () => () => {},
    removeListener: () => {},
  };
  // The empty object takes the place of the event that a socket passes first.
  const call = (methodName: string, ...args: unknown[]) =>
    handlers.get(nativeAppStrings.functionChannel)?.({}, methodName, ...args);

  await NativeHost.startup({ ipcHost: { socket }, varnixHost: { cacheDir: folder } });
  try {
    await call("storageSet", "s", "key", "value");
    expect(await call("storageGet", "s", "key")).toEqual({ result: "value" });
    expect(existsSync(join(NativeHost.appSettingsCacheDir, "s"))).toBe(true);
    const { Online, Offline } = InternetConnectivityStatus;
    // The second Offline changes nothing, so it must not be sent. Neither is the first Online, as
    // the status is online from the start. Three calls here and one below thus give two
    // notifications.
    for (const status of [Online, Offline, Offline]) await call("overrideInternetConnectivity", status);
    expect([await call("checkInternetConnectivity"), getOnlineStatus()]).toEqual([{ result: Offline }, false]);
    await call("overrideInternetConnectivity", Online);
    expect(sent).toEqual(
      [Offline, Online].map((status) => [nativeAppStrings.notifyChannel, "notifyInternetConnectivityChanged", status]),
    );
  } finally {
    await NativeHost.shutdown();
  }
});
