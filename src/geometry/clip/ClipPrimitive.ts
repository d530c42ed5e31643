import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { GrowableXYZArrayCache } from "#geometry/arrays/GrowableXYZArrayCache.ts";
import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { AnnounceCurveInterval, AnnounceInterval, Clipper } from "#geometry/curves/Clipper.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { LowAndHighXYZ, XYAndZ, XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { type ClipPrimitiveProps, type ClipPrimitiveShapeProps, readProperty } from "./ClipProps.ts";
import { ConvexClipPlaneSet } from "./ConvexClipPlaneSet.ts";
import { ClipPlaneContainment, type PolygonClipper } from "./PolygonClipper.ts";
import { addConvexPrism, addHalfSpace, addPrism, addPrismOutside, type Prism } from "./prismPlanes.ts";
import { UnionOfConvexClipPlaneSets } from "./UnionOfConvexClipPlaneSets.ts";

/** Which sides of a box cut. `XAndY` are the four vertical ones. */
export const ClipMaskXYZRangePlanes = {
  None: 0,
  XAndY: 0x0f,
  ZLow: 0x10,
  ZHigh: 0x20,
  All: 0x3f,
} as const;
export type ClipMaskXYZRangePlanes = (typeof ClipMaskXYZRangePlanes)[keyof typeof ClipMaskXYZRangePlanes];

/** One member of a `ClipVector`: a region given by planes. Without planes, it cuts nothing. */
export class ClipPrimitive implements Clipper, PolygonClipper {
  protected _clipPlanes: UnionOfConvexClipPlaneSets | undefined;
  protected _invisible: boolean;

  /** Holds the planes themselves, not a copy. */
  constructor(planeSet?: UnionOfConvexClipPlaneSets, isInvisible: boolean = false) {
    this._clipPlanes = planeSet;
    this._invisible = isInvisible;
  }

  /** Holds the planes themselves, not a copy. */
  static createCapture(
    planes: UnionOfConvexClipPlaneSets | ConvexClipPlaneSet | undefined,
    isInvisible: boolean = false,
  ): ClipPrimitive {
    const union = planes instanceof ConvexClipPlaneSet ? UnionOfConvexClipPlaneSets.createConvexSets([planes]) : planes;
    return new ClipPrimitive(union, isInvisible);
  }

  /** Reads either form, and gives a `ClipShape` for one with a polygon. `undefined` for anything else. */
  static fromJSON(json?: unknown): ClipPrimitive | undefined {
    return readProperty(json, "shape") === undefined
      ? ClipPrimitive.fromJSONClipPrimitive(json)
      : ClipShape.fromClipShapeJSON(json);
  }

  /** Reads the form with planes only. */
  static fromJSONClipPrimitive(json?: unknown): ClipPrimitive | undefined {
    const planes = readProperty(json, "planes");
    if (!planes) return undefined;
    const clips = readProperty(planes, "clips");
    const union = clips === undefined ? undefined : UnionOfConvexClipPlaneSets.fromJSON(clips);
    return new ClipPrimitive(union, Boolean(readProperty(planes, "invisible")));
  }

  toJSON(): ClipPrimitiveProps {
    return {
      planes: {
        ...(this._clipPlanes && { clips: this._clipPlanes.toJSON() }),
        ...(this._invisible && { invisible: true }),
      },
    };
  }

  /** Kept for users of the primitive. Clipping takes no notice of it. */
  get invisible(): boolean {
    return this._invisible;
  }

  /** The planes of the region that is kept: the primitive's own ones, not a copy. */
  fetchClipPlanesRef(): UnionOfConvexClipPlaneSets | undefined {
    return this._clipPlanes;
  }

  /** Whether any plane isn't vertical. */
  containsZClip(): boolean {
    const sets = this.fetchClipPlanesRef()?.convexSets ?? [];
    return sets.some((set) =>
      set.planes.some((plane) => Math.abs(plane.normalZ()) > 1.0e-6 && Math.abs(plane.distance) !== Number.MAX_VALUE),
    );
  }

  // Points

  pointInside(point: XYAndZ, onTolerance?: number): boolean {
    return this.fetchClipPlanesRef()?.isPointOnOrInside(point, onTolerance) ?? true;
  }

