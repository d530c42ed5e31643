/*
 * Checks what `PolyfaceBuilder` makes of solids and surfaces by measuring the mesh: whether its
 * edges pair up, its volume or area, the angle between its normals and facets, and the number of
 * facets where that is exact. Expected values come from formulas for the shapes. The helpers at
 * the top build planar loops; `facet` turns a solid into a mesh with normals and parameters, and
 * `worstNormal` reads such a mesh. The table `solids` feeds the main test, in three placements
 * each, and the one with a reversed builder.
 */
import { describe, expect, test } from "vitest";
import { BSplineSurface3d } from "#geometry/bspline/BSplineSurface3d.ts";
import { BSplineSurface3dH } from "#geometry/bspline/BSplineSurface3dH.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceQuery } from "#geometry/mesh/PolyfaceQuery.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { Box } from "#geometry/solids/Box.ts";
import { Cone } from "#geometry/solids/Cone.ts";
import { LinearSweep } from "#geometry/solids/LinearSweep.ts";
import { RotationalSweep } from "#geometry/solids/RotationalSweep.ts";
import { RuledSweep } from "#geometry/solids/RuledSweep.ts";
import type { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
import { Sphere } from "#geometry/solids/Sphere.ts";
import { TorusPipe } from "#geometry/solids/TorusPipe.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { PolyfaceBuilder } from "./PolyfaceBuilder.ts";

const { PI } = Math;
const at = (x: number, y: number, z: number = 0) => Point3d.create(x, y, z);
const origin = at(0, 0);
const degrees = Angle.createDegrees;

function polygon(...xy: [number, number][]): Loop {
  return Loop.createPolygon(xy.map(([x, y]) => at(x, y)));
}

function rectangle(x0: number, y0: number, x1: number, y1: number, isClockwise: boolean = false): Loop {
  const loop = polygon([x0, y0], [x1, y0], [x1, y1], [x0, y1]);
  if (isClockwise) loop.reverseInPlace();
  return loop;
}

/**
 * The loops are added as they are. Where they overlap, the union holds that area twice, and the
 * builder has to count it once.
 */
function union(...loops: Loop[]): UnionRegion {
  const region = UnionRegion.create();
  for (const loop of loops) region.tryAddChild(loop);
  return region;
}

/**
 * `change` runs last, so it can override whatever is set before. With a `chordTol` of 0 a unit
 * circle gets 8 strokes, as the counts further down show. The expectation inside makes a solid
 * that the builder refuses fail here, and not later as a wrong count.
 */
function facet(
  solid: SolidPrimitive,
  chordTol: number,
  change: (options: StrokeOptions) => void = () => {},
): IndexedPolyface {
  const options = StrokeOptions.createForFacets();
  options.chordTol = chordTol;
  options.needNormals = true;
  options.needParams = true;
  change(options);
  const builder = PolyfaceBuilder.create(options);
  expect(builder.addGeometryQuery(solid)).toBe(true);
  return builder.claimPolyface(false);
}

/** The smallest cosine between the normals at corners and those of their facets. */
function worstNormal(mesh: IndexedPolyface): number {
  let worst = 1;
  const visitor = mesh.createVisitor();
  while (visitor.moveToNextFacet()) {
    const points = visitor.point.getPoint3dArray();
    const area = Vector3d.createZero();
    // The cross products of a fan from the first corner add up to twice the area, as a vector. It
    // points where the order of the corners says the facet faces, also when the facet isn't
    // convex. Corners in the wrong order turn it over, and the cosine becomes negative.
    for (let i = 2; i < points.length; i++) area.addInPlace(points[0].crossProductToPoints(points[i - 1], points[i]));
    // Without an area there is no direction to compare with.
    if (!area.normalizeInPlace()) continue;
    for (let i = 0; i < points.length; i++) {
      // A missing normal counts as -1, the worst there is, so a mesh without normals fails instead
      // of passing unnoticed.
      worst = Math.min(worst, visitor.normal?.getVector3dAtCheckedVectorIndex(i)?.dotProduct(area) ?? -1);
    }
  }
  return worst;
}

/**
 * An area of 30 less openings of 2, 2 and 1 leaves 25, which is 12.5 at a height of 0.5. The first
 * opening stands on the lower edge like a door, and so shares part of that edge with the outline.
 * The second runs counterclockwise and the others clockwise, so the direction of a loop can't tell
 * whether it is a hole.
 */
const wall = ParityRegion.createLoops([
  rectangle(0, 0, 10, 3),
  rectangle(1, 0, 2, 2, true),
  rectangle(4, 1, 6, 2),
  rectangle(8, 1, 9, 2, true),
]);
const roundedSquare = Loop.create(
  LineSegment3d.create(at(1, 0), at(3, 0)),
  Arc3d.create(at(3, 1), Vector3d.create(0, -1), Vector3d.create(1, 0), AngleSweep.createStartEndRadians(0, PI)),
  LineSegment3d.create(at(3, 2), at(1, 2)),
  Arc3d.create(at(1, 1), Vector3d.create(0, 1), Vector3d.create(-1, 0), AngleSweep.createStartEndRadians(0, PI)),
);
/**
 * Begins above (-1, -1), the first corner of the square it is ruled with, and passes above the
 * others after each quarter. Its radius is the square root of 2, so its area is 2 * PI.
 */
const circleFromCorner = Loop.create(Arc3d.create(at(0, 0, 1), Vector3d.create(-1, -1), Vector3d.create(1, -1)));
/** A circle as some arcs. */
function circle(arcCount: number = 1, x: number = 0, radius: number = 1): Loop {
  const whole = Arc3d.createXY(at(x, 0), radius);
  return Loop.create(
    ...Array.from({ length: arcCount }, (_, i) => whole.clonePartialCurve(i / arcCount, (i + 1) / arcCount)),
  );
}

/**
 * Turns a copy about an axis through the origin, then raises it by `z`. With an angle of 0 it is
 * only raised.
 */
function turn(loop: Loop, axis: Vector3d, angle: number, z: number = 0): Loop {
  const matrix = Matrix3d.createRotationAroundVector(axis, degrees(angle));
  return loop.cloneTransformed(Transform.createOriginAndMatrix(at(0, 0, z), matrix)) as Loop;
}

/** A body whose sections turn about the y axis, by 90 degrees each. */
const createBend = (...sections: Loop[]) =>
  RuledSweep.create(
    sections.map((section, i) => turn(section, Vector3d.unitY(), 90 * i)),
    true,
  );

const yAxis = () => Ray3d.create(origin, Vector3d.unitY());
/**
 * A third of the height times the sum of both end areas and the root of their product: 16, 4 and 8
 * at a height of 4.
 */
const frustumVolume = (4 / 3) * (16 + 4 + 8);

/** A square and a circle with its center on one side of it. */
const overlappingParts = UnionRegion.create();
overlappingParts.tryAddChild(polygon([0, 0], [4, 0], [4, 2], [0, 2]));
overlappingParts.tryAddChild(Loop.create(Arc3d.createXY(at(4, 1), 1)));

const lShape: [number, number][] = [
  [0, 0],
  [2, 0],
  [2, 1],
  [1, 1],
  [1, 2],
  [0, 2],
];
const plateLoops = [
  rectangle(0, 0, 6, 4),
  rectangle(2.5, 1.5, 3.5, 2.5),
  rectangle(0.5, 1.75, 1.5, 2.25),
  rectangle(4.75, 1.5, 5.25, 2.5),
];
/**
 * The copy is raised by 3 and lists its loops backwards, with the outline last. Pairing loops by
 * their place in the list would join the outline to a hole. The holes have areas of 1, 0.5 and
 * 0.5, which leaves 22 of 24.
 */
const [plate, turnedPlate] = [plateLoops, plateLoops.map((loop) => turn(loop, Vector3d.unitZ(), 0, 3)).reverse()].map(
  (loops) => ParityRegion.createLoops(loops),
);
const tip = Loop.create(LineString3d.createPoints(Array(5).fill(at(0, 0, 3))));
const squareCorners = [at(-1, -1), at(1, -1), at(1, 1), at(-1, 1)];

/**
 * A name, the solid and the volume it encloses. The volume is positive also for solids given
 * upside down, backwards or clockwise, since their facets have to face outward all the same.
 * Between ruled contours it is a third of the height times the sum of both areas and a mixed term:
 * for the square and the circle at a height of 1, these give 4 / 3, 2 * PI / 3 and 16 / (3 * PI).
 * The crossing contour encloses two triangles of area 1, so at a height of 3 it makes 6.
 */
const solids: [string, SolidPrimitive | undefined, number][] = [
  ["box", Box.createQvfBox(at(1, 2, 3), Vector3d.unitX(), Vector3d.unitY(), at(1, 2, 7), 2, 3, 2, 3, true), 24],
  [
    "slanted frustum with its top below",
    Box.createQvfBox(origin, Vector3d.unitX(), Vector3d.unitY(), at(1, 1, -4), 4, 4, 2, 2, true),
    frustumVolume,
  ],
  ["pyramid", Box.createQvfBox(origin, Vector3d.unitX(), Vector3d.unitY(), at(1, 1, 3), 2, 2, 0, 0, true), 4],
  ["roof ridge", Box.createQvfBox(origin, Vector3d.unitX(), Vector3d.unitY(), at(0, 1, 3), 4, 2, 4, 0, true), 12],
  ["cylinder", Cone.createAxisPoints(at(1, 0, 0), at(3, 2, 1), 1, 1, true), 3 * PI],
  ["cone", Cone.createAxisPoints(origin, at(0, 0, 3), 1, 0, true), PI],
  ["cone on its tip", Cone.createAxisPoints(origin, at(0, 0, 3), 0, 1, true), PI],
  [
    "slanted elliptic cone, upside down",
    Cone.createBaseAndTarget(origin, at(5, 0, -3), Vector3d.unitX(), Vector3d.create(0, 2), 1, 1, true),
    6 * PI,
  ],
  ["sphere", Sphere.createCenterRadius(at(5, 5, 5), 1), (4 / 3) * PI],
  [
    "half an ellipsoid",
    Sphere.createFromAxesAndScales(origin, undefined, 1, 2, 3, AngleSweep.createStartEndRadians(0, PI / 2), true),
    4 * PI,
  ],
  [
    "half a sphere, from the pole down",
    Sphere.createCenterRadius(origin, 1, AngleSweep.createStartEndRadians(PI / 2, 0), true),
    (2 / 3) * PI,
  ],
  ["torus", TorusPipe.createInFrame(Transform.createIdentity(), 3, 1, degrees(360), false), 6 * PI * PI],
  [
    "bent pipe, clockwise",
    TorusPipe.createInFrame(Transform.createIdentity(), 3, 1, degrees(-90), true),
    1.5 * PI * PI,
  ],
  ["wall with openings", LinearSweep.create(wall, at(0, 0, 0.5), true), 12.5],
  ["the same, down and slanted", LinearSweep.create(wall, at(1, 1, -0.5), true), 12.5],
  ["a union whose parts overlap", LinearSweep.create(overlappingParts, at(0, 0, 2), true), 2 * (8 + PI / 2)],
  ["extruded arcs", LinearSweep.create(roundedSquare, at(0, 0, 2), true), 8 + 2 * PI],
  ["crossing contour", LinearSweep.create(polygon([0, 0], [2, 2], [2, 0], [0, 2]), at(0, 0, 3), true), 6],
  ["ring", RotationalSweep.create(rectangle(2, 0, 3, 1), yAxis(), degrees(360), true), 5 * PI],
  [
    "part of a ring with a hole, backwards",
    RotationalSweep.create(
      ParityRegion.createLoops([rectangle(2, 0, 5, 3), rectangle(3, 1, 4, 2)]),
      yAxis(),
      degrees(-90),
      true,
    ),
    ((63 - 7) * PI) / 4,
  ],
  [
    "turned triangle with a side on the axis",
    RotationalSweep.create(polygon([0, 0], [1, 0], [0, 3]), yAxis(), degrees(360), true),
    PI,
  ],
  ["a slice of it", RotationalSweep.create(polygon([0, 0], [1, 0], [0, 3]), yAxis(), degrees(60), true), PI / 6],
  [
    "linear sweep of areas that overlap",
    LinearSweep.create(union(rectangle(0, 0, 10, 6), rectangle(5, 3, 12, 8)), at(0, 0, 2), true),
    160,
  ],
  [
    "ruled frustum",
    RuledSweep.create(
      [rectangle(0, 0, 4, 4), rectangle(1, 1, 3, 3).cloneTransformed(Transform.createTranslationXYZ(0, 0, 4)) as Loop],
      true,
    ),
    frustumVolume,
  ],
  [
    "ruled from a square to a circle",
    RuledSweep.create([rectangle(-1, -1, 1, 1), circleFromCorner], true),
    4 / 3 + (2 * PI) / 3 + 16 / (3 * PI),
  ],
  [
    "ruled from four edges to a circle",
    RuledSweep.create(
      [
        Loop.create(...squareCorners.map((corner, i) => LineSegment3d.create(corner, squareCorners[(i + 1) % 4]))),
        circleFromCorner,
      ],
      true,
    ),
    4 / 3 + (2 * PI) / 3 + 16 / (3 * PI),
  ],
  [
    "ruled from a square to a circle that begins elsewhere and runs the other way",
    RuledSweep.create(
      [
        rectangle(-1, -1, 1, 1),
        turn(
          Loop.create(Arc3d.create(at(0, 0, 1), Vector3d.create(-1, 1), Vector3d.create(1, 1))),
          Vector3d.unitZ(),
          17,
        ),
      ],
      true,
    ),
    4 / 3 + (2 * PI) / 3 + 16 / (3 * PI),
  ],
  [
    "ruled between L shapes, of which one begins elsewhere and runs the other way",
    RuledSweep.create(
      [polygon(...lShape), Loop.createPolygon([3, 2, 1, 0, 5, 4].map((i) => at(lShape[i][0], lShape[i][1], 2)))],
      true,
    ),
    6,
  ],
  [
    "ruled from a wide rectangle to a high one that begins elsewhere",
    RuledSweep.create(
      [
        rectangle(-2, -1, 2, 1),
        polygon([1, -2], [1, 2], [-1, 2], [-1, -2]).cloneTransformed(Transform.createTranslationXYZ(0, 0, 3)) as Loop,
      ],
      true,
    ),
    26,
  ],
  [
    "ruled between circles that turn a little",
    RuledSweep.create([circle(), turn(circle(), Vector3d.unitZ(), 60, 2)], true),
    (5 * PI) / 3,
  ],
  [
    "ruled between circles that begin elsewhere",
    RuledSweep.create([circle(), turn(circle(), Vector3d.unitZ(), 110, 2)], true),
    2 * PI,
  ],
  [
    "ruled between circles of two halves that begin elsewhere",
    RuledSweep.create([circle(2), turn(circle(2), Vector3d.unitZ(), 135, 2)], true),
    2 * PI,
  ],
  [
    "ruled between squares that turn by 30 degrees, of which one begins elsewhere",
    RuledSweep.create([rectangle(-1, -1, 1, 1), turn(rectangle(-1, -1, 1, 1), Vector3d.unitZ(), 120, 3)], true),
    4 + 8 * Math.cos(PI / 12) ** 2,
  ],
  ["ruled bend of a square duct", createBend(rectangle(2, 0, 3, 1), rectangle(2, 0, 3, 1), rectangle(2, 0, 3, 1)), 5],
  [
    "ruled bend of a pipe whose circles are cut differently",
    createBend(circle(1, 2.5, 0.5), circle(2, 2.5, 0.5), circle(1, 2.5, 0.5)),
    1.25 * PI,
  ],
  [
    "ruled between narrow plates that run opposite ways",
    RuledSweep.create(
      [rectangle(0, 0, 10, 0.1), Loop.createPolygon([at(0, 0.1, 2), at(10, 0.1, 2), at(10, 0, 2), at(0, 0, 2)])],
      true,
    ),
    2,
  ],
  [
    "ruled from a square with a hole to one without",
    RuledSweep.create(
      [
        ParityRegion.createLoops([rectangle(-0.5, -0.5, 0.5, 0.5), rectangle(-1, -1, 1, 1)]),
        Loop.createPolygon(squareCorners.map(({ x, y }) => at(x, y, 2))),
      ],
      true,
    ),
    8,
  ],
  [
    "ruled from a wall with a door to one with a window",
    RuledSweep.create(
      [
        ParityRegion.createLoops([rectangle(0, 0, 4, 4), rectangle(1, 0, 2, 2)]),
        ParityRegion.createLoops(
          [rectangle(0, 0, 4, 4), rectangle(1, 1, 2, 3)].map((loop) => turn(loop, Vector3d.unitZ(), 0, 2)),
        ),
      ],
      true,
    ),
    28,
  ],
  [
    "ruled between plates with holes, which are listed in another order",
    RuledSweep.create([plate, turnedPlate], true),
    3 * (24 - 2),
  ],
  ["ruled from a square to a point", RuledSweep.create([rectangle(-1, -1, 1, 1), tip], true), 4],
  ["ruled from a point down to a square", RuledSweep.create([tip, rectangle(-1, -1, 1, 1)], true), 4],
  [
    "ruled between polygons that lack their last edge",
    RuledSweep.create(
      [0, 2].map((z) => Loop.create(LineString3d.createPoints(squareCorners.map(({ x, y }) => at(x, y, z))))),
      true,
    ),
    8,
  ],
];

describe("a solid becomes a closed mesh with the right volume and normals", () => {
  // The small placement brings lengths closer to fixed tolerances, and coordinates of 4e5 leave
  // fewer digits for small differences. The last matrix is a rotation times a scale of -1 along y.
  // Its determinant is -1, so facets written in the same order as before would face inward.
  const placements: [string, Transform][] = [
    ["", Transform.createIdentity()],
    [", a thousandth of the size", Transform.createScaleAboutPoint(at(9, 9), 1e-3)],
    [
      ", mirrored and far away",
      Transform.createOriginAndMatrix(
        at(4e5, -3e5, 100),
        Matrix3d.createRigidFromColumns(
          Vector3d.create(1, 2, 3),
          Vector3d.unitX(),
          AxisOrder.XYZ,
        )?.multiplyMatrixMatrix(Matrix3d.createScale(1, -1, 1)),
      ),
    ],
  ];
  for (const [place, transform] of placements) {
    test.each(solids)(`%s${place}`, (_, given, volume) => {
      const solid = given?.cloneTransformed(transform);
      if (!solid) throw new Error("No solid");
      expect(solid.isClosedVolume).toBe(true);
      // The cube root of the determinant is the scale of a length: 1e-9 gives 1e-3. The tolerance
      // shrinks with it, so a solid is divided about as finely at each size. The absolute value is
      // for the mirrored placement.
      const scale = Math.cbrt(Math.abs(transform.matrix.determinant()));
      const mesh = facet(solid, 1e-4 * scale);
      expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(mesh)).toBe(true);
      // Measured from the middle of the solid. From the world's origin the tetrahedra of a solid
      // far away would be huge, and rounding would spoil their sum.
      const actual = PolyfaceQuery.sumTetrahedralVolumes(mesh, solid.range().center);
      // As a ratio, the same 0.2 percent is allowed at each size. Facets that face inward would
      // make it about -1, which fails too.
      expect(Math.abs(actual / (volume * scale ** 3) - 1)).toBeLessThan(2e-3);
      // Between a corner and an arc a ruled surface turns by 45 degrees.
      expect(worstNormal(mesh)).toBeGreaterThan(solid instanceof RuledSweep ? 0.7 : 0.99);
    });
  }
});

