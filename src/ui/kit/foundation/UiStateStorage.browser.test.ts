import { expect, test } from "vitest";
import { LocalStateStorage, UiStateStorageStatus } from "./UiStateStorage.ts";

test("a setting that is saved as undefined is gone", async () => {
  const storage = new LocalStateStorage();
  await storage.saveSetting("panels", "width", 300);
  expect((await storage.getSetting("panels", "width")).setting).toBe(300);
  await storage.saveSetting("panels", "width", undefined);
  expect(await storage.getSetting("panels", "width")).toEqual({ status: UiStateStorageStatus.NotFound });
});
