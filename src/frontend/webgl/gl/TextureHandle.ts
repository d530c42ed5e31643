import type { PixelImage } from "#frontend/render/RenderSystem.ts";
import { type GlContext, GpuResource, type ImageQuality } from "./GlContext.ts";

/** A format of texels: what the graphics card keeps, and what it is given. */
export interface TexelFormat {
  readonly internalFormat: number;
  readonly format: number;
  readonly type: number;
  readonly bytes: number;
}

// The constants of WebGL, so that formats can be named without a context.
const GL = {
  RGBA: 0x1908,
  RED: 0x1903,
  RG: 0x8227,
  RGBA_INTEGER: 0x8d99,
  RG_INTEGER: 0x8228,
  RED_INTEGER: 0x8d94,
  DEPTH_COMPONENT: 0x1902,
  UNSIGNED_BYTE: 0x1401,
  UNSIGNED_SHORT: 0x1403,
  UNSIGNED_INT: 0x1405,
  FLOAT: 0x1406,
  HALF_FLOAT: 0x140b,
} as const;

export const texelFormats = {
  rgba8: { internalFormat: 0x8058, format: GL.RGBA, type: GL.UNSIGNED_BYTE, bytes: 4 },
  r8: { internalFormat: 0x8229, format: GL.RED, type: GL.UNSIGNED_BYTE, bytes: 1 },
  /** Whole numbers, read by `usampler2D`. */
  rgba8ui: { internalFormat: 0x8d7c, format: GL.RGBA_INTEGER, type: GL.UNSIGNED_BYTE, bytes: 4 },
  r8ui: { internalFormat: 0x8232, format: GL.RED_INTEGER, type: GL.UNSIGNED_BYTE, bytes: 1 },
  rg32ui: { internalFormat: 0x823c, format: GL.RG_INTEGER, type: GL.UNSIGNED_INT, bytes: 8 },
  rgba16f: { internalFormat: 0x881a, format: GL.RGBA, type: GL.HALF_FLOAT, bytes: 8 },
  rgba32f: { internalFormat: 0x8814, format: GL.RGBA, type: GL.FLOAT, bytes: 16 },
  rg16f: { internalFormat: 0x822f, format: GL.RG, type: GL.HALF_FLOAT, bytes: 4 },
  rg32f: { internalFormat: 0x8230, format: GL.RG, type: GL.FLOAT, bytes: 8 },
  r16f: { internalFormat: 0x822d, format: GL.RED, type: GL.HALF_FLOAT, bytes: 2 },
  r32f: { internalFormat: 0x822e, format: GL.RED, type: GL.FLOAT, bytes: 4 },
  depth32f: { internalFormat: 0x8cac, format: GL.DEPTH_COMPONENT, type: GL.FLOAT, bytes: 4 },
} as const satisfies Record<string, TexelFormat>;

/** Where textures are made, so that those bound for the next draw stay. */
export const scratchUnit = 15;

/** A 2D texture. */
export abstract class TextureHandle extends GpuResource<WebGLTexture> {
  abstract readonly width: number;
  abstract readonly height: number;
  abstract get bytesUsed(): number;

  protected override delete(gl: WebGL2RenderingContext, texture: WebGLTexture): void {
    gl.deleteTexture(texture);
  }

  /** Binds the texture to a unit. */
  bind(unit: number): void {
    const texture = this.get();
    const { gl } = this.context;
    gl.activeTexture(gl.TEXTURE0 + unit);
    gl.bindTexture(gl.TEXTURE_2D, texture);
  }
}

/** A texture that a frame buffer draws into. Its content is lost with the context. */
export class AttachmentTexture extends TextureHandle {
  readonly width: number;
  readonly height: number;
  readonly format: TexelFormat;
  private readonly linear: boolean;

  constructor(context: GlContext, width: number, height: number, format: TexelFormat, linear = false) {
    super(context);
    this.width = width;
    this.height = height;
    this.format = format;
    this.linear = linear;
  }

  override get bytesUsed(): number {
    return this.width * this.height * this.format.bytes;
  }

