/*
 * Keeps the textures, multisample buffers and frame buffers that a frame is drawn into, each under
 * a name. The getters go through `getFrameBuffer`, which asks `getTexture` or
 * `getMultisampleBuffer` for the attachments, so that asking for a frame buffer also makes what it
 * draws into. Several frame buffers share a texture: a step that draws through one changes what
 * the others show. `release` frees memory but leaves the objects in the maps for later frames,
 * while `dispose` is for the end of the whole set.
 */
import type { IDisposable } from "#core/disposal/dispose.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import { RenderType } from "#frontend/webgl/gl/Capabilities.ts";
import { type Attachment, FrameBuffer, MultisampleBuffer } from "#frontend/webgl/gl/FrameBuffer.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { AttachmentTexture, type TexelFormat, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";

/** What the steps of a frame draw into, in the size of the view. Each buffer is made when it is first needed. */
export class SceneBuffers implements IDisposable {
  readonly width: number;
  readonly height: number;
  private readonly context: GlContext;
  /**
   * Textures and multisample buffers share these names, so a name must not serve both kinds: the
   * later one would take the place of the earlier, which `dispose` would then no longer reach.
   */
  private readonly textures = new Map<string, Attachment>();
  private readonly frameBuffers = new Map<string, FrameBuffer>();

  /** Sizes are in device pixels. */
  constructor(context: GlContext, width: number, height: number) {
    this.context = context;
    this.width = width;
    this.height = height;
  }

  collectStatistics(statistics: RenderMemoryStatistics): void {
    // Multisample buffers count too, as they are in the same map. What has been made but isn't
    // uploaded adds nothing.
    for (const { isUploaded, bytesUsed } of this.textures.values())
      if (isUploaded) statistics.addTextureAttachment(bytesUsed);
  }

  /** Frees all but these textures. */
  release(kept: readonly Attachment[]): void {
    // Frame buffers keep what they draw into.
    for (const frameBuffer of this.frameBuffers.values()) frameBuffer.release();
    // Compared by identity, so `kept` has to hold the very objects that the getters return.
    for (const texture of this.textures.values()) if (!kept.includes(texture)) texture.release();
  }

  dispose(): void {
    for (const frameBuffer of this.frameBuffers.values()) frameBuffer.dispose();
    for (const texture of this.textures.values()) texture.dispose();
  }

  /** Returns a texture, which is made when it is first needed. `divisor`: how much smaller than the view it is. */
  getTexture(name: string, format: TexelFormat, divisor = 1, isLinear = divisor > 1): AttachmentTexture {
    // Only the name is looked up: on later calls the format, divisor and filter have no effect.
    // Whoever varies them has to vary the name, as `mixEdges` does with the line width.
    const known = this.textures.get(name);
    if (known instanceof AttachmentTexture) return known;
    // Rounded up, so that the last odd pixel is covered: 1001 pixels with a divisor of 2 give 501
    // texels.
    const texture = new AttachmentTexture(
      this.context,
      Math.ceil(this.width / divisor),
      Math.ceil(this.height / divisor),
      format,
      isLinear,
    );
    this.textures.set(name, texture);
    return texture;
  }

  private getMultisampleBuffer(name: string, format: TexelFormat, samples: number): MultisampleBuffer {
    const known = this.textures.get(name);
    if (known instanceof MultisampleBuffer) return known;
    const buffer = new MultisampleBuffer(this.context, this.width, this.height, format, samples);
    this.textures.set(name, buffer);
    return buffer;
  }

  /** Returns a frame buffer, which is made when it is first needed. */
  getFrameBuffer(
    name: string,
    getAttachments: () => readonly [colors: readonly Attachment[], depth?: Attachment],
  ): FrameBuffer {
    let frameBuffer = this.frameBuffers.get(name);
    if (!frameBuffer) {
      // The callback runs only when the name is new, so that a known frame buffer makes no
      // attachments.
      frameBuffer = new FrameBuffer(this.context, ...getAttachments());
      this.frameBuffers.set(name, frameBuffer);
    }
    return frameBuffer;
  }

  get sceneColor(): AttachmentTexture {
    return this.getTexture("sceneColor", texelFormats.rgba8);
  }

  get sceneDepth(): AttachmentTexture {
    return this.getTexture("sceneDepth", texelFormats.depth32f);
  }

  get scene(): FrameBuffer {
    return this.getFrameBuffer("scene", () => [[this.sceneColor], this.sceneDepth]);
  }

  get depths(): FrameBuffer {
    return this.getFrameBuffer("depths", () => [[], this.sceneDepth]);
  }

  /** Depths of lines, or of surfaces that have several samples a pixel. */
  get secondDepth(): AttachmentTexture {
    return this.getTexture("secondDepth", texelFormats.depth32f);
  }

  get lines(): FrameBuffer {
    // Held lines read `sceneDepth` while they are drawn, and WebGL can't sample a texture that is
    // being drawn into. Their own depths therefore go elsewhere until `joinLineDepths`.
    return this.getFrameBuffer("lines", () => [[this.sceneColor], this.secondDepth]);
  }

  get surfaces(): FrameBuffer {
    return this.getFrameBuffer("surfaces", () => [[], this.secondDepth]);
  }

