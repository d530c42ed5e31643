import { beforeAll, expect, test, vi } from "vitest";
import { ConflictingLocksError } from "#common/element/ConflictingLocksError.ts";
import type { LocalChangeGroup } from "#common/host/LocalChanges.ts";
import { getLocalServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { loadTexts } from "#product/texts.ts";

// A page whose cloud services have gone.
const invoke = async () => ({ result: "token" });
const initOptions = { env: {}, services: getLocalServiceAddresses("http://127.0.0.1:9") };
Object.assign(globalThis, {
  _rootProcess: { initOptions, invoke, addListener: () => () => {} },
  _rootProcessEvents: new Proxy({}, { get: () => () => () => {} }),
});

beforeAll(() =>
  loadTexts("en", async (language, namespace) => (await fetch(`/locales/${language}/${namespace}.json`)).json()),
);

async function follow(connection: Partial<BriefcaseConnection>, local: readonly LocalChangeGroup[] = []) {
  const { backendSocket } = await import("#product/ipc/backendSocket.ts");
  // Replaced before the object is made, because its constructor reads the local changes at once.
  vi.spyOn(backendSocket, "invoke").mockResolvedValue({ result: local });
  const { ModelChanges } = await import("./ModelChanges.ts");
  const event = new QoEvent();
  // Gives the same event for whatever name is asked, so the constructor can subscribe to all it
  // needs without a list of them here.
  const txns = new Proxy({}, { get: () => event });
  return new ModelChanges({ txns, ...connection } as BriefcaseConnection);
}

test("what people have written about their changes stays until these are sent", async () => {
  // Rejects the first call only. The second returns undefined, which counts as sent, since only an
  // exception means failure.
  const pushChanges = vi.fn().mockRejectedValueOnce(new Error("The hub has gone"));
  // Without a varnixId the hub isn't asked, so sending doesn't wait for it. The declaration with
  // using disposes of the object and its timer when the test ends.
  using changes = await follow({ pushChanges });
  // The elements of the array are evaluated from left to right, so the description is read after
  // sending has ended.
  expect([await changes.send("Higher walls"), changes.description]).toEqual([false, "Higher walls"]);
  expect([await changes.send("Higher walls"), changes.description]).toEqual([true, ""]);
});

test.each([
  [
    "what others have changed too has the name that it has here",
    Object.assign(new Error("Somebody else has changed Their wall too"), { elementId: "0x1e" }),
    "Somebody else has changed “My wall” too.",
  ],
  [
    "who has locked it is named without a number",
    new ConflictingLocksError("Locked by Ben (3)", undefined, [], "Ben"),
    "The same is being changed by Ben.",
  ],
])("%s", async (_, error, failure) => {
  // Names belong to ids by position. The error in the first case is about 0x1e, the second id, so
  // the message has to contain My wall and not the name from the error.
  const ids = CompressedId64Set.compressArray(["0x1d", "0x1e"]);
  const group = { ids, names: ["Door", "My wall"], kind: "changed", classFullName: "Building:Wall" } as const;
  using changes = await follow({ pushChanges: () => Promise.reject(error) }, [group]);
  // The failure takes the name from the local changes in the store, so these have to be there
  // before sending starts.
  await vi.waitUntil(() => changes.store.getState().local.length > 0);
  await changes.send("");
  expect(changes.store.getState().failure).toBe(failure);
});

test("nobody reads that they have the newest version while the hub doesn't answer", async () => {
  using changes = await follow({ varnixId: "model" });
  // The doubt may come only after the five seconds in which the hub is given time to answer, so
  // the wait is much longer than that.
  await vi.waitUntil(() => changes.store.getState().doubt, 20_000);
  expect([changes.store.getState().doubt, useConnectivityStatus.getState().trouble]).toEqual([
    expect.stringContaining("answer"),
    "silent",
  ]);
});

test("a model that is closed says no more about the hub", async () => {
  // Declared with const, since the test disposes of the object itself while the request is still
  // running.
  const changes = await follow({ varnixId: "model" });
  const answer = changes.findNewer();
  // Disposing raises the number of the latest request. The one that is awaited next is then
  // outdated, and what it finds out about the hub is ignored.
  changes[Symbol.dispose]();
  await answer;
  expect(useConnectivityStatus.getState().trouble).toBeUndefined();
});
