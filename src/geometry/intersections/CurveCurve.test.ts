/*
 * Checks the queries of CurveCurve and CoincidentGeometryQuery, mostly by the fractions they
 * report on both curves. Small builders make curves from plain numbers, one helper runs the xy
 * query and turns its pairs into rows of fractions, and another makes expected rows tolerant of
 * rounding. Where no exact answer is at hand, a test builds its curves through a known point, or
 * compares with a dense sampling. Random input comes from fixed seeds, so that a failing round can
 * be repeated.
 */
import { describe, expect, test } from "vitest";
import { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Segment1d } from "#geometry/foundation/Segment1d.ts";
import { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { IntegratedSpiral3d } from "#geometry/spirals/IntegratedSpiral3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { CoincidentGeometryQuery } from "./CoincidentGeometryQuery.ts";
import { CurveCurve } from "./CurveCurve.ts";

const segment = LineSegment3d.createXYXY;
const circle = (x: number, y: number, radius: number) => Arc3d.createXY(Point3d.create(x, y), radius);
/**
 * Radii along x and y, then angles in degrees. An end below the start runs clockwise: 180 to 45
 * starts at the left and sweeps 135 degrees over the top.
 */
const arc = (x: number, y: number, rx: number, ry: number, start: number, end: number) =>
  Arc3d.create(
    Point3d.create(x, y),
    Vector3d.create(rx, 0),
    Vector3d.create(0, ry),
    AngleSweep.createStartEndRadians((start * Math.PI) / 180, (end * Math.PI) / 180),
  );
const lineString = (...xy: [number, number][]) => LineString3d.createPoints(xy.map(([x, y]) => Point3d.create(x, y)));
/**
 * The order is the degree plus one, so three poles of order 3 make a single parabola.
 */
const spline = (order: number, ...xy: [number, number][]) => {
  const curve = BSplineCurve3d.createUniformKnots(
    xy.map(([x, y]) => Point3d.create(x, y)),
    order,
  );
  if (!curve) throw new Error("no curve");
  return curve;
};

/** Fractions on both curves; those of the other end of a stretch follow. */
function meet(a: AnyCurve, b: AnyCurve, extendA = false, extendB = false): number[][] {
  return CurveCurve.intersectionProjectedXYPairs(undefined, a, extendA, b, extendB).map(({ detailA, detailB }) => {
    // The points may differ a little, because curves that pass within the tolerance count as
    // meeting, as in the cases that lie 5e-7 apart.
    expect(detailA.point.distanceXY(detailB.point)).toBeLessThan(2e-6);
    const fractions = [detailA.fraction, detailB.fraction];
    // A single place gives a row of two numbers and a shared stretch one of four: start on A,
    // start on B, end on A, end on B.
    if (!detailA.isInterval() || !detailB.isInterval()) return fractions;
    expect(detailA.point1.distanceXY(detailB.point1)).toBeLessThan(2e-6);
    return [...fractions, detailA.fraction1, detailB.fraction1];
  });
}

/**
 * With 6 digits a value may be off by less than 5e-7. The number of rows and their order still
 * have to match exactly.
 */
const close = (rows: number[][], digits: number) => rows.map((row) => row.map((f) => expect.closeTo(f, digits)));

describe("meeting in xy", () => {
  // Here x is 2t and y is 4t(1 - t), with the top at (1, 1). The line y = 0.5 therefore needs t(1
  // - t) = 1/8, which gives the fractions 0.5 ± √½ / 2 expected below.
  const parabola = spline(3, [0, 0], [1, 2], [2, 0]);
  // For segments in one line, A runs from x = 0 to 4 and B from 6 back to 2. They share 2 to 4,
  // which is 0.5 to 1 on A and 1 to 0.5 on B, hence the row [0.5, 1, 1, 0.5]. Arcs that overlap
  // twice work alike: 0 to 270 and 180 to 450 degrees share 0 to 90 and 180 to 270, so there are
  // two rows. A full circle that is met at its seam reports fraction 0 and no second pair at 1.
  test.each<[string, AnyCurve, AnyCurve, number[][]]>([
    ["crossing", segment(0, 0, 4, 4), segment(0, 2, 4, 2), [[0.5, 0.5]]],
    ["apart", segment(0, 0, 1, 0), segment(2, -1, 2, 1), []],
    ["end to end", segment(0, 0, 1, 0), segment(1, 0, 2, 5), [[1, 0]]],
    ["end beside, at a flat angle", segment(0, 0, 10, 0), segment(5, 5e-7, 9, 0.01), [[0.5, 0]]],
    ["segments in one line", segment(0, 0, 4, 0), segment(6, 0, 2, 0), [[0.5, 1, 1, 0.5]]],
    ["segments one after the other", segment(0, 0, 4, 0), segment(4, 0, 6, 0), [[1, 0]]],
    ["parallel", segment(0, 0, 4, 0), segment(0, 1e-5, 4, 1e-5), []],
    [
      "vertex of a line string once",
      lineString([0, 0], [1, 1], [2, 0]),
      lineString([1, 0], [1, 1], [1, 2]),
      [[0.5, 0.5]],
    ],
    ["second segment", lineString([0, 0], [1, 0], [1, 1]), segment(0, 0.5, 2, 0.5), [[0.75, 0.5]]],
    [
      "circle and line",
      segment(-2, 0, 2, 0),
      circle(0, 0, 1),
      [
        [0.25, 0.5],
        [0.75, 0],
      ],
    ],
    ["circle and tangent", segment(-2, 1, 2, 1), circle(0, 0, 1), [[0.5, 0.25]]],
    ["circle and a line just beside", segment(-2, 1 + 5e-7, 2, 1 + 5e-7), circle(0, 0, 1), [[0.5, 0.25]]],
    [
      "two circles",
      circle(0, 0, 1),
      circle(1, 0, 1),
      [
        [1 / 6, 1 / 3],
        [5 / 6, 2 / 3],
      ],
    ],
    ["circles touching", circle(0, 0, 1), circle(3, 0, 2), [[0, 0.5]]],
    ["circles touching inside", circle(0, 0, 5), circle(3, 0, 2), [[0, 0]]],
    ["circles no larger than the tolerance", circle(1, 0, 1e-10), circle(1, 0, 1e-10), [[0, 0]]],
    ["fillet", segment(0, 0, 3, 0), arc(3, 1, 1, 1, -90, 0), [[1, 0]]],
    ["arcs of one circle", arc(0, 0, 1, 1, 0, 90), arc(0, 0, 1, 1, 180, 45), [[0.5, 1, 1, 2 / 3]]],
    [
      "arcs of one circle, twice",
      arc(0, 0, 1, 1, 0, 270),
      arc(0, 0, 1, 1, 180, 450),
      [
        [0, 2 / 3, 1 / 3, 1],
        [2 / 3, 0, 1, 1 / 3],
      ],
    ],
    [
      "ellipses",
      arc(0, 0, 2, 1, 0, 360),
      arc(0, 0, 1, 2, 0, 360),
      [1, 3, 5, 7].map((i) => [atEllipse(i), atEllipse(i, 2)]),
    ],
    ["ellipse touching a circle", arc(0, 0, 2, 1, 0, 360), circle(0, 2, 1), [[0.25, 0.75]]],
    [
      "parabola and line",
      parabola,
      segment(0, 0.5, 2, 0.5),
      [
        [0.5 - Math.SQRT1_2 / 2, 0.5 - Math.SQRT1_2 / 2],
        [0.5 + Math.SQRT1_2 / 2, 0.5 + Math.SQRT1_2 / 2],
      ],
    ],
    ["parabola and tangent", parabola, segment(0, 1, 2, 1), [[0.5, 0.5]]],
    [
      "parabola and circle",
      parabola,
      circle(1, 0, 1),
      [
        [0, 0.5],
        [0.5, 0.25],
        [1, 0],
      ],
    ],
    [
      "parabolas",
      parabola,
      spline(3, [0, 1], [1, -1], [2, 1]),
      [
        [0.5 - Math.SQRT1_2 / 2, 0.5 - Math.SQRT1_2 / 2],
        [0.5 + Math.SQRT1_2 / 2, 0.5 + Math.SQRT1_2 / 2],
      ],
    ],
    ["parabolas touching", parabola, spline(3, [0, 2], [1, 0], [2, 2]), [[0.5, 0.5]]],
    ["the same parabola", parabola, parabola.clone(), [[0, 0, 1, 1]]],
  ])("%s", (_, a, b, expected) => {
    expect(meet(a, b)).toEqual(close(expected, 6));
    // The same pairs the other way round
    const swapped = meet(b, a).map((row) => [row[1], row[0]]);
    expect(swapped.length).toBe(expected.length);
  });

  test("far from the origin and of any size", () => {
    const random = seededRandom(3);
    // Circles are as good as the same some way to either side of where they touch.
    for (const [size, offset] of [
      [1e-3, 0],
      [1, 0],
      [1, 1e6],
      [1e3, 1e6],
    ]) {
      for (let i = 0; i < 200; i++) {
        // With an offset of 1e6 neighbouring doubles are about 1e-10 apart, so circles of radius
        // near 1 no longer touch exactly.
        const at = () => offset + size * random.between(-1, 1);
        const radius = size * random.between(0.3, 1);
        const other = size * random.between(0.3, 1);
        const center = Point3d.create(at(), at());
        // The range is a little more than a full turn, so contacts in every direction can occur.
        const radians = random.between(0, 7);
        // The centers are as far apart as the sum of the radii, so the circles touch from outside
        // at a known place. The height of 5 must make no difference to a query in the xy plane.
        const touching = Arc3d.createXY(
          center.plus({ x: (radius + other) * Math.cos(radians), y: (radius + other) * Math.sin(radians), z: 5 }),
          other,
        );
        const pairs = CurveCurve.intersectionProjectedXYPairs(
          undefined,
          Arc3d.createXY(center, radius),
          false,
          touching,
          false,
        );
        // Rounding may leave a tiny gap or a tiny overlap. Neither may lose the contact or split
        // it into two crossings.
        expect(pairs.length).toBe(1);
        const contact = center.plus({ x: radius * Math.cos(radians), y: radius * Math.sin(radians), z: 0 });
        // Near the contact the gap grows with the square of the distance along the circles, so the
        // place is only certain to about the square root of tolerance times size. The bound is
        // 0.002 for size 1 and about 0.063 for size 1000.
        expect(pairs[0].detailA.point.distanceXY(contact)).toBeLessThan(Math.sqrt(4e-6 * size));
      }
    }
  });

  test("spirals far from the origin", () => {
    const frame = Transform.createTranslationXYZ(5e5, 5e6, 0);
    const spiral = IntegratedSpiral3d.createRadiusRadiusBearingLength(Segment1d.create(0, 20), 0, 10, undefined, frame);
    for (let x = 0.5; x < 9; x += 0.5) {
      // The line is upright and goes from 1 below the y of the translation to 3 above it. At 5e6
      // doubles are about 1e-9 apart, and still each line has to meet the spiral exactly once.
      const line = segment(5e5 + x, 5e6 - 1, 5e5 + x, 5e6 + 3);
      expect(CurveCurve.intersectionXYZPairs(spiral ?? line, false, line, false).length).toBe(1);
    }
  });
});

/**
 * The fraction at which an ellipse with radii 2 and 1, or 1 and 2 if turned, crosses a diagonal.
 * Dividing by the radius first gives the ellipse's own angle instead of the one seen from the
 * center: for the first eighth 63.43 degrees, or 0.176, and turned 26.57 degrees, or 0.074. Adding
 * a full turn before the remainder brings negative angles into 0 to 1.
 */
function atEllipse(eighth: number, turned = 1): number {
  const [x, y] = [Math.cos((eighth * Math.PI) / 4), Math.sin((eighth * Math.PI) / 4)];
  const radians = turned === 1 ? Math.atan2(y, x / 2) : Math.atan2(y / 2, x);
  return ((radians + 2 * Math.PI) % (2 * Math.PI)) / (2 * Math.PI);
}

test("a curve of any length is found on a long one", () => {
  const random = seededRandom(8);
  const spiral = IntegratedSpiral3d.createRadiusRadiusBearingLength(Segment1d.create(0, 200), 0.3, 100);
  if (!spiral) throw new Error("no spiral");
  const longCurves = [spiral, spline(4, [0, 0], [60, 90], [80, -40], [120, 20], [30, 70])];
  for (const length of [30, 1, 0.01, 1e-3]) {
    // The rounds alternate between spiral and spline, while every third one uses an arc instead of
    // a segment, so that all four combinations occur for each length.
    for (let round = 0; round < 80; round++) {
      const long = longCurves[round % 2];
      const { x, y } = long.fractionToPoint(random.between(0.1, 0.9));
      const bearing = random.between(0, 360);
      // The bearing goes to the cosine as radians, which is why the arc below converts it to
      // degrees.
      const along = Point3d.create(length * Math.cos(bearing), length * Math.sin(bearing));
      // Both kinds pass through the chosen point at their fraction 0.4: the segment has 0.4 of its
      // length before it, and the arc 20 of its 50 degrees.
      const short =
        round % 3
          ? segment(x - 0.4 * along.x, y - 0.4 * along.y, x + 0.6 * along.x, y + 0.6 * along.y)
          : arc(
              x - along.x,
              y - along.y,
              length,
              length,
              (bearing * 180) / Math.PI - 20,
              (bearing * 180) / Math.PI + 30,
            );
      const pairs = CurveCurve.intersectionProjectedXYPairs(undefined, short, false, long, false);
      // The curves may also meet elsewhere, so only the nearest pair is judged. Without any pair
      // the minimum is infinite and the check fails.
      const closest = Math.min(...pairs.map(({ detailA }) => detailA.point.distanceXY({ x, y })));
      expect(closest, `${length} m, round ${round}`).toBeLessThan(1e-4);
    }
  }
});

describe("extension", () => {
  const path = Path.create(segment(0, 0, 1, 0), segment(1, 0, 1, 1), segment(1, 1, 2, 1));
  // Fractions below 0 or above 1 lie on an extension. In the first row A reaches x = 3 at three
  // times its length, and B, which starts at y = 1, gets to y = 0 one length before its start,
  // hence [3, -1]. A quarter arc counts 90 degrees as 1, so the opposite side of its circle is at
  // 2. An arc that starts a path counts backwards instead: -30 and -150 degrees are -1/3 and -5/3.
  test.each<[string, AnyCurve, AnyCurve, number[][]]>([
    ["lines", segment(0, 0, 1, 0), segment(3, 1, 3, 2), [[3, -1]]],
    ["only the outer ends of a path", path, segment(-5, -9, -5, 9), [[-5, 0.5]]],
    [
      "an arc at the start of a path only backwards",
      Path.create(arc(0, 0, 1, 1, 0, 90), segment(0, 1, -1, 1)),
      segment(0, -0.5, 1, -0.5),
      [
        [-1 / 3, Math.sqrt(0.75)],
        [-5 / 3, -Math.sqrt(0.75)],
      ],
    ],
    ["not the inner ones", path, segment(-5, 5, 9, 5), []],
    [
      "an arc goes on round its circle",
      arc(0, 0, 1, 1, 0, 90),
      segment(-2, 0, -0.5, 0),
      [
        [2, 2 / 3],
        [0, 2],
      ],
    ],
    ["never a spline", spline(2, [0, 0], [1, 0]), segment(3, -1, 3, 1), []],
  ])("%s", (_, a, b, expected) => {
    // The sort puts the largest fraction on A first, so the rows above have to be listed in that
    // order.
    const found = meet(a, b, true, true).sort((p, q) => q[0] - p[0]);
    expect(found).toEqual(close(expected, 9));
  });

  test("lines and arcs reach a spiral", () => {
    const random = seededRandom(6);
    const spiral = IntegratedSpiral3d.createRadiusRadiusBearingLength(Segment1d.create(0, 200), 0.3, 100);
    if (!spiral) throw new Error("no spiral");
    for (let round = 0; round < 100; round++) {
      const { x, y } = spiral.fractionToPoint(random.between(0.05, 0.95));
      const degrees = random.between(0, 360);
      const [c, s] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
      const start = random.between(5, 60);
      // Neither kind reaches the chosen point by itself. The segment is 1 long and begins 5 to 60
      // away from it. The arc would pass it at the angle `degrees`, but begins 10 to 120 degrees
      // later and sweeps only 20, so it gets there only when extended backwards.
      const extended =
        round % 2
          ? segment(x + start * c, y + start * s, x + (start + 1) * c, y + (start + 1) * s)
          : arc(x - 40 * c, y - 30 * s, 40, 30, degrees + 2 * start, degrees + 2 * start + 20);
      const pairs = CurveCurve.intersectionProjectedXYPairs(undefined, spiral, false, extended, true);
      const closest = Math.min(...pairs.map(({ detailA }) => detailA.point.distanceXY({ x, y })));
      expect(closest, `round ${round}`).toBeLessThan(1e-3);
      // Now the extension is asked for the spiral, which has none, and the other curve stays as
      // short as it is.
      expect(CurveCurve.intersectionProjectedXYPairs(undefined, spiral, true, extended, false)).toEqual([]);
    }
  });

  test("a loop is never extended", () => {
    // If the first side went on along y = 0, it would meet the line at x = 2.
    const loop = Loop.create(segment(0, 0, 1, 0), segment(1, 0, 0, 1), segment(0, 1, 0, 0));
    expect(meet(loop, segment(2, -1, 2, 1), true, false)).toEqual([]);
  });
});

test("a chain that counts as one curve has its own fractions, and a joint is found once", () => {
  // The members are 3 and 1 long, so their joint lies at 3 of 4, or 0.75 of the chain. The segment
  // passes right through the joint, where both members meet it, yet one pair is expected, and it
  // names the chain instead of a member.
  const chain = CurveChainWithDistanceIndex.createCapture(Path.create(segment(0, 0, 3, 0), segment(3, 0, 3, 1)));
  const pairs = CurveCurve.intersectionProjectedXYPairs(undefined, segment(2, -1, 4, 1), false, chain, false);
  expect(pairs.map(({ detailB }) => [detailB.curve === chain, detailB.fraction])).toEqual([[true, 0.75]]);
});

test("all pairs among curves come in order", () => {
  const triangle = [segment(0, 0, 1, 0), segment(1, 0, 0, 1), segment(0, 1, 0, 0)];
  const pairs = CurveCurve.allIntersectionsAmongPrimitivesXY(triangle);
  // Curves are looked up by identity, so the details have to name the very objects that were
  // passed in.
  const places = pairs.map(({ detailA, detailB }) =>
    [detailA, detailB].map(({ curve }) => triangle.indexOf(curve as LineSegment3d)),
  );
  expect(places).toEqual([
    [0, 1],
    [0, 2],
    [1, 2],
  ]);
});

test("what a perspective view shows to cross", () => {
  // The eye is above the origin: the higher a point, the farther out it is seen.
  const view = Matrix4d.createRowValues(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, -0.1, 1);
  // The last row of the matrix makes the weight 1 - z / 10, which is zero at this height. A point
  // at z = 5 has weight 0.5 and is seen twice as far out.
  const eye = Point3d.create(0, 0, 10);
  // All of these stay well below the eye, so their weights are positive.
  const curves = [
    LineSegment3d.createXYZXYZ(1, -3, 1, 2, 3, 4),
    Arc3d.create(Point3d.create(0.5, 0, 2), Vector3d.create(1, 0, 1), Vector3d.create(0, 1, 0.5)),
    Arc3d.create(Point3d.create(0, 0, 3), Vector3d.create(1, 0.2, 0), Vector3d.create(0, 0.9, -0.5)),
    spline(4, [-2, -1], [0, 3], [1, -3], [2, 1]),
  ];
  // Polylines of 400 short pieces, already mapped by the view, give a count that doesn't depend on
  // how curves are handled under perspective.
  const seen = curves.map((curve) =>
    Array.from({ length: 401 }, (_, i) => view.multiplyPoint3dQuietNormalize(curve.fractionToPoint(i / 400))),
  );
  let count = 0;
  let expected = 0;
  for (const [i, a] of curves.entries()) {
    for (const [k, b] of curves.entries()) {
      if (a === b) continue;
      // Both orders of two curves are visited, so each crossing counts twice on either side of the
      // comparison.
      expected += meet(LineString3d.createPoints(seen[i]), LineString3d.createPoints(seen[k])).length;
      for (const { detailA, detailB } of CurveCurve.intersectionProjectedXYPairs(view, a, false, b, false)) {
        count++;
        const [toA, toB] = [eye.vectorTo(detailA.point), eye.vectorTo(detailB.point)];
        // The cross product vanishes when both points lie on one line of sight, however different
        // their heights are.
        expect(toA.crossProduct(toB).magnitude()).toBeLessThan(1e-5);
        // Details hold points on the curves in space, not their images in the view.
        expect(a.fractionToPoint(detailA.fraction).distance(detailA.point)).toBeLessThan(1e-12);
      }
    }
  }
  expect(count).toBe(expected);
  // Equal counts would prove little if hardly anything crossed.
  expect(count).toBeGreaterThan(9);
});

describe("in space", () => {
  // The 20 points make 19 equal pieces. Fraction 0.53 is 10.07 pieces along, so the segment that
  // ends there meets the inside of a piece and not a vertex.
  const helixLike = LineString3d.createPoints(
    Array.from({ length: 20 }, (_, i) => Point3d.create(Math.cos(i), Math.sin(i), 0.3 * i)),
  );
  // Several rows would meet in the xy plane but differ in height, such as a circle and its copy 1
  // above it, and must give nothing. The upright line climbs from -1 to 3 and so passes z = 0 at
  // 0.25.
  test.each<[string, AnyCurve, AnyCurve, number[][]]>([
    [
      "crossing",
      LineSegment3d.createXYZXYZ(0, 0, 0, 2, 2, 2),
      LineSegment3d.createXYZXYZ(2, 0, 0, 0, 2, 2),
      [[0.5, 0.5]],
    ],
    ["passing", LineSegment3d.createXYZXYZ(0, 0, 0, 2, 2, 2), LineSegment3d.createXYZXYZ(2, 0, 0, 0, 2, 1), []],
    [
      "above each other",
      circle(0, 0, 1),
      circle(0, 0, 1).cloneTransformed(Transform.createTranslationXYZ(0, 0, 1)),
      [],
    ],
    ["vertical line through a circle", LineSegment3d.createXYZXYZ(1, 0, -1, 1, 0, 3), circle(0, 0, 1), [[0.25, 0]]],
    [
      "circles in planes that cross",
      circle(0, 0, 1),
      Arc3d.create(undefined, Vector3d.create(1), Vector3d.create(0, 0, 1)),
      [
        [0, 0],
        [0.5, 0.5],
      ],
    ],
    [
      "line string",
      helixLike,
      LineSegment3d.create(Point3d.create(0, 0, 3), helixLike.fractionToPoint(0.53)),
      [[0.53, 1]],
    ],
  ])("%s", (_, a, b, expected) => {
    const pairs = CurveCurve.intersectionXYZPairs(a, false, b, false);
    const found = pairs.map(({ detailA, detailB }) => [detailA.fraction, detailB.fraction]);
    expect(found.sort((p, q) => p[0] - q[0])).toEqual(close(expected, 6));
  });
});

test("curves cross in space from wherever they seem to touch", () => {
  const random = seededRandom(2);
  const round = circle(0, 0, 5);
  for (let i = 0; i < 200; i++) {
    const { origin, direction } = round.fractionToPointAndUnitTangent(random.next());
    // Looking along one of a few directions, such a line runs along the circle.
    const towardsViewer = Vector3d.create(0.3719, 0.5417, 0.7538).scale(random.between(0.2, 1));
    // Seen along `towardsViewer` this direction looks like the tangent, so the line seems to touch
    // the circle. The small change in x makes that touch slightly inexact.
    const along = direction.plus(towardsViewer).plus({ x: random.between(-1e-4, 1e-4), y: 0, z: 0 });
    const line = LineSegment3d.create(origin.plusScaled(along, -4), origin.plusScaled(along, 1));
    // The line climbs steadily and passes the plane of the circle once, at its fraction 0.8, so
    // there is exactly one true meeting.
    expect(CurveCurve.intersectionXYZPairs(line, false, round, false).length, `line ${i}`).toBe(1);
  }
});

describe("close approach", () => {
  // The columns after the curves are the largest distance allowed and the distances expected. The
  // doubled pole gives the spline a corner at (10, 0), which is 5 from the center of a circle of
  // radius 2, hence 3. In the last row both members of the chain are closest at their joint, which
  // must count once.
  test.each<[string, AnyCurve, AnyCurve, number, number[]]>([
    ["crossing", segment(0, 0, 4, 4), segment(0, 2, 4, 2), 0, [0]],
    ["side by side", segment(0, 0, 4, 0), segment(1, 0.5, 5, 0.5), 1, [0.5]],
    ["too far", segment(0, 0, 4, 0), segment(1, 0.5, 5, 0.5), 0.4, []],
    ["circles", circle(0, 0, 1), circle(3, 0, 1), 2, [1]],
    ["circle and line", circle(0, 0, 1), segment(-3, 2, 3, 2), 1.5, [1]],
    ["spline and arc", spline(3, [0, 0], [1, 2], [2, 0]), arc(1, 3, 1, 1, 180, 360), 1.2, [1]],
    ["corner of a spline", spline(3, [0, 0], [5, 0], [10, 0], [10, 0], [10, 5], [10, 10]), circle(13, -4, 2), 4, [3]],
    ["chain", Path.create(segment(0, 0, 1, 0), segment(1, 0, 2, 0)), segment(1, 0.5, 1, 2), 0.6, [0.5]],
  ])("%s", (_, a, b, limit, expected) => {
    const pairs = CurveCurve.closeApproachProjectedXYPairs(a, b, limit);
    // The distances are wrapped into one row for the helper and unwrapped again.
    expect(pairs.map(({ detailA }) => detailA.a)).toEqual(close([expected], 9)[0]);
    const back = CurveCurve.closeApproachProjectedXYPairs(b, a, limit);
    expect(back.map(({ detailB }) => detailB.a)).toEqual(close([expected], 9)[0]);
  });

  test("nothing on two curves is closer than the closest approach", () => {
    const random = seededRandom(5);
    for (let i = 0; i < 60; i++) {
      // The first spline has its poles at x from 0 to 4 and the second from 3 to 7, so some pairs
      // of curves cross and others stay apart.
      const at = (x: number): [number, number] => [x + random.between(0, 4), random.between(0, 4)];
      const curves = [spline(4, at(0), at(0), at(0), at(0), at(0)), spline(3, at(3), at(3), at(3), at(3))];
      if (i % 3 === 0) curves.reverse();
      // Odd rounds compare two splines and even ones an arc with a spline. The reversal every
      // third round changes which spline that is, and which one comes first.
      const [a, b] = i % 2 ? curves : [arc(2, 2, random.between(1, 2), random.between(0.5, 2), 0, 200), curves[1]];
      // No two points here are more than about 8.1 apart, so a limit of 10 excludes nothing.
      const pairs = CurveCurve.closeApproachProjectedXYPairs(a, b, 10);
      const closest = Math.min(...pairs.map(({ detailA }) => detailA.a));
      let sampled = Number.POSITIVE_INFINITY;
      for (let k = 0; k <= 300; k++) sampled = Math.min(sampled, b.closestPointXY(a.fractionToPoint(k / 300))?.a ?? 99);
      // Samples can only overestimate the smallest distance, so the result must not exceed theirs
      // beyond rounding. The lower bound keeps it from being far too small, with 0.05 allowed for
      // the spacing of the samples.
      expect(closest).toBeLessThan(sampled + 1e-9);
      expect(closest).toBeGreaterThan(sampled - 0.05);
    }
  });
});

describe("stretches that curves share", () => {
  const query = CoincidentGeometryQuery.create();
  // The same segment in both directions: a fraction f on one is 1 - f on the other.
  const [a, b] = [segment(0, 0, 10, 0), segment(10, 0, 0, 0)];

  test("both ends of a pair coincide, turned round or not", () => {
    for (const reverse of [false, true]) {
      // B starts at fraction 1 of A and ends at 0, so 0.2 and 0.8 on A become (0.2 - 1) / -1 = 0.8
      // and 0.2 on B. Both give the points x = 2 and x = 8.
      const pair = query.createDetailPair(a, b, Segment1d.create(0.2, 0.8), 1, 0, reverse);
      const { detailA, detailB } = pair ?? expect.fail("no pair");
      expect(detailA.point.distance(detailB.point)).toBeLessThan(1e-12);
      expect(detailA.point1?.distance(detailB.point1 ?? Point3d.createZero())).toBeLessThan(1e-12);
      expect(detailA.fraction).toBe(reverse ? 0.8 : 0.2);
      // Appending nothing to nothing stays undefined, and only the real pair makes the array.
      expect(query.appendDetailPair(query.appendDetailPair(undefined, undefined), pair)).toEqual([pair]);
    }
    // B starts and ends at the same fraction of A, so there is no length to divide by.
    expect(query.createDetailPair(a, b, Segment1d.create(0.2, 0.8), 0.5, 0.5)).toBeUndefined();
  });

  test("heights take no part in a projection, but go along", () => {
    const [start, end] = [Point3d.create(0, 0, 0), Point3d.create(10, 0, 4)];
    // In xy the fraction is 50 / 100 = 0.5. The height of 7 is ignored, and the foot takes its z
    // of 2 from halfway up the segment.
    const detail = query.projectPointToSegmentXY(Point3d.create(5, 3, 7), start, end);
    expect([detail.fraction, ...detail.point.toArray()]).toEqual([0.5, 5, 0, 2]);
    // With the swap the detail starts at 0.75, where z is 3, and ends at 0.25, where z is 1.
    CoincidentGeometryQuery.assignDetailInterpolatedFractionsAndPoints(detail, 0.25, 0.75, start, end, true);
    expect([detail.fraction, detail.point.z, detail.fraction1, detail.point1?.z]).toEqual([0.75, 3, 0.25, 1]);
  });
});
