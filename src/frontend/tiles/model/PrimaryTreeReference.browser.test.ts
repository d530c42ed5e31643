import { expect, test } from "vitest";
import { RenderMode } from "#common/render/ViewFlags.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";

test("a wireframe view shows the edges of bodies that were shown without them", async () => {
  const { viewport, close } = await showBoxes({ "0x21": [0, 0, 0] });
  const seen: number[] = [];
  for (const renderMode of [RenderMode.SmoothShade, RenderMode.Wireframe]) {
    viewport.viewFlags = viewport.viewFlags.copy({ renderMode, visibleEdges: false });
    await viewport.waitForSceneCompletion();
    viewport.readPixels({
      rect: viewport.viewRect,
      receiver: (pixels) => {
        const across = Array.from({ length: 400 }, (_, x) => pixels?.getPixel(x, 100).feature?.elementId);
        seen.push(across.filter((id) => id === "0x21").length);
      },
    });
  }
  const [surface, edges] = seen;
  expect(surface).toBeGreaterThan(50);
  expect(edges).toBeGreaterThan(0);
  expect(edges).toBeLessThan(20);
  await close();
});
