import { LightSettings } from "#common/display/LightSettings.ts";
import type { RenderPlan } from "#frontend/render/RenderPlan.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Camera } from "./Camera.ts";

/** With the default lights, white things are white where the sun shines, and light grey where it doesn't. */
const ambientStrength = 1.8;

/** The lights of a view as shaders read them, in eye coordinates. */
export class ViewLights {
  /**
   * Five rows of four numbers: to the sun, its intensity; ambient colour, intensity of the light from the viewer; light
   * from above, intensity of highlights; light from below; up.
   */
  readonly values = new Float32Array(20);
  /** From the sun towards the scene, in the world. */
  readonly sunDirection: XYAndZ;

  constructor(plan: RenderPlan, camera: Camera) {
    const { solar, ambient, portrait, hemisphere, specularIntensity } = plan.lights ?? LightSettings.defaults;
    const { matrix } = camera.worldToEye;
    this.sunDirection = solar.direction;
    const toSun = Vector3d.create(-solar.direction.x, -solar.direction.y, -solar.direction.z);
    toSun.normalizeInPlace();
    this.setRow(0, matrix.multiplyVector(toSun), solar.intensity);
    const black = { r: 0, g: 0, b: 0 };
    // A black ambient light is the default of display styles: it stands for a white one.
    const isBlack = ambient.color.r + ambient.color.g + ambient.color.b === 0;
    const ambientColor = isBlack ? { r: 255, g: 255, b: 255 } : ambient.color;
    this.setColor(1, ambientColor, ambient.intensity * ambientStrength, portrait.intensity);
    const strength = hemisphere?.intensity ?? 0;
    this.setColor(2, hemisphere?.upperColor ?? black, strength, specularIntensity);
    this.setColor(3, hemisphere?.lowerColor ?? black, strength, 0);
    this.setRow(4, matrix.multiplyVector(plan.upVector), 0);
  }

  private setRow(row: number, { x, y, z }: XYAndZ, w: number): void {
    this.values.set([x, y, z, w], row * 4);
  }

  private setColor(row: number, color: { r: number; g: number; b: number }, intensity: number, w: number): void {
    const scale = intensity / 255;
    this.values.set([color.r * scale, color.g * scale, color.b * scale, w], row * 4);
  }
}
