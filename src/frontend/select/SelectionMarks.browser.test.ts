import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { DecorateContext } from "#frontend/decorations/DecorateContext.ts";
import { DecorationsCache } from "#frontend/decorations/DecorationsCache.ts";
import { Decorations } from "#frontend/render/Decorations.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { SelectionMarks } from "./SelectionMarks.ts";

let shown: Awaited<ReturnType<typeof showBoxes>>;
beforeAll(async () => {
  shown = await showBoxes({ "0x21": [0, 0, 0], "0x22": [20, 0, 0] });
});
afterAll(() => shown.close());

test("a selected element is marked where it is too small to be seen, unless it is hidden", async () => {
  const { viewport, model } = shown;
  // There is no backend to ask.
  const placement = { id: "0x21", origin: [0, 0, 0], angles: {}, bbox: { low: [0, 0, 0], high: [10, 10, 10] } };
  vi.spyOn(model.elements, "getPlacements").mockResolvedValue([placement]);
  const marks = new SelectionMarks();
  const isMarked = () => {
    const decorations = new Decorations();
    new DecorateContext(viewport, decorations, new DecorationsCache()).collect([marks]);
    return decorations.canvasDecorations !== undefined;
  };
  viewport.zoomAbout(500);
  model.selectionSet.add("0x21");
  await vi.waitUntil(isMarked);
  viewport.setNeverDrawn(new Set(["0x21"]));
  expect(isMarked()).toBe(false);
  viewport.clearNeverDrawn();
  expect(isMarked()).toBe(true);
  viewport.zoomAbout(1 / 500);
  expect(isMarked(), "from nearby").toBe(false);
});
