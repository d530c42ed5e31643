/*
 * Checks snapping and the measuring of lengths, areas and volumes against results worked out by
 * hand or by plain geometry. One model file is opened for the whole run, and each test inserts the
 * elements it needs, then asks about them by id, so elements pile up without disturbing other
 * tests. Shapes are written in local coordinates near zero while their placement moves them far
 * along x; expected x values therefore have that distance added, or found ones have it taken off,
 * before the two are compared.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { MassPropertiesOperation } from "#common/rpc/model/MassProperties.ts";
import { SnapHeat, SnapMode, type SnapRequestProps } from "#common/rpc/model/SnapRequestProps.ts";
import { GeometryStreamFlags } from "#common/stream/GeometryStreamFlags.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import { BSplineSurface3d } from "#geometry/bspline/BSplineSurface3d.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { openModelFile } from "#native/entosql/testing/tinyModel.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { elementRow, insertBuilding } from "#native/qvf/instances/testing/building.ts";

let db: QvfDb;
let close: () => void;
let place: { model: Id64String; category: Id64String };

// The file must be open before the building is inserted, as the model and category that come back
// are what later elements refer to.
beforeAll(() => {
  ({ db, close } = openModelFile());
  place = insertBuilding(db);
});
afterAll(() => close());

/** All of them stand a million metres from the origin, where rounding shows. */
const far = 1e6;
/**
 * Returns the id of a new element. The geometry stays in local coordinates, and only the placement
 * carries the offset, so a local point (4, 3, 2) ends up at (1000004, 3, 2) in the world.
 */
const insert = (geom: GeometryStreamProps) =>
  db.elements.insert(
    elementRow("Generic:PhysicalObject", undefined, { ...place, geom, placement: { origin: [far, 0, 0], angles: {} } }),
  );

const box = { box: { origin: [0, 0, 0], baseX: 4, baseY: 3, topOrigin: [0, 0, 2], capped: true } };
/**
 * The same solid as the box, 4 by 3 by 2, but made by sweeping an outline upwards. Tests run both
 * to show that the kind of solid makes no difference.
 */
const slab = {
  linearSweep: {
    contour: {
      loop: [
        {
          lineString: [
            [0, 0, 0],
            [4, 0, 0],
            [4, 3, 0],
            [0, 3, 0],
            [0, 0, 0],
          ],
        },
      ],
    },
    vector: [0, 0, 2],
    capped: true,
  },
};
/**
 * The pattern comes before the outline that it fills, a rectangle of 4 by 3. With a spacing of 0.5
 * one of its lines runs along y = 1, from x = 0 to x = 4, which the cases below aim at.
 */
const hatched = (snappable: boolean) => [{ pattern: { space1: 0.5, snappable } }, slab.linearSweep.contour];
const pipe = { cylinder: { start: [0, 0, 0], end: [0, 0, 5], radius: 1, capped: true } };
const circle = { arc: { center: [0, 0, 0], vectorX: [2, 0, 0], vectorY: [0, 2, 0], sweepStartEnd: [0, 360] } };
const cross = [
  {
    lineSegment: [
      [0, 0, 0],
      [4, 4, 0],
    ],
  },
  {
    lineSegment: [
      [0, 4, 0],
      [4, 0, 0],
    ],
  },
];
/**
 * Its length is 4 + 2 = 6, so its middle lies 3 along the first stretch, at (3, 0, 0), and not at
 * the corner.
 */
const bent = {
  lineString: [
    [0, 0, 0],
    [4, 0, 0],
    [4, 2, 0],
  ],
};
/**
 * Indices count from one, and a zero ends each facet; this is a single facet with four corners.
 */
const mesh = {
  indexedMesh: {
    point: [
      [0, 0, 0],
      [4, 0, 0],
      [4, 3, 0],
      [0, 3, 0],
    ],
    pointIndex: [1, 2, 3, 4, 0],
  },
};
/**
 * The point sits in a bag within a bag, so it is found only if nested curves are searched too.
 */
