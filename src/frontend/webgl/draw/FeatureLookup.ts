import type { BatchType } from "#common/render/BatchType.ts";
import { computeDimensions } from "#common/render/computeDimensions.ts";
import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import { type FeatureAppearanceProvider, toFeatureArguments } from "#common/render/FeatureAppearanceProvider.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { PackedFeature, type PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import type { Uint32Pair } from "#core/ids/Id64.ts";
import type { BatchOptions } from "#frontend/render/RenderSystem.ts";
import type { HiliteSet } from "#frontend/render/RenderTarget.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import type { LineCodes } from "#frontend/webgl/gl/lineCodes.ts";
import { DataTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import type { BranchState } from "./BranchState.ts";
import type { ContourLines } from "./ContourLines.ts";

/** What a feature's flags say. The low 16 bits of its entry in the lookup texture. */
const FeatureFlags = {
  LineRgb: 1,
  Rgb: 2,
  Alpha: 4,
  LineAlpha: 8,
  Flashed: 16,
  NonLocatable: 32,
  LineCode: 64,
  Weight: 128,
  Hilited: 256,
  Emphasized: 512,
  ViewIndependentTransparency: 1024,
  InvisibleDuringPick: 2048,
  /** The feature is not drawn. */
  Visibility: 4096,
  IgnoreMaterial: 8192,
} as const;

/** The flags that say how a feature stands out, not how it is drawn. */
const emphasisFlags = FeatureFlags.Flashed | FeatureFlags.Hilited | FeatureFlags.InvisibleDuringPick;
/** Nearly opaque things are drawn as opaque ones, which costs less: the smallest transparency that is seen, of 255. */
const minTransparency = 15;
const texelsPerFeature = 3;
const bytesPerFeature = texelsPerFeature * 4;

/** What a target says about the features of all its batches. The counters grow with each change. */
export interface FeatureSource {
  readonly lineCodes: LineCodes;
  readonly hilites: HiliteSet | undefined;
  readonly hiliteVersion: number;
  readonly overridesVersion: number;
  readonly flashed: Uint32Pair;
  readonly pickExclusions: { has(lower: number, upper: number): boolean } | undefined;
  readonly pickExclusionsVersion: number;
}

/**
 * How each feature of a batch is drawn in one target, as a texture that shaders read by the feature's index. Three texels
 * a feature: flags (16 bits), line weight, line code; red, green, blue, alpha; the same for lines.
 */
export class FeatureLookup implements IDisposable {
  readonly texture: DataTexture;
  readonly numFeatures: number;
  /** Whether any feature is drawn otherwise than its geometry says. */
  anyOverridden = false;
  /** Whether any feature has its own line weight or pattern. */
  anyLineOverridden = false;
  anyTranslucent = false;
  /** Whether any feature is translucent also in views that draw everything opaque. */
  anyAlwaysTranslucent = false;
  anyOpaque = false;
  anyHilited = false;
  anyFlashed = false;
  anyEmphasized = false;
  anyNonLocatable = false;
  /** Grows with each change of the texture. */
  version = 0;
  private readonly features: PackedFeatureTable;
  private readonly options: BatchOptions;
  /** Absent while all features are drawn as their geometry says. */
  private bytes: Uint8Array<ArrayBuffer> | undefined;
  private overridesVersion = -1;
  private overrides: FeatureOverrides | undefined;
  private appearanceProvider: FeatureAppearanceProvider | undefined;
  private hiliteVersion = -1;
  private pickExclusionsVersion = -1;
  private contours: ContourLines | undefined;
  private contourGroups: DataTexture | number | undefined;
  private flashedLower = 0;
  private flashedUpper = 0;

  constructor(context: GlContext, features: PackedFeatureTable, options: BatchOptions) {
    this.features = features;
    this.options = options;
    this.numFeatures = features.numFeatures;
    const maxSize = context.capabilities.maxTextureSize;
    const { width, height } = computeDimensions(features.numFeatures, texelsPerFeature, 0, maxSize);
    this.texture = new DataTexture(context, width, height, () => this.getBytes(), texelFormats.rgba8ui);
  }

  private getBytes(): Uint8Array<ArrayBuffer> {
    this.bytes ??= new Uint8Array(this.texture.bytesUsed);
    return this.bytes;
  }

  get bytesUsed(): number {
    const { isUploaded, bytesUsed } = this.texture;
    return (isUploaded ? bytesUsed : 0) + (typeof this.contourGroups === "object" ? this.contourGroups.bytesUsed : 0);
  }

  dispose(): void {
    this.texture.dispose();
    this.releaseContourGroups();
  }

  /** Returns the group of contours of each feature, after 1; its index if all have the same one, -1 for none. */
  getContourGroups(context: GlContext, contours: ContourLines): DataTexture | number {
    if (this.contours === contours && this.contourGroups !== undefined) return this.contourGroups;
    this.releaseContourGroups();
    this.contours = contours;
    const { features, numFeatures } = this;
    const { width, height } = computeDimensions(numFeatures, 1, 0, context.capabilities.maxTextureSize);
    const groups = new Uint8Array(width * height);
    for (let i = 0; i < numFeatures; i++) {
      const { lower, upper } = features.getSubCategoryIdPair(i);
      groups[i] = contours.findGroup(lower, upper) + 1;
    }
    const areSame = groups.subarray(0, numFeatures).every((group) => group === groups[0]);
    this.contourGroups = areSame ? groups[0] - 1 : new DataTexture(context, width, height, groups, texelFormats.r8ui);
    return this.contourGroups;
  }

  private releaseContourGroups(): void {
    if (typeof this.contourGroups === "object") this.contourGroups.dispose();
    this.contourGroups = undefined;
  }

  /** Brings the texture in step with the target. Does nothing when nothing has changed. */
  update(source: FeatureSource, branch: BranchState): void {
    const { lower, upper } = source.flashed;
    const isOverridden =
      this.overridesVersion !== source.overridesVersion ||
      this.overrides !== branch.overrides ||
      this.appearanceProvider !== branch.appearanceProvider;
    const isHiliteStale = isOverridden || this.hiliteVersion !== source.hiliteVersion;
    const isExclusionStale = isOverridden || this.pickExclusionsVersion !== source.pickExclusionsVersion;
    const isFlashStale = isOverridden || this.flashedLower !== lower || this.flashedUpper !== upper;
    if (!isHiliteStale && !isExclusionStale && !isFlashStale) return;
    if (isOverridden) this.writeAppearances(source, branch);
    this.writeEmphasis(source, isOverridden);
    this.overridesVersion = source.overridesVersion;
    this.overrides = branch.overrides;
    this.appearanceProvider = branch.appearanceProvider;
    this.hiliteVersion = source.hiliteVersion;
    this.pickExclusionsVersion = source.pickExclusionsVersion;
    this.flashedLower = lower;
    this.flashedUpper = upper;
  }

  private writeAppearances(source: FeatureSource, branch: BranchState): void {
    const { features } = this;
    this.anyOverridden = this.anyLineOverridden = this.anyTranslucent = this.anyOpaque = this.anyEmphasized = false;
    this.anyNonLocatable = this.anyAlwaysTranslucent = false;
    const { overrides, appearanceProvider } = branch;
    if (!overrides || (!appearanceProvider && overrides.areUnchanged(features))) {
      this.bytes = undefined;
      return;
    }
    const feature = PackedFeature.create();
    for (let i = 0, at = 0; i < this.numFeatures; i++, at += bytesPerFeature) {
      const appearance = findAppearance(features.getPackedFeature(i, feature), features.type, branch);
      const flags = appearance ? this.writeAppearance(appearance, at, source.lineCodes) : FeatureFlags.Visibility;
      if (flags === 0 && !this.bytes) continue;
      this.writeFlags(at, flags);
      if (flags !== 0) this.anyOverridden = true;
      if ((flags & (FeatureFlags.Weight | FeatureFlags.LineCode)) !== 0) this.anyLineOverridden = true;
    }
  }

  private writeFlags(at: number, flags: number): void {
    const bytes = this.getBytes();
    bytes[at] = flags & 0xff;
    bytes[at + 1] = flags >> 8;
  }

  /** Writes all but the flags, which it returns. */
  private writeAppearance(appearance: FeatureAppearance, at: number, lineCodes: LineCodes): number {
    if (!appearance.overridesSymbology) return 0;
    const bytes = this.getBytes();
    let flags = 0;
    if (appearance.weight !== undefined) {
      flags |= FeatureFlags.Weight;
      bytes[at + 2] = Math.round(appearance.weight);
    }
    if (appearance.linePixels !== undefined) {
      flags |= FeatureFlags.LineCode;
      bytes[at + 3] = lineCodes.assignCodeForPattern(appearance.linePixels);
    }
    const { rgb } = appearance;
    if (rgb) {
      flags |= FeatureFlags.Rgb;
      bytes[at + 4] = rgb.r;
      bytes[at + 5] = rgb.g;
      bytes[at + 6] = rgb.b;
    }
    const lineRgb = appearance.getLineRgb();
    if (lineRgb) {
      flags |= FeatureFlags.LineRgb;
      bytes[at + 8] = lineRgb.r;
      bytes[at + 9] = lineRgb.g;
      bytes[at + 10] = lineRgb.b;
    }
    if (appearance.transparency !== undefined) {
      flags |= FeatureFlags.Alpha | this.writeAlpha(appearance.transparency, appearance, at + 7);
    }
    const lineTransparency = appearance.getLineTransparency();
    if (lineTransparency !== undefined) {
      flags |= FeatureFlags.LineAlpha | this.writeAlpha(lineTransparency, appearance, at + 11);
    }
    if (appearance.ignoresMaterial) flags |= FeatureFlags.IgnoreMaterial;
    if (appearance.nonLocatable) {
      flags |= FeatureFlags.NonLocatable;
      this.anyNonLocatable = true;
    }
    if (appearance.emphasized && !this.options.noEmphasis) {
      flags |= FeatureFlags.Emphasized;
      this.anyEmphasized = true;
    }
    return flags;
  }

  private writeAlpha(transparency: number, appearance: FeatureAppearance, at: number): number {
    let alpha = Math.floor(255 * (1 - transparency) + 0.5);
    if (255 - alpha < minTransparency) alpha = 255;
    this.getBytes()[at] = alpha;
    if (alpha === 255) {
      this.anyOpaque = true;
      return 0;
    }
    this.anyTranslucent = true;
    if (appearance.viewDependentTransparency) return 0;
    this.anyAlwaysTranslucent = true;
    return FeatureFlags.ViewIndependentTransparency;
  }

  /** Writes what doesn't change how a feature is drawn. Sends the texture only if a byte has changed. */
  private writeEmphasis(source: FeatureSource, isChanged: boolean): void {
    const { bytes, features, options } = this;
    const { data } = features;
    const { hilites, pickExclusions, flashed } = source;
    const mayFlash = !options.noFlash && (flashed.lower !== 0 || flashed.upper !== 0);
    const mayHilite = hilites !== undefined && !options.noHilite && !isEmpty(hilites);
    let model: Uint32Pair | undefined;
    let isModelHilited = false;
    this.anyHilited = this.anyFlashed = false;
    // Most batches are drawn as their geometry says, and nothing in them stands out.
    const numFeatures = bytes || mayFlash || mayHilite || pickExclusions ? this.numFeatures : 0;
    for (let i = 0, at = 0; i < numFeatures; i++, at += bytesPerFeature) {
      const before = bytes ? bytes[at] | (bytes[at + 1] << 8) : 0;
      if ((before & FeatureFlags.Visibility) !== 0) continue;
      const lower = data[i * 3];
      const upper = data[i * 3 + 1];
      let flags = before & ~emphasisFlags;
      if (mayFlash && lower === flashed.lower && upper === flashed.upper) {
        flags |= FeatureFlags.Flashed;
        this.anyFlashed = true;
      }
      if (mayHilite && model !== features.getModelIdPair(i)) {
        model = features.getModelIdPair(i);
        isModelHilited = hilites.models.has(model.lower, model.upper);
      }
      if (mayHilite && this.isFeatureHilited(i, lower, upper, hilites, isModelHilited)) {
        flags |= FeatureFlags.Hilited;
        this.anyHilited = true;
      }
      if (pickExclusions?.has(lower, upper)) flags |= FeatureFlags.InvisibleDuringPick;
      if (flags === before) continue;
      this.writeFlags(at, flags);
      isChanged = true;
    }
    if (!isChanged) return;
    this.texture.invalidate();
    this.version++;
  }

  private isFeatureHilited(
    index: number,
    lower: number,
    upper: number,
    hilites: HiliteSet,
    isModelHilited: boolean,
  ): boolean {
    if (hilites.elements.has(lower, upper)) return true;
    const isUnion = hilites.modelSubCategoryMode === "union";
    if (isUnion && isModelHilited) return true;
    if (hilites.subcategories.isEmpty || !(isUnion || isModelHilited)) return false;
    const subCategoryId = this.features.getSubCategoryIdPair(index);
    return hilites.subcategories.has(subCategoryId.lower, subCategoryId.upper);
  }
}

/** Returns how a feature looks in a branch; `undefined` when it isn't drawn. */
export function findAppearance(
  feature: PackedFeature,
  type: BatchType,
  { overrides, appearanceProvider }: BranchState,
): FeatureAppearance | undefined {
  if (!overrides) return FeatureAppearance.defaults;
  const args = toFeatureArguments(feature, type);
  return appearanceProvider
    ? appearanceProvider.getFeatureAppearance(overrides, ...args)
    : overrides.getAppearance(...args);
}

function isEmpty({ elements, models, subcategories }: HiliteSet): boolean {
  return elements.isEmpty && models.isEmpty && subcategories.isEmpty;
}