test("unlike contours are joined, and skipped parts leave no trace", () => {
  const fan = RuledSweep.create(
    [
      polygon([0, 0], [1, 0], [0, 1]),
      Path.create(LineSegment3d.create(at(0, 0, 1), at(1, 0, 1)), LineSegment3d.create(at(1, 0, 1), at(1, 1, 1))),
    ],
    false,
  );
  // The triangle has 3 edges and the open path has 2. Each edge makes one triangle with a point of
  // the other contour, so there are 3 + 2.
  expect(fan && facet(fan, 0).facetCount).toBe(5);
  const builder = PolyfaceBuilder.create();
  const region = (count: number) =>
    ParityRegion.createLoops(Array.from({ length: count }, (_, i) => rectangle(i, 0, i + 0.5, 1)));
  // Two loops against three can't be paired, so nothing may be added, not even for the first two.
  builder.addBetweenStrokeSetPair(region(2), 0, region(3), 1);
  expect(builder.claimPolyface().isEmpty).toBe(true);
});

test("faces, counts and options", () => {
  const cylinder = Cone.createAxisPoints(origin, at(0, 0, 3), 1, 1, true) as Cone;
  expect(facet(cylinder, 0).data.faceCount).toBe(3);
  // 8 strokes round, 3 rows, and 6 triangles for each cap
  expect(
    facet(cylinder, 0, (options) => {
      // A height of 3 takes 3 rows, as 2 would be 1.5 each. The strokes round are about 0.77 long,
      // so their number stays at 8.
      options.maxEdgeLength = 1.01;
    }).facetCount,
  ).toBe(8 * 3 + 2 * 6);
  const builder = PolyfaceBuilder.create();
  builder.addSphere(Sphere.createCenterRadius(origin, 1), 15);
  const sphere = builder.claimPolyface();
  // 16 round and 8 up, with triangles at the poles
  expect([sphere.facetCount, sphere.data.pointCount]).toEqual([128, 16 * 7 + 2]);
  const convex = facet(LinearSweep.create(rectangle(0, 0, 1, 1), at(0, 0, 1), true) as LinearSweep, 0, (options) => {
    // Each cap stays a single quad beside the 4 sides. Cut into triangles, the caps would bring
    // the count to 8.
    options.maximizeConvexFacets = true;
  });
  expect(convex.facetCount).toBe(6);
  const triangles = facet(cylinder, 0, (options) => {
    options.shouldTriangulate = true;
  });
  expect(triangles.facetCount).toBe(8 * 2 + 2 * 6);
  expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(triangles)).toBe(true);
});