  isPointOnOrInside(point: XYAndZ, tolerance?: number): boolean {
    return this.pointInside(point, tolerance);
  }

  /**
   * A quick test of a polygon or body by its corners. Those on planes are inside.
   * @param _ignoreMasks take the polygon of a mask for what is kept
   */
  classifyPointContainment(points: readonly XYAndZ[], _ignoreMasks: boolean): ClipPlaneContainment {
    return this.fetchClipPlanesRef()?.classifyPointContainment(points, false) ?? ClipPlaneContainment.StronglyInside;
  }

  // Curves and polygons

  announceClippedSegmentIntervals(
    fraction0: number,
    fraction1: number,
    pointA: Point3d,
    pointB: Point3d,
    announce?: AnnounceInterval,
  ): boolean {
    return this.getClipper().announceClippedSegmentIntervals(fraction0, fraction1, pointA, pointB, announce);
  }

  announceClippedArcIntervals(arc: Arc3d, announce?: AnnounceCurveInterval): boolean {
    return this.getClipper().announceClippedArcIntervals(arc, announce);
  }

  announceClippedCurveIntervals(curve: CurvePrimitive, announce?: AnnounceCurveInterval): boolean {
    return this.getClipper().announceClippedCurveIntervals(curve, announce);
  }

  appendPolygonClip(
    xyz: GrowableXYZArray,
    insideFragments: GrowableXYZArray[],
    outsideFragments: GrowableXYZArray[],
    arrayCache: GrowableXYZArrayCache,
  ): void {
    this.getClipper().appendPolygonClip(xyz, insideFragments, outsideFragments, arrayCache);
  }

  private getClipper(): UnionOfConvexClipPlaneSets | ConvexClipPlaneSet {
    return this.fetchClipPlanesRef() ?? everything;
  }

  // Movement

  /** Moves the region with space. False, with nothing changed, for a singular transform. */
  transformInPlace(transform: Transform): boolean {
    if (!transform.computeCachedInverse()) return false;
    this._clipPlanes?.transformInPlace(transform);
    return true;
  }

  /** See `ClipPlane.multiplyPlaneByMatrix4d`. */
  multiplyPlanesByMatrix4d(matrix: Matrix4d, invert: boolean = true, transpose: boolean = true): boolean {
    const factor = invert ? matrix.createInverse() : matrix;
    if (!factor) return false;
    this.fetchClipPlanesRef()?.multiplyPlanesByMatrix4d(factor, false, transpose);
    return true;
  }
}

/**
 * A prism over a polygon in coordinates of its own. As a mask, it is a hole: what lies around it is kept.
 *
 * Its planes are made when they are first asked for, and are those of the region that is kept, for a mask too.
 */
export class ClipShape extends ClipPrimitive {
  private _polygon: Point3d[] = [];
  private _zLow: number | undefined;
  private _zHigh: number | undefined;
  private _isMask = false;
  private _transformFromClip: Transform | undefined;
  private _transformToClip: Transform | undefined;
  /** The inside of a mask's polygon. */
  private hole: UnionOfConvexClipPlaneSets | undefined;

  private constructor() {
    super();
  }

  // Creators

  /**
   * Copies the points, and closes the polygon. `undefined` for fewer than 3 points. Two points and the first one again
   * give the space on the left of the line.
   * @param zLow where the prism ends below, in the polygon's coordinates; without a value, nowhere
   * @param transform from the polygon's coordinates to the world
   */
  static createShape(
    polygon: readonly XYAndZ[] = [],
    zLow?: number,
    zHigh?: number,
    transform?: Transform,
    isMask: boolean = false,
    invisible: boolean = false,
    result?: ClipShape,
  ): ClipShape | undefined {
    if (polygon.length < 3) return undefined;
    const points = polygon.map((point) => Point3d.createFrom(point));
    const last = points[points.length - 1];
    if (points[0].isAlmostEqual(last)) last.setFromPoint3d(points[0]);
    else points.push(points[0].clone());
    const shape = ClipShape.createEmpty(false, invisible, undefined, result);
    shape._polygon = points;
    shape.initSecondaryProps(isMask, zLow, zHigh, transform);
    return shape;
  }

