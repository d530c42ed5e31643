import type { ContourDisplay, ContourStyle } from "#common/display/ContourDisplay.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { DataTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import type { Camera } from "./Camera.ts";

/** Rows that a group has in the texture of styles. */
const rowsPerGroup = 4;

/** What shaders need to draw lines at even heights on surfaces. */
export class ContourLines implements IDisposable {
  readonly display: ContourDisplay;
  /**
   * For each group four rows: interval, number of intervals from one major line to the next, and 1 to show the surface; colour
   * and width of major lines; those of minor lines; the patterns of both, in halves of 16 bits.
   */
  readonly styles: DataTexture;
  /** In eye coordinates: the way up, and the height of their origin above the base of the lines. */
  readonly up = new Float32Array(4);
  private readonly groups = new Map<Id64String, number>();
  private readonly defaultGroup: number;
  private camera?: Camera;
  private base = 0;

  constructor(context: GlContext, display: ContourDisplay) {
    this.display = display;
    const { groups } = display;
    const rows = groups.flatMap(({ contourDef: { majorStyle, minorStyle, ...contour } }) => [
      ...[contour.minorInterval, contour.majorIntervalCount, contour.showGeometry ? 1 : 0, 0],
      ...toColorAndWidth(majorStyle),
      ...toColorAndWidth(minorStyle),
      ...[
        majorStyle.pattern >>> 16,
        majorStyle.pattern & 0xffff,
        minorStyle.pattern >>> 16,
        minorStyle.pattern & 0xffff,
      ],
    ]);
    const height = Math.max(1, groups.length * rowsPerGroup);
    this.styles = new DataTexture(
      context,
      1,
      height,
      Float32Array.from({ length: height * 4 }, (_, i) => rows[i] ?? 0),
      texelFormats.rgba32f,
    );
    this.defaultGroup = groups.findIndex(({ subCategories }) => !subCategories);
    groups.forEach(({ subCategories }, group) => {
      for (const id of subCategories ?? []) if (!this.groups.has(id)) this.groups.set(id, group);
    });
  }

  /** Returns the index of the group that a sub-category belongs to; -1 for none. */
  findGroup(subCategoryLower = 0, subCategoryUpper = 0): number {
    if (this.groups.size === 0) return this.defaultGroup;
    return this.groups.get(Id64.fromUint32Pair(subCategoryLower, subCategoryUpper)) ?? this.defaultGroup;
  }

  /** Moves what lies in eye coordinates with the camera. `base` is the world's height that the lines count from. */
  update(camera: Camera, base = 0): void {
    if (this.camera === camera && this.base === base) return;
    this.camera = camera;
    this.base = base;
    const { matrix, origin } = camera.worldToEye;
    const { x, y, z } = matrix.multiplyXYZ(0, 0, 1);
    this.up.set([x, y, z, -(x * origin.x + y * origin.y + z * origin.z) - base]);
  }

  dispose(): void {
    this.styles.dispose();
  }
}

function toColorAndWidth({ color: { r, g, b }, pixelWidth }: ContourStyle): number[] {
  return [r / 255, g / 255, b / 255, pixelWidth];
}
