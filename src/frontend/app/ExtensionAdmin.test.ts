import { expect, test } from "vitest";
import { ExtensionAdmin, LocalExtensionProvider, RemoteExtensionProvider } from "./ExtensionAdmin.ts";

test("extensions of the page run; those of a server only once it is allowed", async () => {
  const admin = new ExtensionAdmin();
  const manifest = { name: "hello", version: "1.0.0", main: "hello.js" };
  await admin.addExtension(new LocalExtensionProvider({ manifestPromise: Promise.resolve(manifest), main: () => 42 }));
  expect(await admin.activateExtension("hello")).toBe(42);

  const url = (name: string) => `http://127.0.0.1:9/${name}`;
  const remote = new RemoteExtensionProvider({ jsUrl: url("main.js"), manifestUrl: url("package.json") });
  await expect(admin.addExtension(remote)).rejects.toThrow("Extensions from 127.0.0.1 are not allowed");
  admin.registerHost("http://127.0.0.1");
  // Now it is tried, and nobody answers.
  await expect(admin.addExtension(remote)).rejects.toThrow("fetch failed");
});