  /** The vertical sides of a box, and those of its ends that the mask names. */
  static createBlock(
    extremities: LowAndHighXYZ,
    clipMask: ClipMaskXYZRangePlanes,
    isMask: boolean = false,
    invisible: boolean = false,
    transform?: Transform,
    result?: ClipShape,
  ): ClipShape {
    const { low, high } = extremities;
    const shape = ClipShape.createEmpty(false, invisible, undefined, result);
    shape._polygon = [
      Point3d.create(low.x, low.y),
      Point3d.create(high.x, low.y),
      Point3d.create(high.x, high.y),
      Point3d.create(low.x, high.y),
      Point3d.create(low.x, low.y),
    ];
    const zLow = (clipMask & ClipMaskXYZRangePlanes.ZLow) === 0 ? undefined : low.z;
    const zHigh = (clipMask & ClipMaskXYZRangePlanes.ZHigh) === 0 ? undefined : high.z;
    shape.initSecondaryProps(isMask, zLow, zHigh, transform);
    return shape;
  }

  static createEmpty(
    isMask: boolean = false,
    invisible: boolean = false,
    transform?: Transform,
    result?: ClipShape,
  ): ClipShape {
    const shape = result ?? new ClipShape();
    shape._polygon = [];
    shape._invisible = invisible;
    shape.initSecondaryProps(isMask, undefined, undefined, transform);
    return shape;
  }

  /** A copy that shares nothing. */
  static createFrom(other: ClipShape, result?: ClipShape): ClipShape {
    const { _polygon, _zLow, _zHigh, _isMask, _invisible, _transformFromClip } = other;
    const shape = ClipShape.createEmpty(false, _invisible, undefined, result);
    shape._polygon = _polygon.map((point) => point.clone());
    shape.initSecondaryProps(_isMask, _zLow, _zHigh, _transformFromClip);
    return shape;
  }

  /** `undefined` for what has no polygon of at least 3 points. */
  static fromClipShapeJSON(json?: unknown, result?: ClipShape): ClipShape | undefined {
    const shape = readProperty(json, "shape");
    const points = readProperty(shape, "points");
    if (!Array.isArray(points)) return undefined;
    const transform = readProperty(shape, "trans");
    const readLevel = (name: string) => {
      const level = readProperty(shape, name);
      return typeof level === "number" ? level : undefined;
    };
    return ClipShape.createShape(
      points.map((point) => Point3d.fromJSON(point as XYZProps)),
      readLevel("zlow"),
      readLevel("zhigh"),
      transform ? Transform.fromJSON(transform) : undefined,
      readProperty(shape, "mask") === true,
      readProperty(shape, "invisible") === true,
      result,
    );
  }

  override toJSON(): ClipPrimitiveShapeProps {
    const { _transformFromClip } = this;
    const { zLow, zHigh } = this.getPrism();
    return {
      shape: {
        points: this._polygon.map((point) => point.toJSON()),
        ...(this._invisible && { invisible: true }),
        ...(_transformFromClip && !_transformFromClip.isIdentity && { trans: _transformFromClip.toJSON() }),
        ...(this._isMask && { mask: true }),
        ...(zLow !== undefined && { zlow: zLow }),
        ...(zHigh !== undefined && { zhigh: zHigh }),
      },
    };
  }

  /** Sets everything but the polygon. Without a transform, the polygon is in the world. */
  initSecondaryProps(isMask: boolean, zLow?: number, zHigh?: number, transform?: Transform): void {
    this._isMask = isMask;
    this._zLow = zLow;
    this._zHigh = zHigh;
    this._transformFromClip = transform?.clone() ?? Transform.createIdentity();
    this._transformToClip = this._transformFromClip.inverse();
    this._clipPlanes = undefined;
    this.hole = undefined;
  }

  // Parts

  /** The shape's own points. The last one repeats the first. */
  get polygon(): readonly Point3d[] {
    return this._polygon;
  }

  /** Where the prism ends below, in the polygon's coordinates; without a value, nowhere. */
  get zLow(): number | undefined {
    return this._zLow;
  }

  get zHigh(): number | undefined {
    return this._zHigh;
  }

  get isMask(): boolean {
    return this._isMask;
  }

  get transformFromClip(): Transform | undefined {
    return this._transformFromClip;
  }

