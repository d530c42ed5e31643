import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/** What `MouseEvent.buttons` is while only this button is down: left, middle or right. */
const pressed = [1, 4, 2];

/** Sends an event of the mouse to a viewport, at a point in its pixels. Resolves when the tools have handled it. */
export async function sendMouse(
  { canvas }: ScreenViewport,
  type: "mousemove" | "mousedown" | "mouseup",
  { x: clientX, y: clientY }: XAndY,
  init: MouseEventInit = {},
): Promise<void> {
  const buttons = type === "mousedown" ? pressed[init.button ?? 0] : 0;
  canvas.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, clientX, clientY, buttons, ...init }));
  await VarnixApp.toolAdmin.processEvent();
}

/** Moves the mouse to a point in pixels, and clicks there. */
export async function clickView(viewport: ScreenViewport, at: XAndY, init?: MouseEventInit): Promise<void> {
  for (const type of ["mousemove", "mousedown", "mouseup"] as const) await sendMouse(viewport, type, at, init);
}
