/*
 * Settles how one mesh looks and decides which geometry may share it. `createForType` reduces
 * resolved styles to what lines, text or surfaces need and hands them to the constructor, which
 * fills in defaults and makes nearly opaque colours opaque. The getters derive texture,
 * translucency and region edges from the stored values, and the comparisons build on the same
 * values, so they see the adjusted colours too. `compareForMerge` is an ordering that lets
 * different colours share a mesh, while strict equality also demands equal colours.
 */
import { FillFlags } from "#common/render/FillFlags.ts";
import type { RenderMaterial } from "#common/render/RenderMaterial.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { TextureMapping } from "#common/render/TextureMapping.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { GradientFlags, type GradientSymb } from "#common/symbology/Gradient.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import { compareBooleans, compareNumbers, comparePossiblyUndefined } from "#core/collections/compare.ts";

/** What display parameters are for. */
export const DisplayParamsType = { Mesh: 0, Linear: 1, Text: 2 } as const;
export type DisplayParamsType = (typeof DisplayParamsType)[keyof typeof DisplayParamsType];

/** How the boundary of a filled region is drawn. */
export const RegionEdgeType = {
  None: 0,
  /** As an edge of its surface. */
  Default: 1,
  /** As a line of its own. */
  Outline: 2,
} as const;
export type RegionEdgeType = (typeof RegionEdgeType)[keyof typeof RegionEdgeType];

/** How geometry looks, with all styles resolved. */
export interface GraphicParams {
  readonly lineColor: ColorDef;
  readonly fillColor: ColorDef;
  readonly fillFlags?: FillFlags;
  /** The width of lines in pixels. */
  readonly rasterWidth?: number;
  readonly linePixels?: LinePixels;
  readonly material?: RenderMaterial;
  readonly gradient?: GradientSymb;
}

/**
 * Leaves out `rasterWidth`, so its value has to be passed on as `width`.
 */
interface DisplayParamsProps extends Omit<GraphicParams, "rasterWidth"> {
  readonly type: DisplayParamsType;
  readonly width?: number;
  readonly ignoreLighting?: boolean;
  readonly textureMapping?: TextureMapping;
}

/** Colours less transparent than this, of 255, count as opaque. */
export const minTransparency = 15;

/** The looks of one mesh. Geometry of different colours can share a mesh, if all else is the same. */
export class DisplayParams {
  readonly type: DisplayParamsType;
  readonly lineColor: ColorDef;
  readonly fillColor: ColorDef;
  /** In pixels. */
  readonly width: number;
  readonly linePixels: LinePixels;
  readonly fillFlags: FillFlags;
  /** Never together with `textureMapping`. */
  readonly material: RenderMaterial | undefined;
  readonly gradient: GradientSymb | undefined;
  readonly ignoreLighting: boolean;
  /**
   * Only the mapping that was passed in. Read `textureMapping` to find that of a material as well.
   */
  private readonly mapping: TextureMapping | undefined;

  constructor(props: DisplayParamsProps) {
    this.type = props.type;
    // Both colours are adjusted before anything reads them, which keeps the translucency getters,
    // the edge type and the comparisons in agreement.
    this.lineColor = adjustTransparency(props.lineColor);
    this.fillColor = adjustTransparency(props.fillColor);
    // With a width of 0, `Mesh` still hands out lines and edges that are 1 pixel wide.
    this.width = props.width ?? 0;
    this.linePixels = props.linePixels ?? LinePixels.Solid;
    this.fillFlags = props.fillFlags ?? FillFlags.None;
    this.material = props.material;
    this.gradient = props.gradient;
    this.ignoreLighting = props.ignoreLighting ?? false;
    this.mapping = props.textureMapping;
  }

  /** `resolveGradient` returns the texture of a gradient. */
  static createForType(
    type: DisplayParamsType,
    params: GraphicParams,
    resolveGradient?: (gradient: GradientSymb) => RenderTexture | undefined,
    ignoreLighting = false,
  ): DisplayParams {
    const { lineColor, rasterWidth: width, linePixels, gradient } = params;
    // Lines keep only colour, width and pattern. As the fill gets the line's colour,
    // `regionEdgeType` gives `Default`, and lines aren't taken for the outline of a region.
    if (type === DisplayParamsType.Linear) {
      return new DisplayParams({ type, lineColor, fillColor: lineColor, width, linePixels, ignoreLighting: true });
    }
    // Text is filled in its line colour, whatever fill colour or flags `params` has. Width and
    // pattern fall back to 0 and solid.
    if (type === DisplayParamsType.Text) {
      const fillFlags = FillFlags.Always;
      return new DisplayParams({ type, lineColor, fillColor: lineColor, fillFlags, ignoreLighting: true });
    }
    // Stays `undefined` without a gradient, without a callback, or when the callback finds no
    // texture. The material is kept then.
    const texture = gradient && resolveGradient?.(gradient);
    const textureMapping = texture && new TextureMapping(texture);
    // The texture of a gradient displaces the material, because `textureMapping` prefers the
    // mapping of a material and could hide the gradient's.
    const material = textureMapping ? undefined : params.material;
    // The spread has to come first: `params` may still hold the material that was just dropped,
    // and the later `material` must overwrite it, even with `undefined`.
    return new DisplayParams({ ...params, type, width, material, textureMapping, ignoreLighting });
  }

