import { Frustum } from "#common/frustum/Frustum.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { heightProviders } from "#frontend/connection/ProjectHeights.ts";
import type { ViewPose } from "#frontend/view/ViewPose.ts";
import {
  areaToEyeHeightFromGcs,
  type CartographicArea,
  type GlobalLocation,
  type ViewState3d,
} from "#frontend/view/ViewState3d.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { SmoothTransformBetweenFrusta } from "#geometry/frames/SmoothTransformBetweenFrusta.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { type Animator, FrustumAnimator } from "./Animator.ts";
import { CoordSystem } from "./CoordSystem.ts";
import type { Viewport } from "./Viewport.ts";

/** In metres and radians. */
export const ViewGlobalLocationConstants = {
  birdHeightAboveEarthInMeters: 713,
  satelliteHeightAboveEarthInMeters: 402_336 * 24,
  /** From a point on the earth to the opposite one. */
  largestEarthArc: 20_037_500,
  birdPitchAngleRadians: 0,
  /** Up to this far, a camera drives rather than flies. */
  maximumDistanceToDrive: 96_560.6,
} as const;

/** Turns a distance into a time for the way, in milliseconds: short ways aren't over at once, long ones not endless. */
export function metersToRange(
  inputMeters: number,
  minimumOutput = 500,
  maximumOutput = 3000,
  maximumInputMeters: number = ViewGlobalLocationConstants.satelliteHeightAboveEarthInMeters,
): number {
  const fraction = Math.min(1, Math.max(0, inputMeters / maximumInputMeters));
  return minimumOutput + (maximumOutput - minimumOutput) * fraction;
}

/** The height of the ground at a place, if the viewport shows it; else 0. */
export async function queryTerrainElevationOffset(viewport: Viewport, place: Cartographic): Promise<number> {
  const { view, varnix } = viewport;
  if (!view.is3d() || !varnix.isGeoLocated || !view.displayStyle.displayTerrain) return 0;
  return (await heightProviders.elevation?.getHeight(place, view.isGlobeMode3D)) ?? 0;
}

/** The area between the low and the high corner of a range; `undefined` without a place on the earth. */
export function rangeToCartographicArea(
  view: ViewState3d,
  range: { readonly low: XYAndZ; readonly high: XYAndZ },
): CartographicArea | undefined {
  const [low, high] = [view.rootToCartographic(range.low), view.rootToCartographic(range.high)];
  if (!low || !high) return undefined;
  return low.latitude > high.latitude ? { northeast: low, southwest: high } : { northeast: high, southwest: low };
}

/** The place below the eye; `undefined` when the model has no place on the earth. */
export function eyeToCartographicOnGlobe(viewport: Viewport, preserveHeight = false): Cartographic | undefined {
  const { view } = viewport;
  if (!view.is3d()) return undefined;
  const place = view.rootToCartographic(view.getEyeOrOrthographicViewPoint());
  if (place && !preserveHeight) place.height = 0;
  return place;
}

/** Like `eyeToCartographicOnGlobe`, but uses the model's own coordinate system if it has one. */
export async function eyeToCartographicOnGlobeFromGcs(
  viewport: Viewport,
  preserveHeight = false,
): Promise<Cartographic | undefined> {
  const { view } = viewport;
  if (!view.is3d()) return undefined;
  const place = await view.rootToCartographicFromGcs(view.getEyeOrOrthographicViewPoint());
  if (place && !preserveHeight) place.height = 0;
  return place;
}

/** Looks down from a height above a place on the earth. Returns how far the eye moved; 0 when that isn't possible. */
export function viewGlobalLocation(
  viewport: Viewport,
  doAnimate: boolean,
  eyeHeight: number = ViewGlobalLocationConstants.birdHeightAboveEarthInMeters,
  pitchAngleRadians = 0,
  location?: GlobalLocation,
): number {
  if (!viewport.view.is3d()) return 0;
  const begin = viewport.getFrustum(CoordSystem.World, false);
  const height = eyeHeight + (location?.center.height ?? 0);
  const distance = viewport.view.lookAtGlobalLocation(height, pitchAngleRadians, location);
  viewport.synchWithView();
  if (doAnimate && distance > 0) {
    const end = viewport.getFrustum(CoordSystem.World, false);
    const pose = viewport.view.savePose();
    viewport.setAnimator(FrustumAnimator.create(viewport, begin, end, metersToRange(distance), pose));
  }
  return distance;
}

/** Moves an eye from one pose to another while it keeps looking at what moves from the one target to the other. */
export function interpolateSwingingEye(
  axes0: Matrix3d,
  eye0: Point3d,
  distance0: number,
  axes1: Matrix3d,
  eye1: Point3d,
  distance1: number,
  fraction: number,
  axesAtFraction: Matrix3d,
): { target: Point3d; eye: Point3d; distance: number } {
  const getTarget = (axes: Matrix3d, eye: Point3d, distance: number) => eye.plusScaled(axes.rowZ(), -distance);
  const target = getTarget(axes0, eye0, distance0).interpolate(fraction, getTarget(axes1, eye1, distance1));
  const distance = distance0 + (distance1 - distance0) * fraction;
  return { target, eye: target.plusScaled(axesAtFraction.rowZ(), distance), distance };
}

