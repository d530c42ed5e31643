import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import type { CubeTexture, TextureHandle } from "#frontend/webgl/gl/TextureHandle.ts";

/** Sets one uniform of a program in use. Small values that the uniform has already cost no call. */
export class Uniform {
  private readonly gl: WebGL2RenderingContext;
  private readonly location: WebGLUniformLocation;
  /** For a sampler: the texture unit that is its own. */
  private readonly unit: number;
  // What was set last. NaN differs from everything.
  private x = Number.NaN;
  private y = Number.NaN;
  private z = Number.NaN;
  private w = Number.NaN;
  private matrix: Float32Array | undefined;
  private constant: Float32List | undefined;

  constructor(gl: WebGL2RenderingContext, location: WebGLUniformLocation, unit: number) {
    this.gl = gl;
    this.location = location;
    this.unit = unit;
  }

  setInt(value: number): void {
    if (this.change(value, 0, 0, 0)) this.gl.uniform1i(this.location, value);
  }

  setInt2(x: number, y: number): void {
    if (this.change(x, y, 0, 0)) this.gl.uniform2i(this.location, x, y);
  }

  setInt3(x: number, y: number, z: number): void {
    if (this.change(x, y, z, 0)) this.gl.uniform3i(this.location, x, y, z);
  }

  setInt4(x: number, y: number, z: number, w: number): void {
    if (this.change(x, y, z, w)) this.gl.uniform4i(this.location, x, y, z, w);
  }

  setUint(value: number): void {
    if (this.change(value, 0, 0, 0)) this.gl.uniform1ui(this.location, value);
  }

  setFloat(value: number): void {
    if (this.change(value, 0, 0, 0)) this.gl.uniform1f(this.location, value);
  }

  set2(x: number, y: number): void {
    if (this.change(x, y, 0, 0)) this.gl.uniform2f(this.location, x, y);
  }

  set3(x: number, y: number, z: number): void {
    if (this.change(x, y, z, 0)) this.gl.uniform3f(this.location, x, y, z);
  }

  set4(x: number, y: number, z: number, w: number): void {
    if (this.change(x, y, z, w)) this.gl.uniform4f(this.location, x, y, z, w);
  }

  /** Sets an array of `vec4` whose numbers never change, unless it is set already. */
  setConstantVec4s(values: Float32List): void {
    if (values === this.constant) return;
    this.constant = values;
    this.setVec4s(values);
  }

  /** Sets an array of `vec4`. */
  setVec4s(values: Float32List): void {
    this.gl.uniform4fv(this.location, values);
  }

  setMatrix3(columns: Float32Array): void {
    this.matrix ??= new Float32Array(9);
    let isSame = true;
    for (let i = 0; i < 9; i++) {
      isSame &&= this.matrix[i] === columns[i];
      this.matrix[i] = columns[i];
    }
    if (isSame) return;
    this.gl.uniformMatrix3fv(this.location, false, columns);
  }

  setMatrix4(columns: Float32List): void {
    this.gl.uniformMatrix4fv(this.location, false, columns);
  }

  setTexture(texture: TextureHandle | CubeTexture): void {
    texture.bind(this.unit);
  }

  private change(x: number, y: number, z: number, w: number): boolean {
    if (x === this.x && y === this.y && z === this.z && w === this.w) return false;
    this.x = x;
    this.y = y;
    this.z = z;
    this.w = w;
    return true;
  }
}

/** Sets a uniform from what is being drawn. */
export type Bind<T> = (uniform: Uniform, params: T) => void;

/**
 * A uniform's GLSL type, such as "vec4" or "highp usampler2D", and what sets it. Programs with `PLAIN` have the value at
 * the end as a constant, if there is one, so that compilers leave out what it makes needless.
 */
export type UniformSource<T> = readonly [type: string, bind: Bind<T>, plainValue?: string];

/**
 * A piece of a program: uniforms, what sets them, and the GLSL that reads them. `F` is what stays the same for a whole
 * frame, `D` what changes with each draw. A compiler drops uniforms that nothing reads; so does the program.
 */
export interface Snippet<F, D> {
  readonly name: string;
  readonly frameUniforms?: Readonly<Record<string, UniformSource<F>>>;
  readonly drawUniforms?: Readonly<Record<string, UniformSource<D>>>;
  /** Functions for both shaders. */
  readonly common?: string;
  readonly vertex?: string;
  readonly fragment?: string;
}

/** Values of `#define`, which tell variants of a program apart. */
export type ProgramDefines = Readonly<Record<string, number>>;

