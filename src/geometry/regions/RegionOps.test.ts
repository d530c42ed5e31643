import { describe, expect, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { OffsetOptions } from "#geometry/curves/OffsetOptions.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceQuery } from "#geometry/mesh/PolyfaceQuery.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import { curvedFaceArea } from "./classifyFaces.ts";
import { LoopCarrier } from "./LoopCarrier.ts";
import { PlanarSubdivision } from "./PlanarSubdivision.ts";
import { RegionBooleanContext } from "./RegionBooleanContext.ts";
import { RegionOps } from "./RegionOps.ts";
import { RegionBinaryOpType, RegionGroupOpType } from "./RegionOpTypes.ts";
import { SortablePolygon } from "./SortablePolygon.ts";
import type { AnyRegion } from "./uniteRegions.ts";

type Points = Point3d[];

const rectangle = (x0: number, y0: number, x1: number, y1: number): Points => [
  Point3d.create(x0, y0),
  Point3d.create(x1, y0),
  Point3d.create(x1, y1),
  Point3d.create(x0, y1),
];
const circle = (x: number, y: number, radius: number) => Loop.create(Arc3d.createXY(Point3d.create(x, y), radius));

const areaOfRegion = (region: AnyRegion | undefined) => (region ? (RegionOps.computeXYArea(region) ?? Number.NaN) : 0);
const areaOfMesh = (mesh: IndexedPolyface | undefined) => (mesh ? PolyfaceQuery.sumFacetAreas(mesh) : 0);

const fineStrokes = StrokeOptions.createForCurves();
fineStrokes.angleTol = Angle.createDegrees(1);

const { Union, Intersection, AMinusB, BMinusA, Parity } = RegionBinaryOpType;
const operations = [Union, Intersection, AMinusB, BMinusA, Parity];

describe("booleans of polygons", () => {
  const square = rectangle(0, 0, 4, 4);
  const ring = [square, rectangle(1, 1, 3, 3)];
  test.each<[string, (Points | Points[])[], (Points | Points[])[], number[]]>([
    ["apart", [square], [rectangle(5, 0, 6, 1)], [17, 0, 16, 1, 17]],
    ["one inside the other", [square], [rectangle(1, 1, 2, 2)], [16, 1, 15, 0, 15]],
    ["overlapping", [square], [rectangle(2, 2, 6, 6)], [28, 4, 12, 12, 24]],
    ["side by side", [square], [rectangle(4, 1, 5, 2)], [17, 0, 16, 1, 17]],
    ["the same", [square], [square.toReversed()], [16, 16, 0, 0, 0]],
    ["common edges", [square], [rectangle(0, 0, 2, 4)], [16, 8, 8, 0, 8]],
    ["an island in a hole", [ring], [rectangle(1.5, 1.5, 2.5, 2.5)], [13, 0, 12, 1, 13]],
    ["a plug in a hole", [ring], [rectangle(1, 1, 3, 3)], [16, 0, 12, 4, 16]],
    [
      "entries are united, a set isn't",
      [square, rectangle(2, 0, 6, 4)],
      [[square, rectangle(2, 0, 6, 4)]],
      [24, 16, 8, 0, 8],
    ],
    ["nothing to add", [square, rectangle(3, 3, 5, 5)], [], [19, 0, 19, 0, 19]],
    [
      "a figure eight",
      [[Point3d.create(0, 0), Point3d.create(2, 2), Point3d.create(2, 0), Point3d.create(0, 2)]],
      [rectangle(0, 0, 1, 2)],
      [3, 1, 1, 1, 2],
    ],
  ])("%s", (_, a, b, expected) => {
    const meshes = operations.map((operation) =>
      areaOfMesh(RegionOps.polygonBooleanXYToPolyface(a, operation, b, true)),
    );
    expect(meshes).toEqual(expected.map((area) => expect.closeTo(area, 9)));
    const regions = operations.map((operation) => areaOfRegion(RegionOps.polygonBooleanXYToLoops(a, operation, b)));
    expect(regions).toEqual(expected.map((area) => expect.closeTo(area, 9)));
  });

  test("facets of any shape cover a face with holes once", () => {
    const holes = [rectangle(1, 1, 2, 2), rectangle(3, 1, 4, 2), rectangle(1, 3, 4, 4)];
    const mesh = RegionOps.polygonXYAreaDifferenceLoopsToPolyface(rectangle(0, 0, 5, 5), holes);
    expect(mesh?.facetCount).toBe(1);
    expect(areaOfMesh(mesh)).toBeCloseTo(25 - 5, 9);
  });

  test("a point is in the result when it is in the right operands", () => {
    const random = seededRandom(7);
    for (let round = 0; round < 60; round++) {
      const size = [1, 1e3, 1e-2][round % 3];
      const offset = [0, 1e6][round % 2];
      // Half of the rounds on a coarse grid, where edges lie on each other
      const grid = round % 4 < 2 ? 0 : 4;
      const a = createStar(random, size, offset, grid);
      const b = createStar(random, size, offset, grid);
      for (const operation of operations) {
        const region = RegionOps.polygonBooleanXYToLoops([a], operation, [b]);
        const loops =
          region
            ?.collectCurvePrimitives()
            .map((curve) => curve.collectCurvePrimitives(undefined, true, true).map((edge) => edge.startPoint())) ?? [];
        for (let i = 0; i < 50; i++) {
          const point = Point3d.create(offset + size * random.between(-1, 1), offset + size * random.between(-1, 1));
          const [isInA, isInB] = [a, b].map((loop) => isInside(point, [loop]));
          const expected = [isInA || isInB, isInA !== isInB, isInA && isInB, isInA && !isInB, isInB && !isInA][
            operation
          ];
          if (isInside(point, loops) === expected) continue;
          // Only what is on an edge, except for rounding, may be taken for either.
          const distance = Math.min(...[a, b].map((loop) => distanceToEdges(point, loop)));
          expect(distance).toBeLessThan(3e-6);
        }
      }
    }
  });
});

function createStar(random: SeededRandom, size: number, offset: number, grid: number): Points {
  const count = random.integer(3, 25);
  return Array.from({ length: count }, () => {
    const at = () => {
      const value = random.between(-1, 1);
      return offset + size * (grid > 0 ? Math.round(value * grid) / grid : value);
    };
    return Point3d.create(at(), at());
  });
}

function isInside(point: Point3d, loops: Points[]): boolean {
  return (
    loops.filter((loop) => PolygonOps.classifyPointInPolygonXY(point.x, point.y, GrowableXYZArray.create(loop)) === 1)
      .length %
      2 ===
    1
  );
}

function distanceToEdges(point: Point3d, loop: Points): number {
  return Math.min(
    ...loop.map((start, i) => LineSegment3d.create(start, loop[(i + 1) % loop.length]).closestPointXY(point).a),
  );
}

describe("booleans of curved regions", () => {
  const arc = (x: number, y: number, radius: number, start: number, end: number) =>
    Arc3d.create(
      Point3d.create(x, y),
      Vector3d.create(radius, 0),
      Vector3d.create(0, radius),
      AngleSweep.createStartEndRadians(start, end),
    );
  const lens = 2 * (Math.PI / 3 - Math.sqrt(3) / 4);
  const stadium = Loop.create(
    LineSegment3d.createXYXY(0, -1, 3, -1),
    arc(3, 0, 1, -Math.PI / 2, Math.PI / 2),
    LineSegment3d.createXYXY(3, 1, 0, 1),
    arc(0, 0, 1, Math.PI / 2, (3 * Math.PI) / 2),
  );
  const pi = Math.PI;
  test.each<[string, AnyRegion, AnyRegion, number, number]>([
    ["two circles", circle(0, 0, 1), circle(1, 0, 1), 2 * pi - lens, lens],
    ["a circle in another", circle(0, 0, 3), circle(1, 0, 1), 9 * pi, pi],
    ["touching inside", circle(0, 0, 3), circle(2, 0, 1), 9 * pi, pi],
    ["touching outside", circle(0, 0, 1), circle(3, 0, 2), 5 * pi, 0],
    ["the same", circle(0, 0, 1), circle(0, 0, 1), pi, pi],
    ["the same from another start", circle(0, 0, 1), Loop.create(arc(0, 0, 1, 1, 1 - 2 * pi)), pi, pi],
    ["a square round a circle", Loop.createPolygon(rectangle(-1, -1, 1, 1)), circle(0, 0, 1), 4, pi],
    ["a stadium and its end", stadium, circle(3, 0, 1), 6 + pi, pi],
    ["a stadium and half of it", stadium, Loop.createPolygon(rectangle(0, -1, 3, 0)), 6 + pi, 3],
    ["with a hole", ParityRegion.createLoops([circle(0, 0, 3), circle(0, 0, 2)]), circle(0, 0, 1), 6 * pi, 0],
    [
      "with a hole that has all corners to the right of what is in it",
      ParityRegion.createLoops([
        circle(0, 0, 3),
        Loop.create(arc(0, 0, 2, -pi / 4, pi / 4), arc(0, 0, 2, pi / 4, 1.75 * pi)),
      ]),
      circle(0, -1.2, 0.5),
      5.25 * pi,
      0,
    ],
  ])("%s", (_, a, b, union, intersection) => {
    const areaA = Math.abs(areaOfRegion(a));
    const areaB = Math.abs(areaOfRegion(b));
    const areas = operations.map((operation) => areaOfRegion(RegionOps.polygonBooleanXYToLoops([a], operation, [b])));
    const expected = [union, intersection, areaA - intersection, areaB - intersection, union - intersection];
    expect(areas).toEqual(expected.map((area) => expect.closeTo(area, 6)));
  });

  test("areas of random shapes add up", () => {
    const random = seededRandom(11);
    const createBlob = () => {
      const center = [random.between(-1, 1), random.between(-1, 1)];
      const points = Array.from({ length: 8 }, (_, i) => {
        const radius = random.between(0.8, 1.6);
        return Point3d.create(center[0] + radius * Math.cos((i * pi) / 4), center[1] + radius * Math.sin((i * pi) / 4));
      });
      const curve = BSplineCurve3d.createUniformKnots([...points, points[0]], 4);
      return curve ? Loop.create(curve) : circle(0, 0, 1);
    };
    for (let i = 0; i < 30; i++) {
      const a = createBlob();
      const b = i % 2 ? createBlob() : circle(random.between(-1, 1), 0, random.between(0.5, 1.5));
      const [union, intersection, onlyA, onlyB, parity] = operations.map((operation) =>
        areaOfRegion(RegionOps.polygonBooleanXYToLoops([a], operation, [b])),
      );
      expect(union + intersection).toBeCloseTo(areaOfRegion(a) + areaOfRegion(b), 5);
      expect(onlyA + intersection).toBeCloseTo(areaOfRegion(a), 5);
      expect(onlyB + intersection).toBeCloseTo(areaOfRegion(b), 5);
      expect(parity).toBeCloseTo(onlyA + onlyB, 5);
    }
  });

  test("shapes that touch, share edges and round off corners, turned and far away", () => {
    const random = seededRandom(77);
    const createShape = (transform: Transform): Loop => {
      const [x, y, width, height] = [0, 0, 2, 2].map((least) => random.integer(least, least + 3));
      const corner = (i: number) => {
        const center = [x + (i === 0 || i === 3 ? 1 : width - 1), y + (i < 2 ? 1 : height - 1)];
        return arc(center[0], center[1], 1, (i + 2) * (pi / 2), (i + 3) * (pi / 2));
      };
      const corners = [0, 1, 2, 3].map(corner);
      const rounded = corners.flatMap((curve, i) => {
        const end = corners[(i + 1) % 4].startPoint();
        return curve.endPoint().isAlmostEqual(end) ? [curve] : [curve, LineSegment3d.create(curve.endPoint(), end)];
      });
      const kinds = [
        Loop.createArray(rounded),
        circle(x, y, width),
        Loop.createPolygon(rectangle(x, y, x + width, y + height)),
      ];
      const loop = kinds[random.integer(0, 2)];
      loop.tryTransformInPlace(transform);
      return loop;
    };
    for (let i = 0; i < 150; i++) {
      const rotation = Matrix3d.createRotationAroundVector(
        Vector3d.unitZ(),
        Angle.createRadians(i % 3 ? random.between(0, 7) : 0),
      );
      const place = Transform.createOriginAndMatrix(Point3d.create(i % 2 ? 3e5 : 0, 0), rotation);
      const [a, b] = [[createShape(place), createShape(place)], [createShape(place)]];
      const areas = operations.map((operation) => areaOfRegion(RegionOps.polygonBooleanXYToLoops(a, operation, b)));
      // The same regions with strokes
      const [strokedA, strokedB] = [a, b].map((loops) =>
        loops.map((loop) => RegionOps.strokeRegionComponent(loop, fineStrokes)),
      );
      operations.forEach((operation, k) => {
        const expected = areaOfRegion(RegionOps.polygonBooleanXYToLoops(strokedA, operation, strokedB));
        expect(Math.abs(areas[k] - expected)).toBeLessThan(0.1);
      });
      const [union, intersection, onlyA, onlyB, parity] = areas;
      expect(Math.abs(union - onlyA - onlyB - intersection) + Math.abs(parity - onlyA - onlyB)).toBeLessThan(1e-4);
    }
  });

  test("nothing is lost where edges nearly coincide", () => {
    const random = seededRandom(5);
    const round = ({ x, y }: Point3d) => Point3d.create(Number(x.toFixed(5)), Number(y.toFixed(5)));
    /** A plot with two round corners, and the same one as a file with five decimals has it. */
    const createPlots = () => {
      const [width, depth, radius] = [random.between(10, 30), random.between(10, 30), random.between(2, 9)];
      const place = Transform.createOriginAndMatrix(
        Point3d.create(random.between(0, 100), random.between(0, 100)),
        Matrix3d.createRotationAroundVector(Vector3d.unitZ(), Angle.createRadians(random.between(0, 7))),
      );
      const points = [
        [0, 0],
        [width, 0],
        [width, depth - radius],
        [width - radius * (1 - Math.SQRT1_2), depth - radius * (1 - Math.SQRT1_2)],
        [width - radius, depth],
        [0, depth],
      ].map(([x, y]) => place.multiplyXYZ(x, y, 0));
      return [points, points.map(round)].map(([a, b, c, d, e, f]) =>
        Loop.create(
          LineSegment3d.create(a, b),
          LineSegment3d.create(b, c),
          expectDefined(Arc3d.createCircularStartMiddleEnd(c, d, e)),
          LineSegment3d.create(e, f),
          LineSegment3d.create(f, a),
        ),
      );
    };
    for (let i = 0; i < 100; i++) {
      const [plot, copy] = createPlots();
      const area = areaOfRegion(plot);
      for (const operation of [Union, Intersection])
        expect(areaOfRegion(RegionOps.polygonBooleanXYToLoops([plot], operation, [copy]))).toBeCloseTo(area, 1);
    }
    // No tolerance tells these arcs apart.
    const disc = Loop.create(
      LineSegment3d.createXYXY(0, 0, 500, 0),
      arc(0, 0, 500, 0, pi / 2),
      LineSegment3d.createXYXY(0, 500, 0, 0),
    );
    const moved = expectDefined(disc.cloneTransformed(Transform.createTranslationXYZ(3e-6, 0, 0)));
    const union = areaOfRegion(RegionOps.polygonBooleanXYToLoops([disc], Union, [moved]));
    expect(union / (pi * 62_500)).toBeCloseTo(1, 5);
  });

  test.each([
    [50, 2.5, 2.8],
    [250, 2, 2.6],
  ])("neighbours along an arc of radius %i that one of them has rounded", (radius, start, end) => {
    const round = ({ x, y }: Point3d) => Point3d.create(Number(x.toFixed(5)), Number(y.toFixed(5)));
    const createPlot = (inner: number, outer: number, move: (point: Point3d) => Point3d) => {
      const [a, b, c, d, e, f] = [inner, outer].flatMap((r) =>
        [start, 0.5 * (start + end), end].map((angle) =>
          move(Point3d.create(r * Math.cos(angle), r * Math.sin(angle))),
        ),
      );
      return Loop.create(
        expectDefined(Arc3d.createCircularStartMiddleEnd(d, e, f)),
        LineSegment3d.create(f, c),
        expectDefined(Arc3d.createCircularStartMiddleEnd(c, b, a)),
        LineSegment3d.create(a, d),
      );
    };
    const plot = createPlot(radius, radius + 10, (point) => point);
    const neighbour = createPlot(radius - 10, radius, round);
    for (const operation of [Union, Parity])
      expect(areaOfRegion(RegionOps.polygonBooleanXYToLoops([plot], operation, [neighbour]))).toBeCloseTo(
        20 * radius * (end - start),
        1,
      );
  });

  test("curves that were cut inside the result are whole again", () => {
    const union = RegionOps.polygonBooleanXYToLoops([circle(0, 0, 1)], Union, [
      circle(0.5, 0, 0.2),
      circle(0.9, 0, 0.1),
    ]);
    expect(union instanceof Loop && union.children.length).toBe(1);
  });
});

test.each([
  ["straight", Loop.createPolygon(rectangle(0, 0, 2, 2))],
  ["curved", circle(1, 1, 1)],
])("curves that bound nothing divide a %s region", (_, region) => {
  const context = new RegionBooleanContext(RegionGroupOpType.Union, RegionGroupOpType.Union);
  context.groupA.addMember(region);
  context.extraGeometry.addMember(LineSegment3d.createXYXY(-1, 1, 3, 1));
  context.annotateAndMergeCurvesInGraph();
  const { faces } = context.runClassificationSweep(Union);
  const areas = faces
    .filter((face) => !face.isMaskSet(HalfEdgeMask.EXTERIOR))
    .map(curvedFaceArea)
    .filter((area) => area > 1e-9);
  const half = areaOfRegion(region) / 2;
  expect(areas).toEqual([expect.closeTo(half, 9), expect.closeTo(half, 9)]);
});

test("areas and moments", () => {
  const shifted = circle(1e6, 5, 2);
  const moments = RegionOps.computeXYAreaMoments(shifted);
  expect(moments?.origin.x).toBeCloseTo(1e6, 6);
  expect(moments?.sums.weight()).toBeCloseTo(4 * Math.PI, 9);
  // The second moment of a disk
  expect(moments?.sums.rowArrays()[0][0]).toBeCloseTo(4 * Math.PI, 6);
  expect(areaOfRegion(Loop.createPolygon(rectangle(0, 0, 2, 1).toReversed()))).toBeCloseTo(-2, 12);
  const overlapping = UnionRegion.create();
  overlapping.tryAddChild(Loop.createPolygon(rectangle(0, 0, 2, 2)));
  overlapping.tryAddChild(Loop.createPolygon(rectangle(1, 0, 3, 2)));
  expect(areaOfRegion(overlapping)).toBeCloseTo(6, 9);
  expect(areaOfMesh(RegionOps.facetRegionXY(overlapping))).toBeCloseTo(6, 9);
  expect(RegionOps.facetRegionXY(Loop.createPolygon(rectangle(0, 0, 0, 2)))).toBeUndefined();
});

test("loops are sorted by what lies in what", () => {
  const loops = [circle(0, 0, 1), circle(0, 0, 4), circle(0, 0, 2), circle(9, 0, 1), circle(0, 0, 3)];
  const region = SortablePolygon.sortAsAnyRegion(loops.map((loop) => new SortablePolygon(loop, loop.range())));
  const sizes = region.children.map((child) =>
    "collectCurvePrimitives" in child ? child.collectCurvePrimitives().length : 0,
  );
  expect(sizes.sort()).toEqual([1, 2, 2]);
  expect(areaOfRegion(region)).toBeCloseTo(Math.PI * (16 - 9 + 4 - 1 + 1), 9);
  expect(new LoopCarrier(loops[0]).classifyPointXY({ x: 0.99, y: 0 })).toBe(1);
});

test("a polygon with a hole in convex pieces", () => {
  const ring = [rectangle(0, 0, 3, 3), rectangle(1, 1, 2, 2)];
  const areas = (maximize: boolean) =>
    RegionOps.convexDecomposePolygonXY(ring, maximize)?.map((piece) => PolygonOps.areaXY(piece)) ?? [];
  expect(areas(false).length).toBe(8);
  expect(areas(true).length).toBeLessThan(6);
  for (const maximize of [false, true]) expect(areas(maximize).reduce((a, b) => a + b)).toBeCloseTo(8, 12);
});

test("neighbours that continue each other become one curve, but not those that turn back", () => {
  const turn = (start: number, end: number) =>
    Arc3d.create(
      Point3d.create(2, 1),
      Vector3d.create(1),
      Vector3d.create(0, 1),
      AngleSweep.createStartEndRadians((start * Math.PI) / 180, (end * Math.PI) / 180),
    );
  const path = Path.create(
    LineSegment3d.createXYXY(0, 0, 1, 0),
    LineSegment3d.createXYXY(1, 0, 2, 0),
    turn(-90, 0),
    turn(0, 90),
    turn(90, 45),
  );
  RegionOps.consolidateAdjacentPrimitives(path, { consolidateLinearGeometry: undefined });
  expect(path.children.map((curve) => curve.curveLength())).toEqual(
    [2, Math.PI, Math.PI / 4].map((length) => expect.closeTo(length, 12)),
  );
});

test("cut curves are joined only up to the cuts", () => {
  const path = Path.create(LineSegment3d.createXYXY(0, 0, 2, 0), LineSegment3d.createXYXY(2, 0, 2, 2));
  const cutter = Path.create(LineSegment3d.createXYXY(1, -1, 1, 1));
  const paths = RegionOps.splitToPathsBetweenBreaks(RegionOps.cloneCurvesWithXYSplits(path, cutter), false);
  expect(paths?.collectCurvePrimitives().map((curve) => curve.curveLength())).toEqual([1, 1, 2]);
  expect(paths && "children" in paths && paths.children.length).toBe(2);
});

test.each<[string, Path | Loop, number | OffsetOptions, number]>([
  ["outside of corners", Loop.createPolygon(rectangle(0, 0, 4, 3)), -1, 14 + 2 * 4],
  ["inside of corners", Loop.createPolygon(rectangle(0, 0, 4, 3)), 1, 2 * (2 + 1)],
  [
    "an arc round a sharp corner",
    Path.create(LineSegment3d.createXYXY(0, 0, 5, 0), LineSegment3d.createXYXY(5, 0, 1, 3)),
    -1,
    10 + Math.atan2(3, -4),
  ],
  [
    "edges that touch that arc",
    Path.create(LineSegment3d.createXYXY(0, 0, 5, 0), LineSegment3d.createXYXY(5, 0, 1, 3)),
    new OffsetOptions(-1, undefined, { transition: "chamfer", maxExtendedTurnDegrees: 60 }),
    10 + 6 * Math.tan(Math.atan2(3, -4) / 6),
  ],
])("offset chain: %s", (_, chain, distance, length) => {
  const offset = RegionOps.constructCurveXYOffset(chain, distance);
  const curves = offset?.collectCurvePrimitives() ?? [];
  expect(curves.reduce((sum, curve) => sum + curve.curveLength(), 0)).toBeCloseTo(length, 9);
});

test("a curve that was cut heals, a corner doesn't", () => {
  const curves = [LineSegment3d.createXYXY(0, 0, 4, 0), LineSegment3d.createXYXY(4, 0, 4, 4)];
  const cut = CurveLocationDetailPair.createCapture(
    CurveLocationDetail.createCurveEvaluatedFraction(curves[0], 0.25),
    CurveLocationDetail.createCurveEvaluatedFraction(curves[1], 0),
  );
  const graph = PlanarSubdivision.assembleHalfEdgeGraph(curves, [cut]);
  const healable = graph.allHalfEdges.filter((edge) => RegionOps.isHealableEdgeOrNullFace(edge));
  expect(healable.map(({ x, y }) => [x, y])).toEqual([
    [1, 0],
    [1, 0],
  ]);
  const survivor = healable[0].facePredecessor;
  RegionOps.healSplitEdgeAndCurve(healable[0]);
  const piece = PlanarSubdivision.extractGeometryFromEdge(survivor);
  expect([piece?.detail.fraction, piece?.detail.fraction1]).toEqual([0, 1]);
});

test("tolerances of areas, and regions without needless levels", () => {
  const range = Range3d.createArray(rectangle(0, 0, 10, 4));
  expect(RegionOps.computeXYAreaTolerance(range, 0.002)).toBeCloseTo(0.014001, 12);
  expect(RegionOps.computeMinimumArea(1)).toBe(Math.PI);
  const loop = circle(0, 0, 1);
  const union = UnionRegion.create();
  for (const child of [Loop.create(), ParityRegion.createLoops([loop])]) union.tryAddChild(child);
  expect(RegionOps.simplifyRegion(union)).toBe(loop);
  expect(RegionOps.convexDecomposePolygonXY([rectangle(0, 0, 4, 4), rectangle(1, 1, 3, 3)], false)?.length).toBe(8);
});
