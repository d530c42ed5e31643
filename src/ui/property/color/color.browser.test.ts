import { expect, onTestFinished, test } from "vitest";
import { HSVColor } from "#common/symbology/ColorDef.ts";
import { calculateChange as changeHue } from "./HueSlider.tsx";
import { calculateChange as changeShade } from "./SaturationPicker.tsx";

function createBox(width: number, height: number): HTMLElement {
  const box = document.createElement("div");
  box.style.cssText = `position: absolute; left: 10px; top: 20px; width: ${width}px; height: ${height}px`;
  document.body.append(box);
  onTestFinished(() => box.remove());
  return box;
}

test("chooses colours where people press", () => {
  const hue = (place: number) => changeHue(7, { pageX: 10 + place, pageY: 20 }, true, createBox(200, 10));
  expect([100, -5, 205].map(hue)).toEqual([180, 0, 359]);
  const verticalHue = (place: number) => changeHue(7, { pageX: 10, pageY: 20 + place }, false, createBox(10, 200));
  expect([100, -5, 205].map(verticalHue)).toEqual([180, 359, 0]);
  const shade = (x: number, y: number) =>
    changeShade({ touches: [{ pageX: 10 + x, pageY: 20 + y }] }, new HSVColor(7, 1, 1), createBox(100, 100));
  expect([shade(25, 75), shade(-9, 109)]).toMatchObject([
    { h: 7, s: 25, v: 25 },
    { h: 7, s: 0, v: 0 },
  ]);
  // A finger that was lifted has no place.
  expect(changeHue(7, { touches: [] }, true, createBox(200, 10))).toBe(7);
});
