/*
 * Checks how FrameBuilder counts independent directions and how its frames are placed and turned.
 * The counting tests feed one builder in sequence, since each count depends on what was announced
 * before; the others call the static methods and compare axes or local coordinates. Seeded random
 * placements bring in rounding, while a table of fixed cases covers how the plane is settled.
 */
import { describe, expect, test } from "vitest";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { FrameBuilder, type FrameSource } from "./FrameBuilder.ts";

const point = (x: number, y: number, z: number) => Point3d.create(x, y, z);
const vector = (x: number, y: number, z: number) => Vector3d.create(x, y, z);

describe("a builder counts the directions it has", () => {
  test("of points", () => {
    const builder = new FrameBuilder();
    // The repeated origin adds nothing, (2, 0, 0) is parallel to the first vector, and (1, 1, 0)
    // lies in the plane of the first two. Once three vectors are kept, (5, 5, 5) changes nothing.
    const points = [
      [0, 0, 0],
      [0, 0, 0],
      [1, 0, 0],
      [2, 0, 0],
      [0, 1, 0],
      [1, 1, 0],
      [0, 0, 1],
      [5, 5, 5],
    ];
    const counts = points.map(([x, y, z]) => builder.announcePoint(point(x, y, z)));
    expect(counts).toEqual([0, 0, 1, 1, 2, 2, 3, 3]);
  });

  test("of vectors", () => {
    const builder = new FrameBuilder();
    // (1, 1e-7, 0) leaves the first vector by a sine of about 1e-7, below the 1e-5 that a second
    // vector needs. The opposite direction counts as parallel too.
    const vectors = [
      [0, 0, 0],
      [1, 0, 0],
      [1, 1e-7, 0],
      [-1, 0, 0],
      [0, 1, 0],
      [1, 1, 0],
      [0, 0, 1],
      [1, 2, 3],
    ];
    const counts = vectors.map(([x, y, z]) => builder.announceVector(vector(x, y, z)));
    expect(counts).toEqual([0, 1, 1, 1, 2, 2, 3, 3]);
  });
});

describe("the frame to distant points", () => {
  test("has the farthest point on its x axis", () => {
    // From (5, 0, 0), the point (9, 0, 0) is 4 away and (6, 3, 0) only about 3.16, so x keeps its
    // direction and the frame is a pure translation.
    const points = [point(5, 0, 0), point(6, 0, 0), point(9, 0, 0), point(6, 3, 0)];
    const expected = Transform.createTranslationXYZ(5, 0, 0);
    expect(FrameBuilder.createFrameToDistantPoints(points)?.isAlmostEqual(expected)).toBe(true);
    const result = Transform.createIdentity();
    expect(FrameBuilder.createFrameToDistantPoints(points, result)).toBe(result);
    expect(result.isAlmostEqual(expected)).toBe(true);
  });

  test("does not exist for points on a line, however they are rounded", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 200; i++) {
      const start = point(random.signed(1, 1e7), random.signed(1, 1e7), random.signed(1, 1e7));
      const direction = vector(random.signed(1, 100), random.signed(1, 100), random.signed(1, 100));
      const points = Array.from({ length: 5 }, () => start.plusScaled(direction, random.next()));
      expect(FrameBuilder.createFrameToDistantPoints(points)).toBeUndefined();
    }
    expect(FrameBuilder.createFrameToDistantPoints([point(0, 0, 0), point(1, 0, 0)])).toBeUndefined();
  });
});

