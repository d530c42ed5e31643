import { type ThematicDisplay, ThematicDisplayMode } from "#common/display/ThematicDisplay.ts";
import { GradientSymb } from "#common/symbology/Gradient.ts";
import { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
import { ThematicGradientTransparencyMode } from "#common/symbology/ThematicGradientSettings.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { DataTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Camera } from "./Camera.ts";

/** How many colours a gradient has, with the margin's at both ends. */
const numGradientColors = 1024;

/** What shaders need to colour surfaces by height, slope, sunlight or sensors. */
export class ThematicColors implements IDisposable {
  readonly display: ThematicDisplay;
  /** Whether the gradient makes surfaces translucent that aren't so by themselves. */
  readonly isTranslucent: boolean;
  /** A column of colours: the margin's, those of the values from 0 to 1, the margin's. */
  readonly gradient: DataTexture;
  /** A row for each sensor: its place in eye coordinates, and its value. */
  readonly sensors: DataTexture;
  /** In eye coordinates: what heights and slopes are measured along, or the way to the sun. */
  readonly axis = new Float32Array(3);
  /** The height of the eye's origin. */
  origin = 0;
  private readonly sensorRows: Float32Array;
  private camera?: Camera;

  constructor(context: GlContext, display: ThematicDisplay) {
    this.display = display;
    const { transparencyMode, textureTransparency } = display.gradientSettings;
    this.isTranslucent =
      transparencyMode === ThematicGradientTransparencyMode.MultiplySurfaceAndGradient &&
      textureTransparency !== TextureTransparency.Opaque;
    const image = GradientSymb.createThematic(display.gradientSettings).produceImage({
      width: 1,
      height: numGradientColors,
      includeThematicMargin: true,
    });
    const colors = new Uint8Array(numGradientColors * 4).fill(255);
    const step = image.numBytesPerPixel;
    for (let i = 0; i < numGradientColors; i++) {
      colors.set(image.data.subarray(i * step, i * step + (this.isTranslucent ? step : 3)), i * 4);
    }
    this.gradient = new DataTexture(context, 1, numGradientColors, colors, texelFormats.rgba8);
    const { sensors } = display.sensorSettings;
    this.sensorRows = new Float32Array(Math.max(1, sensors.length) * 4);
    this.sensors = new DataTexture(context, 1, Math.max(1, sensors.length), this.sensorRows, texelFormats.rgba32f);
  }

  /** Moves what lies in eye coordinates with the camera. */
  update(camera: Camera): void {
    if (this.camera === camera) return;
    this.camera = camera;
    const { axis, displayMode, sunDirection, sensorSettings } = this.display;
    const { matrix, origin } = camera.worldToEye;
    const isSun = displayMode === ThematicDisplayMode.HillShade;
    const { x, y, z } = matrix.multiplyVector(isSun ? sunDirection : axis);
    const length = Math.hypot(x, y, z) || 1;
    const scale = (isSun ? -1 : 1) / length;
    this.axis.set([x * scale, y * scale, z * scale]);
    // Where eye coordinates have their origin, world coordinates are what leads there.
    this.origin = -(x * origin.x + y * origin.y + z * origin.z) / length;
    const place = new Point3d();
    sensorSettings.sensors.forEach(({ position, value }, i) => {
      camera.worldToEye.multiplyPoint3d(position, place);
      this.sensorRows.set([place.x, place.y, place.z, value], i * 4);
    });
    this.sensors.invalidate();
  }

  /** Whether measured points are coloured as well: by their height or by sensors. */
  get appliesToPoints(): boolean {
    const { displayMode } = this.display;
    return (
      displayMode === ThematicDisplayMode.Height || displayMode === ThematicDisplayMode.InverseDistanceWeightedSensors
    );
  }

  dispose(): void {
    this.gradient.dispose();
    this.sensors.dispose();
  }
}
