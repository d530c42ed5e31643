/*
 * Checks random input by properties that a right answer must have, such as two fractions leading
 * to one point or a way being perpendicular to a line, with limits scaled to the rounding to
 * expect. Fixed cases cover parallel, degenerate and overlapping lines with known numbers. Where
 * an answer goes into a `result` vector, the tests also check that a failure returns false and
 * leaves zeros there. One generator feeds the random cases, so adding a draw changes the input of
 * later ones.
 */
import { describe, expect, test } from "vitest";
import { Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { SmallSystem } from "./SmallSystem.ts";

const random = seededRandom(7);
const randomPoint = () => Point3d.create(random.signed(), random.signed(), random.signed());
/** A vector of any length, in directions that no axis is favoured by. */
const randomVector = () => {
  // One size for all three coordinates lets the length vary without changing the direction.
  const size = Math.abs(random.signed());
  return Vector3d.create(
    size * random.between(-1, 1),
    size * random.between(-1, 1),
    size * random.between(-1, 1) + size / 50,
  );
};

describe("lines in xy", () => {
  const result = Vector2d.create();

  test("cross at fractions that lead to the same point, whatever the height", () => {
    for (let i = 0; i < 2000; i++) {
      const [a0, a1, b0, b1] = [randomPoint(), randomPoint(), randomPoint(), randomPoint()];
      // Without a crossing there are no fractions to check.
      if (!SmallSystem.lineSegment3dXYTransverseIntersectionUnbounded(a0, a1, b0, b1, result)) continue;
      const onA = a0.interpolate(result.x, a1);
      const onB = b0.interpolate(result.y, b1);
      // Rounding grows with the coordinates and with the distance walked along the line, which is
      // long when the fraction is far outside 0 to 1.
      const sizeA = a0.magnitude() + Math.abs(result.x) * a0.distance(a1);
      const sizeB = b0.magnitude() + Math.abs(result.y) * b0.distance(b1);
      // How much rounding of the directions turns into distance along them
      const [u, v] = [Vector2d.createStartEnd(a0, a1), Vector2d.createStartEnd(b0, b1)];
      // The flatter the angle, the further a small error in a direction moves the crossing, so the
      // limit is divided by the sine.
      const sine = Math.abs(u.crossProduct(v)) / (u.magnitude() * v.magnitude());
      const message = `${JSON.stringify([a0, a1, b0, b1])} at ${result.x}, ${result.y}`;
      expect(onA.distanceXY(onB), message).toBeLessThanOrEqual((1e-14 * (sizeA + sizeB)) / sine);
    }
  });

  // In the last case, 3 * (1, 0) from (0, 0) and 0.5 * (0, 2) from (3, -1) both lead to (3, 0).
  test.each([
    ["parallel", [0, 0], [1, 0], [0, 1], [3, 0], undefined],
    ["on one line", [0, 0], [1, 0], [2, 0], [3, 0], undefined],
    ["without length", [0, 0], [0, 0], [2, 0], [3, 0], undefined],
    ["not a number", [0, 0], [1, 0], [Number.NaN, 0], [0, 1], undefined],
    ["beyond the end", [0, 0], [1, 0], [3, -1], [0, 2], { x: 3, y: 0.5 }],
  ])("%s", (_, a0, aDir, b0, bDir, expected) => {
    const [a, u, b, v] = [a0, aDir, b0, bDir].map(([x, y]) => Point2d.create(x, y));
    expect(SmallSystem.lineXYUVTransverseIntersection(a, u, b, v)).toEqual(expected);
    // Presets numbers that are no answer here, so that a failure which doesn't clear the result
    // shows.
    result.set(7, 7);
    const isFound = SmallSystem.lineSegmentXYUVTransverseIntersectionUnbounded(
      ...([a.x, a.y, u.x, u.y] as const),
      ...([b.x, b.y, v.x, v.y] as const),
      result,
    );
    expect([isFound, result.x, result.y]).toEqual([expected !== undefined, expected?.x ?? 0, expected?.y ?? 0]);
  });

  // For an overlap, x holds the fractions on the first line where the second one starts and ends,
  // and y those on the second line for the ends of the first. In the first case these are 1/4 and
  // 3/4, and (0 - 1) / 2 and (4 - 1) / 2. The smaller fraction comes first even when the
  // directions are opposed. A crossing has only `f0`, whose two fractions lead to the same point.
  test.each([
    ["same direction", [0, 0], [4, 0], [1, 0], [2, 0], { f0: { x: 0.25, y: -0.5 }, f1: { x: 0.75, y: 1.5 } }],
    ["against each other", [0, 0], [4, 0], [8, 0], [-2, 0], { f0: { x: 1.5, y: 2 }, f1: { x: 2, y: 4 } }],
    ["within the tolerance", [0, 0], [1, 0], [0, 1e-7], [1, 0], { f0: { x: 0, y: 0 }, f1: { x: 1, y: 1 } }],
    ["apart", [0, 0], [1, 0], [0, 1e-5], [1, 0], undefined],
    ["crossing", [0, 0], [1, 0], [0.5, -1], [0, 2], { f0: { x: 0.5, y: 0.5 } }],
    ["both tiny, crossing", [0, 0], [1e-8, 0], [0, -1e-8], [0, 2e-8], { f0: { x: 0, y: 0.5 } }],
    ["short, across a long one", [0, 0], [1, 0], [0.5, -5e-7], [0, 1e-6], { f0: { x: 0.5, y: 0.5 } }],
  ])("overlap or cross: %s", (_, a0, aDir, b0, bDir, expected) => {
    const [a, u, b, v] = [a0, aDir, b0, bDir].map(([x, y]) => Point2d.create(x, y));
    expect(SmallSystem.lineSegmentXYUVIntersectionUnbounded(a, u, b, v)).toEqual(expected);
  });
});

describe("closest points", () => {
  test("the way from the foot to the point is perpendicular to the line", () => {
    for (let i = 0; i < 1000; i++) {
      const [a0, a1, point] = [randomPoint(), randomPoint(), randomPoint()];
      const along = Vector3d.createStartEnd(a0, a1);
      const fraction = SmallSystem.lineSegment3dClosestPointUnbounded(a0, a1, point);
      if (fraction === undefined) continue;
      const across = Vector3d.createStartEnd(a0.plusScaled(along, fraction), point);
      // The dot product scales with both lengths, so the limit does too; the magnitude of `a0`
      // adds the rounding of its coordinates.
      const size = along.magnitude() * (a0.distance(point) + a0.magnitude());
      expect(Math.abs(across.dotProduct(along))).toBeLessThan(1e-14 * size);
    }
  });

  test("a line that stands upright has a foot in space, but none as seen from above", () => {
    // The point is at height 1 of 4, hence 0.25. From above, both ends fall on (1, 1) and leave no
    // direction to project on.
    const [a0, a1, point] = [Point3d.create(1, 1, 0), Point3d.create(1, 1, 4), Point3d.create(5, 5, 1)];
    expect(SmallSystem.lineSegment3dClosestPointUnbounded(a0, a1, point)).toBe(0.25);
    expect(SmallSystem.lineSegment3dXYClosestPointUnbounded(a0, a1, point)).toBeUndefined();
    expect(SmallSystem.lineSegment3dClosestPointUnbounded(a0, a0, point)).toBeUndefined();
  });

  test("weighted points give the fraction between them, not the one between their positions", () => {
    const point = Point4d.create(1.5, 3, 9, 1);
    // Divided by their weights, the ends are at x = 0 and x = 2, and the foot is at 1.5. At
    // fraction f, x is 4 f / (1 + f), which is 1.5 for f = 0.6; between the positions it would be
    // 0.75.
    const ends = [Point4d.create(0, 0, 0, 1), Point4d.create(4, 0, 5, 2)];
    expect(SmallSystem.lineSegment3dHXYClosestPointUnbounded(ends[0], ends[1], point)).toBeCloseTo(0.6, 15);
    expect(SmallSystem.lineSegment3dHXYClosestPointUnbounded(ends[0], ends[0], point)).toBeUndefined();
  });

  test("the shortest way between two lines is perpendicular to both", () => {
    const result = Vector2d.create();
    for (let i = 0; i < 2000; i++) {
      const [a0, b0, u, v] = [randomPoint(), randomPoint(), randomVector(), randomVector()];
      const [a1, b1] = [a0.plus(u), b0.plus(v)];
      if (!SmallSystem.lineSegment3dClosestApproachUnbounded(a0, a1, b0, b1, result)) continue;
      // Taken from the end points again, because adding `u` and `v` has rounded them and the
      // function only gets the points.
      const [alongA, alongB] = [Vector3d.createStartEnd(a0, a1), Vector3d.createStartEnd(b0, b1)];
      const way = Vector3d.createStartEnd(a0.plusScaled(alongA, result.x), b0.plusScaled(alongB, result.y));
      const size = a0.distance(b0) + Math.abs(result.x) * alongA.magnitude() + Math.abs(result.y) * alongB.magnitude();
      const sine = alongA.crossProduct(alongB).magnitude() / (alongA.magnitude() * alongB.magnitude());
      // Near-parallel lines have a poorly determined closest approach, so the limit widens as the
      // sine shrinks.
      const limit = (1e-14 * (size + a0.magnitude() + b0.magnitude())) / sine;
      expect(Math.abs(way.dotProduct(alongA)) / alongA.magnitude()).toBeLessThan(limit);
      expect(Math.abs(way.dotProduct(alongB)) / alongB.magnitude()).toBeLessThan(limit);
    }
  });

  test("parallel lines have no closest approach, however their directions were rounded", () => {
    const result = Vector2d.create(7, 7);
    for (let i = 0; i < 1000; i++) {
      const [u, scale] = [randomVector(), random.signed()];
      const start = Point3d.create(scale * u.x * 3, scale * u.y * 3, scale * u.z * 3);
      // Each scaled coordinate is rounded by itself, so the two directions can differ in their
      // last digits and their cross product needn't be exactly zero. They must still count as
      // parallel.
      const [a1, b1] = [Point3d.create(u.x, u.y, u.z), Point3d.create(scale * u.x, scale * u.y, scale * u.z)];
      const zero = Point3d.createZero();
      expect(SmallSystem.lineSegment3dClosestApproachUnbounded(zero, a1, zero, b1, result), `${u.toJSON()}`).toBe(
        false,
      );
      // The second line starts and ends at the same point, so it has no direction at all.
      expect(SmallSystem.lineSegment3dClosestApproachUnbounded(zero, a1, start, start, result)).toBe(false);
      expect(result.isZero).toBe(true);
    }
  });
});

describe("linear systems", () => {
  test("two unknowns", () => {
    const result = Vector2d.create();
    expect(SmallSystem.linearSystem2d(2, 0, 0, 4, 2, 8, result)).toBe(true);
    expect(result.toJSON()).toEqual([1, 2]);
    // 1 + 2 * 2 = 5 and 3 * 1 + 4 * 2 = 11.
    expect(SmallSystem.linearSystem2d(1, 2, 3, 4, 5, 11, result)).toBe(true);
    expect(result.toJSON()).toEqual([1, 2]);
    // The determinant is 1 * 4 - 2 * 2 = 0, and the solution of the call before must be gone from
    // `result`.
    expect(SmallSystem.linearSystem2d(1, 2, 2, 4, 1, 1, result)).toBe(false);
    expect(result.toJSON()).toEqual([0, 0]);
  });

  test("three planes meet in a point that lies on all of them", () => {
    for (let i = 0; i < 2000; i++) {
      const origins: Triple = [randomPoint(), randomPoint(), randomPoint()];
      const normals = [randomVector(), randomVector(), randomVector()];
      const [a, b, c] = normals.map((normal) => normal.normalize() ?? Vector3d.unitZ());
      const point = SmallSystem.intersect3Planes(origins[0], a, origins[1], b, origins[2], c);
      // The volume of the box that the unit normals span: 1 when they are perpendicular to each
      // other, near 0 when they almost lie in one plane.
      const volume = Math.abs(a.tripleProduct(b, c));
      if (!point) {
        // Giving up is accepted only for planes that are close to having no single point.
        expect(volume, "of planes without a point").toBeLessThan(0.1);
        continue;
      }
      for (const [k, normal] of [a, b, c].entries()) {
        const size = origins[k].magnitude() + point.magnitude() + origins[0].magnitude();
        const altitude = normal.dotProduct(Vector3d.createStartEnd(origins[k], point));
        // Dividing by the volume allows for the larger error of planes that meet at flat angles.
        expect(Math.abs(altitude)).toBeLessThan((1e-14 * size) / volume);
      }
    }
  });

  test("planes that are parallel or share a line have no single point, however their normals were rounded", () => {
    for (let i = 0; i < 1000; i++) {
      const [a, b] = [randomVector(), randomVector()];
      const [s, t] = [random.signed(), random.signed()];
      const point = randomPoint();
      const parallel = a.scale(s);
      expect(SmallSystem.intersect3Planes(point, a, point, b, point, parallel), "parallel").toBeUndefined();
      // A combination of `a` and `b` lies in their plane, so the three normals leave one direction
      // free. Rounding may hide this behind a determinant that is tiny but not zero.
      const sum = a.scale(s / a.magnitude()).plusScaled(b, t / b.magnitude());
      const [x, y, z] = [a, b, sum];
      expect(
        SmallSystem.linearSystem3d(x.x, x.y, x.z, y.x, y.y, y.z, z.x, z.y, z.z, 0, 0, 0),
        `${JSON.stringify([a, b, sum])}`,
      ).toBeUndefined();
    }
  });

  test("planes far from the origin meet precisely", () => {
    const point = Point3d.create(6.3e6, -2.1e6, 4.7e6);
    const normals = [Vector3d.create(1, 0, 0.1), Vector3d.create(0.1, 1, 0), Vector3d.create(0, 0.1, 1)];
    // A cross product with the normal is perpendicular to it, so each of these points stays on its
    // plane while differing from the point sought.
    const onPlanes = normals.map((normal) => point.plus(normal.crossProduct(Vector3d.create(3, 5, 7))));
    const found = SmallSystem.intersect3Planes(
      ...([onPlanes[0], normals[0], onPlanes[1], normals[1]] as const),
      ...([onPlanes[2], normals[2], Vector3d.create()] as const),
    );
    // Neighbouring doubles near 6.3e6 are about 1e-9 apart, so this allows only a few steps of
    // rounding.
    expect(found?.distance(point)).toBeLessThan(3e-9);
  });

  test("eliminating from a pivot", () => {
    const row = [1, 1, 1];
    // The factor is -1 * 1 / 2 = -0.5, which gives 1 - 0.5 * 4 = -1 and 1 - 0.5 * 6 = -2. The
    // entry in the pivot's own column keeps its 1.
    expect(SmallSystem.eliminateFromPivot([2, 4, 6], 0, row, -1)).toBe(true);
    expect(row).toEqual([1, -1, -2]);
    // A pivot of zero can't be divided by, so the row has to stay as it was.
    expect(SmallSystem.eliminateFromPivot([0, 4, 6], 0, row, -1)).toBe(false);
    expect(row).toEqual([1, -1, -2]);
  });
});

type Triple = [Point3d, Point3d, Point3d];