const mixed = { bagOfCurves: [bent, { bagOfCurves: [{ pointString: [[7, 0, 0]] }] }] };

/**
 * The 4 is the order, which makes the curve cubic. Fewer than four points give no curve at all, a
 * case that the cast hides from the type checker. The curve begins at the first point and ends at
 * the last, but in general only passes near those between.
 */
const createSpline = (points: readonly (readonly [number, number])[]) =>
  BSplineCurve3d.createUniformKnots(
    points.map(([x, y]) => Point3d.create(x, y)),
    4,
  ) as BSplineCurve3d;
const toProps = (geometry: GeometryQuery) => VarnixJson.Writer.toVarnixJson(geometry) as GeometryStreamProps[number];
/** Straight, and slow at first. */
const spline = toProps(createSpline([0, 1, 2, 3, 20].map((x) => [x, 0])));
/**
 * The lines are 1, 2 and 7 long, 10 together. Halfway is 5, which is 2 into the third line: (3, 2,
 * 0).
 */
const path = {
  path: [
    [0, 0, 1, 0],
    [1, 0, 1, 2],
    [1, 2, 8, 2],
  ].map(([x0, y0, x1, y1]) => ({
    lineSegment: [
      [x0, y0, 0],
      [x1, y1, 0],
    ],
  })),
};
/** @param first the corner that its outline begins with */
const createPlot = (low: number, high: number, z: number, first = 0) => {
  const corners = [
    [low, low, z],
    [high, low, z],
    [high, high, z],
    [low, high, z],
  ];
  // Five indices for four corners, so that the last point repeats the first and closes the
  // outline. With first = 2 they run 2, 3, 0, 1, 2.
  return { loop: [{ lineString: [0, 1, 2, 3, 4].map((i) => corners[(first + i) % 4]) }] };
};
/**
 * The upper outline begins at the corner opposite to that of the lower one. The edge expected
 * below still joins (0, 0, 0) to (1, 1, 2), with its middle at (0.5, 0.5, 1), so corners must not
 * be paired simply by their order.
 */
const loft = { ruledSweep: { contour: [createPlot(0, 4, 0), createPlot(1, 3, 2, 2)], capped: true } };
/** The two have a stretch of an edge in common, where nothing is drawn. */
const notched = { parityRegion: [createPlot(0, 4, 0), createPlot(0, 2, 0)] };
/**
 * The centre of its area is the mean of its three corners: (0 + 6 + 0) / 3 = 2 and (0 + 0 + 3) / 3
 * = 1.
 */
const triangle = {
  loop: [
    {
      lineString: [
        [0, 0, 0],
        [6, 0, 0],
        [0, 3, 0],
        [0, 0, 0],
      ],
    },
  ],
};

