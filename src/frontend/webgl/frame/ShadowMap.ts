import type { Frustum } from "#common/frustum/Frustum.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { Camera, writeEyeToMap } from "#frontend/webgl/draw/Camera.ts";
import { type FrameParams, ProgramOutput } from "#frontend/webgl/draw/DrawParams.ts";
import { FrameBuffer } from "#frontend/webgl/gl/FrameBuffer.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { AttachmentTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";
import type { DrawCommand } from "#frontend/webgl/graphics/RenderCommands.ts";
import type { CommandDrawer } from "./CommandDrawer.ts";
import type { SunVolume } from "./sunVolumes.ts";

/** Texels along each side. */
export const shadowMapSize = 2048;

/** How far the sun's light reaches: the depth of a part of the scene as the sun sees it. */
export class ShadowMap implements IDisposable {
  readonly texture: AttachmentTexture;
  private readonly context: GlContext;
  private readonly drawer: CommandDrawer;
  private readonly frameBuffer: FrameBuffer;
  private drawn:
    | { readonly sun: Camera; readonly scene: readonly DrawCommand[] | undefined; readonly generation: number }
    | undefined;

  constructor(context: GlContext, drawer: CommandDrawer) {
    this.context = context;
    this.drawer = drawer;
    this.texture = new AttachmentTexture(context, shadowMapSize, shadowMapSize, texelFormats.depth32f);
    this.frameBuffer = new FrameBuffer(context, [], this.texture);
  }

  /** Draws the map unless the last one still holds. `scene`: the list that the casters were chosen from. */
  update({ frustum, casters }: SunVolume, scene: readonly DrawCommand[], frame: FrameParams): void {
    const { gl, generation, capabilities } = this.context;
    const { drawn } = this;
    if (drawn?.scene === scene && drawn.generation === generation && drawn.sun.frustum.isSame(frustum)) return;
    const sun = new Camera(frustum, shadowMapSize, capabilities.clipControl !== undefined);
    this.drawn = { sun, scene, generation };
    this.frameBuffer.bind();
    gl.depthMask(true);
    gl.clear(gl.DEPTH_BUFFER_BIT);
    gl.disable(gl.BLEND);
    gl.enable(gl.DEPTH_TEST);
    gl.depthFunc(gl.GEQUAL);
    const ofSun: FrameParams = {
      ...frame,
      output: ProgramOutput.Depth,
      camera: sun,
      projection: sun.projection,
      width: shadowMapSize,
      height: shadowMapSize,
      pixelRatio: 1,
    };
    // What the view makes translucent casts no shadow, like glass.
    const isMixed = (command: DrawCommand) => this.drawer.getLookup(command)?.anyTranslucent === true;
    const mixed = casters.filter(isMixed);
    this.drawer.draw(mixed.length > 0 ? casters.filter((command) => !isMixed(command)) : casters, ofSun);
    if (mixed.length > 0) this.drawer.draw(mixed, ofSun, { alphaTest: 1 });
  }

  /** The volume that the map shows; `undefined` before the first one. */
  get frustum(): Frustum | undefined {
    return this.drawn?.sun.frustum;
  }

  /** How much of the world one texel of the map covers. */
  get texelSize(): number {
    return this.drawn?.sun.pixelSize ?? 0;
  }

  /** How deep the part of the world is that the map shows. */
  get depth(): number {
    const sun = this.drawn?.sun;
    return sun ? sun.far - sun.near : 1;
  }

  /** Writes the matrix from a view's eye coordinates to the map: x, y and depth from 0 to 1. */
  writeEyeToMap(camera: Camera, result: Float32Array): void {
    const isZeroToOne = this.context.capabilities.clipControl !== undefined;
    if (this.drawn) writeEyeToMap(camera, this.drawn.sun, isZeroToOne, result);
  }

  /** Frees the map. The next `update` draws it again. */
  release(): void {
    if (this.drawn) this.drawn = { ...this.drawn, scene: undefined };
    this.frameBuffer.release();
    this.texture.release();
  }

  dispose(): void {
    this.frameBuffer.dispose();
    this.texture.dispose();
  }
}
