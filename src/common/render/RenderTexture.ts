import { compareStrings } from "#core/collections/compare.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { Guid } from "#core/ids/Guid.ts";

/** What a texture is for. */
export const RenderTextureType = {
  Normal: 0,
  /** Letters, in the colour of what they lie on. */
  Glyph: 1,
  /** A part of a picture that is cut into tiles: it doesn't repeat. */
  TileSection: 2,
  /** Six pictures, the inside of a cube. */
  SkyBox: 3,
} as const;
export type RenderTextureType = (typeof RenderTextureType)[keyof typeof RenderTextureType];

/**
 * A picture that surfaces are drawn with; renderers derive their own. Whoever creates one without a key that others can
 * find it by owns it and disposes of it.
 */
export abstract class RenderTexture implements IDisposable {
  static readonly Type = RenderTextureType;

  readonly type: RenderTextureType;
  private readonly guid = Guid.createValue();

  protected constructor(type: RenderTextureType) {
    this.type = type;
  }

  get isTileSection(): boolean {
    return this.type === RenderTextureType.TileSection;
  }

  get isGlyph(): boolean {
    return this.type === RenderTextureType.Glyph;
  }

  get isSkyBox(): boolean {
    return this.type === RenderTextureType.SkyBox;
  }

  /** An arbitrary order that stays the same. A texture equals only itself. */
  compare(other: RenderTexture): number {
    return compareStrings(this.guid, other.guid);
  }

  /** Frees what the texture holds on the graphics card. */
  abstract dispose(): void;
}