describe("snaps, seen from above with 100 pixels a metre", () => {
  const findSnap = (geom: GeometryStreamProps, hit: readonly number[], modes: SnapMode[]) =>
    findSnapOn(insert(geom), hit, modes);
  // Takes an element that exists already, so that a test can try many places on one element
  // without inserting it again each time.
  const findSnapOn = (element: Id64String, [x, y, z]: readonly number[], modes: SnapMode[]) => {
    // The matrix is written row by row: view x is 100 * (x - far) and view y is -100 * y, since y
    // grows downwards on the screen. A hot distance of 12 pixels is thus 0.12 metres. The divisor
    // of 2 puts keypoints at the halves of edges as well as at their ends.
    const request: SnapRequestProps = {
      element,
      hitPoint: [far + x, y, z],
      worldToView: [100, 0, 0, -100 * far, 0, -100, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1],
      modes,
      hotDistance: 12,
      divisor: 2,
    };
    return db.geometry.findSnap(request);
  };
  const { Nearest, NearestKeypoint, MidPoint, Center, Origin, Bisector, Intersection } = SnapMode;
  // Each row holds a title, the geometry, the hit, the modes asked for, the expected point, the
  // mode that has to win and whether the point is hot. A hit at (3.95, 2.96) is 5 and 4 pixels
  // from the box's corner, about 6.4 in total, and so within 12; the centre of the pipe is 98
  // pixels away and isn't hot. The spline tells length from parameter: half its parameter range
  // ends at x = 2, but half its length at x = 10.
  test.each<[string, GeometryStreamProps, number[], SnapMode[], number[], SnapMode, boolean]>([
    ["the corner of a box", [box], [3.95, 2.96, 2], [Nearest, NearestKeypoint], [4, 3, 2], NearestKeypoint, true],
    ["its edge", [box], [3, 2.95, 2], [Nearest], [3, 3, 2], Nearest, true],
    ["its face", [box], [2, 1.5, 2], [Nearest, NearestKeypoint], [2, 1.5, 2], Nearest, true],
    ["the middle of a slab's edge", [slab], [1.95, 0.05, 2], [MidPoint, NearestKeypoint], [2, 0, 2], MidPoint, true],
    ["half of an edge", [slab], [2.05, 0.05, 2], [NearestKeypoint], [2, 0, 2], NearestKeypoint, true],
    ["the centre of a pipe", [pipe], [0.98, 0, 5], [Center], [0, 0, 5], Center, false],
    ["a circle", [circle], [1.45, 1.45, 0], [Nearest], [Math.SQRT2, Math.SQRT2, 0], Nearest, true],
    ["where lines cross", cross, [2.03, 1.98, 0], [Nearest, Intersection], [2, 2, 0], Intersection, true],
    ["the middle of a polyline", [bent], [2.99, 0.01, 0], [Bisector], [3, 0, 0], Bisector, true],
    ["the middle of three lines", [path], [2.99, 2.01, 0], [Bisector], [3, 2, 0], Bisector, true],
    ["the middle of a spline", [spline], [9.98, 0.01, 0], [MidPoint], [10, 0, 0], MidPoint, true],
    ["half of a spline", [spline], [9.98, 0.01, 0], [NearestKeypoint], [10, 0, 0], NearestKeypoint, true],
    ["the centre of an area", [triangle], [0.1, 1, 0], [Center], [2, 1, 0], Center, false],
    ["the middle of a loft's edge", [loft], [0.52, 0.5, 1], [MidPoint], [0.5, 0.5, 1], MidPoint, true],
    ["no edge where an area has none", [notched], [1, 0.03, 0], [Nearest], [1, 0.03, 0], Nearest, true],
    ["the corner of a mesh", [mesh], [0.03, 2.97, 0], [NearestKeypoint], [0, 3, 0], NearestKeypoint, true],
    ["a point among curves", [mixed], [6.97, 0.02, 0], [NearestKeypoint], [7, 0, 0], NearestKeypoint, true],
    ["a line of a pattern", hatched(true), [1.3, 1.04, 0], [Nearest], [1.3, 1, 0], Nearest, true],
    ["the end of such a line", hatched(true), [3.96, 1.03, 0], [NearestKeypoint], [4, 1, 0], NearestKeypoint, true],
    ["no line that isn't for it", hatched(false), [1.3, 1.04, 0], [Nearest], [1.3, 1.04, 0], Nearest, true],
    ["where an element stands", [mesh], [0.5, 0.5, 0], [Origin], [0, 0, 0], Origin, false],
  ])("%s", (_, geom, hit, modes, expected, snapMode, isHot) => {
    // If nothing is found the result is undefined, which fails the next expectation rather than
    // throwing here.
    const found = findSnap(geom, hit, modes);
    expect(found).toMatchObject({ snapMode, heat: isHot ? SnapHeat.InRange : SnapHeat.NotInRange });
    const [ax, ay, az] = [found?.snapPoint].flat() as number[];
    // Six digits allow an error of half a micrometre. Doubles near a million are about 1e-10
    // apart, so the offset itself leaves ample room for that.
    expect([ax - far, ay, az]).toEqual(expected.map((value) => expect.closeTo(value, 6)));
  });

  test("each place of a road with many hairpins", () => {
    // x runs 0, 100, 100, 0 and over again while y climbs by 10, so neighbouring stretches of the
    // road are close together and a search can easily settle on the wrong one.
    const turns = Array.from({ length: 41 }, (_, i) => [i % 4 === 1 || i % 4 === 2 ? 100 : 0, 10 * i] as const);
    const road = createSpline(turns);
    const element = insert([toProps(road)]);
    const random = seededRandom(1);
    for (let i = 0; i < 100; i++) {
      // The hit lies on the curve itself, so the nearest point must be the hit again. The seed is
      // fixed, which makes a failure repeatable.
      const { x, y } = road.fractionToPoint(random.between(0, 1));
      const found = findSnapOn(element, [x, y, 0], [Nearest]);
      expect([found?.snapPoint].flat(), `${x}, ${y}`).toEqual([far + x, y, 0].map((value) => expect.closeTo(value, 3)));
    }
  });

  test("round surfaces face the same way as at the very place", () => {
    const ball = insert([{ sphere: { center: [0, 0, 0], radius: 5 } }]);
    const random = seededRandom(2);
    for (let i = 0; i < 50; i++) {
      const [x, y] = [random.between(-0.6, 0.6), random.between(-0.6, 0.6)];
      // On a ball around the origin the unit normal and the direction to the place are the same,
      // so this vector serves as the expected normal and, times the radius of 5, as the hit. With
      // x and y within 0.6 the root is of at least 0.28, which keeps the place on the upper half
      // that the view shows.
      const normal = [x, y, Math.sqrt(1 - x * x - y * y)];
      const found = findSnapOn(
        ball,
        normal.map((value) => 5 * value),
        [Nearest],
      );
      expect([found?.normal].flat()).toEqual(normal.map((value) => expect.closeTo(value, 2)));
    }
  });

  test("the symbols of a pattern have exact points, and the grid that they stand on has none", () => {
    // At a scale of 0.5 this stroke becomes 0.2 long. The symbol that stands at (2, 1) therefore
    // ends at (2.2, 1), the point expected below.
    const stroke = [
      [0, 0, 0],
      [0.4, 0, 0],
    ];
    const symbolId = db.elements.insert(
      elementRow("FundoCore:GeometryPart", undefined, { geom: [{ lineSegment: stroke }] }),
    );
    const area = [{ pattern: { space1: 1, scale: 0.5, symbolId, snappable: true } }, slab.linearSweep.contour];
    const findPoint = (hit: number[], mode: SnapMode) => {
      const [x, ...others] = [findSnap(area, hit, [mode])?.snapPoint].flat() as number[];
      // Rounding to six digits removes the noise that the offset brings, so that whole arrays can
      // be compared exactly.
      return [x - far, ...others].map((value) => Math.round(value * 1e6) / 1e6);
    };
    expect(findPoint([2.22, 1.03, 0], NearestKeypoint)).toEqual([2.2, 1, 0]);
    // Between two symbols, 0.3 metres or 30 pixels from the end of the nearer one, the hit comes
    // back unchanged, although the grid line y = 1 is just 3 pixels away.
    expect(findPoint([1.5, 1.03, 0], Nearest)).toEqual([1.5, 1.03, 0]);
  });

  // Both matrices show x to the right and z upwards. In the camera's the last row gives w = y +
  // 10, so at y = 0 it shows 1000 / 10 = 100 pixels a metre, as many as the parallel view.
  test.each([
    ["a parallel view", [100, 0, 0, -100 * far, 0, 0, -100, 0, 0, -1, 0, 0, 0, 0, 0, 1]],
    ["a camera", [1000, 0, 0, -1000 * far, 0, 0, -1000, 0, 0, 0, 0, 1, 0, 1, 0, 10]],
  ])("what faces the viewer is found where %s from the south shows it", (_, worldToView) => {
    // The mesh lies flat in x and y, but geometry with this flag turns to face the viewer. Seen
    // from the south, its corner (4, 3, 0) appears at x = 4 and z = 3, which is 2 and 3 pixels
    // from the hit.
    const element = insert([{ header: { flags: GeometryStreamFlags.ViewIndependent } }, mesh]);
    const hitPoint = [far + 3.98, 0, 2.97];
    const request = { element, hitPoint, worldToView, modes: [NearestKeypoint], hotDistance: 12, divisor: 2 };
    const { heat, snapPoint } = db.geometry.findSnap(request) ?? {};
    expect(heat).toBe(SnapHeat.InRange);
    expect([snapPoint].flat()).toEqual([far + 4, 0, 3].map((value) => expect.closeTo(value, 6)));
  });

  test("a corner lies on the roof that is seen, not on the ceiling below it", () => {
    // A gable roof with its ridge at y = 1.5 and z = 3. Its last facet closes it from below at z =
    // 2, in the same plane as the top of the box, so two level facets compete with the slope at
    // that corner.
    const roof = {
      indexedMesh: {
        point: [
          [0, 0, 2],
          [4, 0, 2],
          [4, 3, 2],
          [0, 3, 2],
          [0, 1.5, 3],
          [4, 1.5, 3],
        ],
        pointIndex: [1, 2, 6, 5, 0, 3, 4, 5, 6, 0, 2, 3, 6, 0, 4, 1, 5, 0, 4, 3, 2, 1, 0],
      },
    };
    const { normal } = findSnap([box, roof], [3.99, 2.99, 2], [NearestKeypoint]) ?? {};
    // The northern slope falls by 1 over 1.5 metres, so its normal is (0, 1, 1.5) divided by the
    // length of that vector.
    const slope = Math.hypot(1, 1.5);
    expect([normal].flat()).toEqual([0, 1 / slope, 1.5 / slope].map((value) => expect.closeTo(value, 6)));
  });

  test.each([
    ["a corner", [4, 3, 2], NearestKeypoint],
    ["an edge", [3, 3, 2], Nearest],
    ["the middle of a face, far from exact points,", [1.2, 1.7, 2], NearestKeypoint],
  ])("%s lies on the face that is seen, not on those beside it", (_, hit, mode) => {
    // From above the upright sides are seen edge-on, yet they touch the same corner or edge. The
    // answer has to be the top, which faces the viewer.
    for (const solid of [box, slab]) expect(findSnap([solid], hit, [mode])?.normal).toEqual([0, 0, 1]);
  });
});