test("a polygon is counterclockwise in its frame, with its first edge along x", () => {
  const random = seededRandom(2);
  for (let i = 0; i < 200; i++) {
    const placement = Transform.createRigidFromOriginAndVector(
      point(random.signed(1, 1e6), random.signed(1, 1e6), random.signed(1, 1e6)),
      vector(random.between(-1, 1), random.between(-1, 1), random.between(-1, 1)),
    );
    // An arrow, whose first corner bends inwards. The first edge is short: it must not decide on the plane alone.
    const xy = [
      [0, 0],
      [0.001, 0.0005],
      [500, 1],
      [20, 100],
      [-500, 1],
    ];
    const polygon = xy.map(([x, y]) => placement.multiplyXYZ(x, y, 0));
    // Reversed, the polygon starts at (-500, 1) and runs clockwise in its placement, so the z axis
    // of its frame has to flip.
    if (i % 2 === 1) polygon.reverse();
    const frame = FrameBuilder.createFrameWithCCWPolygon(polygon);
    // Without a frame the list is empty, the area stays 0 and the check on it fails.
    const local = frame?.multiplyInversePoint3dArray(polygon) ?? [];
    let area = 0;
    for (const [k, corner] of local.entries()) {
      expect(Math.abs(corner.z)).toBeLessThan(1e-6);
      const next = local[(k + 1) % local.length];
      area += (corner.x * next.y - corner.y * next.x) / 2;
    }
    expect(area).toBeGreaterThan(1e4);
    // The allowance grows with the edge: about 1e-6 for the short one, about 5.3e-4 for the edge
    // of length 529 that comes first after reversing.
    expect(Math.abs(local[1].y)).toBeLessThan(1e-6 + 1e-6 * local[1].x);
    expect(local[1].x).toBeGreaterThan(0);
  }
});

describe("a right-handed frame", () => {
  const square = [point(0, 0, 1), point(2, 0, 1), point(2, 2, 1), point(0, 2, 1)];
  const line = [point(1, 0, 0), point(5, 0, 0)];
  // Parallel to the z axis but 1 beside it: the direction of that axis adds nothing, so its origin
  // has to settle the plane.
  const upright = [point(1, 0, 0), point(1, 0, 5)];
  const [x, y, z] = [Vector3d.unitX(), Vector3d.unitY(), Vector3d.unitZ()];
  // Runs through 7 radians, more than a full turn. Sampled in elevenths, its second point is at
  // 7/11, which gives the expected x axis.
  const circle = { fractionToPoint: (f: number) => point(Math.cos(7 * f), 0, Math.sin(7 * f)) };

  // Each row holds the default normal, the data, and the expected x and z axes, or undefined where
  // no frame can exist.
  test.each<[string, Vector3d | undefined, FrameSource[], [Vector3d, Vector3d] | undefined]>([
    ["of a polygon", undefined, [square], [x, z]],
    ["of a polygon, by a default normal", vector(1, 0, -1), [square], [x, z.negate()]],
    ["of a line string in a collection", undefined, [{ children: [{ packedPoints: square }] }], [x, z]],
    [
      "of numbers",
      undefined,
      [
        [
          [0, 0],
          [0, 1],
          [1, 1],
        ],
      ],
      [y, z.negate()],
    ],
    ["of a curve", y, [circle], [vector(Math.cos(7 / 11) - 1, 0, Math.sin(7 / 11)), y]],
    ["of a line", undefined, [line], undefined],
    ["of a line, by a default normal", vector(3, 0, 2), [line], [x, z]],
    ["of a line, by a default normal that runs along it", x, [line], [x, z]],
    ["of a line, by a vector", undefined, [line, y], [x, z]],
    ["of a line, by an axis", undefined, [line, Ray3d.createZAxis()], [x, y.negate()]],
    ["of a line, by an axis beside it", undefined, [upright, Ray3d.createZAxis()], [z, y.negate()]],
    ["of a point", undefined, [point(1, 2, 3)], undefined],
    ["of nothing", z, [[]], undefined],
  ])("%s", (_, defaultNormal, data, expected) => {
    const result = Transform.createIdentity();
    // The transform travels as one more source and must come back as the frame itself.
    const frame = FrameBuilder.createRightHandedFrame(defaultNormal, ...data, result);
    expect(frame).toBe(expected && result);
    if (!frame || !expected) return;
    expect(frame.matrix.isRigid()).toBe(true);
    // Angles ignore length, so the expected axes need not be unit vectors. With a rigid matrix, x
    // and z also fix y.
    expect(frame.matrix.columnX().angleTo(expected[0]).degrees).toBeCloseTo(0);
    expect(frame.matrix.columnZ().angleTo(expected[1]).degrees).toBeCloseTo(0);
  });
});
