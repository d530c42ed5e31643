import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { Colleague } from "#testing/Colleague.ts";

const backend = new BackendUnderTest();
const colleague = new Colleague();
let varnixId: GuidString;

beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  await colleague.start(backend.cacheDir);
  varnixId = await colleague.shareSample();
});
afterAll(async () => {
  await colleague.end();
  await backend.dispose();
});

test("a place and extents are saved together, by one person at a time", { timeout: 120_000 }, async () => {
  const props = await backend.methods.downloadBriefcase(varnixId);
  const model = await BriefcaseConnection.openFile(props);
  const before = { location: model.ecefLocation?.toJSON(), extents: model.projectExtents };
  const location = EcefLocation.createFromCartographicOrigin(Cartographic.fromDegrees({ longitude: 7, latitude: 50 }));
  const extents = before.extents.clone();
  extents.expandInPlace(5);
  const save = (projectExtents = extents.toJSON()) =>
    IpcApp.appFunctionIpc.updateLocation(model.key, { ecefLocation: location.toJSON(), projectExtents });

  const release = await colleague.lock();
  await expect(save()).rejects.toMatchObject({ holders: expect.stringContaining("Colleague") });
  await release();
  await expect(save([])).rejects.toThrow("Invalid project extents");
  expect(model.ecefLocation?.toJSON(), "either both or nothing").toEqual(before.location);

  await save();
  await model.close();
  const reopened = await BriefcaseConnection.openFile(props);
  expect(reopened.ecefLocation?.isAlmostEqual(location)).toBe(true);
  expect(reopened.projectExtents.isAlmostEqual(extents)).toBe(true);

  await reopened.txns.reverseSingleTxnAsync();
  await vi.waitUntil(() => reopened.projectExtents.isAlmostEqual(before.extents), { timeout: 10_000 });
  expect(reopened.ecefLocation?.toJSON()).toEqual(before.location);
  await reopened.close();
});
