import { expect, test } from "vitest";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { checkEventReady } from "#product/state/applicationEvents.ts";
import { UnfinishedValues } from "./UnfinishedValues.ts";

test("a window that closes right after a change knows of it, and closes without a backend, too", async () => {
  const txns = {
    hasPendingTxns: false,
    refreshState: async () => {
      txns.hasPendingTxns = true;
    },
  };
  const onClose = new QoEvent();
  const values = new UnfinishedValues({ txns, onClose } as unknown as BriefcaseConnection);
  await values.follow(Promise.resolve());
  // The array is filled from left to right, so `hasPendingTxns` is read only after the check has
  // finished and must be true by then.
  expect([await checkEventReady("close"), txns.hasPendingTxns]).toEqual([true, true]);
  txns.refreshState = () => Promise.reject(new Error("The backend has ended"));
  expect(await checkEventReady("close")).toBe(true);
  onClose.raiseEvent();
});
