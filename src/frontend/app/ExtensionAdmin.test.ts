/*
 * Checks the order in which `ExtensionAdmin` works: the provider's server is compared with the
 * allowed ones first, and its manifest is requested only after that. A provider without a hostname
 * passes at once.
 */
import { expect, test } from "vitest";
import { ViewManager } from "#frontend/viewport/ViewManager.ts";
import { ExtensionAdmin, LocalExtensionProvider, RemoteExtensionProvider } from "./ExtensionAdmin.ts";
import type { ExtensionHost } from "./ExtensionHost.ts";

test("extensions of the page run; those of a server only once it is allowed", async () => {
  const host = { viewManager: new ViewManager() } as ExtensionHost;
  const admin = new ExtensionAdmin(() => host);
  const manifest = { name: "hello", version: "1.0.0", main: "hello.js" };
  await admin.addExtension(
    new LocalExtensionProvider({ manifestPromise: Promise.resolve(manifest), main: ({ viewManager }) => viewManager }),
  );
  expect(await admin.activateExtension("hello")).toBe(host.viewManager);

  const url = (name: string) => `http://127.0.0.1:9/${name}`;
  const remote = new RemoteExtensionProvider({ jsUrl: url("main.js"), manifestUrl: url("package.json") });
  await expect(admin.addExtension(remote)).rejects.toThrow("Extensions from 127.0.0.1 are not allowed");
  admin.registerHost("http://127.0.0.1");
  // Now the connection is tried, and it fails.
  await expect(admin.addExtension(remote)).rejects.toThrow("fetch failed");
});
