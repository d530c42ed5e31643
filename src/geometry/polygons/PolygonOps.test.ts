/*
 * Checks `PolygonOps` against results worked out by hand and against slower, independent
 * calculations on random polygons. The random ones come from fixed seeds, so a failure comes back
 * on the next run. Several tests give the same points both as a plain array and packed, because
 * the two can take different paths through the code. The helpers at the end build the random
 * polygons and the expected answers.
 */
import { describe, expect, test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Point3dArrayCarrier } from "#geometry/arrays/Point3dArrayCarrier.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { MomentData } from "#geometry/frames/MomentData.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { pointsFromText as points } from "#geometry/testing/pointsFromText.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { PolygonOps } from "./PolygonOps.ts";

const packed = (text: string) => GrowableXYZArray.create(points(text));

const square = points("0,0 1,0 1,1 0,1");
const collinear = points("1,1 2,2 4,4");

describe("areas", () => {
  test("of a square, closed or not, in both directions", () => {
    // The closed variant repeats the first vertex, which adds only a triangle without area.
    for (const polygon of [square, [...square, square[0].clone()]]) {
      const reversed = [...polygon].reverse();
      expect([PolygonOps.areaXY(polygon), PolygonOps.areaXY(reversed)]).toEqual([1, -1]);
      expect([PolygonOps.sumTriangleAreas(polygon), PolygonOps.sumTriangleAreas(reversed)]).toEqual([1, 1]);
      // The zero vector falls back to the z axis, the length of 2 is divided out, and the view
      // from below turns the sign.
      const up = [0, 2, -1].map((z) => Vector3d.create(0, 0, z));
      expect(up.map((vector) => PolygonOps.sumTriangleAreasPerpendicularToUpVector(polygon, vector))).toEqual([
        1, 1, -1,
      ]);
    }
  });

  test("of triangles alone are more than the area of a concave polygon", () => {
    const hexagon = points("0,0 4,0 4,1 1,1 1,4 0,4");
    // Seen from (0,0), no triangle of this L shape is turned over, and the sum would be just 7.
    // Starting at (4,0), the doubled areas are 3, -9, 4 and 16: with signs they give 14 / 2 = 7,
    // without signs 32 / 2 = 16.
    const fromCorner = [...hexagon.slice(1), hexagon[0]];
    expect(PolygonOps.areaXY(fromCorner)).toBe(7);
    expect(PolygonOps.sumTriangleAreas(fromCorner)).toBeGreaterThan(7);
  });

  test("and centroids of polygons in space agree with the triangles about an inner point", () => {
    const random = seededRandom(11);
    for (let round = 0; round < 300; round++) {
      const { center, polygon, normal, size } = randomStar(random);
      let area = 0;
      const centroid = Vector3d.createZero();
      // The center sees each edge counterclockwise, so no part is negative. The two vectors add up
      // to three times the offset of the triangle's centroid, hence `part / 3`.
      polygon.forEach((start, i) => {
        const end = polygon[(i + 1) % polygon.length];
        const part = 0.5 * center.crossProductToPoints(start, end).dotProduct(normal);
        area += part;
        centroid.addScaledInPlace(center.vectorTo(start).plus(center.vectorTo(end)), part / 3);
      });
      centroid.scaleInPlace(1 / area);

      const found = PolygonOps.centroidAreaNormal(GrowableXYZArray.create(polygon));
      // Sizes range over many powers of ten, so areas are compared as a ratio and the centroid's
      // error is divided by the size.
      expect(found?.a && found.a / area, `area in round ${round}`).toBeCloseTo(1, 8);
      expect(found?.direction.dotProduct(normal)).toBeCloseTo(1, 10);
      expect(found && found.origin.distance(center.plus(centroid)) / size, `centroid in round ${round}`).toBeLessThan(
        1e-7,
      );
      expect(PolygonOps.areaNormal(polygon).magnitude() / area).toBeCloseTo(1, 8);
    }
  });

  test("centroids in the plane", () => {
    // Starts at a value that no case expects, so a centroid that was left alone would show.
    const centroid = Point2d.create(7, 7);
    const centroidOf = (...xy: number[][]) => [
      PolygonOps.centroidAndAreaXY(
        xy.map(([x, y]) => Point2d.create(x, y)),
        centroid,
      ),
      centroid.toJSON(),
    ];
    expect(centroidOf([0, 0], [1, 0], [1, 1], [0, 1])).toEqual([1, [0.5, 0.5]]);
    // Clockwise, so both the area and the moments are negative, and the signs cancel in the
    // centroid: x is 3 + 108 / -54 = 1.
    expect(centroidOf([3, 0], [0, 0], [0, 6])).toEqual([-9, [1, 2]]);
    // Two points return before the first vertex is read, and leave zeros. Three on a line get as
    // far as the first vertex.
    expect(centroidOf([1, 0], [2, 0])).toEqual([undefined, [0, 0]]);
    expect(centroidOf([1, 1], [2, 2], [4, 4])).toEqual([undefined, [1, 1]]);
  });

  test("and normals that don't exist", () => {
    for (const polygon of [[], points("1,2,3 4,5,6"), collinear]) {
      const normal = Vector3d.create(1, 2, 3);
      expect(PolygonOps.areaNormalGo(new Point3dArrayCarrier(polygon), normal)).toBeUndefined();
      // The result must be cleared even though nothing is returned, or the caller would keep the
      // old 1, 2, 3.
      expect(normal.isZero).toBe(true);
      expect(PolygonOps.unitNormal(new Point3dArrayCarrier(polygon), normal)).toBe(false);
      expect(PolygonOps.centroidAreaNormal(polygon)).toBeUndefined();
      expect(PolygonOps.isConvex(polygon)).toBe(false);
    }
  });
});