  protected override create(gl: WebGL2RenderingContext): WebGLTexture {
    const texture = gl.createTexture();
    gl.activeTexture(gl.TEXTURE0 + scratchUnit);
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texStorage2D(gl.TEXTURE_2D, 1, this.format.internalFormat, this.width, this.height);
    setSampling(gl, this.linear ? gl.LINEAR : gl.NEAREST, gl.CLAMP_TO_EDGE);
    return texture;
  }
}

/** A table that shaders read texel by texel. Keeps its bytes, or what reads them, until `forgetSource`. */
export class DataTexture extends TextureHandle {
  readonly width: number;
  readonly height: number;
  private data: ArrayBufferView | (() => ArrayBufferView);
  private readonly format: TexelFormat;
  private isStale = false;

  constructor(
    context: GlContext,
    width: number,
    height: number,
    data: ArrayBufferView | (() => ArrayBufferView),
    format: TexelFormat,
  ) {
    super(context);
    this.width = width;
    this.height = height;
    this.data = data;
    this.format = format;
  }

  override get bytesUsed(): number {
    return this.width * this.height * this.format.bytes;
  }

  /** Says that `data` has changed. It is sent before the next use. */
  invalidate(): void {
    this.isStale = true;
  }

  /** Keeps the texels, which have bytes, on the graphics card only. After a lost context they are 0. */
  forgetSource(): void {
    if (this.isUploaded && !this.isStale) this.data = () => new Uint8Array(this.bytesUsed);
  }

  override bind(unit: number): void {
    super.bind(unit);
    if (!this.isStale) return;
    const { gl } = this.context;
    const { format, type } = this.format;
    gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, this.width, this.height, format, type, this.readData());
    this.isStale = false;
  }

  private readData(): ArrayBufferView {
    return typeof this.data === "function" ? this.data() : this.data;
  }

  protected override create(gl: WebGL2RenderingContext): WebGLTexture {
    const { width, height } = this;
    const { internalFormat, format, type } = this.format;
    const data = this.readData();
    const texture = gl.createTexture();
    gl.activeTexture(gl.TEXTURE0 + scratchUnit);
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texImage2D(gl.TEXTURE_2D, 0, internalFormat, width, height, 0, format, type, data);
    setSampling(gl, gl.NEAREST, gl.CLAMP_TO_EDGE);
    this.isStale = false;
    return texture;
  }
}

export type ImageTextureSource = HTMLImageElement | ImageBitmap | HTMLCanvasElement | PixelImage;

/** An image on surfaces, with smaller versions of itself for far ones. Keeps the image. */
export class ImageTexture extends TextureHandle {
  readonly width: number;
  readonly height: number;
  readonly source: ImageTextureSource;
  readonly repeats: boolean;
  private quality: ImageQuality = "smooth";

  constructor(context: GlContext, source: ImageTextureSource, repeats: boolean) {
    super(context);
    this.repeats = repeats;
    const size = getSize(source);
    const scale = context.capabilities.maxTextureSize / Math.max(size.width, size.height);
    this.source = scale < 1 && !("data" in source) ? shrink(source, scale) : source;
    ({ width: this.width, height: this.height } = getSize(this.source));
  }

  override get bytesUsed(): number {
    return Math.round((this.width * this.height * 4 * 4) / 3);
  }

  override bind(unit: number): void {
    super.bind(unit);
    const { gl } = this.context;
    this.quality = changeQuality(this.context, gl.TEXTURE_2D, this.quality);
  }

  protected override create(gl: WebGL2RenderingContext): WebGLTexture {
    const { source } = this;
    const texture = gl.createTexture();
    gl.activeTexture(gl.TEXTURE0 + scratchUnit);
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true);
    if ("data" in source) {
      const { RGBA, RGBA8, UNSIGNED_BYTE } = gl;
      gl.texImage2D(gl.TEXTURE_2D, 0, RGBA8, this.width, this.height, 0, RGBA, UNSIGNED_BYTE, source.data);
    } else gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, source);
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
    setSampling(gl, gl.LINEAR, this.repeats ? gl.REPEAT : gl.CLAMP_TO_EDGE);
    gl.generateMipmap(gl.TEXTURE_2D);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR_MIPMAP_LINEAR);
    this.quality = "smooth";
    return texture;
  }
}

