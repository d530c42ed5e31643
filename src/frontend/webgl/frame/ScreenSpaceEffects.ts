/*
 * Turns descriptions of screen-space effects into shader programs and keeps them by name. A
 * builder gathers uniforms until its `finish` creates the program and registers it. For a frame,
 * `find` picks the registered effects that apply; drawing them is left to the caller, who passes
 * the picture and the effect context as the program's parameters. The custom uniforms get their
 * values from that context whenever the program sets them.
 */
import type { IDisposable } from "#core/disposal/dispose.ts";
import type {
  EffectUniform,
  ScreenSpaceEffectBuilder,
  ScreenSpaceEffectContext,
  ScreenSpaceEffectParams,
} from "#frontend/render/ScreenSpaceEffectBuilder.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import type { TextureHandle } from "#frontend/webgl/gl/TextureHandle.ts";
import {
  ShaderProgram,
  type Snippet,
  type Uniform,
  type UniformSource,
} from "#frontend/webgl/shaders/ShaderProgram.ts";

/** What an effect's program reads. */
interface EffectParams {
  /** What the effect changes. While pixels are read: where they are. */
  readonly picture: TextureHandle;
  readonly isReadingPixels?: boolean;
  readonly context: ScreenSpaceEffectContext;
}

type EffectSnippet = Snippet<EffectParams, never>;

export interface Effect {
  readonly program: ShaderProgram<EffectParams, never>;
  /** Whether it shows pixels at other places than where they were. */
  readonly movesPixels: boolean;
  /**
   * When this is undefined, `find` takes the effect as applying.
   */
  readonly shouldApply: ScreenSpaceEffectBuilder["shouldApply"];
}

/** The effects that views can show, by their names. */
export class ScreenSpaceEffects implements IDisposable {
  private readonly context: GlContext;
  private readonly effects = new Map<string, Effect>();

  constructor(context: GlContext) {
    this.context = context;
  }

  createBuilder(params: ScreenSpaceEffectParams): ScreenSpaceEffectBuilder {
    // This record is shared by the closures below: `addUniform` fills it and `finish` hands it to
    // the snippets, so uniforms are to be added first.
    const uniforms: Record<string, UniformSource<EffectParams>> = {
      u_diffuse: ["sampler2D", (uniform, { picture }) => uniform.setTexture(picture)],
      u_readingPixels: ["bool", (uniform, { isReadingPixels }) => uniform.setInt(isReadingPixels ? 1 : 0)],
    };
    const finish = (shouldApply: Effect["shouldApply"]) => {
      // Finishing an effect under a name that is already taken replaces the old one, whose program
      // has to be freed here because the map loses it.
      this.effects.get(params.name)?.program.dispose();
      const snippets = createSnippets(params, uniforms);
      const program = new ShaderProgram(this.context, params.name, snippets);
      // By default an effect reads the pixel it writes. A sampling function of its own may read
      // elsewhere, so its mere presence counts as moving pixels.
      const movesPixels = params.source.sampleSourcePixel !== undefined;
      this.effects.set(params.name, { program, movesPixels, shouldApply });
    };
    return {
      addUniform(uniform) {
        uniforms[uniform.name] = [uniform.type, (setter, { context }) => setValue(setter, uniform, context)];
      },
      finish() {
        // Calls the closure above, not itself. `this` is the builder, on which the caller may have
        // set `shouldApply`, so it must be called as a method of the builder.
        finish(this.shouldApply);
      },
    };
  }

  /** Returns those of the effects that are known and apply, in their order. */
  find(names: readonly string[], context: ScreenSpaceEffectContext): Effect[] {
    // Unknown names vanish through the empty array, and a name given twice yields its effect
    // twice.
    return names
      .flatMap((name) => this.effects.get(name) ?? [])
      .filter((effect) => effect.shouldApply?.(context) ?? true);
  }

  dispose(): void {
    for (const { program } of this.effects.values()) program.dispose();
    this.effects.clear();
  }
}

function setValue(setter: Uniform, { type, getValue }: EffectUniform, context: ScreenSpaceEffectContext): void {
  const value = getValue(context);
  // Brings a single value or an array into one form: `true` becomes x = 1, and [0.5, 0.25] becomes
  // x = 0.5 and y = 0.25. Components not given are 0.
  const [x, y = 0, z = 0, w = 0] = [value].flat().map(Number);
  if (type === "bool" || type === "int") setter.setInt(x);
  else if (type === "float") setter.setFloat(x);
  else if (type === "vec2") setter.set2(x, y);
  else if (type === "vec3") setter.set3(x, y, z);
  else setter.set4(x, y, z, w);
}

/** The effect's own sources are snippets of their own, so that messages of the compiler name their lines. */
function createSnippets(
  { textureCoordFromPosition, source }: ScreenSpaceEffectParams,
  frameUniforms: EffectSnippet["frameUniforms"],
): EffectSnippet[] {
  // Maps clip space to texture space: (-1, -1) becomes (0, 0) and (1, 1) stays (1, 1). There is no
  // division by w, which `main` sets to 1.
  const coordinates = "vec2 textureCoordFromPosition(vec4 position) { return position.xy * 0.5 + 0.5; }";
  const samePixel = "vec4 sampleSourcePixel() { return texelFetch(u_diffuse, ivec2(gl_FragCoord.xy), 0); }";
  // GLSL needs functions declared before they are called, so `main` comes last. Its vertices 0, 1
  // and 2 land at (-1, -1), (3, -1) and (-1, 3), one triangle that contains the whole view. While
  // pixels are read, the fragment shader returns the sampled value unchanged, since `effectMain`
  // would alter the places stored in it.
  return [
    { name: "uniforms", frameUniforms, vertex: textureCoordFromPosition ? coordinates : "" },
    { name: "effect", vertex: source.vertex, fragment: source.fragment },
    { name: "sampleSourcePixel", fragment: source.sampleSourcePixel ?? samePixel },
    {
      name: "main",
      vertex: /* glsl */ `
        void main() {
          vec2 corner = vec2(float((gl_VertexID << 1) & 2), float(gl_VertexID & 2)) * 2.0 - 1.0;
          gl_Position = vec4(corner, 0.5, 1.0);
          effectMain(gl_Position);
        }`,
      fragment: /* glsl */ `
        out vec4 fragColor;
        void main() {
          vec4 source = sampleSourcePixel();
          fragColor = u_readingPixels ? source : effectMain(source);
        }`,
    },
  ];
}