test("a plate of a centimetre has an area, though one of its edges is as short as a tolerance", () => {
  // The second and third corners are about 0.00117 apart, or 1.17e-6 once scaled. The factor of
  // 1e6 below brings the area back to the scale of these numbers.
  const corners = polygon([-8.7785, 0.87], [-7.3873, -1.9764], [-7.3877, -1.9775], [6.2129, -0.2558]);
  const plate = corners.cloneTransformed(Transform.createScaleAboutPoint(origin, 1e-3)) as Loop;
  const builder = PolyfaceBuilder.create();
  builder.addGeometryQuery(plate);
  expect(1e6 * PolyfaceQuery.sumFacetAreas(builder.claimPolyface())).toBeCloseTo(20.56, 1);
});

test.each([
  ["by common fractions", 2, 3, 6],
  ["point by point when these would be too many", 97, 101, 198],
])("polylines are joined %s", (_, start, end, facetCount) => {
  // Lines of 2 and 3 edges are both divided at sixths, the least common multiple, which gives 6
  // quads. For 97 and 101 this would be 9797, so each edge makes a triangle instead: 97 + 101 =
  // 198.
  const edges = [start, end].map((count, y) =>
    Path.create(LineString3d.createPoints(Array.from({ length: count + 1 }, (_, i) => at(i / count, y)))),
  );
  const surface = RuledSweep.create(edges, false);
  expect(surface && facet(surface, 0).facetCount).toBe(facetCount);
});

