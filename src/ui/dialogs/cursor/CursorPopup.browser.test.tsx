/*
 * Checks in a real browser where popups land around the pointer, and how long one that fades out
 * stays. The first two tests draw the renderer and measure boxes; the last drives the manager
 * alone with fake timers.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { CursorPopupRenderer } from "./CursorPopup.tsx";
import { CursorPopupManager } from "./CursorPopupManager.ts";

const offset = { x: 10, y: 10 };
/**
 * Undefined until the popup is drawn, so the checks on it wait and try again.
 */
const getBox = (id: string) => document.querySelector(`[data-item-id="${id}"]`)?.getBoundingClientRect();

// The manager is shared by all tests here, so popups left by one would show up in the next.
beforeEach(() => CursorPopupManager.clearPopups());

test("a popup goes to the other side where the window ends, and back", async () => {
  await render(<CursorPopupRenderer />, { wrapper: ThemeProvider });
  // With the offset of 10, a popup at the bottom right would start 5 pixels beyond the window's
  // end.
  const corner = { x: innerWidth - 5, y: innerHeight - 5 };
  CursorPopupManager.open("prompt", "Pick a wall", corner, offset, RelativePosition.BottomRight);
  await vi.waitFor(() => {
    expect(getBox("prompt")?.right).toBeCloseTo(corner.x - 10, 0);
    expect(getBox("prompt")?.bottom).toBeCloseTo(corner.y - 10, 0);
  });
  CursorPopupManager.updatePosition({ x: 50, y: 50 });
  // There is room again: 50 + 10 = 60 on both axes.
  await vi.waitFor(() => expect(getBox("prompt")).toMatchObject({ left: 60, top: 60 }));
});

test("popups on the same side don't cover each other", async () => {
  await render(<CursorPopupRenderer />, { wrapper: ThemeProvider });
  CursorPopupManager.open("far", "Far", { x: 50, y: 50 }, offset, RelativePosition.BottomRight);
  // Opened last, but its priority of 1 beats the default, so it gets the place next to the
  // pointer.
  CursorPopupManager.open("near", "Near", { x: 50, y: 50 }, offset, RelativePosition.BottomRight, 1);
  await vi.waitFor(() => {
    expect(getBox("near")?.top).toBe(60);
    // The 4 is `stackGap` in the renderer.
    expect(getBox("far")?.top).toBeCloseTo(4 + (getBox("near")?.bottom ?? 0), 1);
  });
});

test("a popup that fades out goes after a while, unless it is opened again", () => {
  vi.useFakeTimers();
  const onApply = vi.fn();
  // Checks the order as well: `onApply` has to come before `onClose`.
  const onClose = vi.fn(() => expect(onApply).toHaveBeenCalled());
  const open = () =>
    CursorPopupManager.open("a", "A", { x: 0, y: 0 }, offset, RelativePosition.Top, 0, { onApply, onClose });
  open();
  CursorPopupManager.close("a", true, true);
  vi.advanceTimersByTime(400);
  open();
  vi.advanceTimersByTime(400);
  // 800 ms after the close, longer than the fade, the popup is still there because it was opened
  // again halfway.
  expect(CursorPopupManager.popups).toHaveLength(1);
  CursorPopupManager.close("a", false, true);
  CursorPopupManager.close("a", false, true);
  vi.advanceTimersByTime(499);
  expect(CursorPopupManager.popups).toHaveLength(1);
  vi.advanceTimersByTime(1);
  expect(CursorPopupManager.popups).toHaveLength(0);
  // `close` ran three times, and just the first call passed true as its second argument.
  expect([onApply.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 3]);
  vi.useRealTimers();
});
