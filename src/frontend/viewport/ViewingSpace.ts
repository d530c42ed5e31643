import type { Frustum } from "#common/frustum/Frustum.ts";
import type { ViewRect } from "#frontend/services/ViewRect.ts";
import { CameraViewState } from "#frontend/view/CameraViewState.ts";
import { mapServices } from "#frontend/view/mapServices.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { computeFrustum, minimumFrontDistance, type ViewVolume } from "#frontend/view/ViewVolume.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Point4d } from "#geometry/foundation/Point4d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Map4d } from "#geometry/matrices/Map4d.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { CoordSystem } from "./CoordSystem.ts";

/**
 * How far away the farthest thing may be, in distances of the nearest: beyond that, depths are no longer
 * distinguishable.
 */
const maxDepthRatio = 3000;
const maxLogDepthRatio = 1e8;

/**
 * Takes points between the world, the unit cube of what a view shows, and the pixels of its viewport. Made again whenever
 * the view has moved. Its volume is as deep as what there is to see, whatever the depth of the view.
 */
export class ViewingSpace {
  readonly view: ViewState;
  /** From the world to the view: its rows are the view's axes. */
  readonly rotation: Matrix3d;
  /** The lower left rear corner of what is shown. */
  readonly viewOrigin: Point3d;
  /** The lengths of that along the view's axes. */
  readonly viewDelta: Vector3d;
  /** `undefined` without a camera. */
  readonly eyePoint?: Point3d;
  /** The size of the front face in sizes of the rear face: less than 1 for a camera. */
  readonly frustFraction: number;
  readonly worldToNpcMap: Map4d;
  readonly worldToViewMap: Map4d;
  private readonly adjustedFrustum: Frustum;
  private readonly unadjustedFrustum: Frustum;
  private readonly viewRect: ViewRect;

  private constructor(
    view: ViewState,
    rect: ViewRect,
    volume: ViewVolume,
    unadjusted: Frustum,
    adjusted: Frustum,
    map: Map4d,
  ) {
    this.view = view;
    this.rotation = volume.rotation;
    this.viewOrigin = volume.origin;
    this.viewDelta = volume.extents;
    this.eyePoint = volume.camera?.eye.clone();
    this.frustFraction = adjusted.getFraction();
    this.unadjustedFrustum = unadjusted;
    this.adjustedFrustum = adjusted;
    this.worldToNpcMap = map;
    this.viewRect = rect.clone();
    const npcToView = Map4d.createBoxMap(
      { x: 0, y: 0, z: 0 },
      { x: 1, y: 1, z: 1 },
      { x: rect.left, y: rect.bottom, z: 0 },
      { x: rect.right, y: rect.top, z: 1 },
    );
    this.worldToViewMap = npcToView ? multiplyMaps(npcToView, map) : map;
  }

  /** `undefined` for a view that shows nothing, or a viewport without size. */
  static create(view: ViewState, rect: ViewRect, supportsLogZBuffer: boolean): ViewingSpace | undefined {
    if (view.isCameraOn) (view as CameraViewState).validateCamera();
    const unadjusted = rect.isNull ? undefined : view.calculateFrustum();
    if (!unadjusted) return undefined;
    const volume = adjustDepth(view, unadjusted, supportsLogZBuffer);
    const adjusted = computeFrustum(volume);
    const map = adjusted?.toMap4d();
    return adjusted && map && new ViewingSpace(view, rect, volume, unadjusted, adjusted, map);
  }

  /** Returns what is shown. Without `adjustedBox`, it is as deep as the view says and not as what there is to see. */
  getFrustum(system: CoordSystem = CoordSystem.World, adjustedBox = true, result?: Frustum): Frustum {
    const frustum = (adjustedBox ? this.adjustedFrustum : this.unadjustedFrustum).clone(result);
    if (system === CoordSystem.Npc) this.worldToNpcArray(frustum.points);
    else if (system === CoordSystem.View) this.worldToViewArray(frustum.points);
    return frustum;
  }

