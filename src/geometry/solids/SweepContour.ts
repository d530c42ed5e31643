import { isAnyRegion } from "#geometry/clip/clipRegion.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { FrameBuilder } from "#geometry/frames/FrameBuilder.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { PolyfaceBuilderBase } from "#geometry/mesh/PolyfaceBuilderBase.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { joinLoops } from "#geometry/regions/joinLoops.ts";
import { facetRegion, type RegionFacets } from "./RegionFacets.ts";
import { listChains, StrokedChain } from "./StrokedChain.ts";

/** The planar curves that a body is swept from, with a frame in whose xy plane they lie. */
export class SweepContour {
  /** The curves themselves, not a copy. */
  readonly curves: CurveCollection;
  readonly localToWorld: Transform;
  /** The axis of a rotation. */
  readonly axis: Ray3d | undefined;
  private _xyStrokes: CurveCollection | undefined;
  private facets: IndexedPolyface | undefined;
  private _outlines: CurveCollection | undefined;

  private constructor(contour: AnyCurve, localToWorld: Transform, axis?: Ray3d) {
    this.curves = contour instanceof CurvePrimitive ? wrapCurve(contour) : contour;
    this.localToWorld = localToWorld;
    this.axis = axis;
  }

  /**
   * The contour of an extruded or ruled body. `undefined` when the curves span no plane.
   * @param defaultNormal the side to which the z axis of the frame points; it also settles the plane of a straight contour
   */
  static createForLinearSweep(contour: AnyCurve, defaultNormal?: XYAndZ): SweepContour | undefined {
    const localToWorld = FrameBuilder.createRightHandedFrame(defaultNormal, contour);
    return localToWorld && new SweepContour(contour, localToWorld);
  }

  /** The region inside an odd number of polygons. The last point of a polygon may repeat the first. */
  static createForPolygon(points: MultiLineStringDataVariant, defaultNormal?: XYAndZ): SweepContour | undefined {
    const localToWorld = FrameBuilder.createRightHandedFrame(defaultNormal, points);
    if (!localToWorld) return undefined;
    const loops = LineString3d.createArrayOfLineString3d(points).map((polygon) => {
      if (!polygon.isPhysicallyClosedCurve()) polygon.addClosurePoint();
      return Loop.create(polygon);
    });
    if (loops.length === 0) return undefined;
    return new SweepContour(loops.length === 1 ? loops[0] : ParityRegion.createLoops(loops), localToWorld);
  }

  /** The contour of a body of revolution. The axis settles the plane of a straight contour. */
  static createForRotation(contour: AnyCurve, axis: Ray3d): SweepContour | undefined {
    const localToWorld = FrameBuilder.createRightHandedFrame(undefined, contour, axis);
    return localToWorld && new SweepContour(contour, localToWorld, axis.clone());
  }

  clone(): SweepContour {
    return new SweepContour(this.curves.clone(), this.localToWorld.clone(), this.axis?.clone());
  }

  cloneTransformed(transform: Transform): SweepContour | undefined {
    const copy = this.clone();
    return copy.tryTransformInPlace(transform) ? copy : undefined;
  }

  /** False when the curves can't take the transform, or span no plane any more. */
  tryTransformInPlace(transform: Transform): boolean {
    const normal = transform.matrix.multiplyInverseTranspose(this.localToWorld.matrix.columnZ());
    if (!this.curves.tryTransformInPlace(transform)) return false;
    this.axis?.transformInPlace(transform);
    this.axis?.direction.normalizeInPlace();
    const frame = this.axis
      ? FrameBuilder.createRightHandedFrame(undefined, this.curves, this.axis)
      : FrameBuilder.createRightHandedFrame(normal, this.curves);
    if (!frame) return false;
    this.localToWorld.setFrom(frame);
    this._xyStrokes = undefined;
    this.facets = undefined;
    this._outlines = undefined;
    return true;
  }

  isAlmostEqual(other: unknown): boolean {
    if (!(other instanceof SweepContour)) return false;
    const isSameAxis = this.axis && other.axis ? this.axis.isAlmostEqual(other.axis) : this.axis === other.axis;
    return isSameAxis && this.curves.isAlmostEqual(other.curves) && this.localToWorld.isAlmostEqual(other.localToWorld);
  }

