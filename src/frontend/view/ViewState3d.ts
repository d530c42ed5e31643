import type { ViewDefinition3dProps } from "#common/element/ViewStateProps.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { DecorateContext } from "#frontend/decorations/DecorateContext.ts";
import { EnvironmentDecorations, getSurroundings } from "#frontend/decorations/EnvironmentDecorations.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Constant } from "#geometry/foundation/Constant.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { CameraViewState } from "./CameraViewState.ts";
import type { DisplayStyle3dState } from "./DisplayStyleState.ts";
import type { CategorySelectorState } from "./selectors.ts";
import { ViewDetails } from "./ViewDetails.ts";
import type { AttachedViewport, ViewState } from "./ViewState.ts";
import { ViewStatus } from "./ViewStatus.ts";

/** The radius of the WGS84 ellipsoid at the equator, in metres. */
const earthRadius = Constant.earthRadiusWGS84.equator;
/** From this height on, a view shows the earth as a whole. */
const minGlobalEyeHeight = 0.25 * earthRadius;
/** From this height on, a view begins to change over to that. */
const globalTransitionStart = 0.33333 * minGlobalEyeHeight;
/** How far north of a place to look for the direction "up" on the map, in radians. */
const northOffset = 1e-3;

export interface CartographicArea {
  readonly northeast: Cartographic;
  readonly southwest: Cartographic;
}

/** A place on the earth, or an area around one. */
export interface GlobalLocation {
  readonly center: Cartographic;
  readonly area?: CartographicArea;
}

/** A view of what is in 3D, which can also look at the earth around the model. */
export abstract class ViewState3d extends CameraViewState {
  override readonly details: ViewDetails;
  /** While the view is shown. */
  private surroundings: EnvironmentDecorations | undefined;

  protected constructor(
    props: ViewDefinition3dProps,
    varnix: VarnixConnection,
    categories: CategorySelectorState | ViewState,
    displayStyle: DisplayStyle3dState,
  ) {
    super(props, varnix, categories, displayStyle);
    this.details = new ViewDetails(this.jsonProperties);
  }

  // The sky and the ground

  override attachToViewport(viewport: AttachedViewport): void {
    super.attachToViewport(viewport);
    const { varnix } = this;
    const { environment } = this.getDisplayStyle3d();
    this.surroundings = new EnvironmentDecorations(varnix, environment, () => viewport.invalidateDecorations());
  }

  override detachFromViewport(): void {
    super.detachFromViewport();
    this.surroundings?.dispose();
    this.surroundings = undefined;
  }

  override decorate(context: DecorateContext): void {
    super.decorate(context);
    this.surroundings?.setEnvironment(this.getDisplayStyle3d().environment);
    this.surroundings?.decorate(context);
  }

  override getDrawnExtents(): Range3d {
    const extents = this.getViewedExtents();
    if (this.surroundings) {
      this.surroundings.setEnvironment(this.getDisplayStyle3d().environment);
      extents.extendRange(this.surroundings.getGroundExtents());
    }
    if (!this.displayStyle.viewFlags.grid) return extents;
    // The grid shall end where nobody looks.
    const { z } = this.varnix.globalOrigin;
    const surroundings = getSurroundings(this.varnix, z);
    if (!surroundings.isNull) surroundings.extendRange(this.getVisiblePlane(z));
    extents.extendRange(surroundings);
    return extents;
  }

  /** Returns the part of a level plane that the view shows, from below the eye on; null when it is seen edge on. */
  private getVisiblePlane(z: number): Range3d {
    let center = this.getCenter();
    let reach = 0;
    if (this.isCameraOn) {
      center = this.getEyePoint();
      reach = Math.abs(center.z - z);
    } else {
      const direction = this.getRotation().rowZ();
      if (Math.abs(direction.z) < 0.05) return Range3d.createNull();
      center = center.plusScaled(direction, (z - center.z) / direction.z);
      reach = this.extents.magnitudeXY() / Math.abs(direction.z);
    }
    const { x, y } = center;
    return Range3d.create({ x: x - reach, y: y - reach, z }, { x: x + reach, y: y + reach, z });
  }

  getDisplayStyle3d(): DisplayStyle3dState {
    return this.displayStyle as DisplayStyle3dState;
  }

