import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { VxtlMaterialProps } from "#common/tile/VxtlDocumentProps.ts";
import type { CreateRenderMaterialArgs } from "#frontend/render/RenderSystem.ts";

/** Returns what the render system makes a material from. */
export function toMaterialParams({ alpha, diffuse, specular }: VxtlMaterialProps): CreateRenderMaterialArgs {
  const toColor = (color: number | undefined) => (color === undefined ? undefined : ColorDef.fromJSON(color));
  return {
    alpha,
    diffuse: diffuse && { weight: diffuse.weight, color: toColor(diffuse.color) },
    specular: specular && {
      weight: specular.weight,
      exponent: specular.exponent,
      color: toColor(specular.color),
    },
  };
}
