import { expect, test, vi } from "vitest";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";

test("what people have written about their changes stays until these are sent", async () => {
  // A page without cloud services, whose backend knows of no changes.
  Object.assign(globalThis, { _rootProcess: { initOptions: { env: {} }, addListener: () => () => {} } });
  const { backendSocket } = await import("#product/ipc/backendSocket.ts");
  vi.spyOn(backendSocket, "invoke").mockResolvedValue({ result: [] });
  const { ModelChanges } = await import("./ModelChanges.ts");

  const pushChanges = vi.fn().mockRejectedValueOnce(new Error("The hub has gone"));
  const event = new QoEvent();
  const txns = new Proxy({}, { get: () => event });
  using changes = new ModelChanges({ txns, pushChanges } as Partial<BriefcaseConnection> as BriefcaseConnection);
  expect([await changes.send("Higher walls"), changes.description]).toEqual([false, "Higher walls"]);
  expect([await changes.send("Higher walls"), changes.description]).toEqual([true, ""]);
});