/** At the begin and the end of a flight, for this part of it, the view turns from what it shows to what lies below. */
const turningFraction = 0.1;

/**
 * Flies over the globe to a place: up, along the shortest way, and down again. It is as high in the middle as the way is
 * long, so that one sees where one comes from and goes to.
 */
export class GlobeAnimator implements Animator {
  private readonly viewport: Viewport;
  private readonly view: ViewState3d;
  private readonly start: Cartographic;
  private readonly destination: Cartographic;
  private readonly endHeight: number;
  private readonly middleHeight: number;
  private readonly duration: number;
  private readonly landing: ViewPose;
  private readonly takeOff: SmoothTransformBetweenFrusta | undefined;
  private readonly touchDown: SmoothTransformBetweenFrusta | undefined;
  private readonly startTime = performance.now();

  private constructor(viewport: Viewport, start: Cartographic, arrival: ViewState3d, center: Cartographic) {
    this.viewport = viewport;
    this.view = viewport.view as ViewState3d;
    this.start = start;
    this.destination = center;
    this.landing = arrival.savePose();
    this.endHeight = arrival.rootToCartographic(arrival.getEyeOrOrthographicViewPoint())?.height ?? 0;
    const distance = toGround(start).toEcef().distance(toGround(center).toEcef());
    const isNear = distance <= ViewGlobalLocationConstants.maximumDistanceToDrive;
    this.middleHeight = Math.max(start.height, this.endHeight, isNear ? 0 : 0.5 * distance);
    this.duration = distance < 1 ? 0 : 2 * metersToRange(distance);
    const [begin, end] = [this.view.calculateFrustum(), arrival.calculateFrustum()];
    this.moveTo(arrival, turningFraction);
    const above = arrival.calculateFrustum();
    this.moveTo(arrival, 1 - turningFraction);
    const before = arrival.calculateFrustum();
    this.takeOff = begin && above && SmoothTransformBetweenFrusta.create(begin.points, above.points);
    this.touchDown = end && before && SmoothTransformBetweenFrusta.create(before.points, end.points);
  }

  /** `undefined` for a view that isn't in 3D, or a model without a place on the earth. */
  static async create(viewport: Viewport, { center, area }: GlobalLocation): Promise<GlobeAnimator | undefined> {
    const { view } = viewport;
    const start = await eyeToCartographicOnGlobeFromGcs(viewport, true);
    if (!start) return undefined;
    const { birdHeightAboveEarthInMeters, birdPitchAngleRadians } = ViewGlobalLocationConstants;
    const arrival = view.clone() as ViewState3d;
    const height = area
      ? await areaToEyeHeightFromGcs(arrival, area, center.height)
      : center.height + birdHeightAboveEarthInMeters;
    await arrival.lookAtGlobalLocationFromGcs(height, birdPitchAngleRadians, { center });
    // People may have gone on meanwhile.
    if (viewport.isDisposed || viewport.view !== view) return undefined;
    return new GlobeAnimator(viewport, start, arrival, center);
  }

  animate(): boolean {
    const fraction = this.duration > 0 ? (performance.now() - this.startTime) / this.duration : 1;
    if (fraction >= 1) {
      this.interrupt();
      return true;
    }
    if (fraction < turningFraction && this.takeOff) this.turn(this.takeOff, fraction / turningFraction);
    else if (fraction > 1 - turningFraction && this.touchDown)
      this.turn(this.touchDown, 1 - (1 - fraction) / turningFraction);
    else {
      this.moveTo(this.view, fraction);
      this.viewport.setupFromView();
    }
    return false;
  }

  interrupt(): void {
    this.view.applyPose(this.landing);
    this.viewport.synchWithView();
  }

  private turn(way: SmoothTransformBetweenFrusta, fraction: number): void {
    const frustum = new Frustum();
    frustum.setFromCorners(way.fractionToWorldCorners(fraction));
    this.viewport.setupViewFromFrustum(frustum);
  }

  private moveTo(view: ViewState3d, fraction: number): void {
    view.lookAtGlobalLocation(this.heightAt(fraction), 0, { center: this.placeAt(fraction) });
  }

  /** The place on the shortest way, slow at both ends. */
  private placeAt(fraction: number): Cartographic {
    const eased = 0.5 - 0.5 * Math.cos(Math.PI * fraction);
    const [from, to] = [toGround(this.start).toEcef(), toGround(this.destination).toEcef()];
    // What lies above the straight line through the earth is the shortest way.
    return toGround(Cartographic.fromEcef(from.interpolate(eased, to)) ?? this.destination);
  }

  private heightAt(fraction: number): number {
    const arc = Math.sin(Math.PI * fraction);
    const line = this.start.height + (this.endHeight - this.start.height) * fraction;
    return line + (this.middleHeight - line) * arc;
  }
}

function toGround({ longitude, latitude }: Cartographic): Cartographic {
  return new Cartographic(longitude, latitude, 0);
}
