import { expect, test } from "vitest";
import { isNearShape } from "./isNearShape.ts";
import { readGeoJson } from "./readGeoJson.ts";

test("an area that reaches the poles covers what lies in it", () => {
  const ring = [
    [-180, -90],
    [180, -90],
    [180, 90],
    [-180, 90],
    [-180, -90],
  ];
  const [{ shape, bounds }] = readGeoJson({ features: [{ geometry: { type: "Polygon", coordinates: [ring] } }] });
  expect([isNearShape(shape, 1e6, 1e6, 1), bounds.every(Number.isFinite)]).toEqual([true, true]);
});
