/*
 * Holds the background of a view, which is a gradient, an image on a sphere or the images of a
 * cube, depending on the type of the arguments; the fields of the other kinds stay undefined. It
 * adds no geometry to the commands but sets itself as their sky. The cube is made here and goes
 * with the sky, while the texture of a sphere comes from outside and may have an owner.
 */
import type { SkyGradient } from "#common/display/SkyBox.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { SkyBoxArgs } from "#frontend/render/RenderSystem.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { CubeTexture, type TextureHandle } from "#frontend/webgl/gl/TextureHandle.ts";
import { Graphic } from "./Graphic.ts";
import type { RenderCommands } from "./RenderCommands.ts";
import { Texture } from "./Texture.ts";

/** Fills the view behind the model. It has no place in the world: the compositor draws it for each camera again. */
export class Sky extends Graphic {
  readonly gradient: SkyGradient | undefined;
  readonly sphere: TextureHandle | undefined;
  /** About the vertical, in radians. */
  readonly rotation: number;
  readonly cube: CubeTexture | undefined;
  private readonly texture: Texture | undefined;

  constructor(context: GlContext, args: SkyBoxArgs) {
    super();
    this.gradient = args.type === "gradient" ? args.gradient : undefined;
    this.texture = args.type === "sphere" && args.texture instanceof Texture ? args.texture : undefined;
    this.sphere = this.texture?.handle;
    this.rotation = args.type === "sphere" ? (args.rotation ?? 0) : 0;
    this.cube = args.type === "cube" ? new CubeTexture(context, args.images) : undefined;
  }

  override get isPickable(): boolean {
    return false;
  }

  override addCommands(commands: RenderCommands): void {
    commands.sky = this;
  }

  override unionRange(): void {}

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    if (this.cube) statistics.addTexture(this.cube.bytesUsed);
    if (this.texture && !this.texture.hasOwner) statistics.addTexture(this.texture.bytesUsed);
  }

  override dispose(): void {
    this.cube?.dispose();
    // A sky isn't among the `users` of its texture, so it disposes of one without an owner
    // directly, not through `removeUser`.
    if (!this.texture?.hasOwner) this.texture?.dispose();
  }
}