test("the cap of a loft is what its contour encloses, also where this crosses itself and the other one doesn't", () => {
  const top = turn(rectangle(0, 0, 2, 2), Vector3d.unitZ(), 0, 3);
  // Two edges of the lower contour cross at (2/3, 2/3) and leave triangles of 4/3 and 1/3, so 5/3
  // in all. These run opposite ways: added with their signs they would give only 1.
  const body = RuledSweep.create([polygon([0, 0], [2, 2], [2, 0], [0, 1]), top], true) as RuledSweep;
  const visitor = facet(body, 0).createVisitor();
  let area = 0;
  while (visitor.moveToNextFacet()) {
    const points = visitor.point.getPoint3dArray();
    // Picks the lower cap, since a facet of the sides has a corner higher up.
    if (points.every(({ z }) => z === 0)) area += PolygonOps.areaNormal(points).magnitude();
  }
  expect(area).toBeCloseTo(5 / 3);
});

test("two straight lines span a ramp", () => {
  const edges = [0, 3].map((y) => Path.create(LineSegment3d.create(at(0, y, 0), at(4, y, 3))));
  const ramp = RuledSweep.create(edges, false);
  expect(ramp && PolyfaceQuery.sumFacetAreas(facet(ramp, 0))).toBeCloseTo(15);
});

