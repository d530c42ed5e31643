import { type GlContext, GpuResource } from "./GlContext.ts";

type BufferData = ArrayBufferView;

/** Numbers on the graphics card. Keeps them, or what computes them, until `forgetSource`. */
export class GpuBuffer extends GpuResource<WebGLBuffer> {
  private source: BufferData | (() => BufferData) | undefined;
  private readonly isIndexBuffer: boolean;
  /** On the graphics card, from the first use on. */
  readonly bytesUsed: number;

  /** @param size in bytes, of what is computed */
  constructor(context: GlContext, source: BufferData, isIndexBuffer?: boolean);
  constructor(context: GlContext, source: () => BufferData, isIndexBuffer: boolean, size: number);
  constructor(context: GlContext, source: BufferData | (() => BufferData), isIndexBuffer = false, size = 0) {
    super(context);
    this.source = source;
    this.isIndexBuffer = isIndexBuffer;
    this.bytesUsed = typeof source === "function" ? size : source.byteLength;
  }

  /** Keeps the numbers on the graphics card only, from where a lost context takes them. */
  forgetSource(): void {
    if (this.isUploaded) this.source = undefined;
  }

  /** Returns the bytes, from the graphics card if they are only there. */
  read(): Uint8Array {
    if (this.source) {
      const { buffer, byteOffset, byteLength } = typeof this.source === "function" ? this.source() : this.source;
      return new Uint8Array(buffer, byteOffset, byteLength);
    }
    const bytes = new Uint8Array(this.bytesUsed);
    const { gl } = this.context;
    const buffer = this.get();
    gl.bindBuffer(gl.COPY_READ_BUFFER, buffer);
    gl.getBufferSubData(gl.COPY_READ_BUFFER, 0, bytes);
    gl.bindBuffer(gl.COPY_READ_BUFFER, null);
    return bytes;
  }

  protected override create(gl: WebGL2RenderingContext): WebGLBuffer {
    // What was forgotten draws nothing: all corners are in one point.
    const data = typeof this.source === "function" ? this.source() : (this.source ?? new Uint8Array(this.bytesUsed));
    const buffer = gl.createBuffer();
    const target = this.isIndexBuffer ? gl.ELEMENT_ARRAY_BUFFER : gl.ARRAY_BUFFER;
    // An index buffer is bound to the vertex array that is bound: none may be.
    gl.bindVertexArray(null);
    gl.bindBuffer(target, buffer);
    gl.bufferData(target, data, gl.STATIC_DRAW);
    gl.bindBuffer(target, null);
    return buffer;
  }

  protected override delete(gl: WebGL2RenderingContext, buffer: WebGLBuffer): void {
    gl.deleteBuffer(buffer);
  }
}

/** An attribute that reads a buffer. */
export interface BufferAttribute {
  readonly buffer: GpuBuffer;
  readonly location: number;
  readonly components: number;
  /** A type of WebGL, such as `gl.FLOAT`. */
  readonly type: number;
  /** Whether shaders get numbers from 0 to 1 for whole ones from 0 to the largest. */
  readonly isNormalized?: boolean;
  /** Whether shaders get whole numbers. */
  readonly isInteger?: boolean;
  readonly stride: number;
  readonly offset: number;
  /** Whether it advances with each instance, not with each vertex. */
  readonly isInstanced?: boolean;
}

/** The buffers that one geometry is drawn from, with its instances. It doesn't own them. */
export class VertexArray extends GpuResource<WebGLVertexArrayObject> {
  private readonly attributes: readonly BufferAttribute[];
  private readonly indices: GpuBuffer | undefined;

  constructor(context: GlContext, attributes: readonly BufferAttribute[], indices?: GpuBuffer) {
    super(context);
    this.attributes = attributes;
    this.indices = indices;
  }

  protected override create(gl: WebGL2RenderingContext): WebGLVertexArrayObject {
    for (const { buffer } of this.attributes) buffer.get();
    const indices = this.indices?.get();
    const array = gl.createVertexArray();
    gl.bindVertexArray(array);
    for (const { buffer, location, components, type, isNormalized, isInteger, stride, offset, isInstanced } of this
      .attributes) {
      gl.bindBuffer(gl.ARRAY_BUFFER, buffer.get());
      gl.enableVertexAttribArray(location);
      if (isInteger) gl.vertexAttribIPointer(location, components, type, stride, offset);
      else gl.vertexAttribPointer(location, components, type, isNormalized === true, stride, offset);
      if (isInstanced) gl.vertexAttribDivisor(location, 1);
    }
    if (indices) gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, indices);
    gl.bindVertexArray(null);
    return array;
  }

  protected override delete(gl: WebGL2RenderingContext, array: WebGLVertexArrayObject): void {
    gl.deleteVertexArray(array);
  }
}