  /** `undefined` when the shape's transform is singular. */
  get transformToClip(): Transform | undefined {
    return this._transformToClip;
  }

  /** Whether the sides are vertical in the world. */
  get isXYPolygon(): boolean {
    if (this._polygon.length === 0) return false;
    return !this._transformFromClip || this._transformFromClip.matrix.columnZ().magnitudeXY() < 1.0e-8;
  }

  // Planes

  override fetchClipPlanesRef(): UnionOfConvexClipPlaneSets | undefined {
    this.ensurePlaneSets();
    return this._clipPlanes;
  }

  /** Makes the planes, unless they are there. */
  ensurePlaneSets(): void {
    if (this._clipPlanes) return;
    this._clipPlanes = UnionOfConvexClipPlaneSets.createEmpty();
    this.parseClipPlanes(this._clipPlanes);
    if (this._transformFromClip) this._clipPlanes.transformInPlace(this._transformFromClip);
  }

  /** Adds the region that is kept, in the polygon's coordinates. */
  parseClipPlanes(set: UnionOfConvexClipPlaneSets): boolean {
    if (this._isMask) addPrismOutside(set, this.getPrism());
    else this.addInside(set);
    return true;
  }

  private addInside(set: UnionOfConvexClipPlaneSets): void {
    const { _polygon } = this;
    if (!this._isMask && _polygon.length === 3 && _polygon[0].isExactEqual(_polygon[2])) {
      addHalfSpace(set, this.getPrism(), _polygon[0], _polygon[1]);
      return;
    }
    const direction = PolygonOps.testXYPolygonTurningDirections(_polygon);
    if (direction === 0) addPrism(set, this.getPrism());
    else addConvexPrism(set, this.getPrism(), direction);
  }

  /** The largest number means no limit, too. */
  private getPrism(): Prism {
    return {
      polygon: this._polygon,
      zLow: this._zLow === -Number.MAX_VALUE ? undefined : this._zLow,
      zHigh: this._zHigh === Number.MAX_VALUE ? undefined : this._zHigh,
      invisible: this._invisible,
    };
  }

  override classifyPointContainment(points: readonly XYAndZ[], ignoreMasks: boolean): ClipPlaneContainment {
    if (!this._isMask) return super.classifyPointContainment(points, ignoreMasks);
    // The hole has fewer sets than its outside, and so tells more.
    const hole = this.fetchHole();
    const containment = hole.classifyPointContainment(points, false);
    if (ignoreMasks) return containment;
    // What only touches the hole is kept.
    if (hole.classifyPointContainment(points, true) === ClipPlaneContainment.StronglyOutside)
      return ClipPlaneContainment.StronglyInside;
    return containment === ClipPlaneContainment.StronglyInside
      ? ClipPlaneContainment.StronglyOutside
      : ClipPlaneContainment.Ambiguous;
  }

  private fetchHole(): UnionOfConvexClipPlaneSets {
    if (!this.hole) {
      this.hole = UnionOfConvexClipPlaneSets.createEmpty();
      this.addInside(this.hole);
      if (this._transformFromClip) this.hole.transformInPlace(this._transformFromClip);
    }
    return this.hole;
  }

  // Movement

  /** Moves the shape with space. The polygon stays as it is in its own coordinates. */
  override transformInPlace(transform: Transform): boolean {
    if (transform.isIdentity) return true;
    if (!super.transformInPlace(transform)) return false;
    this.hole?.transformInPlace(transform);
    this._transformFromClip = transform.multiplyTransformTransform(
      this._transformFromClip ?? Transform.createIdentity(),
    );
    this._transformToClip = this._transformFromClip.inverse();
    return true;
  }

  /** Multiplies the planes only. The polygon and its transform stay as they are. */
  override multiplyPlanesByMatrix4d(matrix: Matrix4d, invert: boolean = true, transpose: boolean = true): boolean {
    if (!super.multiplyPlanesByMatrix4d(matrix, invert, transpose)) return false;
    if (this._isMask) this.fetchHole().multiplyPlanesByMatrix4d(matrix, invert, transpose);
    return true;
  }
}

/** Holds no planes, and so all of space. */
const everything = new ConvexClipPlaneSet();
