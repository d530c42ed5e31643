/*
 * Types mask key-ins into the running app, clicks on two boxes and checks which masks that leaves
 * in the display style. One viewport is opened for all tests and shared by them, so those that
 * mask the map end with UnmaskMap.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { PlanarClipMaskSettings } from "#common/display/PlanarClipMaskSettings.ts";
import { FrontendDevTools } from "#features/developer/FrontendDevTools.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { clickView } from "#frontend/tools/testing/mouse.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";

const modelId = "0x1c";
/**
 * Set only in beforeAll, which is why the helpers below are functions that read it when called.
 */
let shown: Awaited<ReturnType<typeof showBoxes>>;

beforeAll(async () => {
  shown = await showBoxes({ "0x21": [0, 0, 0], "0x22": [20, 0, 0] });
  await FrontendDevTools.initialize();
});
afterAll(() => shown.close());

/**
 * Zero is the result of a key-in that worked. The key-in is also the message, so a failure tells
 * which one it was.
 */
const run = async (keyin: string) => expect(await VarnixApp.tools.parseAndRun(keyin), keyin).toBe(0);

/** Clicks from above, in metres. */
const click = (x: number) => clickView(shown.viewport, shown.viewport.worldToView({ x, y: 5, z: 10 }));

const getSettings = () => shown.viewport.displayStyle.settings;
const getMapMask = () => getSettings().backgroundMap.planarClipMask;

// Unusable texts don't make the key-in fail: 1.5, -1 and "much" all end as transparency 0, and
// "perhaps" as not inverted.
test.each([
  ["", 0, false],
  [" 0.3 on", 0.3, true],
  [" 1.5 off", 0, false],
  [" -1 perhaps", 0, false],
  [" much", 0, false],
])("SetMapHigherPriorityMask%s", async (texts, transparency, invert) => {
  await run(`SetMapHigherPriorityMask${texts}`);
  expect(getMapMask()).toMatchObject({ mode: 1, priority: 0, transparency, invert });
  await run("UnmaskMap");
  expect(getMapMask().isValid).toBe(false);
});

const elementIds = ["0x21", "0x22"];
const modelIds = [modelId];

test.each([
  ["Element", { elementIds, modelIds }],
  ["ExcludedElement", { elementIds, modelIds, exclude: true }],
  ["Model", { modelIds }],
  ["SubCategory", { modelIds, subCategoryIds: ["0x11"] }],
])("MaskBackgroundMapBy%s masks with all that is clicked", async (name, mask) => {
  await run(`MaskBackgroundMapBy${name} 0.5`);
  // 5 hits the first box and 25 the second. 15 falls between them, and that miss must not disturb
  // the picking.
  for (const x of [5, 15, 25]) await click(x);
  expect(getMapMask().toJSON()).toEqual(
    PlanarClipMaskSettings.create({ ...mask, transparency: 0.5, invert: false }).toJSON(),
  );
  await run("UnmaskMap");
});

test("a reality model is picked first; others keep their masks when it is unmasked", async () => {
  const { model } = shown;
  // With a tilesetUrl in its JSON properties the model of the boxes passes for a reality model;
  // without one its boxes are ordinary elements again.
  const setUrl = (tilesetUrl?: string) =>
    Object.assign(model.models.getLoaded(modelId)?.jsonProperties ?? {}, { tilesetUrl });
  const { planarClipMasks } = getSettings();
  // A mask on some other model, which has to outlast all that follows.
  planarClipMasks.set("0x99", PlanarClipMaskSettings.create({ modelIds }));
  await run("MaskRealityModelByElement");
  await click(5);
  expect(planarClipMasks.size, "an element is no reality model").toBe(1);
  setUrl("scan");
  await click(5);
  // The target is picked by now, so the next click must find an element and no reality model.
  setUrl();
  await click(25);
  expect(planarClipMasks.get(modelId)?.elementIds).toEqual(new Set(["0x22"]));
  setUrl("scan");
  await run("UnmaskRealityModel");
  await click(15);
  expect(planarClipMasks.size, "nothing was clicked").toBe(2);
  await click(5);
  expect([...planarClipMasks].map(([id]) => id)).toEqual(["0x99"]);
});
