/*
 * Defines three effects that work on the finished picture of a view, each with a second tool that
 * sets its values. A config tool stores the values in state shared within the module and then
 * refreshes the viewports that use the effect. The effect reads that state through its callbacks
 * instead of copying it, so the two tools may be run in either order. A config run replaces all
 * values of its effect: what isn't told goes back to its default.
 */
import { AddEffectTool, refreshViewportsForEffect } from "#features/developer/keyin/AddEffectTool.ts";
import { parseArgs } from "#features/developer/keyin/arguments.ts";
import type { ScreenSpaceEffectBuilder } from "#frontend/render/ScreenSpaceEffectBuilder.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";

/**
 * Hands the place in the picture on to the sampling code, which declares the same `v_place`. It
 * goes with `textureCoordFromPosition = true` in the effects that use it.
 */
const vertex = "out vec2 v_place; void effectMain(vec4 position) { v_place = textureCoordFromPosition(position); }";
/**
 * For an effect that changes where a pixel is read from, not its colour.
 */
const sameColor = "vec4 effectMain(vec4 sourcePixel) { return sourcePixel; }";

/**
 * Changed in place, so that the callbacks of an effect that is already on see the new values.
 */
const flip = { effectName: "flip", horizontal: false, vertical: false, color: false };

/** Mirrors the view or inverts its colours, as `FlipImageConfig` says. */
export class FlipImageEffect extends AddEffectTool {
  static override readonly toolId = "FlipImageEffect";
  protected override readonly effectName = flip.effectName;
  protected override readonly textureCoordFromPosition = true;
  /**
   * Colours are subtracted from alpha, not from 1, so that no part exceeds alpha: with an alpha of
   * 0.5, 0.2 becomes 0.3. `mix` works on each axis by itself: where `u_flip` is 1, a place of 0.25
   * is read at 0.75.
   */
  protected override readonly source = {
    vertex,
    fragment: /* glsl */ `
      vec4 effectMain(vec4 sourcePixel) {
        return u_flipColor ? vec4(sourcePixel.a - sourcePixel.rgb, sourcePixel.a) : sourcePixel;
      }`,
    sampleSourcePixel: /* glsl */ `
      in vec2 v_place;
      vec4 sampleSourcePixel() { return texture(u_diffuse, mix(v_place, 1.0 - v_place, u_flip)); }`,
  };

  protected override defineEffect(builder: ScreenSpaceEffectBuilder): void {
    // With nothing to flip the pass would just copy the picture.
    builder.shouldApply = () => flip.horizontal || flip.vertical || flip.color;
    builder.addUniform({
      name: "u_flip",
      type: "vec2",
      // As numbers, 0 or 1, they choose between the two ends of `mix` in the shader.
      getValue: () => [Number(flip.horizontal), Number(flip.vertical)],
    });
    builder.addUniform({ name: "u_flipColor", type: "bool", getValue: () => flip.color });
  }
}

/** horizontal=1, vertical=1 and color=1 say what `FlipImageEffect` flips. */
export class FlipImageConfig extends Tool {
  static override readonly toolId = "FlipImageConfig";
  static override readonly maxArgs = 3;

  override async run(horizontal = false, vertical = false, color = false): Promise<boolean> {
    Object.assign(flip, { horizontal, vertical, color });
    refreshViewportsForEffect(flip.effectName);
    return true;
  }

  override async parseAndRun(...texts: string[]): Promise<boolean> {
    const { getBoolean } = parseArgs(texts);
    // What isn't given falls to the defaults of `run`, so `c=1` alone also ends a mirroring.
    return this.run(getBoolean("h"), getBoolean("v"), getBoolean("c"));
  }
}

const lensEffect = "lensdistortion";

/** Bends the view as a wide lens does, as `LensDistortionConfig` says. The corners stay where they are. */
export class LensDistortionEffect extends AddEffectTool {
  static override readonly toolId = "LensDistortionEffect";
  protected override readonly effectName = lensEffect;
  protected override readonly textureCoordFromPosition = true;
  /**
   * The weights add up to 1, so in a corner, where both squares are 1, the bend is 1 whatever the
   * strength. In the middle it is 1 / (1 + strength): with 0.5 a pixel is read at two thirds of
   * its distance, which makes things there 1.5 times larger.
   */
  protected override readonly source = {
    vertex,
    fragment: sameColor,
    sampleSourcePixel: /* glsl */ `
      in vec2 v_place;
      vec4 sampleSourcePixel() {
        // From the middle of the view, where the corners are at a distance of 1.
        vec2 place = v_place * 2.0 - 1.0;
        vec2 weights = u_shape / (u_shape.x + u_shape.y);
        float bend = (1.0 + u_strength * dot(weights, place * place)) / (1.0 + u_strength);
        return texture(u_diffuse, place * bend * 0.5 + 0.5);
      }`,
  };

