/*
 * Checks how positions become boxes, centres, camera views and boundaries, and how typed text
 * becomes a position. The hard cases are spans across 180°, where the west end has a larger number
 * than the east end, and input with nothing in it. Most of the expected values are written out as
 * numbers or text; the rest compare a result with what it was made from, as when a view moves or a
 * boundary goes through JSON and back.
 */
import { describe, expect, test } from "vitest";
import { BoundingBox, calculateCoordinateBoundingBox, getShapeCenterCoordinate } from "./BoundingBox.ts";
import { Coordinate } from "./Coordinate.ts";
import { calculateViewportBoundingBoxDistances, focusBoundingBoxOnPosition } from "./camera.ts";
import { ProjectBoundary } from "./ProjectBoundary.ts";
import { parseLatLong } from "./parseLatLong.ts";

/**
 * All of these lie at latitude 10, so that only the longitudes make a difference.
 */
const at = (...longitudes: number[]) => longitudes.map((longitude) => new Coordinate(longitude, 10));

describe("boxes", () => {
  // Each row gives the longitudes, the expected low and high ends, and the centre. From 170 east
  // to -150 is 40°, so the middle is 170 + 20 = 190, written as -170. For 0 and 180 the span from
  // 180 to 0 would be just as narrow; the row pins down which one is taken.
  test.each([
    ["across 180°", [170, -170, 175], [170, -170], 180],
    ["mostly beyond 180°", [170, -150], [170, -150], -170],
    ["across 0°", [-10, 0, 10], [-10, 10], 0],
    ["half the earth, either way", [0, 180], [0, 180], 90],
  ])("%s", (_, longitudes, expected, center) => {
    const { low, high } = calculateCoordinateBoundingBox(at(...longitudes));
    expect([low.longitude, high.longitude]).toEqual(expected);
    expect(calculateCoordinateBoundingBox(at(...longitudes)).GetCenter().longitude).toBe(center);
  });

  test("of one position: about 300 m, or nothing", () => {
    // A degree of longitude shrinks with the cosine of the latitude, about 0.985 at 10°, so the
    // top edge is shorter than the left one. With 0 digits, `toBeCloseTo` allows a difference of
    // less than half a metre.
    const { top, left } = calculateViewportBoundingBoxDistances(calculateCoordinateBoundingBox(at(8, 8)));
    expect(top).toBeCloseTo(296, 0);
    expect(left).toBeCloseTo(300, 0);
    // With `true` as the second argument the box gets no room around it, and both corners are the
    // position itself.
    expect(`${calculateCoordinateBoundingBox(at(8), true)}`).toBe("[[8,10],[8,10]]");
  });
});

// The ring names its first corner twice, so a plain average of its points would give latitude 8
// and longitude 34 instead of 10 and 180.
test.each([
  [
    "a ring across 180°",
    [
      [
        [170, 0],
        [-170, 0],
        [-170, 20],
        [170, 20],
        [170, 0],
      ],
    ],
    "[180,10]",
  ],
  ["a point", [8, 47], "[8,47]"],
  ["nothing", [], "[0,0]"],
])("the middle of %s", (_, coordinates, expected) => {
  expect(`${getShapeCenterCoordinate({ coordinates })}`).toBe(expected);
});

test("a view that moves keeps its size", () => {
  // The box is centred on the equator, where a degree is as long eastward as northward, which is
  // what `metersToDegrees` reckons with. Its top is about 4448 m long; a quarter of top and bottom
  // together is 2224 m, or 0.02° to each side of the new centre.
  const edges = calculateViewportBoundingBoxDistances([0, -0.01, 0.04, 0.01]);
  const moved = calculateViewportBoundingBoxDistances(focusBoundingBoxOnPosition(edges, [100, 0]).bounds);
  expect(moved.top).toBeCloseTo(edges.top, 3);
  expect(moved.left).toBeCloseTo(edges.left, 3);
});

test.each([
  ["47.5, 8.25", [47.5, 8.25]],
  ["47,5, 8,25", [47.5, 8.25]],
  ["47,5;8,25", [47.5, 8.25]],
  ["12.5abc,3", [12.5, 3]],
  [" -1e1 , +.5", [-10, 0.5]],
  ["47°30'N, 8°15'W", [47.5, -8.25]],
  ["47° 30′ 36″ S, 8 E", [-47.51, 8]],
  ["8°15'W, 47°30'N", [47.5, -8.25]],
  ["-0°30', 1", [-0.5, 1]],
  ["40°42'36N, 74 00 36 W", [40.71, -74.01]],
  ["33.85 degrees South, 151:12:36 East", [-33.85, 151.21]],
  ["−33.85, 151.2 m", [-33.85, 151.2]],
  ["-33.85 S, 151", undefined],
  ["33.85 to the S, 151", undefined],
  ["40.7.128, 74", undefined],
  ["47.5 8.25, 12", undefined],
  ["47N, 8S", undefined],
  ["47°75', 8", undefined],
  ["90,0", undefined],
  ["0,-180", undefined],
  ["1,2,3", undefined],
  ["abc,2", undefined],
])("reads %s", (text, expected) => {
  // Adding up minutes and seconds leaves tiny rounding errors, as in 47 + 30/60 + 36/3600 for
  // 47.51. Nine decimals hide them, and `?.` lets `undefined` through for text that must be
  // refused.
  expect(parseLatLong(text)?.map((value) => Number(value.toFixed(9)))).toEqual(expected);
});

describe("boundary", () => {
  // A closed ring: it ends where it starts. Its corners reach from 170 to -170 and from latitude
  // 10 to 20.
  const ring = [new Coordinate(175, 15), ...at(170, -170), new Coordinate(175, 20), new Coordinate(175, 15)];

  test("across 180° fits into a camera that only goes east", () => {
    // The east end is -170 + 360 = 190, so that east stays above west.
    expect(ProjectBoundary.GetBoundingBox({ coordinates: ring })?.bounds).toEqual([170, 10, 190, 20]);
    expect(ProjectBoundary.GetBoundingBox({ coordinates: [] })).toBeUndefined();
  });

  test("travels as a plain record", () => {
    const boundary = new ProjectBoundary(ring, calculateCoordinateBoundingBox(ring), ring[0]);
    // Going through JSON text strips the classes, so `FromDto` has to rebuild the boundary from
    // bare data.
    const back = ProjectBoundary.FromDto(JSON.parse(JSON.stringify(ProjectBoundary.ToDto(boundary))));
    expect(ProjectBoundary.AreEqual(back, boundary)).toBe(true);
    expect(ProjectBoundary.AreEqual(back, { ...boundary, center: undefined })).toBe(false);
    const moved = ring.map(({ longitude, latitude }) => new Coordinate(longitude, latitude + 1));
    // Equality depends on the order, the number and the values of the points: the same ring
    // backwards counts as another one.
    for (const coordinates of [ring.toReversed(), [...ring, ring[0]], moved])
      expect(ProjectBoundary.AreEqual(back, { ...boundary, coordinates })).toBe(false);
    // These corners are points of the ring, starting at 175 and 15, and not the ends of its range.
    const wide = new BoundingBox(ring[0], ring[2]);
    expect(ProjectBoundary.AreEqual(back, { ...boundary, boundingBox: wide })).toBe(false);
  });
});