test("the sides of a twisted body are triangles, since facets are flat", () => {
  const turn = Matrix3d.createRotationAroundVector(Vector3d.unitZ(), degrees(30));
  const top = rectangle(-1, -1, 1, 1).cloneTransformed(Transform.createOriginAndMatrix(at(0, 0, 3), turn)) as Loop;
  const body = RuledSweep.create([rectangle(-1, -1, 1, 1), top], false) as RuledSweep;
  // The turn leaves none of the four sides flat, so each is split in two. There are no caps.
  expect(facet(body, 0).facetCount).toBe(8);
});

// Both surfaces are z = x * y: at y = -1 the edge falls from 1 to -1, and at y = 1 it rises from
// -1 to 1. Lines along x or y lie on the surface, so only diagonals stray from it, in their middle
// by a quarter of the product of a cell's sides. Cells of 0.2 by 0.2 just meet the tolerance of
// 0.01.
test.each([
  [
    "between two lines",
    RuledSweep.create(
      [-1, 1].map((y) => Path.create(LineSegment3d.create(at(-1, y, -y), at(1, y, y)))),
      false,
    ),
  ],
  [
    "with two poles each way",
    BSplineSurface3d.create(
      [-1, 1].map((y) => [
        [-1, y, -y],
        [1, y, y],
      ]),
      2,
      2,
      [0, 1],
      2,
      2,
      [0, 1],
    ),
  ],
])("a twisted surface %s is followed closely", (_, surface) => {
  const options = StrokeOptions.createForFacets();
  options.chordTol = 1e-2;
  // Makes the diagonals edges of facets, where the loop below can measure them.
  options.shouldTriangulate = true;
  const builder = PolyfaceBuilder.create(options);
  expect(surface && builder.addGeometryQuery(surface)).toBe(true);
  const visitor = builder.claimPolyface().createVisitor();
  while (visitor.moveToNextFacet()) {
    // In the middle of each edge, and so of all diagonals.
    const points = visitor.point.getPoint3dArray();
    for (const [i, point] of points.entries()) {
      const { x, y, z } = point.interpolate(0.5, points[(i + 1) % points.length]);
      expect(Math.abs(z - x * y)).toBeLessThan(1.01e-2);
    }
  }
});