test("second moments of areas are those of the triangles in the plane", () => {
  const polygon = points("3,1 9,2 5,3 7,8 2,6");
  const expected = new MomentData();
  expected.clearSums(Point3d.create(1, 2, 0));
  // The line string needs its first point again at the end, while `PolygonOps` implies the closing
  // edge.
  expected.accumulateTriangleToLineStringMomentsXY(undefined, new Point3dArrayCarrier([...polygon, polygon[0]]));
  const products = new Matrix4d();
  PolygonOps.addSecondMomentAreaProducts(polygon, expected.origin, products);
  expect(rounded(products)).toEqual(rounded(expected.sums));
});

test("second moments of the facets of a block are those of its volume", () => {
  // Each bit selects one coordinate of a block of 2 by 3 by 6: corner 5 is (2, 0, 6).
  const corner = (bits: number) => Point3d.create(bits & 1 && 2, bits & 2 && 3, bits & 4 && 6);
  // Each facet goes counterclockwise as seen from outside, so the cones from the origin add up to
  // the block. The three facets through the origin give cones without volume.
  const facets = ["4620", "3751", "1540", "6732", "2310", "5764"].map((bits) => [...bits].map((bit) => corner(+bit)));
  const products = new Matrix4d();
  for (const facet of facets) PolygonOps.addSecondMomentVolumeProducts(facet, Point3d.createZero(), products);
  // The volume of 36 is in the last place. The integral of x² is 36 · 2² / 3 = 48, and that of xy
  // is 36 · 1 · 1.5 = 54.
  expect(rounded(products)).toEqual([
    [48, 54, 108, 36],
    [54, 108, 162, 54],
    [108, 162, 432, 108],
    [36, 54, 108, 36],
  ]);
});

// The star turns left at each vertex but goes round twice, 4π in all, so the signs of its turns
// alone would pass it as convex.
test.each<[string, string, 1 | 0 | -1]>([
  ["triangle", "0,0 4,0 1,3", 1],
  ["square", "0,0 1,0 1,1 0,1", 1],
  ["clockwise square", "0,0 0,1 1,1 1,0", -1],
  ["closed, with repeated and collinear vertices", "0,0 0,0 1,0 2,0 2,0 2,2 0,0", 1],
  ["arrow-head", "0,0 4,0 1,1 0,4", 0],
  ["concave corner given twice", "0,0 4,0 1,1 1,1 0,4", 0],
  ["star of five, which always turns left", "0,5 -3,-4 5,2 -5,2 3,-4", 0],
  ["line", "0,0 1,1 3,3", 0],
  ["nothing", "", 0],
])("convexity: %s", (_, text, direction) => {
  const polygon = points(text);
  expect(PolygonOps.testXYPolygonTurningDirections(polygon)).toBe(direction);
  // A clockwise polygon is convex too: `isConvex` looks from the side of the polygon's own normal,
  // so it sees left turns.
  expect(PolygonOps.isConvex(polygon)).toBe(direction !== 0);
  // Seen from above, heights make no difference.
  const tilted = GrowableXYZArray.create(polygon.map(({ x, y }) => Point3d.create(x, y, 3 * x - y)));
  expect(PolygonOps.testXYPolygonTurningDirections(tilted)).toBe(direction);
  expect(PolygonOps.isConvex(tilted)).toBe(direction !== 0);
});

describe("points in polygons", () => {
  test("agree with the winding of the polygon around them, at vertices and along edges too", () => {
    const random = seededRandom(12);
    for (let round = 0; round < 400; round++) {
      // On a small grid, most points meet vertices, edges or their prolongations.
      const polygon = Array.from({ length: random.integer(3, 8) }, () =>
        Point3d.create(random.integer(0, 5), random.integer(0, 5)),
      );
      const packedPolygon = GrowableXYZArray.create(polygon);
      for (let x = 0; x <= 5; x++) {
        for (let y = 0; y <= 5; y++) {
          // With all vertices at the height of the point there is no inside to speak of, and both
          // methods return no value.
          const expected = polygon.every((point) => point.y === y) ? undefined : classifySlowly(x, y, polygon);
          const name = `(${x}, ${y}) in ${JSON.stringify(polygon)}`;
          expect(PolygonOps.classifyPointInPolygon(x, y, polygon), name).toBe(expected);
          expect(PolygonOps.classifyPointInPolygonXY(x, y, packedPolygon), name).toBe(expected);
        }
      }
    }
  });

  test("are nowhere without a polygon or coordinates", () => {
    expect(PolygonOps.classifyPointInPolygon(0, 0, [])).toBeUndefined();
    expect(PolygonOps.classifyPointInPolygonXY(0, 0, new GrowableXYZArray())).toBeUndefined();
    expect(PolygonOps.classifyPointInPolygon(Number.NaN, Number.NaN, square)).toBeUndefined();
  });
});

