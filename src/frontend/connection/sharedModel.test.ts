/*
 * Runs a backend and a second host, the colleague, on one shared model and checks what the page
 * sees of pulls, pushes, earlier versions, locks and new classes. Both are started once, and three
 * of the four tests download the model shared in `beforeAll`. What one test pushes therefore stays
 * there for the next ones: the changeset indexes 1 and 2 in the first test hold only because
 * nothing was pushed before it, and later tests read the present label instead of assuming one.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { Colleague } from "#testing/Colleague.ts";
import { BriefcaseConnection } from "./BriefcaseConnection.ts";
import { VarnixConnection } from "./VarnixConnection.ts";

const backend = new BackendUnderTest();
const colleague = new Colleague();
let varnixId: GuidString;

beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  // The colleague is given the backend's cache directory, so it starts after the backend and ends
  // before the backend is disposed of.
  await colleague.start(backend.cacheDir);
  varnixId = await colleague.shareSample();
});
afterAll(async () => {
  await colleague.end();
  await backend.dispose();
});

test("what one host pushes reaches the page of another, which can also look at earlier versions", {
  timeout: 120_000,
}, async () => {
  // The whole answer is compared, so for a model that isn't on disk there must be nothing but
  // `isCached`.
  expect(await backend.methods.getBriefcaseProps(varnixId)).toEqual({ isCached: false });
  const props = await backend.methods.downloadBriefcase(varnixId);
  expect(await backend.methods.getBriefcaseProps(varnixId)).toEqual({ ...props, isCached: true });
  const model = await BriefcaseConnection.openFile(props);

  const size = await colleague.pushLabel("Edited");
  // The signal is aborted before the call, so this pull must fail without applying anything. The
  // next pull shows that: it still gets the full download and the change of the element.
  await expect(model.pullChanges(undefined, { abortSignal: AbortSignal.abort() })).rejects.toThrow("abort");
  // Progress and changed elements go into one list, so that their order is checked too: first one
  // report with all bytes loaded, then the updated element.
  const told: unknown[] = [];
  model.txns.onElementsChanged.addListener((changes) => {
    told.push(...Array.from(changes, ({ type, id }) => [type, id]));
  });
  await model.pullChanges(undefined, { downloadProgressCallback: (progress) => told.push(progress) });
  // The event may reach the page after `pullChanges` has returned, hence the wait.
  await vi.waitFor(() => expect(told).toEqual([{ loaded: size, total: size }, ["updated", "0x1"]]));
  const labelIn = async (connection: VarnixConnection) => (await connection.elements.loadProps("0x1"))?.userLabel;
  expect([model.changeset?.index, await labelIn(model)]).toEqual([1, "Edited"]);

  // Index 0 is the model as it was shared, without a label; index 1 includes the colleague's first
  // push.
  const before = await VarnixConnection.openCheckpoint({ varnixId, changeset: { index: 0 } });
  const after = await VarnixConnection.openCheckpoint({ varnixId, changeset: { index: 1 } });
  expect([await labelIn(before), await labelIn(after)]).toEqual([undefined, "Edited"]);

  // Nothing has changed here, so there is nothing to push.
  expect(await model.pushChanges("Nothing")).toEqual(model.changeset);
  // The spy has no implementation of its own, so calls still reach the backend and the push really
  // runs.
  const invoke = vi.spyOn(backend.ipc, "invoke");
  const cancellation = new AbortController();
  const pushing = model.pushChanges("Cancelled", { abortSignal: cancellation.signal });
  // Aborted right after the call, while the push is under way. Awaiting it must not throw, and the
  // backend must have been told to cancel.
  cancellation.abort();
  await pushing;
  expect(invoke.mock.calls.map(([, method]) => method)).toContain("cancelPushChangesRequest");
  invoke.mockRestore();
  await backend.methods.releaseAllLocks(model.key);

  await colleague.pushLabel("Edited again");
  // As an app's own backend part does.
  await backend.app.pullChanges(model.key, undefined, {});
  // The page didn't ask for this pull, so no answer tells it about the new changeset. It has to
  // learn of index 2 from the backend's events.
  await vi.waitUntil(() => model.changeset?.index === 2, { timeout: 20_000 });
  await model.close();
  await backend.methods.deleteBriefcase(varnixId);
  expect(await backend.methods.getBriefcaseProps(varnixId)).toEqual({ isCached: false });
});

test("a copy of the sample for a project has what people have changed in the sample", {
  timeout: 120_000,
}, async () => {
  const sample = await BriefcaseConnection.openFile({ fileName: sampleModelName });
  // The change is only saved in the sample, not pushed. The copy must contain it all the same.
  await backend.methods.updateElements(sample.key, [{ id: "0x1", userLabel: "Mine" }]);
  const copyId = await backend.methods.copySampleToDaxel(Guid.createValue(), "Copy");
  const copy = await BriefcaseConnection.openFile(await backend.methods.downloadBriefcase(copyId));
  expect((await copy.elements.loadProps("0x1"))?.userLabel).toBe("Mine");
  await copy.close();
  await sample.close();
});

test("the page changes elements that nobody else is changing, and can undo that", { timeout: 120_000 }, async () => {
  const model = await BriefcaseConnection.openFile(await backend.methods.downloadBriefcase(varnixId));
  const rename = () => backend.methods.updateElements(model.key, [{ id: "0x1", userLabel: "Mine" }]);
  const readLabel = async () => (await model.elements.loadProps("0x1"))?.userLabel;

  // Read rather than assumed, because the first test has left its own label on the shared model.
  const before = await readLabel();
  const release = await colleague.lock();
  // The error names who holds the lock, so that the page can tell people whom to ask.
  await expect(rename()).rejects.toMatchObject({ holders: expect.stringContaining("Colleague") });
  expect(await readLabel()).toBe(before);
  await release();
  // This parent doesn't exist, so the update fails for a reason other than a lock.
  const lost = [{ id: "0x1", parent: { id: "0xfffff" } }];
  await expect(backend.methods.updateElements(model.key, lost)).rejects.toThrow("0x1");
  // `lock` resolves to the function that releases it, which is called at once. The colleague can
  // take the lock only if the failed update above hasn't kept it for the page.
  await (await colleague.lock())();
  await rename();
  expect(await readLabel()).toBe("Mine");

  // The first change is valid by itself and the second isn't. The label must not become "Lost", so
  // the first one has to be rolled back with the second.
  const wrong = [
    { id: "0x1", userLabel: "Lost" },
    { id: "0x1", parent: { id: "0xfffff" } },
  ];
  await expect(backend.methods.updateElements(model.key, wrong)).rejects.toThrow("0x1");
  expect(await readLabel(), "either all or nothing").toBe("Mine");
  // Undoes one transaction. The failed updates must not have left any, so this is the renaming,
  // and the label from before comes back.
  await model.txns.reverseSingleTxnAsync();
  expect(await readLabel()).toBe(before);
  await model.close();
});

test("who reads the model anew when it hears of a pull finds the classes that came with it", {
  timeout: 120_000,
}, async () => {
  const model = await BriefcaseConnection.openFile(await backend.methods.downloadBriefcase(varnixId));
  // Looks the class up in both places where the page keeps classes, the schema context and the
  // schema view, and takes both from the model at each call.
  const findBeam = async () => {
    const { schemaContext } = model;
    const inContext = await schemaContext.getSchemaItem("SampleBuilding", "Beam");
    return [inContext?.name, (await model.getSchemaView()).findClass("SampleBuilding:Beam")?.name];
  };
  // Besides checking that the class is new, this makes the page read its classes before the pull,
  // so that outdated ones would show up afterwards.
  expect(await findBeam()).toEqual([undefined, undefined]);
  await colleague.pushClass("Beam");
  // The lookup starts inside the event itself, which is the earliest moment at which a listener
  // could read the model again.
  const found = new Promise((resolve) => {
    model.txns.onChangesApplied.addOnce(() => resolve(findBeam()));
  });
  // Bound before the spy replaces the method; otherwise the mock would call itself without end.
  const invoke = backend.ipc.invoke.bind(backend.ipc);
  // Holds back the answer to `pullChanges` until the lookup is done. If the page dropped its old
  // classes only on that answer, the lookup would find `undefined` twice. There is no deadlock, as
  // `found` depends on the event and not on the answer.
  const answers = vi.spyOn(backend.ipc, "invoke").mockImplementation(async (channel, ...args) => {
    const answer = await invoke(channel, ...args);
    // Over a slow line, the answer comes long after the event.
    if (args[0] === "pullChanges") await found;
    return answer;
  });
  await model.pullChanges();
  answers.mockRestore();
  expect(await found).toEqual(["Beam", "Beam"]);
  await model.close();
});
