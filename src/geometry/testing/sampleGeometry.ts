/*
 * Builds a labelled list of sample geometry, from single curves and splines to regions, solids and
 * meshes. Small local functions make a new curve for each use, so that parents do not share
 * children, and two transforms, one rigid and one shearing, turn simple solids into harder cases.
 * Splines and the full mesh come from their own helpers and join the same list. A last pass throws
 * for a sample that its factory rejected, so callers get no undefined entries.
 */
import { AkimaCurve3d, AkimaCurve3dOptions } from "#geometry/bspline/AkimaCurve3d.ts";
import { UVSelect } from "#geometry/bspline/BSpline2dNd.ts";
import { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import { BSplineCurve3dH } from "#geometry/bspline/BSplineCurve3dH.ts";
import { BSplineSurface3d } from "#geometry/bspline/BSplineSurface3d.ts";
import { BSplineSurface3dH } from "#geometry/bspline/BSplineSurface3dH.ts";
import { InterpolationCurve3d } from "#geometry/bspline/InterpolationCurve3d.ts";
import { InterpolationCurve3dOptions } from "#geometry/bspline/InterpolationCurve3dOptions.ts";
import { BSplineWrapMode, KnotVector } from "#geometry/bspline/KnotVector.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CoordinateXYZ } from "#geometry/curves/CoordinateXYZ.ts";
import { BagOfCurves } from "#geometry/curves/chains/BagOfCurves.ts";
import { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { PointString3d } from "#geometry/curves/PointString3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { PolyfaceBuilder } from "#geometry/faceting/PolyfaceBuilder.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Segment1d } from "#geometry/foundation/Segment1d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { AuxChannel, AuxChannelData, AuxChannelDataType } from "#geometry/mesh/AuxChannel.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { IndexedPolyfaceWalker } from "#geometry/mesh/IndexedPolyfaceWalker.ts";
import { PolyfaceAuxData } from "#geometry/mesh/PolyfaceAuxData.ts";
import { TaggedNumericData } from "#geometry/mesh/TaggedNumericData.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { Box } from "#geometry/solids/Box.ts";
import { Cone } from "#geometry/solids/Cone.ts";
import { LinearSweep } from "#geometry/solids/LinearSweep.ts";
import { RotationalSweep } from "#geometry/solids/RotationalSweep.ts";
import { RuledSweep } from "#geometry/solids/RuledSweep.ts";
import { Sphere } from "#geometry/solids/Sphere.ts";
import { TorusPipe } from "#geometry/solids/TorusPipe.ts";
import { DirectSpiral3d } from "#geometry/spirals/DirectSpiral3d.ts";
import { IntegratedSpiral3d } from "#geometry/spirals/IntegratedSpiral3d.ts";

const at = (x: number, y: number, z: number = 0) => Point3d.create(x, y, z);

/** One or more pieces of every kind of geometry, with uneven numbers, for tests that go over all kinds. */
export function createSampleGeometry(): [name: string, geometry: GeometryQuery][] {
  // The end (1/3, 5, -7) is also where the second segment of the chain with distance index starts;
  // change both together.
  const segment = () => LineSegment3d.create(at(0.1, 2), at(1 / 3, 5, -7));
  // The vectors differ in length and have a dot product of 0.125, so this is part of an ellipse
  // given by skew axes, and it starts at -0.7 instead of at the first vector.
  const arc = () =>
    Arc3d.create(
      at(1, 2, 3),
      Vector3d.create(0, 2, 0.5),
      Vector3d.create(3, 0, 0.25),
      AngleSweep.createStartEndRadians(-0.7, 2.1),
    );
  const polyline = () => LineString3d.createPoints([at(0, 0), at(1, 0), at(1, 1, 1), at(0.3, 7)]);
  const square = (size: number, z: number = 0) =>
    Loop.createPolygon([at(0, 0, z), at(size, 0, z), at(size, size, z), at(0, size, z)]);
  // The bag below takes this loop itself and the list gets a clone, so the two entries do not
  // share an object.
  const inner = square(1);
  inner.isInner = true;
  // The circle of radius 1 lies wholly inside the square of side 4, so by parity it is a hole.
  const region = () => ParityRegion.createLoops([square(4), Loop.create(Arc3d.createXY(at(2, 2), 1))]);
  const union = UnionRegion.create();
  union.tryAddChild(region());
  union.tryAddChild(square(1, 2));
  const bag = BagOfCurves.create(segment(), Path.create(arc(), polyline()), inner);
  const slant = Transform.createOriginAndMatrix(
    at(5, 6, 7),
    Matrix3d.createRotationAroundVector(Vector3d.create(1, 2, 3), Angle.createDegrees(40)),
  );
  // Each row holds three factors and a shift: (1, 1, 1) goes to (5.5, 7.25, 9). Axes are scaled
  // unequally and do not stay perpendicular, so circles turn into ellipses.
  const shear = Transform.createRowValues(1, 0.5, 0, 4, 0, 2, 0.25, 5, 0, 0, 3, 6);
  // The base is 2 by 3 at z = 3 and the top 1 by 2.5 at z = 7, so the sides taper by different
  // ratios.
  const box = Box.createQvfBox(at(1, 2, 3), Vector3d.unitX(), Vector3d.unitY(), at(1, 2, 7), 2, 3, 1, 2.5, true);
  const cone = Cone.createAxisPoints(at(1, 1), at(2, 3, 4), 2, 0.5, true);
  const sphere = Sphere.createCenterRadius(at(1, 2, 3), 4, AngleSweep.createStartEndRadians(-0.5, 1), true);
  const pipe = (degrees: number) => TorusPipe.createInFrame(slant, 3, 1, Angle.createDegrees(degrees), true);
  const clothoid = IntegratedSpiral3d.createRadiusRadiusBearingBearing(
    Segment1d.create(0, 100),
    AngleSweep.createStartEndRadians(0.1, 0.6),
  );
  // The interval from 0.9 to 0.2 runs backwards over 0.7 * 80 = 56 of the length. The scale of -2
  // below doubles that to 112 and, being negative, mirrors it in space.
  const bloss = IntegratedSpiral3d.createRadiusRadiusBearingLength(
    Segment1d.create(300, -200),
    1,
    80,
    Segment1d.create(0.9, 0.2),
    undefined,
    "bloss",
  );
  // At x from 2 to 3 the square stays clear of the rotation axis at x = 1; without the move, one
  // edge would lie on that axis.
  const profile = square(1).cloneTransformed(Transform.createTranslationXYZ(2, 0, 0));
  const given: [string, GeometryQuery | undefined][] = [
    ["segment", segment()],
    ["line string", polyline()],
    ["arc", arc()],
    ...createSampleSplines(),
    ["clothoid", clothoid?.cloneTransformed(slant)],
    ["part of a mirrored bloss spiral", bloss?.cloneTransformed(Transform.createScaleAboutPoint(at(1, 2), -2))],
    ["Czech spiral", DirectSpiral3d.createCzechCubic(slant, 100, 300)],
    ["clothoid series", DirectSpiral3d.createTruncatedClothoid("short", slant, 2, 1, undefined, 100, -300)],
    [
      "chain with distance index",
      CurveChainWithDistanceIndex.createCapture(
        Path.create(segment(), LineSegment3d.create(at(1 / 3, 5, -7), at(3, 3))),
      ),
    ],
    ["path", Path.create(segment(), arc())],
    ["loop", square(3)],
    ["inner loop", inner.clone()],
    ["parity region", region()],
    ["union region", union],
    ["bag of curves", bag],
    ["point", CoordinateXYZ.create(at(1, 2, 3.5))],
    ["point string", PointString3d.create(at(1, 2, 3), at(4, 5, 6))],
    ["box", box],
    ["slanted box", box.cloneTransformed(slant)],
    ["sheared box", box.cloneTransformed(shear)],
    ["cone", cone],
    ["sheared cone", cone?.cloneTransformed(shear)],
    ["sphere", sphere],
    ["slanted ellipsoid", Sphere.createFromAxesAndScales(at(1, 2), slant.matrix, 1, 2, 3)],
    ["sheared sphere", sphere.cloneTransformed(shear)],
    ["torus", pipe(360)],
    ["part of a torus", pipe(100)],
    ["clockwise part of a torus", pipe(-100)],
    ["sheared torus", pipe(-100).cloneTransformed(shear)],
    ["linear sweep", LinearSweep.create(region(), at(1, 0, -5), true)],
    [
      "rotational sweep",
      profile &&
        RotationalSweep.create(profile, Ray3d.create(at(1, 0), Vector3d.create(0, 2)), Angle.createDegrees(-70), false),
    ],
    ["ruled sweep", RuledSweep.create([square(1), square(2, 1), square(1, 3)], true)],
    ["mesh", createSampleMesh()],
    ["mesh of points only", PolyfaceBuilder.polygonToTriangulatedPolyface([at(0, 0), at(2, 0), at(2, 1), at(1, 0.5)])],
  ];
  // The label goes into the error, so a change of numbers that makes a factory return undefined
  // can be traced to its entry.
  return given.map(([name, geometry]) => {
    if (!geometry) throw new Error(`No geometry for "${name}"`);
    return [name, geometry];
  });
}

function createSampleSplines(): [string, GeometryQuery | undefined][] {
  const { OpenByAddingControlPoints: periodic, OpenByRemovingKnots: wrapped } = BSplineWrapMode;
  // Sets the mode on the curve it is given and hands the same curve back; undefined passes through
  // to the check at the end of the list.
  const close = <Curve extends BSplineCurve3d | BSplineCurve3dH>(curve: Curve | undefined, mode: BSplineWrapMode) => {
    curve?.setWrappable(mode);
    return curve;
  };
  const poles = [
    [0, 0, 0],
    [1, 3, 0],
    [2, -1, 1],
    [4, 0, 2],
    [5, 2, 0],
    [7, 2, 3],
    [8, -2, 1],
    [9, 1, 1],
  ];
  // Four poles with no repeat. Users of the ring append its first pole, or its first three for a
  // cubic, to close it.
  const ring = [
    [0, 0, 0],
    [2, 0, 1],
    [2, 2, 0],
    [0, 2, 1],
  ];
  // Four intervals of degree 3 take 4 + 1 + 2 * 2 = 9 knots. That fits the four ring poles plus
  // three repeated ones at order 4: 7 + 4 - 2 = 9. A ring of another size needs another first
  // argument.
  const uniform = KnotVector.createUniformWrapped(4, 3, 0, 1).knots;
  const c = Math.SQRT1_2;
  // Poles are already multiplied by their weight: [c, c, 0, c] is the point (1, 1, 0) with weight
  // 0.707. Halfway through the first span, x and y are both (1 + 2c) / (2 + 2c) = 0.707, on the
  // unit circle.
  const circle = [
    [1, 0, 0, 1],
    [c, c, 0, c],
    [0, 1, 0, 1],
    [-c, c, 0, c],
    [-1, 0, 0, 1],
    [0, -2 * c, 0, c],
    [1, 0, 0, 1],
  ];
  // Three rows of seven poles at heights 0, 1 and 3; the ring's own heights are dropped. Order 2
  // in the second direction joins the rows by straight lines.
  const tube = [0, 1, 3].map((z) => [...ring, ...ring.slice(0, 3)].map(([x, y]) => [x, y, z]));
  const surface = BSplineSurface3d.create(tube, 7, 4, uniform, 3, 2, [0, 1, 4]);
  surface?.setWrappable(UVSelect.uDirection, periodic);
  // The first and last points are equal, so the closed interpolating curve below ends where it
  // starts.
  const fitPoints = [
    [0, 0],
    [3, 1],
    [4, 4, 1],
    [7, 5],
    [0, 0],
  ];
  // Every knot array has poles + order - 2 entries, as in 8 + 4 - 2 = 10 for the first curve. Its
  // domain runs from 0.5 to 3, and the triple knot 2 makes this cubic pass through the pole (5, 2,
  // 0) with a corner.
  return [
    ["B-spline curve", BSplineCurve3d.create(poles, [-1, 0, 0.5, 1, 2, 2, 2, 3, 4, 4.5], 4)],
    ["periodic B-spline curve", close(BSplineCurve3d.create([...ring, ...ring.slice(0, 3)], uniform, 4), periodic)],
    ["closed polyline as a B-spline", close(BSplineCurve3d.create([...ring, ring[0]], [0, 1, 2, 3, 4], 2), wrapped)],
    ["closed rational curve", close(BSplineCurve3dH.create(circle, [0, 0, 1, 1, 2, 2, 3, 3], 3), wrapped)],
    ["closed B-spline surface", surface],
    [
      "rational B-spline surface",
      BSplineSurface3dH.create(
        [0, 2].map((z) => [
          [1, 0, z, 1],
          [c, c, z * c, c],
          [0, 1, z, 1],
        ]),
        3,
        3,
        [0, 0, 1, 1],
        2,
        2,
        [0, 1],
      ),
    ],
    [
      "interpolating curve",
      InterpolationCurve3d.createCapture(
        InterpolationCurve3dOptions.create({ fitPoints, startTangent: [0, 1, 0], isNaturalTangents: 1 }),
      ),
    ],
    [
      "closed interpolating curve",
      InterpolationCurve3d.createCapture(InterpolationCurve3dOptions.create({ fitPoints, closed: true })),
    ],
    ["Akima curve", AkimaCurve3d.createCapture(new AkimaCurve3dOptions([at(0, 0), at(1, 0), at(2, 3), at(5, 5, 5)]))],
  ];
}

/** A mesh with everything that a mesh can have. */
function createSampleMesh(): IndexedPolyface {
  // The options are complete before the builder gets the box, so that normals, params and colors
  // can be made along with the facets.
  const options = StrokeOptions.createForFacets();
  options.needNormals = true;
  options.needParams = true;
  options.needColors = true;
  options.needTwoSided = true;
  const builder = PolyfaceBuilder.create(options);
  builder.addGeometryQuery(
    Box.createQvfBox(at(0, 0), Vector3d.unitX(), Vector3d.unitY(), at(0, 0, 2), 1, 1, 1, 1, true),
  );
  const mesh = builder.claimPolyface();
  const { data } = mesh;
  // Matches the edges of the finished index arrays, so it comes after the mesh is claimed.
  IndexedPolyfaceWalker.buildEdgeMateIndices(mesh);
  data.edgeVisible[3] = false;
  data.expectedClosure = 2;
  // The box has 8 corners: each scalar entry takes 8 values, one per corner, and the vector entry
  // takes all 24, three per corner. Most sevenths have no exact binary form, which makes them
  // uneven test numbers.
  const values = Array.from({ length: 24 }, (_, i) => i / 7);
  // The point indices also address the values above, which works because those are stored by
  // corner. They are copied, so the two index arrays can change independently.
  data.auxData = new PolyfaceAuxData(
    [
      new AuxChannel(
        [new AuxChannelData(0, values.slice(0, 8)), new AuxChannelData(1.5, values.slice(8, 16))],
        AuxChannelDataType.Scalar,
        "Stress",
        "Time",
      ),
      new AuxChannel([new AuxChannelData(0, values)], AuxChannelDataType.Vector),
    ],
    data.pointIndex.slice(),
  );
  data.taggedNumericData = new TaggedNumericData(-1000, 1, [-100, 3], [0.25]);
  return mesh;
}