  /** How far the view shows the earth as a whole: 0 or less for a local view, 1 for a global one. */
  globalViewTransition(): number {
    if (!this.varnix.isGeoLocated) return 0;
    const height = this.isCameraOn
      ? (this.rootToCartographic(this.getEyePoint())?.height ?? 0)
      : this.extents.magnitudeXY();
    if (height > minGlobalEyeHeight) return 1;
    if (height < globalTransitionStart) return 0;
    return (height - globalTransitionStart) / (minGlobalEyeHeight - globalTransitionStart);
  }

  /** `undefined` when the model has no place on the earth, or the point none. */
  rootToCartographic(point: XYAndZ, result?: Cartographic): Cartographic | undefined {
    if (!this.varnix.isGeoLocated) return undefined;
    return Cartographic.fromEcef(this.varnix.getEcefTransform().multiplyPoint3d(point), result);
  }

  /** `undefined` when the model has no place on the earth. */
  cartographicToRoot(position: Cartographic, result?: Point3d): Point3d | undefined {
    return this.varnix.isGeoLocated ? this.varnix.cartographicToSpatialFromEcef(position, result) : undefined;
  }

  /** Like `rootToCartographic`, but by the model's coordinate reference system where it has one. */
  async rootToCartographicFromGcs(point: XYAndZ): Promise<Cartographic | undefined> {
    return this.varnix.isGeoLocated ? (await this.varnix.wgs84CartographicFromSpatial([point]))[0] : undefined;
  }

  /** Like `cartographicToRoot`, but by the model's coordinate reference system where it has one. */
  async cartographicToRootFromGcs(position: Cartographic): Promise<Point3d | undefined> {
    return this.varnix.isGeoLocated ? this.varnix.cartographicToSpatialFromGcs(position) : undefined;
  }

  /**
   * Looks down at a place on the earth from a height above the ellipsoid; an area that is given is shown whole. The
   * ground is where the location has it. Returns how far the eye moved; 0 when the model has no place on the earth.
   */
  lookAtGlobalLocation(eyeHeight: number, pitchRadians: number = 0, location?: GlobalLocation): number {
    const eyeBefore = this.getEyeOrOrthographicViewPoint().clone();
    const center = location?.center ?? this.rootToCartographic(eyeBefore);
    if (!center) return 0;
    const height = location?.area ? areaToEyeHeight(this, location.area, center.height) : eyeHeight;
    const target = this.cartographicToRoot(atHeight(center, getGroundHeight(height, location)));
    const eye = this.cartographicToRoot(atHeight(center, height));
    return target && eye ? this.finishLookAtGlobalLocation(center, eyeBefore, eye, target, pitchRadians) : 0;
  }

  /** Like `lookAtGlobalLocation`, but by the model's coordinate reference system where it has one. */
  async lookAtGlobalLocationFromGcs(
    eyeHeight: number,
    pitchRadians: number = 0,
    location?: GlobalLocation,
  ): Promise<number> {
    const eyeBefore = this.getEyeOrOrthographicViewPoint().clone();
    const center = location?.center ?? (await this.rootToCartographicFromGcs(eyeBefore));
    if (!center) return 0;
    const height = location?.area ? await areaToEyeHeightFromGcs(this, location.area, center.height) : eyeHeight;
    const [target, eye] = await Promise.all(
      [getGroundHeight(height, location), height].map((above) =>
        this.cartographicToRootFromGcs(atHeight(center, above)),
      ),
    );
    return target && eye ? this.finishLookAtGlobalLocation(center, eyeBefore, eye, target, pitchRadians) : 0;
  }

  /** The last step of looking at a place: north up, and pitched towards the horizon. Returns how far the eye moved. */
  finishLookAtGlobalLocation(
    targetPosition: Cartographic,
    eyeBefore: Point3d,
    eye: Point3d,
    target: Point3d,
    pitchRadians: number,
  ): number {
    const { longitude, latitude, height } = targetPosition;
    const north = this.cartographicToRoot(new Cartographic(longitude, latitude + northOffset, height));
    // The signs stay: views of a model that is turned against north are north-up too.
    let upVector = north && target.unitVectorTo(north);
    if (!upVector) throw new Error("The place has no direction north");
    let pitchedEye = eye;
    if (pitchRadians !== 0) {
      const axis = upVector.unitCrossProduct(target.vectorTo(eye));
      const matrix = axis && Matrix3d.createRotationAroundVector(axis, Angle.createRadians(pitchRadians));
      if (matrix) {
        pitchedEye = Transform.createFixedPointAndMatrix(target, matrix).multiplyPoint3d(eye);
        upVector = matrix.multiplyVector(upVector);
      }
    }
    const wasCameraOn = this.isCameraOn;
    this.lookAt({ eyePoint: pitchedEye, targetPoint: target, upVector, lensAngle: this.camera.lens });
    if (!wasCameraOn) this.turnCameraOff();
    return eyeBefore.distance(this.getEyeOrOrthographicViewPoint());
  }

