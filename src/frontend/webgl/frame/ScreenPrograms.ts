/*
 * Runs shader programs that cover the whole bound frame buffer, each built from one snippet and
 * chosen by name. A program is created when its name is first asked for and then kept in a map
 * that drawing, compiling and disposal share. `beginCompiling` asks for `copy` alone; the others
 * come into being at their first draw, or together through `compileAll`.
 */
import type { IDisposable } from "#core/disposal/dispose.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { atmosphere } from "#frontend/webgl/shaders/atmosphere.ts";
import { edgeCover, edgeOpacity, mixEdges } from "#frontend/webgl/shaders/denseEdges.ts";
import { ShaderProgram } from "#frontend/webgl/shaders/ShaderProgram.ts";
import {
  ambientOcclusion,
  blurOcclusion,
  copy,
  copyDepth,
  depthRamp,
  emphasize,
  enlargeOcclusion,
  eyeDome,
  mixTranslucent,
  pickedFeatures,
  pixelPlaces,
  type ScreenParams,
  type ScreenSnippet,
  shadows,
  skyCube,
  skyGradient,
  skySphere,
} from "#frontend/webgl/shaders/screen.ts";

/**
 * Each key is the name to draw by, the key of the cached program and the name given to that
 * program.
 */
const snippets = {
  ambientOcclusion,
  atmosphere,
  blurOcclusion,
  copy,
  copyDepth,
  depthRamp,
  edgeCover,
  edgeOpacity,
  emphasize,
  enlargeOcclusion,
  eyeDome,
  mixEdges,
  mixTranslucent,
  pickedFeatures,
  pixelPlaces,
  shadows,
  skyCube,
  skyGradient,
  skySphere,
} as const;
export type ScreenProgramName = keyof typeof snippets;

/** Programs that cover the whole view and read textures of earlier steps. */
export class ScreenPrograms implements IDisposable {
  private readonly context: GlContext;
  private readonly programs = new Map<ScreenProgramName, ShaderProgram<ScreenParams, never>>();

  constructor(context: GlContext) {
    this.context = context;
  }

  /** Covers the frame buffer that is bound. */
  draw(name: ScreenProgramName, params: ScreenParams): void {
    const { gl } = this.context;
    // Draws nothing when `use` reports that the program can't be used.
    if (!this.getProgram(name).use(params)) return;
    // Three vertices without buffers suffice. Unbinding keeps the attributes of an earlier draw
    // out of this one.
    gl.bindVertexArray(null);
    gl.drawArrays(gl.TRIANGLES, 0, 3);
  }

  /** Starts compiling what every frame needs. */
  beginCompiling(): void {
    this.getProgram("copy").beginCompiling();
  }

  /**
   * Covers just the programs created so far, so it is false before the first one.
   */
  get isCompiling(): boolean {
    return this.programs.values().some((program) => program.isCompiling);
  }

  /** Waits for what `beginCompiling` has begun. */
  finishCompiling(): void {
    for (const program of this.programs.values()) program.compile();
  }

  compileAll(): boolean {
    const names = Object.keys(snippets) as ScreenProgramName[];
    // `map` runs to its end before `every` looks at the results, so one program that fails doesn't
    // keep the later ones from being compiled.
    return names.map((name) => this.getProgram(name).compile()).every((isValid) => isValid);
  }

  dispose(): void {
    for (const program of this.programs.values()) program.dispose();
    this.programs.clear();
  }

  private getProgram(name: ScreenProgramName): ShaderProgram<ScreenParams, never> {
    let program = this.programs.get(name);
    if (!program) {
      const snippet: ScreenSnippet = snippets[name];
      program = new ShaderProgram<ScreenParams, never>(this.context, name, [snippet]);
      this.programs.set(name, program);
    }
    return program;
  }
}
