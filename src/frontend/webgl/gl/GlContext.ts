import { VarnixError } from "#common/VarnixError.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { RenderSystemOptions } from "#frontend/render/RenderSystem.ts";
import { findAttribute, integerAttributes } from "./attributes.ts";
import { Capabilities } from "./Capabilities.ts";

/**
 * "sharp": also where they are seen at a flat angle. "rough": between two of their smaller versions, the nearer one alone
 * is read.
 */
export type ImageQuality = "sharp" | "smooth" | "rough";

/** How long to wait for more that is freed before its memory is given back, in milliseconds. */
const returnDelay = 500;

/**
 * A canvas with its WebGL 2 context. Everything on the graphics card goes when the context is lost, as happens when a driver
 * restarts. Once it is back `generation` is higher, and whatever holds GPU objects makes them again when it is next used:
 * see `GpuResource`.
 */
export class GlContext implements IDisposable {
  readonly canvas: HTMLCanvasElement;
  readonly gl: WebGL2RenderingContext;
  readonly capabilities: Capabilities;
  /** The formats of frame buffers that have been drawn into, see `FrameBuffer`. */
  readonly drawableFormats = new Set<string>();
  /** Where pixels have their depths, by how many samples they have, see `findDepthPlace`. */
  readonly depthPlaces = new Map<number, readonly [x: number, y: number]>();
  /** How well images on surfaces are drawn. */
  imageQuality: ImageQuality = "sharp";
  readonly onLost = new QoEvent<() => void>();
  /** Raised when the context can be used again. */
  readonly onRestored = new QoEvent<() => void>();
  private currentGeneration = 1;
  private hasBeenLost = false;
  private returnTimer: ReturnType<typeof setTimeout> | undefined;

  private constructor(canvas: HTMLCanvasElement, gl: WebGL2RenderingContext, capabilities: Capabilities) {
    this.canvas = canvas;
    this.gl = gl;
    this.capabilities = capabilities;
    this.initState();
    canvas.addEventListener("webglcontextlost", this.handleLost);
    canvas.addEventListener("webglcontextrestored", this.handleRestored);
  }

  /** Throws when the page can't have such a context, or when that can't do what drawing needs. */
  static create(options: RenderSystemOptions): GlContext {
    const canvas = document.createElement("canvas");
    const gl = createContext(canvas, options.contextAttributes);
    if (!gl) throw new VarnixError(CorvaneStatus.ERROR, "Failed to obtain WebGL context");
    if (!(gl instanceof WebGL2RenderingContext)) {
      throw new VarnixError(CorvaneStatus.ERROR, "WebGL 2 support is required");
    }
    const capabilities = Capabilities.create(gl, options.disabledExtensions);
    if (!capabilities) throw new VarnixError(CorvaneStatus.ERROR, "Failed to initialize rendering capabilities");
    return new GlContext(canvas, gl, capabilities);
  }

  /** Counts how often the context came back. GPU objects of an earlier generation are gone. */
  get generation(): number {
    return this.currentGeneration;
  }

  /** While true nothing can be drawn or made. */
  get isLost(): boolean {
    return this.hasBeenLost || this.gl.isContextLost();
  }

  /** Makes sure that the canvas is at least so large. */
  ensureCanvasSize(width: number, height: number): void {
    if (this.canvas.width < width) this.canvas.width = width;
    if (this.canvas.height < height) this.canvas.height = height;
  }

  /**
   * Makes the browser return the memory of deleted textures and buffers soon. By itself, it returns nothing until more is drawn,
   * and keeps an empty block of 8 MB for textures and one for buffers until something in another block is deleted.
   */
  returnMemoryLater(): void {
    this.returnTimer ??= setTimeout(() => {
      this.returnTimer = undefined;
      if (!this.isLost) this.returnMemory();
    }, returnDelay);
  }

  private returnMemory(): void {
    const { gl } = this;
    const texture = gl.createTexture();
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texStorage2D(gl.TEXTURE_2D, 1, gl.RGBA8, 1, 1);
    gl.deleteTexture(texture);
    const buffer = gl.createBuffer();
    gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
    gl.bufferData(gl.ARRAY_BUFFER, new Uint8Array(4), gl.STATIC_DRAW);
    gl.deleteBuffer(buffer);
    gl.flush();
  }

  dispose(): void {
    clearTimeout(this.returnTimer);
    this.canvas.removeEventListener("webglcontextlost", this.handleLost);
    this.canvas.removeEventListener("webglcontextrestored", this.handleRestored);
    // Pages may keep 16 contexts: give this one back now, not when the canvas is collected.
    this.gl.getExtension("WEBGL_lose_context")?.loseContext();
  }

  /** Depth is 1 at the eye and 0 far away, where 32-bit floats are finest: so near and far things keep apart. */
  private initState(): void {
    const { gl, capabilities } = this;
    const clip = capabilities.clipControl;
    clip?.clipControlEXT(clip.LOWER_LEFT_EXT, clip.ZERO_TO_ONE_EXT);
    gl.depthFunc(gl.GEQUAL);
    gl.clearDepth(0);
    // What shaders read where a geometry has no buffer has to have the type that they expect.
    for (const name of integerAttributes) gl.vertexAttribI4ui(findAttribute(name), 0, 0, 0, 0);
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1);
    gl.pixelStorei(gl.PACK_ALIGNMENT, 1);
  }

  private readonly handleLost = (event: Event): void => {
    // Without this the browser never gives the context back.
    event.preventDefault();
    this.hasBeenLost = true;
    this.onLost.raiseEvent();
  };

  private readonly handleRestored = (): void => {
    this.hasBeenLost = false;
    this.currentGeneration++;
    this.capabilities.restoreExtensions();
    this.initState();
    this.onRestored.raiseEvent();
  };
}

/** Asks a canvas for a WebGL 2 context on the faster graphics card. The caller's attributes win. */
export function createContext(
  canvas: HTMLCanvasElement,
  attributes?: WebGLContextAttributes,
): RenderingContext | undefined {
  const defaults: WebGLContextAttributes = {
    powerPreference: "high-performance",
    antialias: false,
    depth: false,
    stencil: false,
  };
  return canvas.getContext("webgl2", { ...defaults, ...attributes }) ?? undefined;
}

/**
 * Something on the graphics card that is made when it is first used, and made again after the context was lost. It keeps
 * what it is made of.
 */
export abstract class GpuResource<T> implements IDisposable {
  protected readonly context: GlContext;
  private handle: T | undefined;
  private generation = 0;
  private disposed = false;

  constructor(context: GlContext) {
    this.context = context;
  }

  protected abstract create(gl: WebGL2RenderingContext): T;
  protected abstract delete(gl: WebGL2RenderingContext, handle: T): void;

  get isDisposed(): boolean {
    return this.disposed;
  }

  /** Whether the resource is on the graphics card. */
  get isUploaded(): boolean {
    return this.handle !== undefined && this.generation === this.context.generation;
  }

  get(): T {
    if (this.handle !== undefined && this.generation === this.context.generation) return this.handle;
    if (this.disposed) throw new Error("A disposed GPU resource was used");
    this.generation = this.context.generation;
    this.handle = this.create(this.context.gl);
    return this.handle;
  }

  /** Frees the GPU objects. They are made again on the next use. */
  release(): void {
    if (this.handle !== undefined && this.generation === this.context.generation) {
      this.delete(this.context.gl, this.handle);
      this.context.returnMemoryLater();
    }
    this.handle = undefined;
  }

  dispose(): void {
    this.release();
    this.disposed = true;
  }
}