  protected override defineEffect(builder: ScreenSpaceEffectBuilder): void {
    // At 0 the bend is 1 everywhere.
    builder.shouldApply = () => LensDistortionConfig.strength !== 0;
    // A picture can't be bent until its corners meet.
    const getValue = () => Math.max(-0.9, LensDistortionConfig.strength);
    // A strength of -1 would make the shader divide by 0; at the limit of -0.9 it divides by 0.1.
    builder.addUniform({ name: "u_strength", type: "float", getValue });
    builder.addUniform({
      name: "u_shape",
      type: "vec2",
      // With a ratio of 0 the squares of the sides make the bend depend on the true distance from
      // the middle, alike in all directions. With 1 the height drops out and just the horizontal
      // place counts. For 200 by 100 and 0.5 this gives 40000 and 5000, thus weights of 8/9 and
      // 1/9.
      getValue: ({ width, height }) => {
        const across = 1 - Math.min(1, Math.max(0, LensDistortionConfig.cylindricalRatio));
        return [width ** 2, across * height ** 2];
      },
    });
  }
}

/** strength=0.5 says how much `LensDistortionEffect` bends, ratio=1 that it does so as a cylinder, and 0 as a sphere. */
export class LensDistortionConfig extends Tool {
  static override readonly toolId = "LensDistortionConfig";
  static override readonly maxArgs = 2;
  static strength = 0.5;
  static cylindricalRatio = 0.5;

  /**
   * The defaults equal the starting values above, so a run without arguments restores them.
   */
  override async run(strength = 0.5, ratio = 0.5): Promise<boolean> {
    LensDistortionConfig.strength = strength;
    LensDistortionConfig.cylindricalRatio = ratio;
    // The values are stored before this, so that what is drawn next uses them.
    refreshViewportsForEffect(lensEffect);
    return true;
  }

  override async parseAndRun(...texts: string[]): Promise<boolean> {
    const { getFloat } = parseArgs(texts);
    return this.run(getFloat("s"), getFloat("r"));
  }
}

const saturationEffect = "Saturation";

/** Makes colours stronger or paler, as `SaturationConfig` says. */
export class SaturationEffect extends AddEffectTool {
  static override readonly toolId = "SaturationEffect";
  protected override readonly effectName = saturationEffect;
  protected override readonly textureCoordFromPosition = false;
  /**
   * The largest part of a colour stays and the others move away from it. With a multiplier of 2,
   * (0.8, 0.6, 0.4) becomes (0.8, 0.4, 0). The factor is limited to high / (high - low), here also
   * 2, at which the smallest part reaches 0, so none becomes negative. For a grey, 1e-5 avoids a
   * division by 0, and the colour stays as it is.
   */
  protected override readonly source = {
    vertex: "void effectMain(vec4 position) {}",
    fragment: /* glsl */ `
      vec4 effectMain(vec4 sourcePixel) {
        vec3 color = sourcePixel.rgb;
        float high = max(color.r, max(color.g, color.b));
        float low = min(color.r, min(color.g, color.b));
        // No colour is stronger than one without any white in it.
        float factor = min(u_multiplier, high / max(high - low, 1e-5));
        return vec4(high - (high - color) * factor, sourcePixel.a);
      }`,
  };

  protected override defineEffect(builder: ScreenSpaceEffectBuilder): void {
    // At 1 the limit in the shader, which is at least 1 for any colour but black, changes nothing,
    // so the pass can be left out.
    builder.shouldApply = () => SaturationConfig.multiplier !== 1;
    // Below 0 the smaller parts would rise above the largest one; 0 already gives a grey.
    const getValue = () => Math.max(0, SaturationConfig.multiplier);
    builder.addUniform({ name: "u_multiplier", type: "float", getValue });
  }
}

/** saturation=2 says how many times stronger `SaturationEffect` makes colours. */
export class SaturationConfig extends Tool {
  static override readonly toolId = "SaturationConfig";
  static override readonly maxArgs = 1;
  static multiplier = 2;

  override async run(multiplier = 2): Promise<boolean> {
    SaturationConfig.multiplier = multiplier;
    refreshViewportsForEffect(saturationEffect);
    return true;
  }

  override async parseAndRun(...texts: string[]): Promise<boolean> {
    return this.run(parseArgs(texts).getFloat("s"));
  }
}
