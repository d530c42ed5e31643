import { Feature } from "#common/render/Feature.ts";
import type { FeatureTable } from "#common/render/PackedFeatureTable.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { type LinePixels, linePixelsByCode } from "#common/symbology/LinePixels.ts";
import type { InstancedGraphicParams } from "#frontend/render/RenderSystem.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

/** How an instance is drawn otherwise than its template. */
export interface InstanceSymbology {
  /** With its transparency. */
  readonly color?: ColorDef;
  /** The width of lines in pixels. */
  readonly weight?: number;
  readonly linePixels?: LinePixels;
}

/** One copy of a template. */
export interface Instance {
  /** From the coordinates of the template to those of the graphic. */
  readonly transform: Transform;
  /** What the instance belongs to, to be located, hilited and recoloured by. */
  readonly feature?: Feature;
  readonly symbology?: InstanceSymbology;
}

/** The bits of an instance's first override byte. */
const overrideFlags = { rgb: 2, alpha: 4, lineCode: 64, weight: 128 } as const;

/** Packs instances for the graphics card. */
export class InstancePropsBuilder {
  private readonly instances: Instance[] = [];

  get length(): number {
    return this.instances.length;
  }

  add(instance: Instance): void {
    this.instances.push(instance);
  }

  /** Returns all instances. Those without a feature get a blank one, if `features` is there to take them. */
  finish(features?: FeatureTable): InstancedGraphicParams {
    const { instances } = this;
    const count = instances.length;
    const range = Range3d.createNull();
    for (const { transform } of instances) range.extend(transform.origin);
    const transformCenter = range.center;
    const transforms = new Float32Array(count * 12);
    const featureIds = features && new Uint8Array(count * 3);
    const hasSymbology = instances.some(({ symbology }) => symbology !== undefined);
    const symbologyOverrides = hasSymbology ? new Uint8Array(count * 8) : undefined;
    instances.forEach(({ transform, feature, symbology }, i) => {
      const { matrix, origin } = transform;
      const m = matrix.coffs;
      // 32-bit numbers are precise only near 0.
      const offsets = [origin.x - transformCenter.x, origin.y - transformCenter.y, origin.z - transformCenter.z];
      offsets.forEach((offset, row) => {
        transforms.set([m[row * 3], m[row * 3 + 1], m[row * 3 + 2], offset], i * 12 + row * 4);
      });
      if (featureIds && features) {
        const index = features.insert(feature ?? new Feature());
        featureIds.set([index & 0xff, (index >> 8) & 0xff, index >> 16], i * 3);
      }
      if (symbology) symbologyOverrides?.set(packSymbology(symbology), i * 8);
    });
    return { count, transforms, transformCenter, featureIds, symbologyOverrides };
  }
}

function packSymbology({ color, weight, linePixels }: InstanceSymbology): number[] {
  const { r, g, b, t } = color?.colors ?? { r: 0, g: 0, b: 0, t: 0 };
  const flags =
    (color ? overrideFlags.rgb | overrideFlags.alpha : 0) |
    (weight === undefined ? 0 : overrideFlags.weight) |
    (linePixels === undefined ? 0 : overrideFlags.lineCode);
  const lineCode = linePixels === undefined ? 0 : linePixelsByCode.indexOf(linePixels);
  return [flags, Math.min(255, Math.max(1, Math.round(weight ?? 1))), lineCode, 0, r, g, b, 255 - t];
}
