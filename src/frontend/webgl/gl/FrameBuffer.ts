import { type GlContext, GpuResource } from "./GlContext.ts";
import { type AttachmentTexture, scratchUnit, type TexelFormat } from "./TextureHandle.ts";

/** Something with several samples a pixel that a frame buffer draws into. */
export class MultisampleBuffer extends GpuResource<WebGLRenderbuffer> {
  readonly width: number;
  readonly height: number;
  readonly samples: number;
  readonly format: TexelFormat;

  constructor(context: GlContext, width: number, height: number, format: TexelFormat, samples: number) {
    super(context);
    this.width = width;
    this.height = height;
    this.format = format;
    this.samples = Math.min(samples, context.capabilities.maxSamples);
  }

  get bytesUsed(): number {
    return this.width * this.height * this.format.bytes * this.samples;
  }

  protected override create(gl: WebGL2RenderingContext): WebGLRenderbuffer {
    const buffer = gl.createRenderbuffer();
    gl.bindRenderbuffer(gl.RENDERBUFFER, buffer);
    const { samples, format, width, height } = this;
    gl.renderbufferStorageMultisample(gl.RENDERBUFFER, samples, format.internalFormat, width, height);
    return buffer;
  }

  protected override delete(gl: WebGL2RenderingContext, buffer: WebGLRenderbuffer): void {
    gl.deleteRenderbuffer(buffer);
  }
}

export type Attachment = AttachmentTexture | MultisampleBuffer;

/** Draws into textures. It doesn't own them. */
export class FrameBuffer extends GpuResource<WebGLFramebuffer> {
  readonly width: number;
  readonly height: number;
  private readonly colors: readonly Attachment[];
  private readonly depth: Attachment | undefined;

  constructor(context: GlContext, colors: readonly Attachment[], depth?: Attachment) {
    super(context);
    const first = colors[0] ?? depth;
    if (!first) throw new Error("A frame buffer needs something to draw into");
    this.width = first.width;
    this.height = first.height;
    this.colors = colors;
    this.depth = depth;
  }

  /** Draws into these textures from now on, over their whole size. */
  bind(): void {
    const { gl } = this.context;
    gl.bindFramebuffer(gl.FRAMEBUFFER, this.get());
    gl.viewport(0, 0, this.width, this.height);
  }

  /** Copies the colours to a texture of the same size and format. Without a graphics card, `blitTo` takes 30 times as long. */
  copyColorTo(target: AttachmentTexture): void {
    const { gl } = this.context;
    const from = this.get();
    target.bind(scratchUnit);
    gl.bindFramebuffer(gl.READ_FRAMEBUFFER, from);
    gl.copyTexSubImage2D(gl.TEXTURE_2D, 0, 0, 0, 0, 0, this.width, this.height);
    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
  }

  /** Copies colour or depth to another frame buffer of the same size. Resolves several samples to one. */
  blitTo(target: FrameBuffer, mask: number): void {
    const { gl } = this.context;
    // First both: making one binds it.
    const [from, to] = [this.get(), target.get()];
    gl.bindFramebuffer(gl.READ_FRAMEBUFFER, from);
    gl.bindFramebuffer(gl.DRAW_FRAMEBUFFER, to);
    const { width, height } = this;
    gl.blitFramebuffer(0, 0, width, height, 0, 0, width, height, mask, gl.NEAREST);
    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
  }

  protected override create(gl: WebGL2RenderingContext): WebGLFramebuffer {
    // Textures and buffers first: making them binds them.
    for (const attachment of this.colors) attachment.get();
    this.depth?.get();
    const frameBuffer = gl.createFramebuffer();
    gl.bindFramebuffer(gl.FRAMEBUFFER, frameBuffer);
    const points = this.colors.map((attachment, i) => {
      attach(gl, gl.COLOR_ATTACHMENT0 + i, attachment);
      return gl.COLOR_ATTACHMENT0 + i;
    });
    if (this.depth) attach(gl, gl.DEPTH_ATTACHMENT, this.depth);
    gl.drawBuffers(points.length > 0 ? points : [gl.NONE]);
    this.check(gl);
    return frameBuffer;
  }

  protected override delete(gl: WebGL2RenderingContext, frameBuffer: WebGLFramebuffer): void {
    gl.deleteFramebuffer(frameBuffer);
  }

  /** Throws if the graphics card can't draw into these formats. The answer waits for all that is being drawn: asks once. */
  private check(gl: WebGL2RenderingContext): void {
    const { drawableFormats } = this.context;
    const samples = this.colors[0] instanceof MultisampleBuffer ? this.colors[0].samples : 1;
    const formats = [samples, ...[...this.colors, this.depth].map((part) => part?.format.internalFormat)].join();
    if (drawableFormats.has(formats) || gl.isContextLost()) return;
    const status = gl.checkFramebufferStatus(gl.FRAMEBUFFER);
    if (status !== gl.FRAMEBUFFER_COMPLETE && !gl.isContextLost()) {
      throw new Error(`Frame buffer of ${this.width} × ${this.height} can't be drawn into: status ${status}`);
    }
    drawableFormats.add(formats);
  }
}

function attach(gl: WebGL2RenderingContext, point: number, attachment: Attachment): void {
  if (attachment instanceof MultisampleBuffer) {
    gl.framebufferRenderbuffer(gl.FRAMEBUFFER, point, gl.RENDERBUFFER, attachment.get());
  } else gl.framebufferTexture2D(gl.FRAMEBUFFER, point, gl.TEXTURE_2D, attachment.get(), 0);
}
