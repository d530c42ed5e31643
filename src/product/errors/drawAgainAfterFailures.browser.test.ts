/*
 * Makes the first drawing fail and checks that the event loop rests while the error dialog is
 * open, then runs again once its button is clicked.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ToolAdmin } from "#frontend/tools/ToolAdmin.ts";
import { drawAgainAfterFailures } from "./drawAgainAfterFailures.ts";

test("views that an error has stopped draw again when people have read of it, not before", async () => {
  // The handler is static and gets replaced below, so it is put back for whatever runs later in
  // this page.
  const { exceptionHandler } = ToolAdmin;
  await VarnixApp.startup({ noRender: true });
  onTestFinished(() => {
    ToolAdmin.exceptionHandler = exceptionHandler;
    return VarnixApp.shutdown();
  });
  drawAgainAfterFailures();
  // Just the first call throws; later ones reach the real `renderLoop`.
  const draw = vi.spyOn(VarnixApp.viewManager, "renderLoop").mockImplementationOnce(() => {
    throw new Error("No memory");
  });
  VarnixApp.startEventLoop();
  const button = await vi.waitUntil(() => document.querySelector<HTMLElement>("dialog button"));
  // Asks for a drawing while the dialog is open. The count must still be 1 a frame later.
  VarnixApp.requestNextAnimation();
  await new Promise(requestAnimationFrame);
  expect(draw).toHaveBeenCalledTimes(1);
  button.click();
  await vi.waitUntil(() => draw.mock.calls.length > 1);
});
