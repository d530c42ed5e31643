/*
 * Checks that two boxes can be picked again after the WebGL context is lost and restored. A buffer
 * read-back first shows that the triangles had to come from the graphics card, then the same three
 * picks are compared before and after the loss.
 */
import { expect, test, vi } from "vitest";
import { AppServices } from "#frontend/AppServices.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { System } from "#frontend/webgl/System.ts";

test("tiles that are only on the graphics card come back after it has lost them", async () => {
  const { viewport, close } = await showBoxes({ "0x21": [0, 0, 0], "0x22": [30, 0, 0] });
  const { renderSystem } = AppServices;
  if (!(renderSystem instanceof System)) throw new Error("The page has no WebGL");
  const findElement = (x: number) => {
    let element: string | undefined;
    viewport.readPixels({
      rect: viewport.viewRect,
      receiver: (pixels) => {
        element = pixels?.getPixel(x, 100).feature?.elementId;
      },
    });
    // This relies on the receiver running before readPixels returns; otherwise the result would
    // still be undefined.
    return element;
  };
  const look = () => [60, 200, 340].map(findElement);
  expect(look()).toEqual(["0x21", undefined, "0x22"]);

  const { gl } = renderSystem.context;
  // The spy still calls the real method, so the edges get their data.
  const readBack = vi.spyOn(gl, "getBufferSubData");
  // After this time the page has forgotten the triangles, whose edges it needs now.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  viewport.viewFlags = viewport.viewFlags.copy({ wiremesh: true });
  await viewport.waitForSceneCompletion();
  expect(readBack).toHaveBeenCalled();
  readBack.mockRestore();

  const extension = gl.getExtension("WEBGL_lose_context");
  extension?.loseContext();
  await vi.waitUntil(() => renderSystem.context.isLost, { timeout: 20_000 });
  // Lets queued tasks run first, since a context can be restored only after its loss event was
  // handled.
  await new Promise((resolve) => setTimeout(resolve));
  // Listening starts before the restore, so the event can't be missed.
  const isRestored = new Promise<void>((resolve) => renderSystem.onContextRestored.addOnce(resolve));
  extension?.restoreContext();
  await isRestored;
  // People move the mouse before the next frame too.
  expect(look()).toEqual([undefined, undefined, undefined]);
  await vi.waitUntil(() => look().includes("0x22"), { timeout: 20_000 });
  expect(look()).toEqual(["0x21", undefined, "0x22"]);
  await close();
});
