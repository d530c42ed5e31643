/*
 * Checks how planes and boxes cut polygons, with small cases written as text and with random
 * polygons from fixed seeds. Most fixed cases use a plane across the x axis, so the expected
 * points and areas can be read off the coordinates. For convex polygons, the two sides must add up
 * to the whole, and clipping must agree with splitting. For other polygons, the boundary pieces
 * are gathered and then joined, and sample points tell whether the resulting parts cover the right
 * region.
 */
import { describe, expect, test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { pointsFromText, pointsToText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { IndexedXYZCollectionPolygonOps } from "./IndexedXYZCollectionPolygonOps.ts";
import { PolygonOps } from "./PolygonOps.ts";

/**
 * These can be taken out of the object because they work through module functions and do not use
 * `this`.
 */
const { clipConvexPolygonInPlace, splitConvexPolygonInsideOutsidePlane } = IndexedXYZCollectionPolygonOps;

const polygon = (text: string) => GrowableXYZArray.create(pointsFromText(text));

/** Everything to the right of x is inside. */
const planeAt = (x: number) => planeThrough(Point3d.create(x), Vector3d.unitX());

function planeThrough(origin: Point3d, normal: Vector3d): Plane3dByOriginAndUnitNormal {
  // Without a plane the test stops here with the normal in the message, rather than failing later
  // on an undefined value.
  const plane = Plane3dByOriginAndUnitNormal.create(origin, normal);
  if (!plane) throw new Error(`No plane with the normal ${JSON.stringify(normal)}`);
  return plane;
}

// A vertex on the plane is listed once, by its own altitude of zero: its two edges have a product
// of zero, not a negative one. The closing edge is tested first, so (1,2) comes before (1,0) when
// that edge crosses. A single point has no edges and gives nothing, even on the plane.
test.each([
  ["two edges", "0,0 2,0 2,2 0,2", "1,0 1,2"],
  ["closed", "0,0 2,0 2,2 0,2 0,0", "1,0 1,2"],
  ["a vertex and an edge", "1,0 2,1 0,1", "1,0 1,1"],
  ["the closing edge first", "0,2 0,0 2,0 2,2", "1,2 1,0"],
  ["all in the plane", "1,0 1,3", "1,0 1,3"],
  ["none", "0,0 0.5,0 0,1", ""],
  ["a point alone", "1,0", ""],
])("crossings of a plane: %s", (_, text, expected) => {
  // A leftover point, which must be gone afterwards.
  const crossings = [Point3d.create(9, 9, 9)];
  IndexedXYZCollectionPolygonOps.polygonPlaneCrossings(planeAt(1), polygon(text), crossings);
  expect(pointsToText(crossings)).toBe(expected);
});

describe("convex polygons", () => {
  // In the last case the right edge is only 1e-9 inside, which is within the tolerance and counts
  // as on the plane. The inside would have no area, so it stays empty and the outside gets the
  // unchanged square.
  test.each([
    ["through", 1, "1,0 2,0 2,2 1,2", "0,0 1,0 1,2 0,2"],
    ["beside", -1, "0,0 2,0 2,2 0,2", ""],
    ["touching an edge", 2 - 1e-9, "", "0,0 2,0 2,2 0,2"],
  ])("split %s", (_, x, expectedInside, expectedOutside) => {
    const square = polygon("0,0 2,0 2,2 0,2");
    const inside = polygon("7,7");
    const outside = polygon("7,7");
    const altitudes = Range1d.createNull();
    splitConvexPolygonInsideOutsidePlane(planeAt(x), square, inside, outside, altitudes);
    expect([pointsToText(inside), pointsToText(outside)]).toEqual([expectedInside, expectedOutside]);
    // The vertices are at x = 0 and x = 2, so for a plane at 1 the altitudes run from -1 to 1.
    expect([altitudes.low, altitudes.high]).toEqual([-x, 2 - x]);
  });

  // With all altitudes zero, the polygon must go to one side only, or two halves would both claim
  // it.
  test("in the plane are inside", () => {
    const plane = planeThrough(Point3d.createZero(), Vector3d.unitZ());
    for (const isInside of [true, false]) {
      const triangle = polygon("0,0 1,0 0,1");
      clipConvexPolygonInPlace(plane, triangle, new GrowableXYZArray(), isInside);
      expect(triangle.length).toBe(isInside ? 3 : 0);
    }
  });

  test("split into parts that make up the whole, each on its side", () => {
    const random = seededRandom(21);
    const work = new GrowableXYZArray();
    for (let round = 0; round < 500; round++) {
      const size = Math.abs(random.signed(1e-3, 1e8));
      const count = random.integer(3, 9);
      const normal = Vector3d.create(random.signed(0.1, 1), random.signed(0.1, 1), random.signed(0.1, 1));
      const plane = planeThrough(Point3d.create(size * random.between(-1, 1)), normal);
      const whole = new GrowableXYZArray();
      for (let i = 0; i < count; i++) {
        // The random part stays below a whole step, so the angles keep increasing and the polygon
        // is convex.
        const radians = (2 * Math.PI * (i + random.between(0, 0.9))) / count;
        // With z equal to y the polygon is flat but tilted, so all three coordinates take part in
        // the cut.
        whole.pushXYZ(size * Math.cos(radians), size * Math.sin(radians), size * Math.sin(radians));
      }
      const parts = [true, false].map((inside) => {
        // Clipping works in place, and the whole is needed again for the other side and for the
        // split.
        const part = whole.clone();
        clipConvexPolygonInPlace(plane, part, work, inside);
        for (const point of part) {
          const altitude = plane.altitude(point) * (inside ? 1 : -1);
          // The fixed part allows for vertices that count as on the plane, the other for rounding,
          // which grows with the coordinates: at a size of 1e8 it adds another 1e-6.
          expect(altitude, `round ${round}`).toBeGreaterThan(-1e-6 - 1e-14 * size);
        }
        // The parts lie in the same tilted plane as the whole, so this one component is enough to
        // compare their areas.
        return PolygonOps.areaNormal(part).z;
      });
      expect((parts[0] + parts[1]) / PolygonOps.areaNormal(whole).z, `round ${round}`).toBeCloseTo(1, 4);
      const inside = new GrowableXYZArray();
      const outside = new GrowableXYZArray();
      splitConvexPolygonInsideOutsidePlane(plane, whole, inside, outside);
      // Exactly equal, without a tolerance: clipping and splitting measure the same altitudes and
      // compute the crossings in the same way.
      expect([inside, outside].map((part) => PolygonOps.areaNormal(part).z)).toEqual(parts);
    }
  });

  test.each([
    ["reaching out on all sides", "-9,-9 9,-9 9,9 -9,9", 6],
    ["a corner of the box", "0,0 9,0 0,9", 6],
    ["touching the box from outside", "2,0 9,0 9,9", 0],
    ["far away", "7,7 9,7 9,9", 0],
  ])("in a box: %s", (_, text, area) => {
    const clipped = polygon(text);
    // The box is 2 by 3 in x and y, hence the area of 6. The polygons lie on its lower z side,
    // which counts as inside.
    const box = Range3d.create(Point3d.create(0, 0, 0), Point3d.create(2, 3, 1));
    IndexedXYZCollectionPolygonOps.intersectRangeConvexPolygonInPlace(box, clipped);
    expect(PolygonOps.areaXY(clipped)).toBe(area);
    expect(clipped.length).toBe(area === 0 ? 0 : 4);
    IndexedXYZCollectionPolygonOps.intersectRangeConvexPolygonInPlace(Range3d.createNull(), clipped);
    expect(clipped.length).toBe(0);
  });
});

describe("any polygon", () => {
  /** The parts of a polygon to the right of x. */
  function partsRightOf(x: number, xyz: GrowableXYZArray): GrowableXYZArray[] {
    const loops = IndexedXYZCollectionPolygonOps.gatherCutLoopsFromPlaneClip(planeAt(x), xyz);
    IndexedXYZCollectionPolygonOps.reorderCutLoops(loops);
    const { inputLoops, outputLoops } = loops;
    // Joining leaves `outputLoops` empty when there are fewer than two loops, so the result is
    // then still in `inputLoops`.
    return (inputLoops.length > 1 ? outputLoops : inputLoops).map((loop) => loop.xyz);
  }

  // Around the notch, the plane leaves two boundary pieces that belong to one part: 2 by 3, less
  // the 1 by 1 end of the notch, gives 5. The prongs also give two pieces, but these must stay
  // apart, with an area of 2 each.
  test.each([
    ["two prongs", "0,0 4,0 4,1 1,1 1,2 4,2 4,3 0,3", 2, [2, 2]],
    ["two prongs with the notch ending on the plane", "0,0 4,0 4,1 2,1 2,2 4,2 4,3 0,3", 2, [2, 2]],
    ["around a notch", "4,0 4,3 0,3 0,2 3,2 3,1 0,1 0,0", 2, [5]],
    ["uncut", "4,0 4,3 3,0", 2, [1.5]],
    ["nothing", "1,0 2,3 1,3", 2, []],
  ])("cut: %s", (_, text, x, areas) => {
    expect(partsRightOf(x, polygon(text)).map((part) => PolygonOps.areaXY(part))).toEqual(areas);
  });

  test("cut into parts that have the same points as before on the inside", () => {
    const random = seededRandom(22);
    for (let round = 0; round < 300; round++) {
      const star = new GrowableXYZArray();
      // An even count lets short and long radii alternate across the closing edge too.
      const count = 2 * random.integer(3, 12);
      // Both orientations occur, since the joining must not depend on the sense of the boundary.
      const direction = random.next() < 0.5 ? 1 : -1;
      for (let i = 0; i < count; i++) {
        const radians = (direction * 2 * Math.PI * (i + random.next())) / count;
        const radius = i % 2 ? random.between(0.5, 3) : random.between(6, 9);
        star.pushXYZ(radius * Math.cos(radians), radius * Math.sin(radians), 0);
      }
      const x = random.between(-5, 5);
      const parts = partsRightOf(x, star);
      for (let i = 0; i < 50; i++) {
        const point = Point3d.create(random.between(-9, 9), random.between(-9, 9));
        // Exactly one part must contain a point that is in the star and right of the plane, and
        // none any other point. Overlapping parts would give 2, a lost one 0.
        const expected = point.x > x && PolygonOps.classifyPointInPolygonXY(point.x, point.y, star) === 1 ? 1 : 0;
        const around = parts.filter((part) => PolygonOps.classifyPointInPolygonXY(point.x, point.y, part) === 1);
        expect(around.length, `(${point.x}, ${point.y}) in round ${round}`).toBe(expected);
      }
    }
  });
});