test("a B-spline surface is followed closely, with its spans as fine as they need", () => {
  // Poles are multiplied by their weight, so (c, c) with weight c stands for (1, 1). The knot 1 is
  // doubled, which parts the surface there: the first three poles make a quarter circle, and the
  // last three a straight piece of length 4. At a height of 2 the area is 2 * (PI / 2 + 4).
  const c = Math.SQRT1_2;
  const rows = [0, 2].map((z) => [
    [1, 0, z, 1],
    [c, c, z * c, c],
    [0, 1, z, 1],
    [-2, 1, z, 1],
    [-4, 1, z, 1],
  ]);
  const surface = BSplineSurface3dH.create(rows, 5, 3, [0, 0, 1, 1, 2, 2], 2, 2, [0, 1]) as BSplineSurface3dH;
  const options = StrokeOptions.createForFacets();
  options.chordTol = 1e-3;
  const builder = PolyfaceBuilder.create(options);
  expect(builder.addGeometryQuery(surface)).toBe(true);
  const mesh = builder.claimPolyface(false);
  expect(PolyfaceQuery.sumFacetAreas(mesh)).toBeCloseTo(2 * (PI / 2 + 4), 2);
  // The flat half is a single facet.
  expect(mesh.facetCount).toBeLessThan(24);
});

