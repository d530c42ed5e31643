import { expect, onTestFinished, test, vi } from "vitest";
import { DbResult } from "#core/database/DbResult.ts";
import { HttpHub } from "./HttpHub.ts";

test("people who need a lock soon hear that the network doesn't answer", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { promise: never } = Promise.withResolvers<never>();
  const hub = new HttpHub("http://127.0.0.1:1", () => never);
  const briefcase = { varnixId: "", briefcaseId: 2, changeset: { id: "" } };
  const locks = expect(hub.acquireLocks(briefcase, new Map())).rejects.toMatchObject({
    errorNumber: DbResult.QO_SQLITE_CANTOPEN,
  });
  await vi.advanceTimersByTimeAsync(10_000);
  await locks;
});