  /** The curves, or the outlines of what they cover if they run along each other or may overlap, see `joinLoops`. */
  get outlines(): CurveCollection {
    const { curves, localToWorld } = this;
    this._outlines ??= isAnyRegion(curves) ? joinLoops(curves, localToWorld) : curves;
    return this._outlines;
  }

  /** The contour as line strings in the coordinates of its frame, as they were last computed. */
  get xyStrokes(): CurveCollection | undefined {
    return this._xyStrokes;
  }

  computeXYStrokes(options?: StrokeOptions): void {
    this._xyStrokes = undefined;
    const worldToLocal = this.localToWorld.inverse();
    if (!worldToLocal) return;
    const strokes = this.curves.cloneStroked(options);
    if (strokes.tryTransformInPlace(worldToLocal)) this._xyStrokes = strokes;
  }

  /** Strokes the curves and divides each region that they bound. */
  createRegionFacets(options?: StrokeOptions): RegionFacets[] {
    if (!this.curves.isAnyRegion()) return [];
    const regions: RegionFacets[] = [];
    for (const chains of listChains(this.outlines)) {
      const loops = chains.map((chain) => StrokedChain.create(chain, options));
      const facets = facetRegion(loops, this.localToWorld, options?.maximizeConvexFacets);
      if (facets) regions.push(facets);
    }
    return regions;
  }

  /** Makes the facets of the region inside the contour, and keeps them. An open contour has none. */
  buildFacets(options?: StrokeOptions): void {
    if (this.facets) return;
    const regions = this.createRegionFacets(options);
    if (regions.length === 0) return;
    const mesh = IndexedPolyface.create(options?.needNormals, options?.needParams, false, options?.needTwoSided);
    for (const region of regions) addRegion(mesh, region, this.localToWorld);
    mesh.setNewFaceData();
    this.facets = mesh;
  }

  /** Forgets the facets. */
  purgeFacets(): void {
    this.facets = undefined;
  }

  /**
   * Adds the facets of the region to a builder.
   * @param reverse turn them over, so that they face against the z axis of the frame
   */
  emitFacets(builder: PolyfaceBuilderBase, reverse: boolean, transform?: Transform): void {
    this.buildFacets(builder.options);
    if (this.facets) builder.addIndexedPolyface(this.facets, reverse, transform);
  }

  /** Hands over the mesh itself that the contour keeps, if there is one. */
  announceFacets(announce: (facets: IndexedPolyface) => void, options?: StrokeOptions): void {
    this.buildFacets(options);
    if (this.facets) announce(this.facets);
  }
}

function wrapCurve(curve: CurvePrimitive): CurveCollection {
  return curve.startPoint().isAlmostEqual(curve.endPoint()) ? Loop.create(curve) : Path.create(curve);
}

function addRegion(mesh: IndexedPolyface, region: RegionFacets, localToWorld: Transform): void {
  const { data } = mesh;
  const firstPoint = data.pointCount;
  const firstParam = data.paramCount;
  const { loops, vertices, facetStarts } = region;
  for (const { coordinates } of loops) data.point.pushFrom(coordinates);
  const worldToLocal = data.param ? localToWorld.inverse() : undefined;
  if (worldToLocal) {
    for (let i = firstPoint; i < data.pointCount; i++) {
      const local = worldToLocal.multiplyPoint3d(data.point.getPoint3dAtUncheckedPointIndex(i));
      mesh.addParamUV(local.x, local.y);
    }
  }
  const normal = data.normal && mesh.addNormal(localToWorld.matrix.columnZ());
  const facetCount = facetStarts ? facetStarts.length - 1 : vertices.length / 3;
  for (let facet = 0; facet < facetCount; facet++) {
    const end = facetStarts ? facetStarts[facet + 1] : 3 * facet + 3;
    for (let i = facetStarts ? facetStarts[facet] : 3 * facet; i < end; i++) {
      mesh.addPointIndex(firstPoint + vertices[i]);
      if (normal !== undefined) mesh.addNormalIndex(normal);
      if (data.paramIndex) mesh.addParamIndex(firstParam + vertices[i]);
    }
    mesh.terminateFacet(false);
  }
}