  get textureMapping(): TextureMapping | undefined {
    return this.material?.textureMapping ?? this.mapping;
  }

  get isTextured(): boolean {
    return this.textureMapping !== undefined;
  }

  get hasBlankingFill(): boolean {
    return (this.fillFlags & FillFlags.Blanking) !== 0;
  }

  get hasFillTransparency(): boolean {
    return !this.fillColor.isOpaque;
  }

  get hasLineTransparency(): boolean {
    return !this.lineColor.isOpaque;
  }

  get wantRegionOutline(): boolean {
    return this.regionEdgeType === RegionEdgeType.Outline;
  }

  /**
   * Blanking fill wins over everything else, then a gradient with flags, and only then do the
   * colours decide.
   */
  get regionEdgeType(): RegionEdgeType {
    if (this.hasBlankingFill) return RegionEdgeType.None;
    if (this.gradient?.flags) {
      const isOutlined = (this.gradient.flags & GradientFlags.Outline) !== 0;
      const isFilledAlways = (this.fillFlags & FillFlags.Always) !== 0;
      // Take a gradient whose flags lack `Outline`: with fill flags of `None` its region is
      // outlined, with `Always` it gets no boundary.
      return isOutlined || !isFilledAlways ? RegionEdgeType.Outline : RegionEdgeType.None;
    }
    // A gradient whose flags are 0 ends up here too. A red fill of transparency 10 has become
    // opaque by now, so it matches an opaque red line and gives `Default`.
    return this.fillColor.equals(this.lineColor) ? RegionEdgeType.Default : RegionEdgeType.Outline;
  }

  /** Whether geometry looks the same or, with the purpose "merge", can share a mesh. */
  equals(other: DisplayParams, purpose: "merge" | "strict" = "strict"): boolean {
    // Uses the ordering itself, so that equality for merging can't disagree with the way meshes
    // are sorted.
    if (purpose === "merge") return this.compareForMerge(other) === 0;
    // Materials and texture mappings must be the same objects here, whereas `compareForMerge` asks
    // their `compare` methods.
    return (
      this === other ||
      (this.type === other.type &&
        this.ignoreLighting === other.ignoreLighting &&
        this.width === other.width &&
        this.linePixels === other.linePixels &&
        this.fillFlags === other.fillFlags &&
        this.wantRegionOutline === other.wantRegionOutline &&
        this.material === other.material &&
        this.textureMapping === other.textureMapping &&
        this.fillColor.equals(other.fillColor) &&
        this.lineColor.equals(other.lineColor))
    );
  }

  /** 0 when geometry of both can share a mesh. Colours don't matter, but whether they are translucent does. */
  compareForMerge(other: DisplayParams): number {
    if (this === other) return 0;
    // A result of 0 passes on to the next comparison, so the first difference decides: if types
    // and lighting agree, widths 1 and 2 settle the order and nothing below is evaluated.
    // Translucency must match because a `ColorMap` has one flag for all its colours. `mapping` is
    // compared instead of `textureMapping`, as a material's own mapping is left to the material.
    return (
      compareNumbers(this.type, other.type) ||
      compareBooleans(this.ignoreLighting, other.ignoreLighting) ||
      compareNumbers(this.width, other.width) ||
      compareNumbers(this.linePixels, other.linePixels) ||
      compareNumbers(this.fillFlags, other.fillFlags) ||
      compareBooleans(this.wantRegionOutline, other.wantRegionOutline) ||
      compareBooleans(this.hasFillTransparency, other.hasFillTransparency) ||
      compareBooleans(this.hasLineTransparency, other.hasLineTransparency) ||
      comparePossiblyUndefined((a, b) => a.compare(b), this.material, other.material) ||
      comparePossiblyUndefined((a, b) => a.compare(b), this.mapping, other.mapping)
    );
  }
}

/**
 * A transparency of 14 becomes 0, while 15 stays. A colour that is opaque already is returned as
 * it is.
 */
function adjustTransparency(color: ColorDef): ColorDef {
  return color.getTransparency() < minTransparency && !color.isOpaque ? color.withTransparency(0) : color;
}