describe("masses", () => {
  const { AccumulateLengths, AccumulateAreas, AccumulateVolumes } = MassPropertiesOperation;
  // Corners lie on a circle of radius 1 at steps of 90 degrees, so the square has an area of 2. A
  // turn of 1 rotates it by 45 degrees; the fifth corner closes it.
  const createSquare = (turn: number, z: number) => ({
    loop: [
      {
        lineString: [0, 2, 4, 6, 8].map((i) => [
          Math.cos(((i + turn) * Math.PI) / 4),
          Math.sin(((i + turn) * Math.PI) / 4),
          z,
        ]),
      },
    ],
  });
  const createRectangle = (x: number, width: number, height: number) => {
    const corners = [0, width, width, 0, 0].map((u, i) => [x + u, 0, i === 2 || i === 3 ? height : 0]);
    return { loop: [{ lineString: corners }] };
  };
  // The opening reaches the lower edge, so the stretch from x = 1 to 3 belongs to both outlines
  // and bounds nothing. What remains has an area of 16 - 6 = 10 and an outline of 22, so the wall
  // has a surface of 2 * 10 + 22 * 0.5 = 31.
  const door = { parityRegion: [createRectangle(0, 4, 4), createRectangle(1, 2, 3)] };
  const wall = { linearSweep: { contour: door, vector: [0, 0.5, 0], capped: true } };
  // Between the two squares the section shrinks and grows again; adding the sections up over the
  // height of 3 gives 4 + √2, less than the 6 of a straight column.
  const twisted = { ruledSweep: { contour: [createSquare(0, 0), createSquare(1, 3)], capped: true } };
  /** As high as x times y. */
  const saddle = toProps(
    BSplineSurface3d.create(
      [-1, 1].map((y) => [-1, 1].map((x) => [x, y, x * y])),
      2,
      2,
      [0, 1],
      2,
      2,
      [0, 1],
    ) as BSplineSurface3d,
  );
  const cone = { cone: { start: [0, 0, 0], end: [0, 0, 3], startRadius: 1, endRadius: 0, capped: true } };
  const elbow = { torusPipe: { center: [0, 0, 0], majorRadius: 2, minorRadius: 0.5, sweepAngle: 90, capped: true } };
  // The latitude is the one whose sine is 0.8, so the ball of radius 2 is cut at z = 1.6 and a cap
  // 0.4 high remains. Its volume is π * 0.4² * (3 * 2 - 0.4) / 3 = 0.896 * π / 3.
  const dome = { sphere: { center: [0, 0, 0], radius: 2, latitudeStartEnd: [53.13010235415598, 90], capped: true } };
  // The outer half of a bent pipe holds more than the inner, which moves the centroid from the
  // radius R = 2 out to R + r² / (4R). The factor 2 / π is the mean of the cosine over a quarter
  // turn.
  const middle = (2 / Math.PI) * (2 + 0.5 ** 2 / (4 * 2));
  // The caps have theirs at 2 and 0.
  const surfaceMiddle = (2 * Math.PI * (2 + 0.5 ** 2 / (2 * 2)) + Math.PI / 2) / (Math.PI ** 2 + Math.PI / 2);
  const corners = [
    [0, 0, 0],
    [6, 0, 0],
    [0, 6, 0],
    [0, 0, 6],
  ];
  // Corners run anticlockwise as seen from outside, so the normals point outwards. The tetrahedron
  // has a volume of 6 * 6 * 6 / 6 = 36.
  const facets = [
    [0, 2, 1],
    [0, 1, 3],
    [1, 2, 3],
    [2, 0, 3],
  ];
  // Each facet gets its own copies of its three corners, so no index is shared and neighbours can
  // be recognised only by the coordinates of their points.
  const loose = {
    indexedMesh: {
      point: facets.flatMap((facet) => facet.map((corner) => corners[corner])),
      pointIndex: facets.flatMap((_, i) => [3 * i + 1, 3 * i + 2, 3 * i + 3, 0]),
    },
  };
  /** Cubes along the x axis: their place and size, and whether their facets face inwards. */
  const createCubes = (...cubes: readonly (readonly [x: number, size: number, isInverted: boolean])[]) => {
    // Each digit is a place in the list of eight corners below, in anticlockwise order from
    // outside; the first side is the bottom. With its closing zero a side takes five indices,
    // which the variants of the cube further down rely on when they count or cut.
    const sides = ["0321", "4567", "0154", "1265", "2376", "3047"].map((side) => [...side].map(Number));
    return {
      indexedMesh: {
        point: cubes.flatMap(([x, size]) =>
          ["000", "100", "110", "010", "001", "101", "111", "011"].map((corner) =>
            [...corner].map((digit, axis) => (axis === 0 ? x : 0) + (Number(digit) - 0.5) * size),
          ),
        ),
        pointIndex: cubes.flatMap(([, , isInverted], i) =>
          sides.flatMap((side) => [...(isInverted ? side.toReversed() : side).map((corner) => 8 * i + corner + 1), 0]),
        ),
      },
    };
  };
  const { indexedMesh: cube } = createCubes([1, 2, false]);
  /** The side to the south has a corner more, in the middle of its lower edge. */
  const jointed = {
    indexedMesh: {
      point: [...cube.point, [1, -1, -1]],
      pointIndex: cube.pointIndex.flatMap((index, i) => (i === 11 ? [9, index] : [index])),
    },
  };
  // Replaces the five indices of the bottom, 1, 4, 3, 2, 0, by the same corners in the opposite
  // order, so that this one side disagrees with the other five.
  const turned = { indexedMesh: { ...cube, pointIndex: [1, 2, 3, 4, 0, ...cube.pointIndex.slice(5)] } };
  // Separate cubes add up whichever way their facets face: 8 + 1 = 9, with the centroid at 5 * 1 /
  // 9. A cube within another is taken away: 8 - 1 = 7, and the centroid moves to -0.2 / 7. In the
  // last row the mesh adds no length, so only the 6 of the polyline count.
  test.each<[string, GeometryStreamProps, MassPropertiesOperation, object, number[]]>([
    ["the volume of a box", [box], AccumulateVolumes, { volume: 24 }, [2, 1.5, 1]],
    ["the volume of a slab", [slab], AccumulateVolumes, { volume: 24 }, [2, 1.5, 1]],
    ["the volume of a pipe", [pipe], AccumulateVolumes, { volume: 5 * Math.PI }, [0, 0, 2.5]],
    ["the volume of a cone", [cone], AccumulateVolumes, { volume: Math.PI }, [0, 0, 0.75]],
    ["the volume of a bent pipe", [elbow], AccumulateVolumes, { volume: Math.PI ** 2 / 4 }, [middle, middle, 0]],
    ["the volume of a dome", [dome], AccumulateVolumes, { volume: (0.896 * Math.PI) / 3 }, [0, 0, 1.735714]],
    [
      "the surface of a bent pipe",
      [elbow],
      AccumulateAreas,
      { area: Math.PI ** 2 + Math.PI / 2 },
      [surfaceMiddle, surfaceMiddle, 0],
    ],
    ["the volume of a twisted column", [twisted], AccumulateVolumes, { volume: 4 + Math.SQRT2 }, [0, 0, 1.5]],
    ["the surface of a twisted column", [twisted], AccumulateAreas, { area: 20.2123 }, [0, 0, 1.5]],
    ["the area of a saddle", [saddle], AccumulateAreas, { area: 5.1232 }, [0, 0, 0]],
    ["the volume of a mesh whose facets share no points", [loose], AccumulateVolumes, { volume: 36 }, [1.5, 1.5, 1.5]],
    [
      "cubes, one inside out",
      [createCubes([0, 2, false], [5, 1, true])],
      AccumulateVolumes,
      { volume: 9 },
      [5 / 9, 0, 0],
    ],
    ["a hollow cube", [createCubes([0, 2, true], [0.2, 1, false])], AccumulateVolumes, { volume: 7 }, [-0.2 / 7, 0, 0]],
    ["a cube with a side that faces inwards", [turned], AccumulateVolumes, { volume: 8 }, [1, 0, 0]],
    ["a cube with a corner within an edge", [jointed], AccumulateVolumes, { volume: 8 }, [1, 0, 0]],
    ["the surface of a box", [box], AccumulateAreas, { area: 52 }, [2, 1.5, 1]],
    ["the surface of a wall with a door down to its edge", [wall], AccumulateAreas, { area: 31 }, [2, 0.25, 69.5 / 31]],
    ["the area of a mesh", [mesh], AccumulateAreas, { area: 12 }, [2, 1.5, 0]],
    ["the length of a circle", [circle], AccumulateLengths, { length: 4 * Math.PI }, [0, 0, 0]],
    ["the length of all lines", [bent, mesh], AccumulateLengths, { length: 6 }, [8 / 3, 1 / 3, 0]],
  ])("%s", async (_, geom, operation, expected, [x, y, z]) => {
    // What remains besides centroid and status holds the amounts, so one body serves lengths,
    // areas and volumes. They are compared as ratios, which makes the tolerance relative to their
    // size.
    const { centroid, status, ...amounts } = await db.geometry.measure({ operation, candidates: [insert(geom)] });
    expect(status).toBe(CorvaneStatus.SUCCESS);
    for (const [name, value] of Object.entries(expected))
      expect((amounts as Record<string, number>)[name] / Number(value)).toBeCloseTo(1, 4);
    const [ax, ay, az] = [centroid].flat() as number[];
    expect([ax - far, ay, az]).toEqual([x, y, z].map((value) => expect.closeTo(value, 4)));
  });

  test("a box without a side has no volume", async () => {
    // Cutting the first five indices removes the bottom side, so the mesh no longer encloses
    // anything.
    const open = { ...cube, pointIndex: cube.pointIndex.slice(5) };
    const request = { operation: AccumulateVolumes, candidates: [insert([{ indexedMesh: open }])] };
    expect((await db.geometry.measure(request)).status).toBe(CorvaneStatus.ERROR);
  });

  test("areas and bodies that splines bound have as much as polygons of thousands of corners", async () => {
    const random = seededRandom(3);
    for (let i = 0; i < 20; i++) {
      const count = random.integer(4, 9);
      const poles = Array.from({ length: count }, (_, k) => {
        const [angle, radius] = [(2 * Math.PI * k) / count, random.between(1, 4)];
        return [radius * Math.cos(angle), radius * Math.sin(angle)] as const;
      });
      // Repeating the first pole closes the outline, as the curve starts and ends exactly at its
      // outer poles.
      const outline = createSpline([...poles, poles[0]]);
      const corners = Array.from({ length: 5000 }, (_, k) => outline.fractionToPoint(k / 5000));
      // The sign of the area depends on the direction in which the corners run, hence the absolute
      // value.
      const expected = Math.abs(PolygonOps.areaXY(corners));
      const loop = { loop: [toProps(outline)] };
      // The sweep is slanted, but only its height of 2 counts towards the volume, not the shift of
      // 1 along x.
      const wall = { linearSweep: { contour: loop, vector: [1, 0, 2], capped: true } };
      const measure = (geom: GeometryStreamProps, operation: MassPropertiesOperation) =>
        db.geometry.measure({ operation, candidates: [insert(geom)] });
      expect((await measure([loop], AccumulateAreas)).area).toBeCloseTo(expected, 4);
      expect((await measure([wall], AccumulateVolumes)).volume).toBeCloseTo(2 * expected, 4);
    }
  });

  test("several elements have one middle; what has no volume is skipped", async () => {
    const candidates = [insert([box]), insert([mesh]), insert([pipe])];
    const { volume = 0 } = await db.geometry.measure({
      operation: AccumulateVolumes,
      candidates: [...candidates, ...candidates],
    });
    expect(volume, "each counts once").toBeCloseTo(24 + 5 * Math.PI, 6);
    // The mesh is skipped beside solids, but on its own it leaves nothing to measure, and that is
    // reported as an error.
    const nothing = await db.geometry.measure({ operation: AccumulateVolumes, candidates: [candidates[1]] });
    expect(nothing.status).toBe(CorvaneStatus.ERROR);
  });

  test("threads measure many saved elements in parts", async () => {
    const candidates = Array.from({ length: 120 }, () => insert([box]));
    // The boxes are committed before they are measured, as the case is about elements that are
    // already saved.
    db.saveChanges("boxes");
    const { volume, centroid } = await db.geometry.measure({ operation: AccumulateVolumes, candidates });
    expect(volume).toBeCloseTo(120 * 24, 6);
    // The boxes all stand in the same place, so however the parts are put together, the common
    // centroid must be that of a single box.
    expect([centroid].flat()).toEqual([far + 2, 1.5, 1].map((value) => expect.closeTo(value, 4)));
  });
});
