import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { Colleague } from "#testing/Colleague.ts";
import { BriefcaseConnection } from "./BriefcaseConnection.ts";
import { VarnixConnection } from "./VarnixConnection.ts";

const backend = new BackendUnderTest();
const colleague = new Colleague();

beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  await colleague.start(backend.cacheDir);
}, 60_000);
afterAll(async () => {
  await colleague.end();
  await backend.dispose();
});

test("what one host pushes reaches the page of another, which can also look at earlier versions", {
  timeout: 120_000,
}, async () => {
  const varnixId = await colleague.shareSample();
  expect(await backend.methods.getBriefcaseProps(varnixId)).toEqual({ isCached: false });
  const props = await backend.methods.downloadBriefcase(varnixId);
  expect(await backend.methods.getBriefcaseProps(varnixId)).toEqual({ ...props, isCached: true });
  const model = await BriefcaseConnection.openFile(props);

  const size = await colleague.pushLabel("Edited");
  await expect(model.pullChanges(undefined, { abortSignal: AbortSignal.abort() })).rejects.toThrow("abort");
  const told: unknown[] = [];
  model.txns.onElementsChanged.addListener((changes) => {
    told.push(...Array.from(changes, ({ type, id }) => [type, id]));
  });
  await model.pullChanges(undefined, { downloadProgressCallback: (progress) => told.push(progress) });
  await vi.waitFor(() => expect(told).toEqual([{ loaded: size, total: size }, ["updated", "0x1"]]));
  const labelIn = async (connection: VarnixConnection) => (await connection.elements.loadProps("0x1"))?.userLabel;
  expect([model.changeset?.index, await labelIn(model)]).toEqual([1, "Edited"]);

  const before = await VarnixConnection.openCheckpoint({ varnixId, changeset: { index: 0 } });
  const after = await VarnixConnection.openCheckpoint({ varnixId, changeset: { index: 1 } });
  expect([await labelIn(before), await labelIn(after)]).toEqual([undefined, "Edited"]);

  // Nothing has changed here, so there is nothing to push.
  expect(await model.pushChanges("Nothing")).toEqual(model.changeset);
  await backend.methods.releaseAllLocks(model.key);
  await model.close();
  await backend.methods.deleteBriefcase(varnixId);
  expect(await backend.methods.getBriefcaseProps(varnixId)).toEqual({ isCached: false });
});
