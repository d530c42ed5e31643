/** What a context may offer. */
export type WebGLFeature =
  | "AntiAliasing"
  | "ClipControl"
  | "DepthTexture"
  | "FloatBlending"
  | "FloatRendering"
  | "Instancing"
  | "MinimalTextureUnits"
  | "MrtTransparency"
  | "UintElementIndex"
  | "VertexTextures";

const requiredFeatures: readonly WebGLFeature[] = ["MinimalTextureUnits", "VertexTextures"];
const optionalFeatures: readonly WebGLFeature[] = ["AntiAliasing", "ClipControl", "FloatRendering", "MrtTransparency"];

/** How well a context can draw; the greater, the worse. */
export const WebGLRenderCompatibilityStatus = {
  AllOkay: 0,
  MissingOptionalFeatures: 1,
  MajorPerformanceCaveat: 2,
  MissingRequiredFeatures: 3,
  CannotCreateContext: 4,
} as const;
export type WebGLRenderCompatibilityStatus =
  (typeof WebGLRenderCompatibilityStatus)[keyof typeof WebGLRenderCompatibilityStatus];

/** The best kind of colour that can be drawn into a texture; the greater, the finer. */
export const RenderType = { TextureUnsignedByte: 0, TextureHalfFloat: 1, TextureFloat: 2 } as const;
export type RenderType = (typeof RenderType)[keyof typeof RenderType];

/** The largest number of texture units that the shaders use at once. */
const numTextureUnits = 12;

/** What a WebGL 2 context can do. */
export class Capabilities {
  readonly maxTextureSize: number;
  readonly maxSamples: number;
  /** Corners are rounded to this many bits of a pixel. */
  readonly subpixelBits: number;
  readonly maxRenderType: RenderType;
  /** Whether colours in `maxRenderType` can be blended. */
  readonly features: ReadonlySet<WebGLFeature>;
  /** The name of what draws: a graphics card and its driver, or a program. */
  readonly renderer: string;
  private readonly gl: WebGL2RenderingContext;
  private readonly disabledExtensions: readonly string[];
  /** The extensions in use. */
  private readonly extensions = new Map<string, object>();
  private maxAnisotropy?: number;

  private constructor(gl: WebGL2RenderingContext, disabledExtensions: readonly string[]) {
    this.gl = gl;
    this.disabledExtensions = disabledExtensions;
    this.maxTextureSize = gl.getParameter(gl.MAX_TEXTURE_SIZE);
    this.maxSamples = gl.getParameter(gl.MAX_SAMPLES);
    this.subpixelBits = gl.getParameter(gl.SUBPIXEL_BITS);
    this.renderer = String(gl.getParameter(this.has("WEBGL_debug_renderer_info") ? 0x9246 : gl.RENDERER));
    const mayBeFloat = this.has("EXT_color_buffer_float");
    const mayBeHalf = mayBeFloat || this.has("EXT_color_buffer_half_float");
    if (mayBeFloat && this.has("EXT_float_blend") && isTextureRenderable(gl, gl.FLOAT)) {
      this.maxRenderType = RenderType.TextureFloat;
    } else if (mayBeHalf && isTextureRenderable(gl, gl.HALF_FLOAT)) this.maxRenderType = RenderType.TextureHalfFloat;
    else this.maxRenderType = RenderType.TextureUnsignedByte;

    const features = new Set<WebGLFeature>(["UintElementIndex", "Instancing", "DepthTexture"]);
    if (gl.getParameter(gl.MAX_COMBINED_TEXTURE_IMAGE_UNITS) >= numTextureUnits) features.add("MinimalTextureUnits");
    if (gl.getParameter(gl.MAX_VERTEX_TEXTURE_IMAGE_UNITS) >= 4) features.add("VertexTextures");
    if (gl.getParameter(gl.MAX_DRAW_BUFFERS) >= 2) features.add("MrtTransparency");
    if (this.maxSamples > 1) features.add("AntiAliasing");
    if (this.has("EXT_clip_control")) features.add("ClipControl");
    if (this.maxRenderType !== RenderType.TextureUnsignedByte) features.add("FloatRendering");
    if (this.has("EXT_float_blend")) features.add("FloatBlending");
    this.features = features;
  }

  /** Returns what a context can do, also when that isn't enough. Leaves out the extensions named. */
  static read(gl: WebGL2RenderingContext, disabledExtensions: readonly string[] = []): Capabilities {
    return new Capabilities(gl, disabledExtensions);
  }

