import type { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import { Point3dArrayCarrier } from "#geometry/arrays/Point3dArrayCarrier.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveChain } from "#geometry/curves/chains/CurveChain.ts";
import { type AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import type { Ellipsoid } from "#geometry/ellipsoid/Ellipsoid.ts";
import type { GeodesicPathPoint } from "#geometry/ellipsoid/GeodesicPathPoint.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { planePlaneIntersectionRay } from "#geometry/planes/planePlaneIntersectionRay.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { Cone } from "#geometry/solids/Cone.ts";
import { TorusPipe } from "#geometry/solids/TorusPipe.ts";
import { PolyfaceBuilder } from "./PolyfaceBuilder.ts";

/** A corner of a polyline, with the radius of the arc that rounds it. */
export type PointAndRadius = readonly [point: Point3d, radius: number];

/** Anything along which a section can be carried. */
export type RailData = CurvePrimitive | CurveChain | Point3d[] | IndexedXYZCollection;

/** A rail as points, with its directions at the ends, of any length. */
export interface StrokedRail {
  readonly strokes: IndexedXYZCollection;
  readonly startTangent?: Vector3d;
  readonly endTangent?: Vector3d;
}

/** How the planes at the ends of a rail are turned. */
export interface RailAlignmentOptions {
  /** Instead of the rail's own direction there. */
  readonly startTangent?: Vector3d;
  readonly endTangent?: Vector3d;
  /** Whether the ends of a closed rail share a plane. */
  readonly wrapIfPhysicallyClosed?: boolean;
}

/** The sections of a sweep: each lies in the plane at the same place. */
export interface SweptSections {
  readonly planes: Plane3dByOriginAndUnitNormal[];
  readonly sections: AnyCurve[];
}

type Pipe = Cone | TorusPipe | IndexedPolyface;

/**
 * Makes curves, solids and planes from other geometry.
 *
 * In paths with rounded corners, a segment without any length marks a place where two arcs meet, and an open end that is an
 * arc. So the corners can be told from the path.
 */
export const CurveFactory = {
  // Paths with rounded corners

  /** Appends the part of a segment between two fractions. @param allowBackup whether it may run backwards */
  addPartialSegment(
    path: Path,
    allowBackup: boolean,
    pointA: Point3d | undefined,
    pointB: Point3d | undefined,
    fraction0: number,
    fraction1: number,
  ): void {
    if (!allowBackup && !(fraction1 > fraction0)) return;
    if (!pointA || !pointB || Geometry.isAlmostEqualNumber(fraction0, fraction1)) return;
    path.tryAddChild(
      LineSegment3d.createCapture(pointA.interpolate(fraction0, pointB), pointA.interpolate(fraction1, pointB)),
    );
  },

  /** The path with a mark at each end that is an arc; the path itself when there is none. */
  validateOpenPathStartEnd(filletedLineString: Path): Path {
    const { children } = filletedLineString;
    const first = children[0];
    const last = children.at(-1);
    if (!(first instanceof Arc3d || last instanceof Arc3d)) return filletedLineString;
    const marked = Path.createArray([...children]);
    if (first instanceof Arc3d) marked.children.unshift(createMark(first.startPoint()));
    if (last instanceof Arc3d) marked.children.push(createMark(last.endPoint()));
    return marked;
  },

  /** Appends the pieces of an arc between its fractions, with a mark between two pieces. */
  splitAndAppendArc(output: CurveChain, arc: Arc3d, fractions: readonly number[]): void {
    for (let i = 0; i + 1 < fractions.length; i++) {
      output.tryAddChild(arc.clonePartialCurve(fractions[i], fractions[i + 1]));
      if (i + 2 < fractions.length) output.tryAddChild(createMark(arc.fractionToPoint(fractions[i + 1])));
    }
  },

  /** Appends a corner of radius 0 when child `i` is an arc that meets another one at a mark. */
  addJointBetweenConnectedArcs(
    validatedFilletedLineString: CurveChain,
    i: number,
    isClosed: boolean,
    result: PointAndRadius[],
  ): void {
    if (!isClosed && i < 2) return;
    const chain = validatedFilletedLineString;
    const mark = chain.cyclicCurvePrimitive(i - 1);
    const isMark = mark instanceof LineSegment3d && mark.curveLength() === 0;
    if (!isMark || !(chain.getChild(i) instanceof Arc3d)) return;
    if (chain.cyclicCurvePrimitive(i - 2) instanceof Arc3d) result.push([mark.startPoint(), 0]);
  },

  /**
   * A path of arcs over an ellipsoid from point to point.
   * @param fractionForIntermediateNormal which normal the plane of an arc contains: that at its start (0) to that at its end
   */
  assembleArcChainOnEllipsoid(
    ellipsoid: Ellipsoid,
    pathPoints: readonly GeodesicPathPoint[],
    fractionForIntermediateNormal: number = 0.5,
  ): Path {
    const path = Path.create();
    for (let i = 0; i + 1 < pathPoints.length; i++) {
      const start = pathPoints[i].toAngles();
      const end = pathPoints[i + 1].toAngles();
      path.tryAddChild(ellipsoid.sectionArcInPlaneOfInterpolatedNormal(start, fractionForIntermediateNormal, end));
    }
    return path;
  },

  // Pipes

  /**
   * A pipe around a curve: a cylinder for a segment, a part of a torus for an arc, a mesh for any other curve, and an array
   * of these for a chain.
   */
  createPipeSegments(centerline: AnyCurve, pipeRadius: number): Pipe | Pipe[] | undefined {
    if (centerline instanceof CurveChain) {
      const pipes: Pipe[] = [];
      for (const curve of centerline.children) {
        CurveFactory.appendGeometryQueryArray(CurveFactory.createPipeSegments(curve, pipeRadius), pipes);
      }
      return pipes;
    }
    if (centerline instanceof LineSegment3d) {
      const { point0Ref: start, point1Ref: end } = centerline;
      return Cone.createAxisPoints(start, end, pipeRadius, pipeRadius, false);
    }
    if (centerline instanceof Arc3d) return TorusPipe.createAlongArc(centerline, pipeRadius, false);
    if (!(centerline instanceof CurvePrimitive)) return undefined;
    const builder = PolyfaceBuilder.create();
    builder.addMiteredPipes(centerline, pipeRadius);
    return builder.claimPolyface();
  },

  /** Appends a piece of geometry, or all in an array. */
  appendGeometryQueryArray<Geometry extends GeometryQuery>(
    candidate: Geometry | readonly Geometry[] | undefined,
    result: Geometry[],
  ): void {
    if (candidate === undefined) return;
    if (Array.isArray(candidate)) result.push(...(candidate as readonly Geometry[]));
    else result.push(candidate as Geometry);
  },

  // Sweeps along a rail

  /** Where a rail starts, and its direction there, of any length. */
  startPointAndTangent(curve: CurvePrimitive | Point3d[] | IndexedXYZCollection): Ray3d | undefined {
    if (curve instanceof CurvePrimitive) return curve.fractionToPointAndDerivative(0);
    const points = Array.isArray(curve) ? new Point3dArrayCarrier(curve) : curve;
    if (points.length < 2) return undefined;
    const start = points.getPoint3dAtUncheckedPointIndex(0);
    return Ray3d.createCapture(start, start.vectorTo(points.getPoint3dAtUncheckedPointIndex(1)));
  },

  /**
   * A section around the start of a rail, counterclockwise as seen from ahead.
   * @param sectionData a radius, the two radii of an ellipse, or an arc to be moved there
   */
  createArcFromSectionData(
    centerline: CurvePrimitive | Point3d[] | IndexedXYZCollection,
    sectionData: number | XAndY | Arc3d,
  ): Arc3d | undefined {
    const ray = CurveFactory.startPointAndTangent(centerline);
    if (!ray) return undefined;
    let arc: Arc3d;
    if (sectionData instanceof Arc3d) {
      arc = sectionData.clone();
      arc.center = ray.origin;
    } else {
      const { x, y } = typeof sectionData === "number" ? { x: sectionData, y: sectionData } : sectionData;
      const frame = Matrix3d.createRigidHeadsUp(ray.direction, AxisOrder.ZXY);
      arc = Arc3d.create(ray.origin, frame.columnX().scale(x), frame.columnY().scale(y));
    }
    if (arc.binormalVector().dotProduct(ray.direction) < 0) arc.reverseInPlace();
    return arc;
  },

  /** The strokes of a smooth rail. `undefined` for an empty chain. */
  strokeSmoothCurve(curve: RailData, options?: StrokeOptions): StrokedRail | undefined {
    if (curve instanceof CurvePrimitive) {
      const strokes = LineString3d.create();
      curve.emitStrokes(strokes, options);
      return {
        strokes: strokes.packedPoints,
        startTangent: curve.fractionToPointAndDerivative(0).direction,
        endTangent: curve.fractionToPointAndDerivative(1).direction,
      };
    }
    if (curve instanceof CurveChain) {
      const strokes = curve.getPackedStrokes(options);
      return (
        strokes && {
          strokes,
          startTangent: curve.startPointAndDerivative()?.direction,
          endTangent: curve.endPointAndDerivative()?.direction,
        }
      );
    }
    return { strokes: Array.isArray(curve) ? new Point3dArrayCarrier(curve) : curve };
  },

  /** Turns the planes at the ends of a rail to be perpendicular to it, by what is known of its directions. */
  alignFirstAndLastBisectorPlanes(
    firstPlane: Plane3dByOriginAndUnitNormal,
    lastPlane: Plane3dByOriginAndUnitNormal,
    smoothRailData?: StrokedRail,
    options?: RailAlignmentOptions,
  ): void {
    const firstNormal = firstPlane.getNormalRef();
    const lastNormal = lastPlane.getNormalRef();
    const start = (options?.startTangent ?? smoothRailData?.startTangent ?? firstNormal).normalize();
    const end = (options?.endTangent ?? smoothRailData?.endTangent ?? lastNormal).normalize();
    if (options?.wrapIfPhysicallyClosed && firstPlane.getOriginRef().isAlmostEqual(lastPlane.getOriginRef())) {
      const shared = start && end && start.plus(end).normalize();
      if (shared) {
        firstNormal.setFromVector3d(shared);
        lastNormal.setFromVector3d(shared);
        return;
      }
    }
    if (start) firstNormal.setFromVector3d(start);
    if (end) lastNormal.setFromVector3d(end);
  },

  /** Turns a closed curve or a region round if it isn't counterclockwise as seen from the tip of a normal. */
  alignClosedCurveToPlane(curve: AnyCurve, planeNormal: Vector3d): void {
    const isClosed = curve instanceof CurvePrimitive ? curve.isPhysicallyClosedCurve() : curve.isAnyRegion();
    if (!isClosed) return;
    const region = curve instanceof CurvePrimitive ? Loop.create(curve) : curve;
    const worldToLocal = Matrix3d.createRigidHeadsUp(planeNormal).transpose();
    const strokes = region.cloneStroked();
    if (!strokes.tryTransformInPlace(Transform.createRefs(Point3d.createZero(), worldToLocal))) return;
    let area = 0;
    for (const stroke of strokes.collectCurvePrimitives()) {
      if (stroke instanceof LineString3d) area += stroke.packedPoints.areaXY();
    }
    if (area < 0) curve.reverseInPlace();
  },

  /**
   * Sweeps a section along an edge of a rail into the next plane, and returns it there. When that is parallel to the edge,
   * nothing is added, and the given section is returned.
   */
  doSweepToPlane(
    output: SweptSections,
    edgePlane0: Plane3dByOriginAndUnitNormal,
    edgePlane1: Plane3dByOriginAndUnitNormal,
    targetPlane: Plane3dByOriginAndUnitNormal,
    section: AnyCurve,
  ): AnyCurve {
    const direction = edgePlane0.getOriginRef().vectorTo(edgePlane1.getOriginRef());
    const flatten = Transform.createFlattenAlongVectorToPlane(
      direction,
      targetPlane.getOriginRef(),
      targetPlane.getNormalRef(),
    );
    const swept = flatten && section.cloneTransformed(flatten);
    if (!(swept instanceof CurvePrimitive || swept instanceof CurveCollection)) return section;
    output.planes.push(targetPlane);
    output.sections.push(swept);
    return swept;
  },

  planePlaneIntersectionRay,
};

function createMark(point: Point3d): LineSegment3d {
  return LineSegment3d.create(point, point);
}
