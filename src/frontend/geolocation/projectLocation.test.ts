/*
 * Saves a new place and new extents of a shared sample through the backend and reads them back
 * from the connection, the reopened file and a saved view. The steps build on each other: refused
 * saves come first and must leave the starting state untouched, then one save succeeds, and
 * undoing it must restore that state.
 */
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
  // `expandInPlace` changes the range it is called on, and `before` must keep the old one for the
  // comparison after the undo.
  const extents = before.extents.clone();
  extents.expandInPlace(5);
  const save = (projectExtents = extents.toJSON()) =>
    IpcApp.appFunctionIpc.updateLocation(model.key, { ecefLocation: location.toJSON(), projectExtents });

  const release = await colleague.lock();
  await expect(save()).rejects.toMatchObject({ holders: expect.stringContaining("Colleague") });
  await release();
  // The place is valid here and only the extents are not, so a save in two steps would leave the
  // new place behind.
  await expect(save([])).rejects.toThrow("Invalid project extents");
  expect(model.ecefLocation?.toJSON(), "either both or nothing").toEqual(before.location);

  const readGround = async (from: BriefcaseConnection) => {
    const rows = from.createQueryReader(
      "SELECT json_extract(JsonProperties,'$.styles.backgroundMap.groundBias') FROM FundoCore.DisplayStyle3d WHERE CodeValue='On the map'",
    );
    const [[groundBias]] = (await rows.toArray()) as [number][];
    return groundBias;
  };
  expect(await readGround(model)).toBe(520);
  await save();
  expect(await readGround(model), "the ground of saved views follows the model").toBeCloseTo(0, 2);
  await model.close();
  // A new connection shows what is in the file, not what the first one remembers.
  const reopened = await BriefcaseConnection.openFile(props);
  expect(reopened.ecefLocation?.isAlmostEqual(location)).toBe(true);
  expect(reopened.projectExtents.isAlmostEqual(extents)).toBe(true);

  // Undoing a single transaction must bring back place, extents and ground, so the save has to be
  // one transaction.
  await reopened.txns.reverseSingleTxnAsync();
  await vi.waitUntil(() => reopened.projectExtents.isAlmostEqual(before.extents), { timeout: 10_000 });
  expect(reopened.ecefLocation?.toJSON()).toEqual(before.location);
  expect(await readGround(reopened)).toBe(520);
  await reopened.close();
});