  /** Returns `undefined` when the context lacks something that drawing needs. */
  static create(gl: WebGL2RenderingContext, disabledExtensions?: readonly string[]): Capabilities | undefined {
    const capabilities = Capabilities.read(gl, disabledExtensions);
    return capabilities.status >= WebGLRenderCompatibilityStatus.MissingRequiredFeatures ? undefined : capabilities;
  }

  get missingRequiredFeatures(): WebGLFeature[] {
    return requiredFeatures.filter((feature) => !this.features.has(feature));
  }

  get missingOptionalFeatures(): WebGLFeature[] {
    return optionalFeatures.filter((feature) => !this.features.has(feature));
  }

  get status(): WebGLRenderCompatibilityStatus {
    if (this.missingRequiredFeatures.length > 0) return WebGLRenderCompatibilityStatus.MissingRequiredFeatures;
    if (this.missingOptionalFeatures.length > 0) return WebGLRenderCompatibilityStatus.MissingOptionalFeatures;
    return WebGLRenderCompatibilityStatus.AllOkay;
  }

  /** Present when depth can go from 0 to 1, which lets near and far things be drawn together. */
  get clipControl(): ClipControl | undefined {
    return this.extensions.get("EXT_clip_control") as ClipControl | undefined;
  }

  /** Whether a program draws in place of a graphics card. */
  get isSoftware(): boolean {
    return /swiftshader|llvmpipe|software|basic render/i.test(this.renderer);
  }

  /** Returns an extension that drawing can use. The first call for each waits for the graphics card. */
  queryExtensionObject<T>(name: string): T | undefined {
    const known = this.extensions.get(name);
    if (known || this.disabledExtensions.includes(name)) return known as T | undefined;
    const extension: object | null = this.gl.getExtension(name);
    if (extension) this.extensions.set(name, extension);
    return (extension as T | null) ?? undefined;
  }

  /** Asks for the extensions in use again: a context that was lost comes back without them, and the old ones do nothing. */
  restoreExtensions(): void {
    for (const name of this.extensions.keys()) {
      const extension: object | null = this.gl.getExtension(name);
      if (extension) this.extensions.set(name, extension);
    }
  }

  private has(extension: string): boolean {
    return this.queryExtensionObject(extension) !== undefined;
  }

  /** Sharpens the texture that is bound to a target where it is seen at a flat angle, up to the device's limit. */
  setMaxAnisotropy(desiredMax: number | undefined, gl: WebGL2RenderingContext, target: number): void {
    const extension = this.queryExtensionObject<EXT_texture_filter_anisotropic>("EXT_texture_filter_anisotropic");
    if (!extension) return;
    this.maxAnisotropy ??= gl.getParameter(extension.MAX_TEXTURE_MAX_ANISOTROPY_EXT) as number;
    const value = Math.min(desiredMax ?? this.maxAnisotropy, this.maxAnisotropy);
    gl.texParameterf(target, extension.TEXTURE_MAX_ANISOTROPY_EXT, value);
  }
}

/** The extension `EXT_clip_control`, which TypeScript's library doesn't know. */
export interface ClipControl {
  readonly LOWER_LEFT_EXT: number;
  readonly ZERO_TO_ONE_EXT: number;
  clipControlEXT(origin: number, depth: number): void;
}

/** Returns whether textures of this type can be drawn into. Leaves nothing behind in the context. */
export function isTextureRenderable(gl: WebGL2RenderingContext, texType: number): boolean {
  const texture = gl.createTexture();
  gl.bindTexture(gl.TEXTURE_2D, texture);
  gl.texImage2D(gl.TEXTURE_2D, 0, texType === gl.FLOAT ? gl.RGBA32F : gl.RGBA16F, 1, 1, 0, gl.RGBA, texType, null);
  const frameBuffer = gl.createFramebuffer();
  gl.bindFramebuffer(gl.FRAMEBUFFER, frameBuffer);
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
  const status = gl.checkFramebufferStatus(gl.FRAMEBUFFER);
  gl.bindFramebuffer(gl.FRAMEBUFFER, null);
  gl.bindTexture(gl.TEXTURE_2D, null);
  gl.deleteFramebuffer(frameBuffer);
  gl.deleteTexture(texture);
  gl.getError();
  return status === gl.FRAMEBUFFER_COMPLETE;
}
