/*
 * Checks that changeTxns turns a rejected change into a message and a result of `false`. Bare
 * stubs take the place of the services.
 */
import { expect, test, vi } from "vitest";
import { AppServices } from "#frontend/AppServices.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { NotificationManager } from "#frontend/services/NotificationManager.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { ToolServices } from "./input/ToolServices.ts";
import { changeTxns } from "./undoSteps.ts";

test("people learn why a change can't be redone", async () => {
  const localization = new EmptyLocalization();
  const notifications = new NotificationManager(localization);
  const tell = vi.spyOn(notifications, "outputMessage");
  // Without a writable briefcase, changeTxns would return before it calls redo.
  const varnix = { isReadonly: false, isBriefcaseConnection: () => true } as unknown as BriefcaseConnection;
  AppServices.set({ viewManager: { selectedView: { varnix } } } as never);
  ToolServices.set({ localization, notifications } as never);
  const redo = () => Promise.reject(new Error("Locked by Ben"));
  expect(await changeTxns({ finishEditCommandForTxnOperation: async () => true }, redo)).toBe(false);
  // Comparing the whole list of calls also proves that people are told just once.
  expect(tell.mock.calls).toEqual([[expect.objectContaining({ detailedMessage: "Locked by Ben" })]]);
  // The services are shared globals, so they are emptied for whatever runs next.
  ToolServices.set(undefined);
  AppServices.clear();
});