  /** Returns a larger volume around what is shown, whose tiles are worth loading ahead of need. */
  getPreloadFrustum(transformOrScale: Transform | number = 2, result?: Frustum): Frustum {
    const frustum = this.getFrustum(CoordSystem.World, true, result);
    if (typeof transformOrScale === "number") frustum.scaleXYAboutCenter(transformOrScale);
    else frustum.multiply(transformOrScale);
    return frustum;
  }

  worldToNpc(point: XYAndZ, result?: Point3d): Point3d {
    return this.worldToNpcMap.transform0.multiplyPoint3dQuietNormalize(point, result);
  }

  npcToWorld(point: XYAndZ, result?: Point3d): Point3d {
    return this.worldToNpcMap.transform1.multiplyPoint3dQuietNormalize(point, result);
  }

  worldToView(point: XYAndZ, result?: Point3d): Point3d {
    return this.worldToViewMap.transform0.multiplyPoint3dQuietNormalize(point, result);
  }

  viewToWorld(point: XYAndZ, result?: Point3d): Point3d {
    return this.worldToViewMap.transform1.multiplyPoint3dQuietNormalize(point, result);
  }

  npcToView(point: XYAndZ, result?: Point3d): Point3d {
    const { left, bottom, width, height } = this.viewRect;
    return Point3d.create(left + point.x * width, bottom - point.y * height, point.z, result);
  }

  viewToNpc(point: XYAndZ, result?: Point3d): Point3d {
    const { left, bottom, width, height } = this.viewRect;
    return Point3d.create((point.x - left) / width, (bottom - point.y) / height, point.z, result);
  }

  worldToNpcArray(points: Point3d[]): void {
    this.worldToNpcMap.transform0.multiplyPoint3dArrayQuietNormalize(points);
  }

  npcToWorldArray(points: Point3d[]): void {
    this.worldToNpcMap.transform1.multiplyPoint3dArrayQuietNormalize(points);
  }

  worldToViewArray(points: Point3d[]): void {
    this.worldToViewMap.transform0.multiplyPoint3dArrayQuietNormalize(points);
  }

  viewToWorldArray(points: Point3d[]): void {
    this.worldToViewMap.transform1.multiplyPoint3dArrayQuietNormalize(points);
  }

  /** Returns how wide a CSS pixel is at a point in the world, in metres; in the middle of the view unless given. */
  getPixelSizeAtPoint(point: XYAndZ = this.npcToWorld({ x: 0.5, y: 0.5, z: 0.5 })): number {
    const { transform0, transform1 } = this.worldToViewMap;
    const here = transform0.multiplyPoint3d(point, 1);
    const back = transform1.multiplyXYZWQuietRenormalize(here.x, here.y, here.z, here.w);
    const next = transform1.multiplyXYZWQuietRenormalize(here.x + here.w, here.y, here.z, here.w);
    return back.distance(next);
  }

  worldToView4d(point: XYAndZ, result?: Point4d): Point4d {
    return this.worldToViewMap.transform0.multiplyPoint3d(point, 1, result);
  }

  view4dToWorld(point: Point4d, result?: Point3d): Point3d {
    const { x, y, z, w } = point;
    return this.worldToViewMap.transform1.multiplyXYZWQuietRenormalize(x, y, z, w, result);
  }

  worldToView4dArray(points: readonly XYAndZ[], results: Point4d[]): void {
    for (const [index, point] of points.entries()) results[index] = this.worldToView4d(point, results[index]);
    results.length = points.length;
  }

  view4dToWorldArray(points: readonly Point4d[], results: Point3d[]): void {
    for (const [index, point] of points.entries()) results[index] = this.view4dToWorld(point, results[index]);
    results.length = points.length;
  }

  /** Whether the eye is above a height in the world; without a camera, whether the view looks down. */
  isAbove(z: number): boolean {
    return this.eyePoint ? this.eyePoint.z > z : this.rotation.rowZ().z >= 0;
  }

