/*
 * Checks the flags of filled areas and the mixing of overlay colours, with no sub-category added,
 * so that the default appearance applies.
 */
import { expect, test } from "vitest";
import { FillFlags } from "#common/render/FillFlags.ts";
import { BackgroundFill, FillDisplay } from "#common/symbology/GeometryParams.ts";
import { plainLook } from "#native/tiles/bodies/Body.ts";
import { Appearances } from "./Appearances.ts";

test.each([
  [BackgroundFill.None, FillFlags.Always],
  [BackgroundFill.Solid, FillFlags.Always | FillFlags.Background],
  [BackgroundFill.Outline, FillFlags.Always | FillFlags.Background],
])("areas with background fill %i have the fill flags %i", (backgroundFill, expected) => {
  const look = { ...plainLook, fill: { display: FillDisplay.Always, backgroundFill } };
  expect(new Appearances().getFill(look, { lower: 1, upper: 0 })?.fillFlags).toBe(expected);
});

test("what lies on a piece in several layers doesn't make it brighter than they are", () => {
  const [wall, panel] = [0, 0x646464].map((color) => ({ ...plainLook, color }));
  const overlays = [0.7, 0.7].map((share) => ({ look: panel, share }));
  // The shares add up to 1.4. Each channel changes by 2 * 0.7 * 100 = 140, and divided by 1.4 that
  // is 100, or 0x64; undivided it would be brighter than the panel.
  expect(new Appearances().getMixedSymbology(wall, { lower: 1, upper: 0 }, overlays).color).toBe(0x646464);
});
