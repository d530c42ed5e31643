import { LightSettings } from "#common/display/LightSettings.ts";
import type { RenderPlan, RgbProps } from "#frontend/render/RenderPlan.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

/** With the default lights, white things are white where the sun shines, and light grey where it doesn't. */
const ambientStrength = 1.8;

/** The lights of a view as shaders read them, in eye coordinates. */
export class ViewLights {
  /**
   * Four rows of four numbers: to the sun, its intensity; light that comes from everywhere, intensity of the light from
   * the viewer; how much more comes from above, intensity of highlights; up.
   */
  readonly values = new Float32Array(16);
  /** From the sun towards the scene, in the world. */
  readonly sunDirection: XYAndZ;
  /** From 0 at night to 1. */
  readonly daylight: number;

  /** @param toEye from the world that the lights are in to eye coordinates */
  constructor(plan: Pick<RenderPlan, "lights" | "upVector" | "viewFlags">, { matrix }: Transform) {
    const { solar, ambient, portrait, hemisphere, specularIntensity } = plan.lights ?? LightSettings.defaults;
    this.sunDirection = solar.direction;
    const toSun = Vector3d.create(-solar.direction.x, -solar.direction.y, -solar.direction.z);
    toSun.normalizeInPlace();
    // The sun can be below the horizon only if it was placed by a time: others may want light from below.
    this.daylight = solar.timePoint === undefined ? 1 : getDaylight(toSun.dotProduct(plan.upVector));
    const isShining = solar.alwaysEnabled !== false || plan.viewFlags.shadows;
    this.setRow(0, matrix.multiplyVector(toSun), isShining ? solar.intensity * this.daylight : 0);
    // A black ambient light is the default of display styles: it means a white one.
    const isBlack = ambient.color.r + ambient.color.g + ambient.color.b === 0;
    const base = toFactors(isBlack ? { r: 255, g: 255, b: 255 } : ambient.color, ambient.intensity * ambientStrength);
    const above = toFactors(hemisphere?.upperColor, hemisphere?.intensity);
    const below = toFactors(hemisphere?.lowerColor, hemisphere?.intensity);
    const sum = base.map((value, i) => value + (above[i] + below[i]) / 2);
    const difference = above.map((value, i) => (value - below[i]) / 2);
    const brightest = Math.max(...sum.map((value, i) => value + Math.abs(difference[i])));
    // Light from everywhere never exceeds white: surfaces would lose their shape. Strong lights keep most of their brightness.
    const strongest = Math.max(1, brightest + portrait.intensity);
    const fitted = 1 - (1 - brightest / strongest) ** strongest;
    const scale = strongest > 1 ? fitted / brightest : 1;
    const fromViewer = strongest > 1 ? 1 - fitted : portrait.intensity;
    const scaled = (values: number[]) => values.map((value) => value * scale);
    this.values.set([...scaled(sum), fromViewer, ...scaled(difference), specularIntensity], 4);
    this.setRow(3, matrix.multiplyVector(plan.upVector), 0);
  }

  private setRow(row: number, direction: Vector3d, w: number): void {
    // Views on sheets are smaller than they are.
    direction.normalizeInPlace();
    this.values.set([direction.x, direction.y, direction.z, w], row * 4);
  }
}

/** The sun loses its light over the last three degrees. `height`: the sine of its angle above the horizon. */
function getDaylight(height: number): number {
  return Math.min(Math.max(height * 20, 0), 1);
}

function toFactors(color: RgbProps = { r: 0, g: 0, b: 0 }, intensity = 0): number[] {
  return [color.r, color.g, color.b].map((value) => (value * intensity) / 255);
}