  /** Moves over the globe as a hand turns it: `fromPoint` comes to be seen where `toPoint` was. */
  moveCameraGlobal(fromPoint: Point3d, toPoint: Point3d): ViewStatus {
    if (!this.varnix.isGeoLocated) return ViewStatus.NotGeolocated;
    if (!this.isGlobeMode3D) return ViewStatus.NotEllipsoidGlobeMode;
    const earthCenter = this.varnix.getMapEcefToDb(0).origin;
    const rotation = Matrix3d.createRotationVectorToVector(
      earthCenter.vectorTo(toPoint),
      earthCenter.vectorTo(fromPoint),
    );
    const frustum = this.calculateFrustum();
    if (!rotation || !frustum) return ViewStatus.DegenerateGeometry;
    frustum.multiply(Transform.createFixedPointAndMatrix(earthCenter, rotation));
    return this.setupFromFrustum(frustum);
  }

  /** Returns the rotation that looks straight down at the middle of the view with north at the top. */
  getGlobeRotation(): Matrix3d | undefined {
    const position = this.isGlobeMode3D ? this.rootToCartographic(this.getTargetPoint()) : undefined;
    const ground = position && this.cartographicToRoot(position);
    const north =
      position &&
      this.cartographicToRoot(new Cartographic(position.longitude, position.latitude + northOffset, position.height));
    if (!ground || !north) return undefined;
    const zVector = this.varnix.getMapEcefToDb(0).origin.unitVectorTo(ground);
    const xVector = zVector && Vector3d.createStartEnd(ground, north).unitCrossProduct(zVector);
    return xVector && Matrix3d.createRows(xVector, zVector.crossProduct(xVector), zVector);
  }

  /**
   * Turns the view about its own axis until the ground at `target` is level. In a `transition`, a view that begins to
   * show the earth as a whole turns by as much as it does.
   */
  alignToGlobe(target: Point3d, transition: boolean): ViewStatus {
    if (!this.varnix.isGeoLocated) return ViewStatus.NotGeolocated;
    const amount = transition ? Math.min(1, Math.max(0, this.globalViewTransition())) : 1;
    const up = this.getUpVector(target);
    const level = up.unitCrossProduct(this.getZVector());
    if (!level || amount === 0) return ViewStatus.Success;
    const angle = this.getXVector().signedRadiansTo(level, this.getZVector());
    const matrix = Matrix3d.createRotationAroundVector(this.getZVector(), Angle.createRadians(amount * angle));
    const frustum = this.calculateFrustum();
    if (!matrix || !frustum) return ViewStatus.DegenerateGeometry;
    frustum.multiply(Transform.createFixedPointAndMatrix(target, matrix));
    return this.setupFromFrustum(frustum);
  }
}

/** An eye below the ground looks at the ellipsoid. */
function getGroundHeight(eyeHeight: number, location?: GlobalLocation): number {
  const height = location?.center.height ?? 0;
  return height < eyeHeight ? height : 0;
}

function atHeight({ longitude, latitude }: Cartographic, height: number): Cartographic {
  return new Cartographic(longitude, latitude, height);
}

/** Returns how high above the ellipsoid an eye has to be to see an area whole that lies at a height. */
export function areaToEyeHeight(view: ViewState3d, { northeast, southwest }: CartographicArea, offset = 0): number {
  return toEyeHeight(view, northeast.toEcef().distance(southwest.toEcef()), offset);
}

/** Like `areaToEyeHeight`, but as large as the model's coordinate reference system has the area. */
export async function areaToEyeHeightFromGcs(view: ViewState3d, area: CartographicArea, offset = 0): Promise<number> {
  const places = [area.northeast, area.southwest];
  const [corner, opposite] = await Promise.all(places.map((place) => view.cartographicToRootFromGcs(place)));
  return corner && opposite
    ? toEyeHeight(view, corner.distance(opposite), offset)
    : areaToEyeHeight(view, area, offset);
}

function toEyeHeight({ camera }: ViewState3d, diagonal: number, offset: number): number {
  camera.validateLens();
  return offset + (0.5 * diagonal) / Math.tan(0.5 * camera.lens.radians);
}
