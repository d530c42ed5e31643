import { afterAll, beforeAll } from "vitest";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { NativeApp } from "#frontend/services/NativeApp.ts";
import { BackendUnderTest } from "./BackendUnderTest.ts";

/** Gives the tests of a file a `NativeApp` with a backend. */
export function startNativeApp(): void {
  const backend = new BackendUnderTest();
  beforeAll(async () => {
    await backend.start();
    IpcApp.startup(backend.ipc);
    NativeApp.startup();
  });
  afterAll(() => backend.dispose());
}