/** Images of one size as the layers of one texture, each with smaller versions of itself. Keeps the images. */
export class ImageArray extends TextureHandle {
  readonly width: number;
  readonly height: number;
  private readonly repeats: boolean;
  private readonly maxLayers: number;
  private readonly images: ImageTextureSource[] = [];
  private numSent = 0;
  /** How many layers there is room for on the graphics card. */
  private capacity = 0;
  private quality: ImageQuality = "smooth";

  constructor(context: GlContext, width: number, height: number, repeats: boolean, maxLayers: number) {
    super(context);
    this.width = width;
    this.height = height;
    this.repeats = repeats;
    this.maxLayers = maxLayers;
  }

  get numLayers(): number {
    return this.images.length;
  }

  override get bytesUsed(): number {
    return Math.round((this.width * this.height * this.capacity * 4 * 4) / 3);
  }

  /** Returns the layer that has the image from the next draw on. */
  add(image: ImageTextureSource): number {
    return this.images.push(image) - 1;
  }

  override bind(unit: number): void {
    if (this.images.length > this.capacity) this.release();
    const texture = this.get();
    const { gl } = this.context;
    gl.activeTexture(gl.TEXTURE0 + unit);
    gl.bindTexture(gl.TEXTURE_2D_ARRAY, texture);
    if (this.numSent < this.images.length) this.sendImages(gl);
    this.quality = changeQuality(this.context, gl.TEXTURE_2D_ARRAY, this.quality);
  }

  protected override create(gl: WebGL2RenderingContext): WebGLTexture {
    const { width, height } = this;
    const target = gl.TEXTURE_2D_ARRAY;
    const texture = gl.createTexture();
    this.capacity = Math.min(2 ** Math.ceil(Math.log2(this.images.length)), this.maxLayers);
    const numSizes = Math.floor(Math.log2(Math.max(width, height))) + 1;
    gl.activeTexture(gl.TEXTURE0 + scratchUnit);
    gl.bindTexture(target, texture);
    gl.texStorage3D(target, numSizes, gl.RGBA8, width, height, this.capacity);
    setSampling(gl, gl.LINEAR, this.repeats ? gl.REPEAT : gl.CLAMP_TO_EDGE, target);
    gl.texParameteri(target, gl.TEXTURE_MIN_FILTER, gl.LINEAR_MIPMAP_LINEAR);
    this.numSent = 0;
    this.quality = "smooth";
    return texture;
  }

  /** Sends the images that aren't there yet to the texture that is bound. */
  private sendImages(gl: WebGL2RenderingContext): void {
    const { RGBA, UNSIGNED_BYTE, TEXTURE_2D_ARRAY: target } = gl;
    const { width, height } = this;
    for (; this.numSent < this.images.length; this.numSent++) {
      const image = this.images[this.numSent];
      const layer = this.numSent;
      if ("data" in image) {
        const data = premultiplyAlphas(image.data);
        gl.texSubImage3D(target, 0, 0, 0, layer, width, height, 1, RGBA, UNSIGNED_BYTE, data);
      } else {
        gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true);
        gl.texSubImage3D(target, 0, 0, 0, layer, width, height, 1, RGBA, UNSIGNED_BYTE, image);
        gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
      }
    }
    gl.generateMipmap(target);
  }
}

/**
 * Sets the filters of the texture that is bound to a target as the context's image quality asks, and returns that quality.
 */
function changeQuality(
  { gl, capabilities, imageQuality }: GlContext,
  target: number,
  current: ImageQuality,
): ImageQuality {
  if (imageQuality === current) return current;
  capabilities.setMaxAnisotropy(imageQuality === "sharp" ? undefined : 1, gl, target);
  const filter = imageQuality === "rough" ? gl.LINEAR_MIPMAP_NEAREST : gl.LINEAR_MIPMAP_LINEAR;
  gl.texParameteri(target, gl.TEXTURE_MIN_FILTER, filter);
  return imageQuality;
}

