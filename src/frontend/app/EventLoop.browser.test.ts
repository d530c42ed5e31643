/*
 * Checks in a browser which window the event loop takes its frames from, and that a pass run early
 * uses up its request. Spies simulate hidden and closed windows and frames that never come.
 */
import { expect, test, vi } from "vitest";
import { EventLoop } from "./EventLoop.ts";

test("while the page is minimized, passes come with the frames of another window, as long as it is open", async () => {
  // The frame's document has a visibility of its own, so it stays visible while the page's is
  // mocked as hidden.
  const frame = document.body.appendChild(document.createElement("iframe"));
  const other = frame.contentWindow;
  if (!other) throw new Error("The frame has no window");
  const runPass = vi.fn();
  const loop = new EventLoop(runPass, { getOtherWindows: () => [other] });
  const waitForPass = async () => {
    runPass.mockClear();
    loop.requestFrame();
    await vi.waitUntil(() => runPass.mock.calls.length > 0, { timeout: 10_000 });
  };
  loop.start();
  const pageFrames = vi.spyOn(window, "requestAnimationFrame").mockReturnValue(-1);
  const pageState = vi.spyOn(document, "visibilityState", "get");
  loop.requestFrame();
  // A frame that was asked for before never comes.
  pageState.mockReturnValue("hidden");
  await waitForPass();
  pageFrames.mockRestore();
  pageState.mockReturnValue("visible");
  const otherFrames = vi.spyOn(other, "requestAnimationFrame");
  await waitForPass();
  expect(otherFrames).not.toHaveBeenCalled();
  // Nor does one of a window that has been closed.
  pageState.mockReturnValue("hidden");
  otherFrames.mockReturnValue(-1);
  // Asked for while the page is hidden, so the pending frame belongs to the other window. The next
  // request has to drop it, or no pass would come.
  loop.requestFrame();
  pageState.mockReturnValue("visible");
  vi.spyOn(other, "closed", "get").mockReturnValue(true);
  await waitForPass();
  loop.stop();
  frame.remove();
  vi.restoreAllMocks();
});

test("a pass that was asked for can run at once, and doesn't run again with the frame", async () => {
  const runPass = vi.fn();
  const loop = new EventLoop(runPass);
  loop.start();
  // Uses up the request made by start, so the second call finds none.
  loop.runNow();
  loop.runNow();
  expect(runPass).toHaveBeenCalledTimes(1);
  // A frame still pending from start would have come before these two are over.
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  expect(runPass).toHaveBeenCalledTimes(1);
  loop.stop();
});
