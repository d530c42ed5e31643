import { RenderTexture, RenderTextureType } from "#common/render/RenderTexture.ts";
import { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
import type { CreateTextureArgs } from "#frontend/render/RenderSystem.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { ImageArray, ImageTexture } from "#frontend/webgl/gl/TextureHandle.ts";

interface TextureProps {
  readonly type?: RenderTextureType;
  readonly transparency?: TextureTransparency;
  readonly hasOwner: boolean;
}

/** An image that surfaces are drawn with, or several. Several surfaces can share one. */
export class Texture<T extends ImageTexture | ImageArray = ImageTexture | ImageArray> extends RenderTexture {
  readonly handle: T;
  readonly transparency: TextureTransparency;
  /** Whether the texture is disposed of elsewhere than by the graphic that shows it. */
  readonly hasOwner: boolean;
  /** The graphics that show the texture. */
  readonly users = new Set<object>();

  constructor(handle: T, { type = RenderTextureType.Normal, transparency, hasOwner }: TextureProps) {
    super(type);
    this.handle = handle;
    this.transparency = transparency ?? TextureTransparency.Mixed;
    this.hasOwner = hasOwner;
  }

  static create(context: GlContext, { type, image, ownership }: CreateTextureArgs): Texture<ImageTexture> {
    const repeats = (type ?? RenderTextureType.Normal) === RenderTextureType.Normal;
    const { source, transparency } = image;
    const hasOwner = ownership !== undefined;
    return new Texture(new ImageTexture(context, source, repeats), { type, transparency, hasOwner });
  }

  /** Whether vertices say which of its images they show. */
  get hasLayers(): boolean {
    return this.handle instanceof ImageArray;
  }

  get bytesUsed(): number {
    return this.handle.bytesUsed;
  }

  get isTranslucent(): boolean {
    return this.transparency !== TextureTransparency.Opaque;
  }

  override dispose(): void {
    this.handle.dispose();
  }

  /** Disposes of the texture with the last graphic that shows it, unless somebody else does. */
  removeUser(user: object): void {
    if (this.users.delete(user) && this.users.size === 0 && !this.hasOwner) this.dispose();
  }
}
