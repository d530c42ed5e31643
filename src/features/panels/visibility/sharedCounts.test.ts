/*
 * Checks that places found before a change carry over to the counts loaded after it, except those
 * of elements that the change touched.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { getContentCounts } from "./sharedCounts.ts";

const backend = new BackendUnderTest();
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
});
afterAll(() => backend.dispose());

test("after a change, only elements that changed are looked for again", async () => {
  const model = await BriefcaseConnection.openFile({ fileName: sampleModelName });
  const load = () => getContentCounts(model, "FundoCore.GeometricElement3d");
  const [column, wall] = ["0x22", "0x83"];
  const before = await load();
  await before.loadPlaces([column, wall]);
  const category = before.getPlace(wall)?.category;
  // If both were in one category already, the update below would change nothing.
  expect(before.getPlace(column)?.category).not.toBe(category);

  await backend.methods.updateElements(model.key, [{ id: column, category } as { id: string }]);
  // Until the change is noticed, each call resolves to the same object, so another identity shows
  // that the counts were loaded anew.
  await vi.waitFor(async () => expect(await load()).not.toBe(before), 30_000);
  const after = await load();
  expect(after.getPlace(wall)).toEqual(before.getPlace(wall));
  // The column changed, so its place is unknown until it is asked for; the wall's was there
  // without asking.
  expect(after.getPlace(column)).toBeUndefined();
  await after.loadPlaces([column]);
  expect(after.getPlace(column)?.category).toBe(category);
  await model.close();
});