  /** The scene's picture with all of its edges. */
  get edgedColor(): AttachmentTexture {
    return this.getTexture("edgedColor", texelFormats.rgba8);
  }

  get edged(): FrameBuffer {
    return this.getFrameBuffer("edged", () => [[this.edgedColor]]);
  }

  get edgedWithDepth(): FrameBuffer {
    return this.getFrameBuffer("edgedWithDepth", () => [[this.edgedColor], this.sceneDepth]);
  }

  get edgedLines(): FrameBuffer {
    return this.getFrameBuffer("edgedLines", () => [[this.edgedColor], this.secondDepth]);
  }

  get outputColor(): AttachmentTexture {
    return this.getTexture("output", texelFormats.rgba8);
  }

  get ownOutput(): FrameBuffer {
    return this.getFrameBuffer("output", () => [[this.outputColor]]);
  }

  get outputWithDepth(): FrameBuffer {
    // Has depths of its own, as decorations write theirs: the scene's must stay as they are for
    // the next output.
    return this.getFrameBuffer("outputWithDepth", () => [
      [this.outputColor],
      this.getTexture("outputDepth", texelFormats.depth32f),
    ]);
  }

  get sceneWithoutDepth(): FrameBuffer {
    // Shadows, occlusion and atmosphere read `sceneDepth` while they change the picture, so it
    // must not be attached here.
    return this.getFrameBuffer("sceneWithoutDepth", () => [[this.sceneColor]]);
  }

  getMultisampledScene(samples: number): FrameBuffer {
    // WebGL resolves samples only between equal formats, so these must match `sceneColor`,
    // `sceneDepth` and `secondDepth`. The sample count isn't part of the names: that of the first
    // call stays.
    return this.getFrameBuffer("multisampledScene", () => [
      [this.getMultisampleBuffer("multisampledColor", texelFormats.rgba8, samples)],
      this.getMultisampleBuffer("multisampledDepth", texelFormats.depth32f, samples),
    ]);
  }

  /** Whether colours can have other values than 0 to 1. */
  get hasFloats(): boolean {
    return this.context.capabilities.maxRenderType !== RenderType.TextureUnsignedByte;
  }

  /** Software is slow with 16-bit floats, graphics cards with 32-bit ones. */
  private get usesWideFloats(): boolean {
    const { maxRenderType, isSoftware } = this.context.capabilities;
    return maxRenderType === RenderType.TextureFloat && isSoftware;
  }

  get sumTexture(): AttachmentTexture {
    const { rgba8, rgba16f, rgba32f } = texelFormats;
    // With floats, software that can render to 32 bits gets rgba32f and all others rgba16f;
    // without floats it is rgba8.
    return this.getTexture("sum", this.hasFloats ? (this.usesWideFloats ? rgba32f : rgba16f) : rgba8);
  }

  get weightTexture(): AttachmentTexture {
    const { rgba8, r16f, r32f } = texelFormats;
    return this.getTexture("weight", this.hasFloats ? (this.usesWideFloats ? r32f : r16f) : rgba8);
  }

  get translucent(): FrameBuffer {
    // The order matters: `drawTranslucent` clears the sum as colour 0 and the weight as colour 1,
    // to different values.
    return this.getFrameBuffer("translucent", () => [[this.sumTexture, this.weightTexture], this.sceneDepth]);
  }

  get openingsTexture(): AttachmentTexture {
    const { rgba8, rgba16f } = texelFormats;
    return this.getTexture("openings", this.hasFloats ? rgba16f : rgba8);
  }

  get openings(): FrameBuffer {
    return this.getFrameBuffer("openings", () => [[this.openingsTexture]]);
  }

  get pointsTexture(): AttachmentTexture {
    return this.getTexture("points", texelFormats.rgba8);
  }

  get points(): FrameBuffer {
    return this.getFrameBuffer("points", () => [[this.pointsTexture], this.sceneDepth]);
  }

  get emphasisTexture(): AttachmentTexture {
    return this.getTexture("emphasis", texelFormats.rgba8);
  }

  get emphasis(): FrameBuffer {
    return this.getFrameBuffer("emphasis", () => [[this.emphasisTexture]]);
  }

  private get occlusionFormat(): TexelFormat {
    // Has no 8-bit fallback, so ask for occlusion only if `hasFloats`, as `drawScene` does.
    return this.usesWideFloats ? texelFormats.rg32f : texelFormats.rg16f;
  }

  get occlusionTexture(): AttachmentTexture {
    // The filter is given because a divisor of 2 would make it linear by default.
    return this.getTexture("occlusion", this.occlusionFormat, 2, false);
  }

  get occlusion(): FrameBuffer {
    return this.getFrameBuffer("occlusion", () => [[this.occlusionTexture]]);
  }

  get blurredTexture(): AttachmentTexture {
    // Apart from `occlusionTexture`, which the blur reads while it draws into this one.
    return this.getTexture("blurredOcclusion", this.occlusionFormat, 2, false);
  }

  get blurredOcclusion(): FrameBuffer {
    return this.getFrameBuffer("blurredOcclusion", () => [[this.blurredTexture]]);
  }
}
