import type { RenderPlan } from "./RenderPlan.ts";

/** What an effect may go by when it is drawn. */
export interface ScreenSpaceEffectContext {
  readonly plan: RenderPlan;
  /** In device pixels. */
  readonly width: number;
  readonly height: number;
}

export type EffectUniformType = "bool" | "int" | "float" | "vec2" | "vec3" | "vec4";

/** A value that an effect's shaders read. */
export interface EffectUniform {
  /** Begins with "u_". */
  readonly name: string;
  readonly type: EffectUniformType;
  /** Returns the value for a frame: as many numbers as the type has; true and false for "bool". */
  readonly getValue: (context: ScreenSpaceEffectContext) => number | boolean | readonly number[];
}

/** The GLSL (ES 3.00) of an effect. */
export interface ScreenSpaceEffectSource {
  /** `void effectMain(vec4 position)`: sets the effect's own `out` variables at a corner of the view, from -1 to 1. */
  readonly vertex: string;
  /** `vec4 effectMain(vec4 sourcePixel)`: returns the new colour of a pixel. */
  readonly fragment: string;
  /**
   * For effects that move pixels: `vec4 sampleSourcePixel()`, which returns the colour that comes here. It may read the
   * picture with `texture(u_diffuse, …)`. Without it, the source pixel is the one at the same place.
   */
  readonly sampleSourcePixel?: string;
}

export interface ScreenSpaceEffectParams {
  /** Views show the effect by this name. */
  readonly name: string;
  /** Whether the vertex shader needs `vec2 textureCoordFromPosition(vec4 position)`. */
  readonly textureCoordFromPosition?: boolean;
  readonly source: ScreenSpaceEffectSource;
}

/** Defines an effect that changes the finished picture of a view. */
export interface ScreenSpaceEffectBuilder {
  /** Whether the effect is drawn in a frame; in all when absent. */
  shouldApply?: (context: ScreenSpaceEffectContext) => boolean;
  addUniform(uniform: EffectUniform): void;
  /** Makes the effect known under its name, in place of an earlier one. */
  finish(): void;
}
