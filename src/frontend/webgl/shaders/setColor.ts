import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { Uniform } from "./ShaderProgram.ts";

/** Sets a `vec4` to a colour with its alpha, not premultiplied. */
export function setColor(uniform: Uniform, color: ColorDef): void {
  const { r, g, b, t } = color.colors;
  uniform.set4(r / 255, g / 255, b / 255, 1 - t / 255);
}