test("a body between two copies of an outline is as large as it, however each of them is divided", () => {
  const random = seededRandom(8);
  for (let round = 0; round < 60; round++) {
    const count = round === 0 ? 1999 : random.integer(3, 8);
    const corners = Array.from({ length: count }, (_, i) => {
      // A corner is moved on by at most 0.6 of a step, so the angles keep growing from corner to
      // corner and the outline doesn't cross itself.
      const [angle, radius] = [(2 * PI * (i + random.between(0, 0.6))) / count, random.between(1, 3)];
      return at(radius * Math.cos(angle), radius * Math.sin(angle));
    });
    // From the tenth round on, the upper one has more corners, within its edges. It begins with any of them, and may run the other way.
    const upper = corners.flatMap((corner, i) => {
      const next = corners[(i + 1) % count];
      // The first edge is divided in each of these rounds, so the upper contour has at least one
      // corner more. A new corner lies on its edge, which leaves the enclosed area as it was.
      return round > 9 && (i === 0 || random.next() < 0.4)
        ? [corner, corner.interpolate(random.between(0.1, 0.9), next)]
        : [corner];
    });
    const start = random.integer(0, upper.length - 1);
    const turned = [...upper.slice(start), ...upper.slice(0, start)].map(({ x, y }) => at(x, y, 2));
    // Odd rounds keep the direction of the lower contour, and even ones run against it.
    const contours = [corners, round % 2 ? turned : turned.reverse()].map((points) => Loop.createPolygon(points));
    const mesh = facet(RuledSweep.create(contours, true) as RuledSweep, 0);
    expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(mesh), `round ${round}`).toBe(true);
    const volume = PolyfaceQuery.sumTetrahedralVolumes(mesh, origin);
    // Both contours enclose the same area, so the body is a prism of height 2 however its corners
    // are joined. There are no arcs to approximate, hence the nine decimals.
    expect(volume, `round ${round}`).toBeCloseTo(2 * PolygonOps.areaXY(corners), 9);
  }
});

