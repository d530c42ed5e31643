import type { LightDisplay, RenderPlan } from "#frontend/render/RenderPlan.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Camera } from "./Camera.ts";

/** Light for views that say nothing about it: from above and a little from the viewer's left. */
const defaultLights: LightDisplay = {
  solar: { direction: { x: 0.45, y: 0.55, z: -0.9 }, intensity: 0.42 },
  ambient: { color: { r: 255, g: 255, b: 255 }, intensity: 0.37 },
  portrait: { intensity: 0.18 },
  hemisphere: { upperColor: { r: 255, g: 255, b: 255 }, lowerColor: { r: 150, g: 160, b: 175 }, intensity: 0.24 },
  specularIntensity: 1,
};

/** The lights of a view as shaders read them, in eye coordinates. */
export class ViewLights {
  /**
   * Five rows of four numbers: to the sun, its intensity; ambient colour, intensity of the light from the viewer; light
   * from above, intensity of highlights; light from below; up.
   */
  readonly values = new Float32Array(20);

  constructor(plan: RenderPlan, camera: Camera) {
    const lights = plan.lights ?? defaultLights;
    const { solar, ambient, portrait, hemisphere, specularIntensity } = lights;
    const { matrix } = camera.worldToEye;
    const toSun = Vector3d.create(-solar.direction.x, -solar.direction.y, -solar.direction.z);
    toSun.normalizeInPlace();
    this.setRow(0, matrix.multiplyVector(toSun), solar.intensity);
    const black = { r: 0, g: 0, b: 0 };
    // A black ambient light is the default of display styles: it stands for a white one.
    const isBlack = ambient.color.r + ambient.color.g + ambient.color.b === 0;
    this.setColor(1, isBlack ? { r: 255, g: 255, b: 255 } : ambient.color, ambient.intensity, portrait.intensity);
    const strength = hemisphere?.intensity ?? 0;
    this.setColor(2, hemisphere?.upperColor ?? black, strength, specularIntensity);
    this.setColor(3, hemisphere?.lowerColor ?? black, strength, 0);
    this.setRow(4, matrix.multiplyVector(plan.upVector), 0);
  }

  private setRow(row: number, { x, y, z }: { x: number; y: number; z: number }, w: number): void {
    this.values.set([x, y, z, w], row * 4);
  }

  private setColor(row: number, color: { r: number; g: number; b: number }, intensity: number, w: number): void {
    const scale = intensity / 255;
    this.values.set([color.r * scale, color.g * scale, color.b * scale, w], row * 4);
  }
}
