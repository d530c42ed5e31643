/*
 * Turns geometry objects into plain records, in which one key names the kind and holds its data.
 * `emit` is the way in: it splits arrays into members, tries the curves designed by points, and
 * lets other geometry pick its handler by double dispatch. Handlers of collections and sweeps come
 * back to `emit` or `emitArray` for what they hold. A member that can't be written is missing from
 * its collection, whereas a linear or rotational sweep whose contour can't be written gives
 * `undefined` as a whole. Solids share the two static methods that add their axes.
 */
import { AkimaCurve3d } from "#geometry/bspline/AkimaCurve3d.ts";
import type { BezierCurve3d } from "#geometry/bspline/BezierCurve3d.ts";
import type { BezierCurve3dH } from "#geometry/bspline/BezierCurve3dH.ts";
import type { BSpline2dNd } from "#geometry/bspline/BSpline2dNd.ts";
import type { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import type { BSplineCurve3dBase } from "#geometry/bspline/BSplineCurve3dBase.ts";
import type { BSplineCurve3dH } from "#geometry/bspline/BSplineCurve3dH.ts";
import type { BSplineSurface3d } from "#geometry/bspline/BSplineSurface3d.ts";
import type { BSplineSurface3dH } from "#geometry/bspline/BSplineSurface3dH.ts";
import { C2CubicFit } from "#geometry/bspline/C2CubicFit.ts";
import { InterpolationCurve3d } from "#geometry/bspline/InterpolationCurve3d.ts";
import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CoordinateXYZ } from "#geometry/curves/CoordinateXYZ.ts";
import type { BagOfCurves } from "#geometry/curves/chains/BagOfCurves.ts";
import type { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import type { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { Loop } from "#geometry/curves/chains/Loop.ts";
import type { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import type { Path } from "#geometry/curves/chains/Path.ts";
import type { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import type { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import type { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { PointString3d } from "#geometry/curves/PointString3d.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { PolyfaceAuxData } from "#geometry/mesh/PolyfaceAuxData.ts";
import { TaggedNumericData } from "#geometry/mesh/TaggedNumericData.ts";
import type { Box } from "#geometry/solids/Box.ts";
import type { Cone } from "#geometry/solids/Cone.ts";
import type { LinearSweep } from "#geometry/solids/LinearSweep.ts";
import type { RotationalSweep } from "#geometry/solids/RotationalSweep.ts";
import type { RuledSweep } from "#geometry/solids/RuledSweep.ts";
import type { Sphere } from "#geometry/solids/Sphere.ts";
import type { TorusPipe } from "#geometry/solids/TorusPipe.ts";
import type { TransitionSpiral3d } from "#geometry/spirals/TransitionSpiral3d.ts";
import { writeBezierCurve, writeBSplineCurve, writeBSplineSurface } from "./bsplineWriters.ts";
import type { GeometryProps, IndexedMeshProps, OrientationProps } from "./GeometryProps.ts";
import { writeAuxData, writeIndexedMesh, writeTaggedNumericData } from "./meshWriters.ts";
import { writeSpiral } from "./spiralData.ts";

type Point = readonly [number, number, number];

/** Members that are still being written. */
type Writable<Props> = { -readonly [Name in keyof Props]: Props[Name] };

const point = ({ x, y, z }: XYAndZ): Point => [x, y, z];

/** Writes geometry as JSON that `JsonGeometryReader` reads. What has no such form gives `undefined`. */
export class JsonGeometryWriter extends GeometryHandler<GeometryProps> {
  /** One object for geometry, an array for an array, and the bare record for tagged numbers. */
  static toVarnixJson(data: GeometryQuery): GeometryProps | undefined;
  static toVarnixJson(data: readonly GeometryQuery[]): GeometryProps[];
  static toVarnixJson(data: unknown): unknown;
  static toVarnixJson(data: unknown): unknown {
    return new JsonGeometryWriter().emit(data);
  }

  emit(data: GeometryQuery): GeometryProps | undefined;
  emit(data: readonly GeometryQuery[]): GeometryProps[];
  emit(data: unknown): unknown;
  emit(data: unknown): unknown {
    if (Array.isArray(data)) return this.emitArray(data);
    // Interpolation and Akima curves are asked for first, so that their own records win over
    // whatever dispatch would give. `handleDesignedCurve` answers `undefined` for all other
    // geometry, and `??` then moves on to the handlers.
    if (data instanceof GeometryQuery) return this.handleDesignedCurve(data) ?? data.dispatchToGeometryHandler(this);
    return data instanceof TaggedNumericData ? this.handleTaggedNumericData(data) : undefined;
  }

  /** Members without a JSON form are left out. */
  emitArray(members: readonly unknown[]): GeometryProps[] {
    const result: GeometryProps[] = [];
    for (const member of members) {
      // Going through `emit` lets members be of mixed kinds. The result can be shorter than the
      // input, so positions in the two needn't match.
      const json = this.emit(member) as GeometryProps | undefined;
      if (json !== undefined) result.push(json);
    }
    return result;
  }

  // Axes

  /** Adds the axes of a solid by two columns of a matrix, or by all three when it is no rotation. */
  static insertOrientationFromMatrix(
    json: Writable<OrientationProps>,
    matrix: Matrix3d | undefined,
    omitIfIdentity: boolean,
  ): void {
    // A missing matrix counts as the identity. With `omitIfIdentity` both leave the record
    // untouched; without it the identity is written out as `[[1, 0, 0], [0, 1, 0]]`.
    if (omitIfIdentity && (!matrix || isExactIdentity(matrix))) return;
    const axes = matrix ?? Matrix3d.createIdentity();
    const columns: [Point, Point] = [point(axes.columnX()), point(axes.columnY())];
    // For a rotation the third column is the cross product of the first two, so it needn't be
    // stored. Scaled, skewed or mirrored axes don't have that property: with columns (1, 0, 0),
    // (0, 1, 0) and (0, 0, -1) the last one would come back with the wrong sign if it weren't
    // written.
    if (axes.isRigid()) json.xyVectors = columns;
    else json.xyzVectors = [...columns, point(axes.columnZ())];
  }

  /** Like `insertOrientationFromMatrix`, for two vectors. */
  static insertXYOrientation(
    json: Writable<OrientationProps>,
    vectorX: Vector3d,
    vectorY: Vector3d,
    omitIfIdentity: boolean,
  ): void {
    // The third axis has unit length, and is (0, 0, 1) when the two vectors are parallel or one is
    // zero. For (1, 0, 0) and (0, 1, 0) the matrix becomes the exact identity, which
    // `omitIfIdentity` can then leave out.
    const vectorZ = vectorX.unitCrossProductWithDefault(vectorY, 0, 0, 1);
    // The vectors go in with their own lengths and angle. If they aren't perpendicular unit
    // vectors, the matrix is no rotation, and all three columns get written.
    const matrix = Matrix3d.createColumns(vectorX, vectorY, vectorZ);
    JsonGeometryWriter.insertOrientationFromMatrix(json, matrix, omitIfIdentity);
  }

  // Curves

  handleLineSegment3d(segment: LineSegment3d): GeometryProps {
    return { lineSegment: [point(segment.point0Ref), point(segment.point1Ref)] };
  }

  handleLineString3d(lineString: LineString3d): GeometryProps {
    const { float64Data: data, float64Length: length } = lineString.packedPoints;
    const points: Point[] = [];
    // The coordinates lie one after another, and `length` counts numbers, not points: two points
    // give 6, read at 0 and 3. The bound is this length and not that of `data`, as a growable
    // array may hold spare room behind its last point.
    for (let i = 0; i < length; i += 3) points.push([data[i], data[i + 1], data[i + 2]]);
    return { lineString: points };
  }

  handleArc3d(arc: Arc3d): GeometryProps {
    // Start and end are both kept, so the direction of the sweep survives: from 90 to 0 isn't the
    // same as from 0 to 90. The vectors keep their lengths, which carry the radii of an ellipse.
    // `sweepStartEnd` is what makes the reader choose the vector form.
    const { startDegrees, endDegrees } = arc.sweep;
    return {
      arc: {
        center: point(arc.centerRef),
        vectorX: point(arc.vector0),
        vectorY: point(arc.vector90),
        sweepStartEnd: [startDegrees, endDegrees],
      },
    };
  }

  /** Curves that are designed by points keep that. */
  private handleDesignedCurve(curve: GeometryQuery): GeometryProps | undefined {
    if (curve instanceof InterpolationCurve3d) {
      const interpolationCurve = curve.cloneProps();
      // The knots are converted inside the record itself, so this works on the result of
      // `cloneProps` and not on the curve's own data.
      C2CubicFit.convertToJsonKnots(interpolationCurve);
      return { interpolationCurve };
    }
    return curve instanceof AkimaCurve3d
      ? { akimaCurve: { fitPoints: curve.options.fitPoints.map(point) } }
      : undefined;
  }

  /**
   * The plain and the rational curves both end up here, so a subclass that overrides this method
   * changes the output of both. `handleBSplineSurface` plays the same part for surfaces.
   */
  handleBSplineCurve(curve: BSplineCurve3dBase): GeometryProps | undefined {
    return writeBSplineCurve(curve);
  }
  handleBSplineCurve3d(curve: BSplineCurve3d): GeometryProps | undefined {
    return this.handleBSplineCurve(curve);
  }
  handleBSplineCurve3dH(curve: BSplineCurve3dH): GeometryProps | undefined {
    return this.handleBSplineCurve(curve);
  }
  handleBezierCurve3d(curve: BezierCurve3d): GeometryProps {
    return writeBezierCurve(curve);
  }
  handleBezierCurve3dH(curve: BezierCurve3dH): GeometryProps {
    return writeBezierCurve(curve);
  }
  handleBSplineSurface(surface: BSpline2dNd): GeometryProps | undefined {
    return writeBSplineSurface(surface);
  }
  override handleBSplineSurface3d(surface: BSplineSurface3d): GeometryProps | undefined {
    return this.handleBSplineSurface(surface);
  }
  override handleBSplineSurface3dH(surface: BSplineSurface3dH): GeometryProps | undefined {
    return this.handleBSplineSurface(surface);
  }
  handleTransitionSpiral(spiral: TransitionSpiral3d): GeometryProps | undefined {
    const transitionSpiral = writeSpiral(spiral);
    // The kind is wrapped around the record only if there is one; a spiral that `writeSpiral`
    // can't express gives `undefined` and is left out by `emitArray`.
    return transitionSpiral && { transitionSpiral };
  }

  override handleCurveChainWithDistanceIndex(chain: CurveChainWithDistanceIndex): GeometryProps {
    // Just the curves of the path are stored. The reader makes a path of them again and builds the
    // chain from it, so nothing about distances has to be in the JSON.
    return { chainWithDistanceIndex: this.emitArray(chain.path.children) };
  }

  // Collections

  private emitChildren(collection: CurveCollection): GeometryProps[] {
    // Gives an array even when no member can be written, so a collection keeps its place in its
    // parent, if need be with nothing in it.
    return this.emitArray(collection.children);
  }

  override handlePath(path: Path): GeometryProps {
    return { path: this.emitChildren(path) };
  }
  override handleLoop(loop: Loop): GeometryProps {
    // The key alone tells inner loops from others; the reader sets `isInner` again when it meets
    // `innerLoop`.
    return loop.isInner ? { innerLoop: this.emitChildren(loop) } : { loop: this.emitChildren(loop) };
  }
  override handleParityRegion(region: ParityRegion): GeometryProps {
    return { parityRegion: this.emitChildren(region) };
  }
  override handleUnionRegion(region: UnionRegion): GeometryProps {
    return { unionRegion: this.emitChildren(region) };
  }
  override handleBagOfCurves(bag: BagOfCurves): GeometryProps {
    return { bagOfCurves: this.emitChildren(bag) };
  }

  // Points and meshes

  override handleCoordinateXYZ(coordinate: CoordinateXYZ): GeometryProps {
    return { point: point(coordinate.point) };
  }
  override handlePointString3d(points: PointString3d): GeometryProps {
    return { pointString: points.points.map(point) };
  }
  override handleIndexedPolyface(polyface: IndexedPolyface): GeometryProps {
    return { indexedMesh: writeIndexedMesh(polyface) };
  }
  handlePolyfaceAuxData(auxData: PolyfaceAuxData, polyface: IndexedPolyface): IndexedMeshProps["auxData"] {
    return writeAuxData(auxData, polyface);
  }
  /**
   * The record carries no name of a kind, and the table of the reader has no entry for it. It is
   * meant for the `tags` of a mesh.
   */
  handleTaggedNumericData(data: TaggedNumericData): IndexedMeshProps["tags"] {
    return writeTaggedNumericData(data);
  }

  // Solids

  override handleBox(box: Box): GeometryProps {
    const baseX = box.getBaseX();
    const baseY = box.getBaseY();
    const topX = box.getTopX();
    const topY = box.getTopY();
    const origin = point(box.getBaseOrigin());
    const topOrigin = point(box.getTopOrigin());
    const json: Writable<NonNullable<GeometryProps["box"]>> = {
      origin,
      baseOrigin: origin,
      baseX,
      baseY,
      capped: box.capped,
      topOrigin,
    };
    JsonGeometryWriter.insertXYOrientation(json, box.getVectorX(), box.getVectorY(), true);
    // The top size is written only when it differs from the base by more than the tolerance of
    // `isSameCoordinate`. A box with 2 for both `baseX` and `topX` gets no `topX`, so whoever
    // reads the record has to take the base size for a missing one.
    if (!Geometry.isSameCoordinate(topX, baseX)) json.topX = topX;
    if (!Geometry.isSameCoordinate(topY, baseY)) json.topY = topY;
    return { box: json };
  }

  override handleCone(cone: Cone): GeometryProps {
    const radiusA = cone.getRadiusA();
    const radiusB = cone.getRadiusB();
    const json: Writable<NonNullable<GeometryProps["cone"]>> = {
      start: point(cone.getCenterA()),
      end: point(cone.getCenterB()),
      startRadius: Math.abs(radiusA),
      endRadius: Math.abs(radiusB),
      capped: cone.capped,
    };
    // Negative radii are the same sections, half a turn on.
    const sign = radiusA < 0 || radiusB < 0 ? -1 : 1;
    // With radii -2 and -1 and X along (1, 0, 0), the record gets 2 and 1 with X along (-1, 0, 0),
    // and the section starts at the same point as before. X and Y change sign together, which
    // leaves their cross product, the third axis, as it was.
    const vectorX = cone.getVectorX().scale(sign);
    // The axes are written even if they are the identity, unlike those of a box or a sphere.
    JsonGeometryWriter.insertXYOrientation(json, vectorX, cone.getVectorY().scale(sign), false);
    return { cone: json };
  }

  override handleSphere(sphere: Sphere): GeometryProps {
    const axes = Matrix3d.createColumns(sphere.cloneVectorX(), sphere.cloneVectorY(), sphere.cloneVectorZ());
    // The radii are the lengths of the axes and have to be measured before the next step, which
    // scales the columns to unit length and would make them all 1.
    const radii = { x: axes.columnXMagnitude(), y: axes.columnYMagnitude(), z: axes.columnZMagnitude() };
    axes.normalizeColumnsInPlace();
    const { startDegrees, endDegrees } = sphere.cloneLatitudeSweep();
    const json: Writable<NonNullable<GeometryProps["sphere"]>> = {
      center: point(sphere.cloneCenter()),
      radiusX: radii.x,
    };
    if (radii.y !== radii.x) json.radiusY = radii.y;
    // Each radius is compared with the one before it, not with the first: a missing `radiusY`
    // stands for `radiusX`, and a missing `radiusZ` for the Y radius. Radii 2, 3, 3 give X and Y;
    // 2, 2, 3 give X and Z; 2, 3, 2 need all three.
    if (radii.z !== radii.y) json.radiusZ = radii.z;
    // The whole sphere, from pole to pole, is the default and isn't mentioned. The comparison is
    // exact, so a sweep that falls short by a trace is still written.
    if (startDegrees !== -90 || endDegrees !== 90) json.latitudeStartEnd = [startDegrees, endDegrees];
    JsonGeometryWriter.insertOrientationFromMatrix(json, axes, true);
    if (sphere.capped) json.capped = true;
    return { sphere: json };
  }

  /** A clockwise sweep is written as it was given. */
  override handleTorusPipe(torus: TorusPipe): GeometryProps {
    const sweep = torus.getSweepAngle();
    // A sweep of 90 degrees from X towards Y covers the same arc as one of -90 degrees with Y
    // negated. Z is negated along with Y, so the axes keep their handedness. A full circle has no
    // angle to carry the sign, and its axes stay as they are.
    const sign = torus.getIsReversed() && !sweep.isFullCircle ? -1 : 1;
    const axes = Matrix3d.createColumns(
      torus.cloneVectorX(),
      torus.cloneVectorY().scale(sign),
      torus.cloneVectorZ().scale(sign),
    );
    const json: Writable<NonNullable<GeometryProps["torusPipe"]>> = {
      center: point(torus.cloneCenter()),
      majorRadius: torus.getMajorRadius(),
      minorRadius: torus.getMinorRadius(),
    };
    JsonGeometryWriter.insertOrientationFromMatrix(json, axes, false);
    // A missing `sweepAngle` means the full circle. `capped` goes with the angle, as a closed pipe
    // has no ends to cap.
    if (!sweep.isFullCircle) {
      json.sweepAngle = sign * sweep.degrees;
      json.capped = torus.capped;
    }
    return { torusPipe: json };
  }

  override handleLinearSweep(sweep: LinearSweep): GeometryProps | undefined {
    const contour = this.emit(sweep.getCurvesRef());
    // A sweep is nothing without its contour, so the failure is passed on instead of writing a
    // record that lacks it.
    return contour && { linearSweep: { contour, capped: sweep.capped, vector: point(sweep.cloneSweepVector()) } };
  }

  override handleRotationalSweep(sweep: RotationalSweep): GeometryProps | undefined {
    const contour = this.emit(sweep.getCurves());
    // The axis of rotation is split in two: `center` is a point on it and `axis` its direction.
    // The angle is in degrees.
    const { origin, direction } = sweep.cloneAxisRay();
    const sweepAngle = sweep.getSweep().degrees;
    return (
      contour && {
        rotationalSweep: { axis: point(direction), contour, capped: sweep.capped, center: point(origin), sweepAngle },
      }
    );
  }

  override handleRuledSweep(sweep: RuledSweep): GeometryProps | undefined {
    const contours = sweep.getSweepContoursRef();
    // A ruled surface runs from one contour to the next, so fewer than two span nothing, and there
    // is no record for them.
    if (contours.length < 2) return undefined;
    return { ruledSweep: { contour: this.emitArray(contours.map(({ curves }) => curves)), capped: sweep.capped } };
  }
}

function isExactIdentity({ coffs }: Matrix3d): boolean {
  // The 9 coefficients of a 3 by 3 matrix have their diagonal at 0, 4 and 8, the multiples of 4.
  // There is no tolerance on purpose of the callers' rule: a matrix that is only close to the
  // identity is written and not lost.
  return coffs.every((value, i) => value === (i % 4 === 0 ? 1 : 0));
}
