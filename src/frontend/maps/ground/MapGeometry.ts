import { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import type { Frustum } from "#common/frustum/Frustum.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { GeoCoordStatus } from "#common/geo/GeoCoordStatus.ts";
import { WebMercatorTilingScheme } from "#common/geo/MapTilingScheme.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { getCartesianRange } from "#frontend/tiles/reality/RealityTileTree.ts";
import type { BackgroundMapGeometry } from "#frontend/view/mapServices.ts";
import { Ellipsoid } from "#geometry/ellipsoid/Ellipsoid.ts";
import { Constant } from "#geometry/foundation/Constant.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { getFrustumPlaneIntersectionDepthRange } from "./getFrustumPlaneIntersectionDepthRange.ts";

const { equator: equatorialRadius, polar: polarRadius } = Constant.earthRadiusWGS84;
/** How far the surface of a tile may lie below the round earth, in parts of the tile's width: a fourth of a pixel. */
export const maxBulge = 0.25 / 256;
/** Into how many steps the sides of a view are divided, to look for the globe in it. */
const numRaySteps = 8;
const mercator = new WebMercatorTilingScheme();

/** The surface that a map lies on: the ellipsoid of the earth, or a plane through the project. */
export class MapGeometry implements BackgroundMapGeometry {
  readonly globeMode: GlobeMode;
  readonly bimElevationBias: number;
  /** Where the model's coordinate reference system is used, in the coordinates of the model. */
  readonly cartesianRange: Range3d;
  /** In the coordinates of the model. */
  readonly earthEllipsoid: Ellipsoid;
  readonly ecefToDb: Transform;
  private readonly dbToEcef: Transform;
  /** From fractions of the web-mercator map, with heights as z. */
  private readonly mercatorFractionToDb: Transform;
  private readonly plane: Plane3dByOriginAndUnitNormal;
  private readonly varnix: VarnixConnection;

  /** `bimElevationBias` is how high the surface lies in the model, in metres. */
  constructor(bimElevationBias: number, globeMode: GlobeMode, varnix: VarnixConnection) {
    this.globeMode = globeMode;
    this.bimElevationBias = bimElevationBias;
    this.varnix = varnix;
    this.cartesianRange = getCartesianRange(varnix);
    this.ecefToDb = varnix.getMapEcefToDb(bimElevationBias);
    this.dbToEcef = this.ecefToDb.inverse() ?? Transform.createIdentity();
    const toEllipsoid = Matrix3d.createScale(equatorialRadius, equatorialRadius, polarRadius);
    this.earthEllipsoid = Ellipsoid.create(this.ecefToDb.multiplyTransformMatrix3d(toEllipsoid));
    this.mercatorFractionToDb = mercator.computeMercatorFractionToDb(
      this.ecefToDb,
      bimElevationBias,
      varnix.projectExtents,
      false,
    );
    const origin = Point3d.create(0, 0, bimElevationBias);
    this.plane =
      Plane3dByOriginAndUnitNormal.create(origin, Vector3d.unitZ()) ?? Plane3dByOriginAndUnitNormal.createXYPlane();
  }

  /** The plane or the ellipsoid, as `globeMode` says. */
  get geometry(): Ellipsoid | Plane3dByOriginAndUnitNormal {
    return this.globeMode === GlobeMode.Plane ? this.plane : this.earthEllipsoid;
  }

  /** The centre of the earth, in the coordinates of the model. */
  get globeOrigin(): Point3d {
    return this.ecefToDb.getOrigin();
  }

  dbToCartographic(point: XYAndZ, result?: Cartographic): Cartographic {
    if (this.globeMode === GlobeMode.Plane) {
      const fraction = this.mercatorFractionToDb.multiplyInversePoint3d(point);
      if (fraction) return mercator.fractionToCartographic(fraction.x, fraction.y, result, fraction.z);
    }
    const ecef = this.dbToEcef.multiplyPoint3d(point, scratchPoint);
    return Cartographic.fromEcef(ecef, result) ?? new Cartographic(0, 0, -polarRadius);
  }

  cartographicToDb(place: Cartographic, result?: Point3d): Point3d {
    if (this.globeMode === GlobeMode.Plane) {
      const x = mercator.longitudeToXFraction(place.longitude);
      return this.mercatorFractionToDb.multiplyXYZ(
        x,
        mercator.latitudeToYFraction(place.latitude),
        place.height,
        result,
      );
    }
    return this.ecefToDb.multiplyPoint3d(place.toEcef(scratchPoint), result);
  }

  async dbToWGS84CartographicFromGcs(points: readonly XYAndZ[]): Promise<(Cartographic | undefined)[]> {
    const places: (Cartographic | undefined)[] = points.map((point) =>
      this.cartesianRange.containsPoint(point) ? undefined : this.dbToCartographic(point),
    );
    const near = points.flatMap((_, index) => (places[index] ? [] : [index]));
    if (near.length === 0) return places;
    const found = await this.varnix.wgs84CartographicFromSpatial(near.map((index) => points[index]));
    if (found.length === near.length) for (const [i, index] of near.entries()) places[index] = found[i];
    return places;
  }

  /** Whether the model's own coordinate system may have a place elsewhere than the globe or the plane. */
  isNearProject(place: Cartographic): boolean {
    return this.getGcsWeight(this.cartographicToDb(place, scratchPoint)) > 0;
  }

  /**
   * Returns how far the ground at each place has to be moved to lie where the model's own coordinate system has it. Around
   * the area of that system the ground goes over into the round earth, without a step.
   */
  async getGcsShifts(places: readonly Cartographic[]): Promise<Vector3d[]> {
    const points = places.map((place) => this.cartographicToDb(place));
    const shifts = points.map(() => Vector3d.createZero());
    const near = points.flatMap((point, index) => (this.getGcsWeight(point) > 0 ? [index] : []));
    const converter = near.length > 0 ? this.varnix.geoServices.getConverter("WGS84") : undefined;
    if (!converter) return shifts;
    const { varnixCoords } = await converter.getVarnixCoordinatesFromGeoCoordinates(
      near.map((index) => {
        const { longitudeDegrees: x, latitudeDegrees: y, height } = places[index];
        return { x, y, z: height + this.bimElevationBias };
      }),
    );
    for (const [i, index] of near.entries()) {
      const { p, s: status } = varnixCoords[i];
      if (status !== GeoCoordStatus.Success) continue;
      const shift = points[index].vectorTo(Point3d.fromJSON(p));
      // A plane lies at a height of the model.
      if (this.globeMode === GlobeMode.Plane) shift.z = 0;
      shifts[index] = shift.scale(this.getGcsWeight(points[index]));
    }
    return shifts;
  }

  /** Returns how much the model's own coordinate system counts: from 1 where it is used to 0 far outside. */
  private getGcsWeight({ x, y }: XYAndZ): number {
    const { low, high } = this.cartesianRange;
    const distance = Math.hypot(Math.max(low.x - x, 0, x - high.x), Math.max(low.y - y, 0, y - high.y));
    const transitionDistance = Math.hypot(high.x - low.x, high.y - low.y) / 4;
    return Math.max(0, 1 - distance / transitionDistance);
  }

  async cartographicToDbFromGcs(places: readonly Cartographic[]): Promise<Point3d[]> {
    return Promise.all(
      places.map((place) => {
        const point = this.cartographicToDb(place);
        return this.isInGcs(point) ? this.varnix.cartographicToSpatialFromGcs(place) : point;
      }),
    );
  }

  async cartographicToDbFromWgs84Gcs(places: readonly Cartographic[]): Promise<Point3d[]> {
    const points = places.map((place) => this.cartographicToDb(place));
    const near = points.flatMap((point, index) => (this.isInGcs(point) ? [index] : []));
    if (near.length === 0) return points;
    const found = await this.varnix.toSpatialFromGcs(
      near.map((index) => [places[index].longitudeDegrees, places[index].latitudeDegrees, places[index].height]),
      { horizontalCRS: { epsg: 4326 }, verticalCRS: { id: "ELLIPSOID" } },
    );
    for (const [i, index] of near.entries()) points[index] = found[i];
    return points;
  }

  private isInGcs(point: Point3d): boolean {
    return !this.varnix.noGcsDefined && this.cartesianRange.containsPoint(point);
  }

  getPointHeight(point: XYAndZ): number | undefined {
    if (this.globeMode === GlobeMode.Plane) return this.plane.altitude(point);
    return Cartographic.fromEcef(this.dbToEcef.multiplyPoint3d(point, scratchPoint))?.height;
  }

  getFrustumDepthRange(frustum: Frustum, heightRange: Range1d): Range1d {
    const depths = Range1d.createNull();
    const [eye, rotation] = [frustum.getEyePoint(), frustum.getRotation()];
    const eyeHeight = eye && this.getPointHeight(eye);
    // Tiles are hardly wider than the view. Their diagonals lie twice as deep as their sides.
    const bulge = this.globeMode === GlobeMode.Plane ? 0 : 2 * maxBulge * getGroundWidth(frustum, eye, eyeHeight);
    for (const height of [heightRange.low - bulge, heightRange.high]) {
      if (this.globeMode === GlobeMode.Plane) {
        const plane = this.plane.clone();
        plane.getOriginRef().z += height;
        depths.extendRange(getFrustumPlaneIntersectionDepthRange(frustum, plane));
      } else this.extendByGlobe(depths, frustum, height);
    }
    // Between the heights, the ground may begin right before the eye.
    const isBetween = eyeHeight !== undefined && eyeHeight > heightRange.low && eyeHeight < heightRange.high;
    if (eye && rotation && isBetween) depths.extendX(rotation.multiplyPoint(eye).z);
    return depths;
  }

  /** Adds how deep the globe is where rays through a view meet it or, beside it, where its edge is. */
  private extendByGlobe(depths: Range1d, frustum: Frustum, height: number): void {
    const rotation = frustum.getRotation();
    if (!rotation) return;
    const eye = frustum.getEyePoint();
    // The globe becomes the unit sphere.
    const [equatorial, polar] = [equatorialRadius + height, polarRadius + height];
    const toSphere = (point: Point3d) => {
      const { x, y, z } = this.dbToEcef.multiplyPoint3d(point, scratchPoint);
      return Vector3d.create(x / equatorial, y / equatorial, z / polar);
    };
    const { points } = frustum;
    const getFacePoint = (first: number, x: number, y: number) =>
      points[first]
        .interpolate(x, points[first + 1])
        .interpolate(y, points[first + 2].interpolate(x, points[first + 3]));
    for (let i = 0; i <= numRaySteps; i++)
      for (let j = 0; j <= numRaySteps; j++) {
        const from = toSphere(eye ?? getFacePoint(4, i / numRaySteps, j / numRaySteps));
        const to = toSphere(getFacePoint(0, i / numRaySteps, j / numRaySteps));
        const seen = findOnSphere(from, to, eye !== undefined);
        if (!seen) continue;
        const point = this.ecefToDb.multiplyXYZ(seen.x * equatorial, seen.y * equatorial, seen.z * polar, scratchPoint);
        depths.extendX(rotation.multiplyPoint(point).z);
      }
    // Between the rays the globe may come nearer.
    const front = this.findFrontPoint(rotation.rowZ(), equatorial, polar);
    if (isSeen(rotation, frustum, eye, front)) depths.extendX(rotation.multiplyPoint(front).z);
  }

  /** Returns the point of the globe that is furthest in a direction. */
  private findFrontPoint(direction: Vector3d, equatorial: number, polar: number): Point3d {
    const { x, y, z } = this.dbToEcef.multiplyVector(direction);
    const scale = 1 / Math.hypot(x * equatorial, y * equatorial, z * polar);
    return this.ecefToDb.multiplyXYZ(x * equatorial ** 2 * scale, y * equatorial ** 2 * scale, z * polar ** 2 * scale);
  }
}

/** Returns how wide a view is from corner to corner; that of a camera, as far before its eye as the eye is high. */
function getGroundWidth(frustum: Frustum, eye: Point3d | undefined, eyeHeight = 0): number {
  const rearWidth = frustum.points[0].distance(frustum.points[3]);
  return eye ? (rearWidth * Math.abs(eyeHeight)) / eye.distance(frustum.rearCenter) : rearWidth;
}

/** Whether a point lies between the sides of a view, and before its eye. */
function isSeen(rotation: Matrix3d, { points }: Frustum, eye: Point3d | undefined, point: Point3d): boolean {
  const [low, high] = [points[0], points[3]].map((corner) => rotation.multiplyPoint(corner));
  const at = rotation.multiplyPoint(point);
  const from = eye && rotation.multiplyPoint(eye);
  // How wide the view is there, in parts of its far side.
  const size = from ? (from.z - at.z) / (from.z - low.z) : 1;
  if (size <= 0) return false;
  const isWithin = (axis: "x" | "y") => {
    const [start, end] = from
      ? [(low[axis] - from[axis]) * size, (high[axis] - from[axis]) * size]
      : [low[axis], high[axis]];
    const position = from ? at[axis] - from[axis] : at[axis];
    return position >= start && position <= end;
  };
  return isWithin("x") && isWithin("y");
}

/**
 * Returns the point of the unit sphere that is seen along a line or, when the line misses it, the nearest point of its
 * edge. A camera within sees it only upwards: below there is the other side of the earth. A view without a camera has
 * its viewer far outside.
 */
function findOnSphere(from: Vector3d, to: Vector3d, isCamera: boolean): Vector3d | undefined {
  const direction = to.minus(from).normalize();
  if (!direction) return undefined;
  const along = direction.dotProduct(from);
  const outside = from.dotProduct(from) - 1;
  const discriminant = along * along - outside;
  if (discriminant >= 0) {
    const root = Math.sqrt(discriminant);
    if (isCamera ? outside >= 0 && along < 0 : outside >= 0 || along < 0)
      return from.plusScaled(direction, -along - root);
    if (outside < 0) return along > 0 ? from.plusScaled(direction, root - along) : undefined;
  }
  if (!isCamera) return from.plusScaled(direction, -along);
  // Where the line from the eye to the edge touches the sphere: in the plane of the ray and the sphere's centre.
  const distance = Math.sqrt(outside + 1);
  const up = from.scale(1 / distance);
  const side = direction.plusScaled(up, -direction.dotProduct(up)).normalize();
  return side && up.scale(1 / distance).plusScaled(side, Math.sqrt(outside) / distance);
}

const scratchPoint = Point3d.createZero();