  /** Whether a point lies in the view, and at least a part of its width and height away from the sides. */
  isPointVisibleXY(point: XYAndZ, system: CoordSystem = CoordSystem.World, borderPaddingFactor = 0): boolean {
    let seen = point;
    if (system === CoordSystem.World) seen = this.worldToView(point);
    else if (system === CoordSystem.Npc) seen = this.npcToView(point);
    const { width, height, left, top } = this.viewRect;
    const [x, y] = [seen.x - left, seen.y - top];
    const [borderX, borderY] = [width * borderPaddingFactor, height * borderPaddingFactor];
    return x >= borderX && x <= width - borderX && y >= borderY && y <= height - borderY;
  }

  /** Between which heights the ground lies below what is shown; `undefined` when nobody knows. */
  getTerrainHeightRange(): Range1d | undefined {
    const { varnix } = this.view;
    if (!varnix.isGeoLocated || !mapServices.terrainHeights) return undefined;
    const places = this.adjustedFrustum.points.map((corner) => varnix.spatialToCartographicFromEcef(corner));
    const area = Range2d.createArray(places.map(({ longitude, latitude }) => ({ x: longitude, y: latitude })));
    return mapServices.terrainHeights.getMinimumMaximumHeights(area);
  }

  /** Makes the view look straight down. */
  alignWithRootZ(): void {
    const upright = Vector3d.unitZ();
    if (this.rotation.rowZ().isAlmostEqual(upright)) return;
    const rotation = this.rotation.transpose();
    rotation.setColumn(2, upright);
    if (!rotation.makeRigid(AxisOrder.ZXY)) return;
    rotation.transposeInPlace();
    this.rotation.setFrom(rotation);
    this.view.setRotation(rotation);
  }
}

/** Returns the view's volume, but as deep as what there is to see. */
function adjustDepth(view: ViewState, frustum: Frustum, supportsLogZBuffer: boolean): ViewVolume {
  const volume = view.volume;
  const rotation = volume.rotation.clone();
  const origin = rotation.multiplyPoint(volume.origin);
  const extents = Vector3d.createFrom(volume.extents);
  const depths = view.is3d() ? findDepths(view, frustum) : undefined;
  if (depths && !depths.isNull) {
    let { low, high } = depths;
    // What lies exactly at the side of the box shall be seen too.
    const slack = 0.01 * (high - low) + 0.01;
    low -= slack;
    high += slack;
    if (volume.camera) {
      const eye = rotation.multiplyPoint(volume.camera.eye).z;
      const back = eye - low;
      const nearest = Math.max(minimumFrontDistance, back / (supportsLogZBuffer ? maxLogDepthRatio : maxDepthRatio));
      high = Math.min(high, eye - nearest);
    } else {
      low = Math.min(low, origin.z);
      high = Math.max(high, origin.z + extents.z);
    }
    // Around the middle of the view, so that the depths of a tiny view in a huge project are still distinguishable.
    const maxDepth = CameraViewState.calculateMaxDepth(extents, rotation.rowZ());
    if (!volume.camera && high - low > maxDepth) {
      const middle = origin.z + 0.5 * extents.z;
      low = Math.max(low, middle - 0.5 * maxDepth);
      high = Math.min(high, low + maxDepth);
    }
    // When all lies behind the camera, the volume of the view is as good as any.
    if (high > low) {
      origin.z = low;
      extents.z = high - low;
    }
  }
  rotation.multiplyTransposeVectorInPlace(origin);
  return { origin, extents, rotation, camera: volume.camera };
}

/** Returns between which depths there is something to see. */
function findDepths(view: ViewState, frustum: Frustum): Range1d {
  const rotation = view.getRotation();
  const depths = Range1d.createNull();
  const seen = view.getDrawnExtents();
  if (!seen.isNull) for (const corner of seen.corners()) depths.extendX(rotation.multiplyPoint(corner).z);
  const earth = view.displayStyle.getGlobalGeometryAndHeightRange();
  if (earth) depths.extendRange(earth.geometry.getFrustumDepthRange(frustum, earth.heightRange));
  return depths;
}

function multiplyMaps(outer: Map4d, inner: Map4d): Map4d {
  return new Map4d(
    outer.transform0.multiplyMatrixMatrix(inner.transform0),
    inner.transform1.multiplyMatrixMatrix(outer.transform1),
  );
}
