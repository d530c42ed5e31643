import { expect, test } from "vitest";
import { ColorValue } from "./ColorValue.ts";

test.each([
  ["nothing", null, 0],
  ["a record of another kind", {} as never, 0],
  ["RGB, whatever else the record has", { r: 255, g: 0, b: 0, h: 120, s: 100, l: 50 }, 0x0000ff],
  ["HSL with an opacity", { h: 120, s: 100, l: 50, a: 0.5 }, 0x8000ff00],
  ["a hue beyond the circle", { h: 360 + 120, s: 200, v: 100 }, 0x00ff00],
  ["digits alone", " 00AEEF ", 0xefae00],
])("a colour is made of %s", (_, value, tbgr) => {
  expect(ColorValue.create(value).toTbgr()).toBe(tbgr);
});

test.each([
  [0x000000ff, "rgb(255, 0, 0)", "hsla(0, 100%, 50%, 1)", "hsv(0, 100%, 100%)"],
  [0x80ffff00, "rgb(0, 255, 255)", "hsla(180, 100%, 50%, 0.5)", "hsv(180, 100%, 100%)"],
  [0x00808080, "rgb(128, 128, 128)", "hsla(0, 0%, 50.2%, 1)", "hsv(0, 0%, 50.2%)"],
  // Just below a full circle.
  [0x000100ff, "rgb(255, 0, 1)", "hsla(0, 100%, 50%, 1)", "hsv(0, 100%, 100%)"],
])("%i is written in each form", (tbgr, rgb, hsl, hsv) => {
  const color = ColorValue.fromTbgr(tbgr);
  expect([color.toRgbString(), color.toHslString(true), color.toHsvString()]).toEqual([rgb, hsl, hsv]);
});

test("a grey keeps the hue that it was made with", () => {
  expect(ColorValue.fromHSL({ h: 200, s: 0, l: 50 }).toHslString()).toBe("hsl(200, 0%, 50.2%)");
});
