/*
 * Runs the page's storage and network calls against a started native app, and checks that values
 * come back with their type and that changed connectivity reaches listeners.
 */
import { expect, test, vi } from "vitest";
import { InternetConnectivityStatus } from "#common/ipc/InternetConnectivityStatus.ts";
import { startNativeApp } from "#testing/startNativeApp.ts";
import { NativeApp, Storage } from "./NativeApp.ts";

startNativeApp();

test("the backend keeps settings for the page", async () => {
  const storage = new Storage("colours");
  const value = new Uint8Array([0, 255]);
  await storage.setData("bytes", value);
  await storage.setData("name", "rot");
  expect(await storage.getData("bytes")).toEqual(value);
  expect([await storage.getValueType("name"), await storage.getValueType("other")]).toEqual(["string", undefined]);
  await storage.removeData("bytes");
  expect(await storage.getKeys()).toEqual(["name"]);
});

test("the page is told when the internet is gone", async () => {
  const told = vi.fn();
  NativeApp.onInternetConnectivityChanged.addListener(told);
  await NativeApp.overrideInternetConnectivity(InternetConnectivityStatus.Offline);
  // The news arrives as a message of its own, which may come after the call above has resolved, so
  // the test polls for it.
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith(InternetConnectivityStatus.Offline));
  expect(await NativeApp.checkInternetConnectivity()).toBe(InternetConnectivityStatus.Offline);
});
