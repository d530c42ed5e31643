import { RenderTexture, RenderTextureType } from "#common/render/RenderTexture.ts";
import { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
import type { CreateTextureArgs } from "#frontend/render/RenderSystem.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { ImageTexture } from "#frontend/webgl/gl/TextureHandle.ts";

/** An image that surfaces are drawn with. Several surfaces can share one. */
export class Texture extends RenderTexture {
  readonly handle: ImageTexture;
  readonly transparency: TextureTransparency;
  /** Whether the texture is disposed of elsewhere than by the graphic that shows it. */
  readonly hasOwner: boolean;
  /** The graphics that show the texture. */
  readonly users = new Set<object>();

  constructor(context: GlContext, args: CreateTextureArgs) {
    const type = args.type ?? RenderTextureType.Normal;
    super(type);
    this.handle = new ImageTexture(context, args.image.source, type === RenderTextureType.Normal);
    this.transparency = args.image.transparency ?? TextureTransparency.Mixed;
    this.hasOwner = args.ownership !== undefined;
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
