/*
 * Checks when a selected element gets a mark on the canvas of a view. Each case first sets the
 * placement that the model will report, then selects the element, and waits because the mark
 * follows later.
 */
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

const marks = new SelectionMarks();
/**
 * Collects from the marks alone into new decorations, so a canvas decoration can't come from
 * anything else.
 */
const isMarked = () => {
  const decorations = new Decorations();
  new DecorateContext(shown.viewport, decorations, new DecorationsCache()).collect([marks]);
  return decorations.canvasDecorations !== undefined;
};

/** There is no backend to ask. */
function setPlacement(id: string, model = "0x1c") {
  const bbox = { low: [0, 0, 0], high: [10, 10, 10] };
  const placement = { id, model, category: "0x10", origin: [0, 0, 0], angles: {}, bbox };
  // Gives this one placement whatever ids are asked for, until the next call replaces it.
  vi.spyOn(shown.model.elements, "getPlacements").mockResolvedValue([placement]);
}

test("a selected element is marked that a view shows others for, unless that leaves out its model", async () => {
  const { model } = shown;
  // The view was given only 0x21 and 0x22, so this element isn't among those it shows.
  setPlacement("0x99");
  model.selectionSet.replace("0x99");
  await vi.waitUntil(isMarked);
  setPlacement("0x98", "0x1d");
  model.selectionSet.replace("0x98");
  await vi.waitUntil(() => !isMarked());
  setPlacement("0x21");
  model.selectionSet.replace("0x21");
  // No mark is expected, so there is no change to wait for; one timer turn lets promises that are
  // ready settle first.
  await new Promise((resolve) => setTimeout(resolve));
  expect(isMarked(), "seen itself").toBe(false);
});

test("a selected element is marked where it is too small to be seen, unless it is hidden", async () => {
  const { viewport, model } = shown;
  setPlacement("0x21");
  viewport.zoomAbout(500);
  model.selectionSet.replace("0x21");
  await vi.waitUntil(isMarked);
  viewport.setNeverDrawn(new Set(["0x21"]));
  expect(isMarked()).toBe(false);
  viewport.clearNeverDrawn();
  expect(isMarked()).toBe(true);
  // Undoes the zoom by 500 above.
  viewport.zoomAbout(1 / 500);
  expect(isMarked(), "from nearby").toBe(false);
});