interface BoundUniform<T> {
  readonly uniform: Uniform;
  readonly bind: Bind<T>;
}

/** A program that the graphics card is still compiling. */
interface BegunProgram {
  /** The generation of the context that it belongs to. */
  readonly generation: number;
  readonly program: WebGLProgram;
  /** The vertex shader first. */
  readonly shaders: readonly WebGLShader[];
}

/** A program on the graphics card. It is compiled when it is first used, and again after the context was lost. */
export class ShaderProgram<F, D> {
  /** Names the program and its variant in messages. */
  readonly description: string;
  private readonly context: GlContext;
  private readonly snippets: readonly Snippet<F, D>[];
  private readonly defines: ProgramDefines;
  private readonly attributes: readonly string[];
  private program?: WebGLProgram;
  private begun?: BegunProgram;
  private generation = 0;
  private hasFailed = false;
  private frameUniforms: BoundUniform<F>[] = [];
  private drawUniforms: BoundUniform<D>[] = [];

  /** `attributes` are bound to the locations 0, 1, 2 and so on. The last snippet holds both `main` functions. */
  constructor(
    context: GlContext,
    name: string,
    snippets: readonly Snippet<F, D>[],
    defines: ProgramDefines = {},
    attributes: readonly string[] = [],
  ) {
    this.context = context;
    this.snippets = snippets;
    this.defines = defines;
    this.attributes = attributes;
    const variant = Object.entries(defines).map(([key, value]) => `${key}=${value}`);
    this.description = [name, ...variant].join(" ");
  }

  /** Starts compiling the program on the graphics card, so that `compile` has less to wait for. */
  beginCompiling(): void {
    const { context } = this;
    if (context.isLost || this.generation === context.generation) return;
    if (this.begun?.generation === context.generation) return;
    this.begun = this.begin(context.gl);
    // Software can't tell when it is done. What it draws later waits for this, so that a fence tells.
    if (!findParallelCompile(context)) context.gl.validateProgram(this.begun.program);
  }

  /** Whether the graphics card is still busy with `beginCompiling`. Where one can't know without waiting, it isn't. */
  get isCompiling(): boolean {
    const { gl, generation } = this.context;
    if (this.begun?.generation !== generation) return false;
    const extension = findParallelCompile(this.context);
    return !!extension && gl.getProgramParameter(this.begun.program, extension.COMPLETION_STATUS_KHR) === false;
  }

  /** Whether the program was compiled to the end. */
  get isCompiled(): boolean {
    return this.generation === this.context.generation;
  }

  /** Compiles the program unless that was done. Returns whether it can be used; a failure is logged once. */
  compile(): boolean {
    const { context } = this;
    if (context.isLost) return false;
    if (this.generation === context.generation) return !this.hasFailed;
    this.generation = context.generation;
    this.hasFailed = true;
    try {
      const begun = this.begun?.generation === context.generation ? this.begun : this.begin(context.gl);
      this.program = this.finish(context.gl, begun);
      this.hasFailed = false;
    } catch (error) {
      // The loss of the context also makes compiling fail. Then the next generation tries again.
      if (!context.isLost) Logger.logException(FrontendLoggerCategory.Render, error);
    }
    this.begun = undefined;
    return !this.hasFailed;
  }

  /** Draws with this program from now on. Returns false when it can't be used. */
  use(frame: F): boolean {
    if (!this.compile() || !this.program) return false;
    makeCurrent(this.context.gl, this.program);
    for (const { uniform, bind } of this.frameUniforms) bind(uniform, frame);
    return true;
  }

  /** Sets what changes with each draw. Only while the program is in use. */
  bindDraw(draw: D): void {
    for (const { uniform, bind } of this.drawUniforms) bind(uniform, draw);
  }

  dispose(): void {
    if (this.program && this.generation === this.context.generation) this.context.gl.deleteProgram(this.program);
    if (this.begun?.generation === this.context.generation) {
      for (const shader of this.begun.shaders) this.context.gl.deleteShader(shader);
      this.context.gl.deleteProgram(this.begun.program);
    }
    this.begun = undefined;
    this.program = undefined;
    this.hasFailed = true;
    this.generation = this.context.generation;
  }

