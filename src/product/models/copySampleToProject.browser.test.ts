/*
 * Checks how a sample's copy is waited for and how a failed one is removed, against a faked host
 * and cloud. Each request for the copy's file takes its answer from `states`, which a test fills
 * first; `asked` keeps the method and path of each request. The bridge and `fetch` are replaced
 * before the code under test is imported.
 */
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { HostBridge } from "#common/host/HostBridge.ts";
import { getLocalServiceAddresses } from "#common/host/ServiceAddresses.ts";

let copying: typeof import("./copySampleToProject.ts");
/** The next states of the copy's file; the last one stays. */
let states: string[];
let isDeletable = true;
const asked: string[] = [];

beforeAll(async () => {
  const bridge: HostBridge = {
    _rootProcess: {
      initOptions: { env: {}, services: getLocalServiceAddresses("https://api.example") } as never,
      invoke: async (name) => ({ result: name === "getAccessToken" ? "Bearer abc" : [] }),
      addListener: () => () => {},
      onHandshake: () => () => {},
    },
    _rootProcessEvents: new Proxy({} as HostBridge["_rootProcessEvents"], { get: () => () => () => {} }),
    _rootProcessCalls: { cleanupForClose: () => () => {}, waitForShutdown: () => () => {} },
  };
  Object.assign(globalThis, bridge);
  const realFetch = globalThis.fetch.bind(globalThis);
  vi.spyOn(globalThis, "fetch").mockImplementation(async (input, init) => {
    const url = new URL(input instanceof Request ? input.url : input, location.href);
    if (url.hostname !== "api.example") return realFetch(input, init);
    const method = init?.method ?? "GET";
    asked.push(`${method} ${url.pathname}`);
    // Answered before the clock and `states` are touched, so a removal uses up no state.
    if (method === "DELETE") return new Response(null, { status: isDeletable ? 204 : 403 });
    // Each answer takes a second.
    if (vi.isFakeTimers()) vi.setSystemTime(Date.now() + 1000);
    const state = states.length > 1 ? states.shift() : states[0];
    return Response.json({ baselineFile: { state } });
  });
  copying = await import("./copySampleToProject.ts");
  const { LumaroIpcApp } = await import("#product/ipc/LumaroIpcApp.ts");
  // Gives the copy the id `copy`, which the path of the DELETE request ends with.
  vi.spyOn(LumaroIpcApp, "ipcCall", "get").mockReturnValue({ copySampleToDaxel: async () => "copy" } as never);
});
beforeEach(() => {
  asked.length = 0;
});

test.each([
  [["initialized"], 1],
  [["initializationScheduled", "waitingForFile", "initialized"], 3],
  [["waitingForFile"], 3],
])("a copy whose file is %s is asked for %i times", async (given, pollingAttempts) => {
  // Only `Date` is faked: real timers still run, so pauses between requests end by themselves.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  states = [...given];
  // With a file that stays at `waitingForFile`, 2000 ms have passed after two answers, less than
  // 2500; the third makes it 3000, and the last state is returned without an error.
  expect(await copying.waitForBaselineInitialization("copy", 1, 2500)).toEqual({
    state: given.at(-1),
    pollingAttempts,
  });
});

test.each([
  ["initializationFailed", "Baseline initialization failed", true, "cleanupSucceeded"],
  ["fileIsBriefcase", "Uploaded file is a briefcase, not a baseline file", false, "cleanupFailed"],
])("a copy that ends with %s is removed", async (state, message, canDelete, lastStep) => {
  states = [state];
  isDeletable = canDelete;
  const steps: string[] = [];
  const copy = copying.copySampleToProject("bridge", "Copy", ({ currentStep, totalSteps, stepI18nKey }) =>
    steps.push(`${currentStep}/${totalSteps} ${stepI18nKey.split(".")[2]}`),
  );
  await expect(copy).rejects.toThrow(message);
  expect(asked.at(-1)).toBe("DELETE /varnixs/copy");
  // The total grows from 2 to 4 once the cleanup begins. Even when the removal fails with 403, the
  // copy rejects with its own message.
  expect(steps).toEqual(["1/2 send", "2/2 prepare", "3/4 cleanupAttempt", `4/4 ${lastStep}`]);
});