describe("changes", () => {
  test("turn loops to the outward normal, once", () => {
    // The first goes clockwise and is reversed, the second already faces up, and the third has no
    // normal and is passed over.
    const loops = [packed("0,0 0,1 1,1 1,0"), packed("0,0 1,0 1,1"), packed("0,0 1,1")];
    const up = Vector3d.unitZ();
    expect(PolygonOps.orientLoopsCCWForOutwardNormalInPlace(loops, up)).toBe(1);
    expect(PolygonOps.orientLoopsCCWForOutwardNormalInPlace(loops, up)).toBe(0);
    expect(PolygonOps.areaXY(loops[0])).toBe(1);
    // A single loop is accepted as well. Its normal is at right angles to x, and only a negative
    // product reverses it.
    expect(PolygonOps.orientLoopsCCWForOutwardNormalInPlace(loops[1], Vector3d.unitX())).toBe(0);
  });

  // With a tolerance of 0.1, an end 5 away gets a new point, an end 0.01 away is moved onto the
  // first, and a single point stays as it is.
  test.each([
    ["far end", "0,0 5,0", "0,0 5,0 0,0"],
    ["close end", "0,0 5,0 0.01,0", "0,0 5,0 0,0"],
    ["single point", "3,4", "3,4"],
  ])("close a polygon: %s", (_, open, closed) => {
    const list = points(open);
    PolygonOps.forceClosure(list, 0.1);
    expect(list).toEqual(points(closed));
    const array = packed(open);
    PolygonOps.forceClosure(array, 0.1);
    expect(array.getPoint3dArray()).toEqual(points(closed));
  });

  test("close a copy only when needed", () => {
    const closed = [...square, square[0].clone()];
    expect(PolygonOps.ensureClosed(closed)).toBe(closed);
    const copy = PolygonOps.ensureClosed(square);
    expect([copy.length, square.length]).toEqual([5, 4]);
    // Closing the copy again returns the same object, which shows that its last point equals the
    // first exactly.
    expect(PolygonOps.ensureClosed(copy)).toBe(copy);
  });
});

/**
 * Sums taken in a different order differ in their last bits, so entries are compared to nine
 * decimals.
 */
const rounded = (matrix: Matrix4d) => matrix.rowArrays((value) => Math.round(value * 1e9) / 1e9);

/** A star-shaped polygon on a random plane, counterclockwise about the normal, of any size and up to 100 sizes away. */
function randomStar(random: SeededRandom) {
  const size = Math.abs(random.signed(1e-4, 1e8));
  const normal = Vector3d.create(random.signed(0.1, 1), random.signed(0.1, 1), random.signed(0.1, 1));
  normal.normalizeInPlace();
  const frame = Matrix3d.createRigidHeadsUp(normal);
  const center = Point3d.create(random.between(-100, 100), random.between(-100, 100), random.between(-100, 100));
  center.scaleInPlace(size);
  const count = random.integer(3, 12);
  const polygon = Array.from({ length: count }, (_, i) => {
    // Neighbors are at most 1.45 / count of a turn apart: 0.483 for a triangle, still less than
    // half, so the center stays inside.
    const radians = (2 * Math.PI * (i + random.between(0, 0.45))) / count;
    const radius = size * random.between(0.2, 1);
    return center.plus(frame.multiplyXYZ(radius * Math.cos(radians), radius * Math.sin(radians), 0));
  });
  return { center, polygon, normal, size };
}

/**
 * Adds up the angles under which the point sees the edges. Only for small whole numbers, where the products are exact.
 */
function classifySlowly(x: number, y: number, polygon: readonly Point3d[]): 1 | 0 | -1 {
  const point = Point3d.create(x, y);
  let radians = 0;
  for (let i = 0; i < polygon.length; i++) {
    const start = polygon[i];
    const end = polygon[(i + 1) % polygon.length];
    const cross = point.crossProductToPointsXY(start, end);
    const dot = point.dotVectorsToTargets(start, end);
    // The point is on the line of the edge and not beyond either end; at a vertex the dot product
    // is 0.
    if (cross === 0 && dot <= 0) return 0;
    radians += Math.atan2(cross, dot);
  }
  // The sum is a whole number of turns apart from rounding. Only odd counts are inside: -1 gives
  // 1, while a polygon that goes round the point twice gives -1.
  return Math.round(radians / (2 * Math.PI)) % 2 === 0 ? -1 : 1;
}
