/*
 * Checks that GeoJSON gives usable shapes and readable attributes.
 */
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
  // The latitudes of 90 are limited to 89 before they are projected, which keeps the bounds
  // finite.
  const [{ shape, bounds }] = readGeoJson({ features: [{ geometry: { type: "Polygon", coordinates: [ring] } }] });
  expect([isNearShape(shape, 1e6, 1e6, 1), bounds.every(Number.isFinite)]).toEqual([true, true]);
});

test("dates are written for people, and other texts stay as they are", () => {
  // Just the first is a whole date: the second starts like one but goes on differently, and the
  // third has a month 99.
  const properties = { built: "2024-05-01T12:00:00+02:00", plan: "2024-05-01-B", ring: "2024-99-01T12:00Z" };
  const [{ attributes }] = readGeoJson({
    features: [{ properties, geometry: { type: "Point", coordinates: [0, 0] } }],
  });
  const texts = attributes.map(({ value }) => "displayValue" in value && value.displayValue);
  const built = new Date(properties.built).toLocaleString(undefined, { dateStyle: "medium", timeStyle: "short" });
  expect(texts).toEqual([built, properties.plan, properties.ring]);
});
