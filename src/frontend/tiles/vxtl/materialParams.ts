import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { TextureMapping, TextureMappingMode, TextureMappingParams, Trans2x3 } from "#common/render/TextureMapping.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { VxtlMaterialProps, VxtlPictureProps } from "#common/tile/VxtlDocumentProps.ts";
import type { CreateRenderMaterialArgs } from "#frontend/render/RenderSystem.ts";
import { Angle } from "#geometry/foundation/Angle.ts";

/**
 * Returns what the render system makes a material from.
 * @param textures by the ids of their elements
 */
export function toMaterialParams(
  { alpha, diffuse, specular, Map: maps }: VxtlMaterialProps,
  textures: ReadonlyMap<string, RenderTexture>,
): CreateRenderMaterialArgs {
  const toColor = (color: number | undefined) => (color === undefined ? undefined : ColorDef.fromJSON(color));
  const texture = maps?.Pattern && textures.get(maps.Pattern.TextureId);
  return {
    alpha,
    diffuse: diffuse && { weight: diffuse.weight, color: toColor(diffuse.color) },
    specular: specular && {
      weight: specular.weight,
      exponent: specular.exponent,
      color: toColor(specular.color),
    },
    textureMapping: texture && maps?.Pattern && new TextureMapping(texture, toMappingParams(maps.Pattern)),
  };
}

/** From metres on the surface to pictures. */
function toMappingParams({ size = [1, 1], angle = 0, weight }: VxtlPictureProps): TextureMappingParams {
  const [width, height = width] = size.map((metres) => (metres > 0 ? metres : 1));
  const turn = Angle.createDegrees(angle);
  const [c, s] = [turn.cos(), turn.sin()];
  return new TextureMappingParams({
    mapMode: TextureMappingMode.Planar,
    worldMapping: true,
    textureWeight: weight,
    textureMat2x3: new Trans2x3(c / width, s / width, 0, -s / height, c / height, 0),
  });
}