/** What WebGL does by itself with the bytes of 2D textures only. */
function premultiplyAlphas(data: Uint8Array): Uint8Array {
  const result = data.slice();
  for (let at = 0; at < result.length; at += 4)
    for (let i = at; i < at + 3; i++) result[i] = (result[i] * result[at + 3]) / 255 + 0.5;
  return result;
}

function getSize(source: ImageTextureSource): { readonly width: number; readonly height: number } {
  const isElement = typeof HTMLImageElement !== "undefined" && source instanceof HTMLImageElement;
  return isElement ? { width: source.naturalWidth, height: source.naturalHeight } : source;
}

/** Draws an image smaller. A graphics card shows those that are too large for it in black. */
function shrink(source: Exclude<ImageTextureSource, PixelImage>, scale: number): HTMLCanvasElement {
  const { width, height } = getSize(source);
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.floor(width * scale));
  canvas.height = Math.max(1, Math.floor(height * scale));
  canvas.getContext("2d")?.drawImage(source, 0, 0, canvas.width, canvas.height);
  return canvas;
}

/** Six square pictures on the inside of a cube: right, left, back, front, top and bottom. Keeps them. */
export class CubeTexture extends GpuResource<WebGLTexture> {
  private readonly images: readonly HTMLImageElement[];

  /** Throws unless the pictures are square and of one size. */
  constructor(context: GlContext, images: readonly HTMLImageElement[]) {
    super(context);
    const size = images[0]?.naturalWidth;
    const areAlike = images.every(({ naturalWidth, naturalHeight }) => naturalWidth === size && naturalHeight === size);
    if (images.length !== 6 || !areAlike) throw new Error("A cube needs six square pictures of one size");
    this.images = images;
  }

  get bytesUsed(): number {
    return this.images[0].naturalWidth ** 2 * 6 * 4;
  }

  bind(unit: number): void {
    const texture = this.get();
    const { gl } = this.context;
    gl.activeTexture(gl.TEXTURE0 + unit);
    gl.bindTexture(gl.TEXTURE_CUBE_MAP, texture);
  }

  protected override create(gl: WebGL2RenderingContext): WebGLTexture {
    const texture = gl.createTexture();
    gl.activeTexture(gl.TEXTURE0 + scratchUnit);
    gl.bindTexture(gl.TEXTURE_CUBE_MAP, texture);
    const [right, left, back, front, top, bottom] = this.images;
    // Cubes of WebGL have y upwards.
    [right, left, top, bottom, back, front].forEach((image, face) => {
      const { RGBA, RGBA8, UNSIGNED_BYTE, TEXTURE_CUBE_MAP_POSITIVE_X } = gl;
      gl.texImage2D(TEXTURE_CUBE_MAP_POSITIVE_X + face, 0, RGBA8, RGBA, UNSIGNED_BYTE, image);
    });
    for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) {
      gl.texParameteri(gl.TEXTURE_CUBE_MAP, filter, gl.LINEAR);
    }
    for (const wrap of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) {
      gl.texParameteri(gl.TEXTURE_CUBE_MAP, wrap, gl.CLAMP_TO_EDGE);
    }
    return texture;
  }

  protected override delete(gl: WebGL2RenderingContext, texture: WebGLTexture): void {
    gl.deleteTexture(texture);
  }
}

function setSampling(gl: WebGL2RenderingContext, filter: number, wrap: number, target: number = gl.TEXTURE_2D): void {
  gl.texParameteri(target, gl.TEXTURE_MIN_FILTER, filter);
  gl.texParameteri(target, gl.TEXTURE_MAG_FILTER, filter);
  gl.texParameteri(target, gl.TEXTURE_WRAP_S, wrap);
  gl.texParameteri(target, gl.TEXTURE_WRAP_T, wrap);
}