  /** Asks for nothing, as each answer would wait for the compiler. */
  private begin(gl: WebGL2RenderingContext): BegunProgram {
    findParallelCompile(this.context);
    const program = gl.createProgram();
    const shaders = [gl.VERTEX_SHADER, gl.FRAGMENT_SHADER].map((type) => {
      const shader = gl.createShader(type);
      if (!shader) throw new Error(`No shader could be made for ${this.description}`);
      gl.shaderSource(shader, this.assemble(type === gl.VERTEX_SHADER));
      gl.compileShader(shader);
      gl.attachShader(program, shader);
      return shader;
    });
    this.attributes.forEach((name, location) => void gl.bindAttribLocation(program, location, name));
    gl.linkProgram(program);
    return { generation: this.context.generation, program, shaders };
  }

  private finish(gl: WebGL2RenderingContext, { program, shaders }: BegunProgram): WebGLProgram {
    const isLinked = gl.getProgramParameter(program, gl.LINK_STATUS);
    const failures = isLinked ? [] : shaders.map((shader, i) => this.findFailure(gl, shader, i === 0));
    for (const shader of shaders) {
      // Else the program would keep its text and what that was translated to, in both processes.
      gl.detachShader(program, shader);
      gl.deleteShader(shader);
    }
    const failure = failures.find((text) => text !== undefined);
    if (failure) {
      gl.deleteProgram(program);
      throw new Error(failure);
    }
    if (!isLinked) {
      const log = gl.getProgramInfoLog(program);
      gl.deleteProgram(program);
      throw new Error(`Shader program failed to link. Link errors: ${log} Program description: ${this.description}`);
    }
    this.findUniforms(gl, program);
    return program;
  }

  private findUniforms(gl: WebGL2RenderingContext, program: WebGLProgram): void {
    makeCurrent(gl, program);
    let nextUnit = 0;
    const find = <T>(sources: Readonly<Record<string, UniformSource<T>>> | undefined): BoundUniform<T>[] =>
      Object.entries(sources ?? {}).flatMap(([name, [type, bind]]) => {
        const location = gl.getUniformLocation(program, name);
        if (!location) return [];
        const unit = type.includes("sampler") ? nextUnit++ : 0;
        if (type.includes("sampler")) gl.uniform1i(location, unit);
        return [{ uniform: new Uniform(gl, location, unit), bind }];
      });
    this.frameUniforms = this.snippets.flatMap((snippet) => find(snippet.frameUniforms));
    this.drawUniforms = this.snippets.flatMap((snippet) => find(snippet.drawUniforms));
  }

  /** Returns why a shader can't be used; `undefined` when it can. */
  private findFailure(gl: WebGL2RenderingContext, shader: WebGLShader, isVertex: boolean): string | undefined {
    if (gl.getShaderParameter(shader, gl.COMPILE_STATUS)) return undefined;
    const log = this.nameSnippets(gl.getShaderInfoLog(shader) ?? "");
    const kind = isVertex ? "Vertex" : "Fragment";
    return `${kind} shader failed to compile. Errors: ${log} Program description: ${this.description}`;
  }

  /** Each snippet is a "file" of its own, numbered from 1: compilers name the file and the line in it. */
  private assemble(isVertex: boolean): string {
    const lines = ["#version 300 es", "precision highp float;", "precision highp int;"];
    for (const [name, value] of Object.entries(this.defines)) lines.push(`#define ${name} ${value}`);
    this.snippets.forEach((snippet, i) => {
      for (const uniforms of [snippet.frameUniforms, snippet.drawUniforms]) {
        for (const [name, [glslType, , plainValue]] of Object.entries(uniforms ?? {})) {
          const isConstant = this.defines.PLAIN === 1 && plainValue !== undefined;
          lines.push(isConstant ? `const ${glslType} ${name} = ${plainValue};` : `uniform ${glslType} ${name};`);
        }
      }
      const source = isVertex ? snippet.vertex : snippet.fragment;
      lines.push(`#line 1 ${i + 1}`, snippet.common ?? "", `#line 1 ${i + 1}`, source ?? "");
    });
    return lines.join("\n");
  }

  private nameSnippets(log: string): string {
    return log.replace(/ERROR: (\d+):/g, (text, file) => {
      const snippet = this.snippets[Number(file) - 1];
      return snippet ? `ERROR: ${snippet.name}, line ` : text;
    });
  }
}

/** Returns what tells whether a program is compiled, if this is called before the program is linked. */
function findParallelCompile({ capabilities }: GlContext): KHR_parallel_shader_compile | undefined {
  return capabilities.queryExtensionObject("KHR_parallel_shader_compile");
}

function makeCurrent(gl: WebGL2RenderingContext, program: WebGLProgram): void {
  // biome-ignore lint/correctness/useHookAtTopLevel: a function of WebGL, no React hook
  gl.useProgram(program);
}
