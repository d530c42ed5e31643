import type { IDisposable } from "#core/disposal/dispose.ts";
import {
  findAttribute,
  integerAttributes,
  type VertexAttribute,
  vertexAttributes,
} from "#frontend/webgl/gl/attributes.ts";
import { type BufferAttribute, GpuBuffer, VertexArray } from "#frontend/webgl/gl/buffers.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { ShaderProgram, type Snippet } from "./ShaderProgram.ts";

/** Enough for each attribute of three vertices. */
const stride = 16;

/**
 * The usual formats of all vertex attributes. Where the processor draws, a program is compiled again for each set of formats
 * that it meets, and that includes attributes which only earlier draws of the frame have read: each time, the picture
 * would stop for 50 to 300 ms. After `set`, the formats are the same for all programs, whatever was drawn before.
 */
export class AttributeFormats implements IDisposable {
  private readonly context: GlContext;
  private readonly program: ShaderProgram<undefined, never>;
  private readonly buffer: GpuBuffer;
  private readonly vertexArray: VertexArray;

  constructor(context: GlContext) {
    this.context = context;
    this.program = new ShaderProgram(context, "attributeFormats", [readAll], {}, vertexAttributes);
    this.buffer = new GpuBuffer(context, new Uint8Array(3 * stride));
    this.vertexArray = new VertexArray(context, getUsualAttributes(context.gl, this.buffer));
  }

  /** Call this before a frame's draws. It draws something that isn't seen. */
  set(): void {
    const { gl } = this.context;
    if (!this.program.use(undefined)) return;
    gl.bindVertexArray(this.vertexArray.get());
    gl.enable(gl.RASTERIZER_DISCARD);
    gl.drawArrays(gl.TRIANGLES, 0, 3);
    gl.disable(gl.RASTERIZER_DISCARD);
  }

  dispose(): void {
    this.program.dispose();
    this.vertexArray.dispose();
    this.buffer.dispose();
  }
}

/** Reads all attributes. */
const readAll: Snippet<undefined, never> = {
  name: "readAll",
  vertex: /* glsl */ `
    ${vertexAttributes.map((name) => `in ${integerAttributes.includes(name) ? "uvec4" : "vec4"} ${name};`).join("\n")}
    void main() { gl_Position = ${vertexAttributes.map((name) => `vec4(${name})`).join(" + ")}; }`,
  fragment: /* glsl */ `
    out vec4 fragColor;
    void main() { fragColor = vec4(0.0); }`,
};

/** Returns those that tiles have. Programs read the others without a buffer. */
function getUsualAttributes(gl: WebGL2RenderingContext, buffer: GpuBuffer): BufferAttribute[] {
  const { FLOAT, UNSIGNED_BYTE, UNSIGNED_SHORT, UNSIGNED_INT } = gl;
  const usual: readonly [VertexAttribute, components: number, type: number][] = [
    ["a_instanceMatrixRow0", 4, FLOAT],
    ["a_instanceMatrixRow1", 4, FLOAT],
    ["a_instanceMatrixRow2", 4, FLOAT],
    ["a_featureId", 1, UNSIGNED_INT],
    ["a_corner", 4, UNSIGNED_SHORT],
    ["a_position", 3, UNSIGNED_INT],
    ["a_normal", 2, UNSIGNED_BYTE],
    ["a_uv", 2, UNSIGNED_SHORT],
    ["a_vertexFeature", 1, UNSIGNED_INT],
    ["a_layer", 1, UNSIGNED_SHORT],
  ];
  return usual.map(([name, components, type]) => ({
    buffer,
    location: findAttribute(name),
    components,
    type,
    isInteger: integerAttributes.includes(name),
    stride,
    offset: 0,
  }));
}
