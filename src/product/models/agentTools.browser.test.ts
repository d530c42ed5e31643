/*
 * Runs the assistant's tools in a browser against a faked host and cloud, while the app's own
 * stores stay real. The bridge goes onto `globalThis` and `fetch` is replaced before the tools are
 * imported. Requests to `api.example` are answered from two fixed models and noted in `asked`; the
 * tests fill the stores, call the tools and compare the answers, with the reasons for each
 * refusal. Startup options and sidebar buttons outlast a test; the open project, the open model
 * and `asked` don't.
 */
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import type { HostBridge } from "#common/host/HostBridge.ts";
import { getLocalServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { setStartupOptions } from "#product/state/startupOptions.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { productGroup, useSidebarState } from "#product/state/useSidebarState.ts";

const bridge: HostBridge = {
  _rootProcess: {
    initOptions: { env: {}, services: getLocalServiceAddresses("https://api.example") } as never,
    invoke: async () => ({ result: "Bearer abc" }),
    addListener: () => () => {},
    onHandshake: () => () => {},
  },
  _rootProcessEvents: new Proxy({} as HostBridge["_rootProcessEvents"], { get: () => () => () => {} }),
  _rootProcessCalls: { cleanupForClose: () => () => {}, waitForShutdown: () => () => {} },
};
const createVarnix = (id: string, state = "initialized"): VarnixRecord => ({
  id,
  name: `Model ${id}`,
  daxelId: "bridge",
  state,
  createdDateTime: "2026-12-01T10:00:00Z",
});
const varnixs = [createVarnix("old"), createVarnix("new", "notInitialized")];
const asked: string[] = [];
const opened: string[] = [];
let agentTools: typeof import("./agentTools.ts").agentTools;

beforeAll(async () => {
  Object.assign(globalThis, bridge);
  const realFetch = globalThis.fetch.bind(globalThis);
  vi.spyOn(globalThis, "fetch").mockImplementation(async (input, init) => {
    const url = new URL(input instanceof Request ? input.url : input, location.href);
    if (url.hostname !== "api.example") return realFetch(input, init);
    asked.push(url.search);
    // A path that ends with a model's id gets that record; other paths get both models, whatever
    // the search text is. That the text is sent at all shows only in `asked`.
    const varnix = varnixs.find(({ id }) => url.pathname.endsWith(id));
    return Response.json(varnix ? { varnix } : { varnixs, _links: {} });
  });
  ({ agentTools } = await import("./agentTools.ts"));
});

afterEach(() => {
  // If `old` stayed open, selecting it in the next test would answer that it was already open, and
  // `onVarnixSelected` wouldn't be called.
  useAppState.setState({ daxel: undefined, varnix: undefined });
  asked.length = 0;
});

test("an assistant finds the models of the open project, and no others", async () => {
  await expect(agentTools.getAvailableVarnixs()).rejects.toThrow("No Daxel is open.");
  expect(asked).toEqual([]);
  useAppState.setState({ daxel: { daxelId: "bridge", name: "Bridge" }, varnix: { id: "old", name: "Model old" } });
  expect(await agentTools.getAvailableVarnixs("Model")).toMatchObject([
    { id: "old", description: "", isOpen: true, isInitialized: true },
    { id: "new", isOpen: false, isInitialized: false },
  ]);
  expect(asked[0]).toContain("$search=Model");
});

test("it opens models by way of the startup app", async () => {
  // Must come before `setStartupOptions`: without `onVarnixSelected` the tool refuses before it
  // asks the hub.
  expect(await agentTools.selectVarnix("old")).toMatchObject({
    selected: false,
    reason: expect.stringContaining("does not support"),
  });
  setStartupOptions({ varnixSettings: { onVarnixSelected: ({ id }) => opened.push(id) } });
  expect(await agentTools.selectVarnix("new")).toMatchObject({
    selected: false,
    reason: expect.stringContaining("still initializing"),
  });
  expect(await agentTools.selectVarnix("old")).toEqual({ varnixId: "old", selected: true });
  expect(opened).toEqual(["old"]);
});

test("it presses buttons of the sidebar that people could press", async () => {
  const { addSidebarButton } = useSidebarState.getState();
  const onClick = vi.fn();
  addSidebarButton({ id: "on", label: "On", onClick }, productGroup);
  // Both buttons share `onClick`, so the single call at the end proves that the disabled one
  // wasn't pressed. Being a link, it is also listed without `isActive`.
  addSidebarButton({ id: "off", label: "Off", isDisabled: true, type: "link", onClick }, productGroup);
  expect(agentTools.getSidebarButtons()).toEqual([
    { id: "on", label: "On", isActive: false, isDisabled: false, disableReason: "" },
    { id: "off", label: "Off", isDisabled: true, disableReason: "" },
  ]);
  expect(await agentTools.activateSidebarButton("off")).toMatchObject({ reason: "The button is disabled." });
  expect(await agentTools.activateSidebarButton("gone")).toMatchObject({ reason: "No sidebar button with that id." });
  expect(await agentTools.activateSidebarButton("on")).toEqual({ buttonId: "on", activated: true });
  expect(onClick).toHaveBeenCalledOnce();
});
