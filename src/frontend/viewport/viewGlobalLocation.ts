import { Cartographic } from "#common/geo/Cartographic.ts";
import { heightProviders } from "#frontend/connection/ProjectHeights.ts";
import type { GlobalLocation, ViewState3d } from "#frontend/view/ViewState3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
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

export type CartographicArea = NonNullable<GlobalLocation["area"]>;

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
  return (await heightProviders.elevation?.getHeight(place)) ?? 0;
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
  if (!viewport.view.is3d()) return undefined;
  const view = viewport.view as ViewState3d;
  const place = view.rootToCartographic(view.getEyeOrOrthographicViewPoint());
  if (place && !preserveHeight) place.height = 0;
  return place;
}

/** Looks down at a place on the earth. Returns how far the eye moved; 0 when that isn't possible. */
export function viewGlobalLocation(
  viewport: Viewport,
  doAnimate: boolean,
  eyeHeight: number = ViewGlobalLocationConstants.birdHeightAboveEarthInMeters,
  pitchAngleRadians = 0,
  location?: GlobalLocation,
): number {
  if (!viewport.view.is3d()) return 0;
  const begin = viewport.getFrustum(CoordSystem.World, false);
  const distance = (viewport.view as ViewState3d).lookAtGlobalLocation(eyeHeight, pitchAngleRadians, location);
  viewport.synchWithView();
  if (doAnimate && distance > 0) {
    const end = viewport.getFrustum(CoordSystem.World, false);
    const pose = viewport.view.savePose();
    viewport.setAnimator(FrustumAnimator.create(viewport, begin, end, metersToRange(distance), pose));
  }
  return distance;
}

/**
 * Flies over the globe to a place: up, along the shortest way, and down again. It is as high in the middle as the way is
 * long, so that one sees where one comes from and goes to.
 */
export class GlobeAnimator implements Animator {
  private readonly viewport: Viewport;
  private readonly view: ViewState3d;
  private readonly start: Cartographic;
  private readonly destination: GlobalLocation;
  private readonly endHeight: number;
  private readonly middleHeight: number;
  private readonly duration: number;
  private readonly startTime = performance.now();

  private constructor(viewport: Viewport, view: ViewState3d, start: Cartographic, destination: GlobalLocation) {
    this.viewport = viewport;
    this.view = view;
    this.start = start;
    this.destination = destination;
    this.endHeight = ViewGlobalLocationConstants.birdHeightAboveEarthInMeters;
    const distance = toGround(start).toEcef().distance(toGround(destination.center).toEcef());
    this.middleHeight = Math.max(start.height, this.endHeight, 0.5 * distance);
    this.duration = distance < 1 ? 0 : 2 * metersToRange(distance);
  }

  /** `undefined` for a view that isn't in 3D, or a model without a place on the earth. */
  static create(viewport: Viewport, destination: GlobalLocation): GlobeAnimator | undefined {
    const start = eyeToCartographicOnGlobe(viewport, true);
    return start && new GlobeAnimator(viewport, viewport.view as ViewState3d, start, destination);
  }

  animate(): boolean {
    const fraction = this.duration > 0 ? (performance.now() - this.startTime) / this.duration : 1;
    if (fraction >= 1) {
      this.interrupt();
      return true;
    }
    this.view.lookAtGlobalLocation(this.heightAt(fraction), 0, { center: this.placeAt(fraction) });
    this.viewport.setupFromView();
    return false;
  }

  interrupt(): void {
    this.view.lookAtGlobalLocation(this.endHeight, 0, this.destination);
    this.viewport.synchWithView();
  }

  /** The place on the shortest way, slow at both ends. */
  private placeAt(fraction: number): Cartographic {
    const eased = 0.5 - 0.5 * Math.cos(Math.PI * fraction);
    const [from, to] = [toGround(this.start).toEcef(), toGround(this.destination.center).toEcef()];
    // What lies above the straight line through the earth is the shortest way.
    return toGround(Cartographic.fromEcef(from.interpolate(eased, to)) ?? this.destination.center);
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
