/*
 * Checks that a look which is applied to a viewport is also the one detected there, and that the
 * comparison behind the detection makes its exceptions. The first test needs a viewport, so a null
 * render system and a tile admin are set up before the tests and cleared after them; the table of
 * cases works on plain values.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { OffScreenViewport } from "#frontend/viewport/OffScreenViewport.ts";
import { containsSubset, findMatchingRenderMode } from "./findMatchingRenderMode.ts";
import { displayStyleFieldArray, getModeSettings } from "./renderModes.ts";

beforeAll(() => AppServices.set({ renderSystem: new NullRenderSystem(), tileAdmin: new TileAdmin() }));
afterAll(() => AppServices.clear());

test("a view is found to have the look that it was given last, whatever it had before", () => {
  const corner = { x: 1, y: 1, z: 1 };
  const view = SpatialViewState.createBlank(BlankConnection.create({ name: "test" }), corner, corner);
  const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 10, 10) });
  for (const before of displayStyleFieldArray)
    for (const entry of displayStyleFieldArray) {
      // The earlier look goes on first and the other over it, so a setting that the second fails
      // to override can show up as a wrong match. The viewport is shared by all rounds: eight
      // looks make 64 pairs, a look after itself included.
      for (const { name, ...mode } of [before, entry])
        viewport.overrideDisplayStyle(getModeSettings({ name, ...mode }));
      expect(findMatchingRenderMode(viewport), `${entry.name} after ${before.name}`).toBe(entry.name);
    }
});

// Each row holds a title, the expected value, the actual value and the result.
test.each([
  ["members that are off don't count", { a: true, b: 1 }, { a: false, b: 1, c: 5 }, true],
  ["what must be off is off", { a: false }, { a: true }, false],
  ["lists are compared whole", { a: [1, 2] }, { a: [1, 2, 3] }, false],
  ["people choose the sky themselves", { sky: 1, ground: 2, a: 3 }, { sky: 5, ground: 6, a: 3 }, true],
  ["null is only null", null, {}, false],
])("%s", (_, expected, actual, isContained) => {
  expect(containsSubset(expected, actual)).toBe(isContained);
});