test("a reversed builder turns facets and normals over", () => {
  const options = StrokeOptions.createForFacets();
  options.needNormals = true;
  const builder = PolyfaceBuilder.create(options);
  builder.toggleReversedFacetFlag();
  for (const [, solid] of solids) if (solid) builder.addGeometryQuery(solid);
  const mesh = builder.claimPolyface(false);
  // Normals and facets have to turn over together: if only one of them did, cosines would be near
  // -1. The bound is lower than in the main test because the chord tolerance isn't set here, and
  // facets are coarser.
  expect(worstNormal(mesh)).toBeGreaterThan(0.5);
  expect(PolyfaceQuery.sumTetrahedralVolumes(mesh, origin)).toBeLessThan(0);
});

describe("pipes along curves", () => {
  const ell = LineString3d.create();
  for (const point of [at(0, 0), at(5, 0), at(5, 5), at(5, 5, 5)]) ell.addPoint(point);
  test("are mitered, with the volume of the pieces along their axis", () => {
    const options = StrokeOptions.createForFacets();
    options.chordTol = 1e-4;
    options.needNormals = true;
    const builder = PolyfaceBuilder.create(options);
    builder.addMiteredPipes(ell, 0.5);
    const mesh = builder.claimPolyface(false);
    // A miter shortens a pipe on one side by as much as it lengthens it on the other, so the area
    // is the circumference, PI, times the axis of 15. Caps at the ends would add 0.5 * PI, far
    // more than the bound allows.
    expect(PolyfaceQuery.sumFacetAreas(mesh) / (15 * PI)).toBeCloseTo(1, 3);
    expect(worstNormal(mesh)).toBeGreaterThan(0.9);
  });
  test("close with a closed curve", () => {
    const builder = PolyfaceBuilder.create();
    // The axis is 16 long. A section with 16 sides and a radius of 0.5 has an area of 8 * 0.25 *
    // sin(PI / 8), and miters don't change the volume.
    builder.addMiteredPipes(rectangle(0, 0, 4, 4), 0.5);
    const mesh = builder.claimPolyface(false);
    expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(mesh)).toBe(true);
    // Sixteen sides
    expect(PolyfaceQuery.sumTetrahedralVolumes(mesh, origin)).toBeCloseTo(16 * 0.25 * 8 * Math.sin(PI / 8));
  });
});
