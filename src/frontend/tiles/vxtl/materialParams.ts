/*
 * Turns the material properties of a tile into the arguments from which the render system creates
 * a material. Colours are converted directly, while pictures are looked up among textures that
 * must have been loaded before. Their size and angle become a matrix from the surface to the
 * picture.
 */
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import {
  type ConstantLodParams,
  TextureMapping,
  TextureMappingMode,
  TextureMappingParams,
  Trans2x3,
} from "#common/render/TextureMapping.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { VxtlConstantLodProps, VxtlMaterialProps, VxtlPictureProps } from "#common/tile/VxtlDocumentProps.ts";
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
  // Zero is a colour as well, so only `undefined` counts as absent.
  const toColor = (color: number | undefined) => (color === undefined ? undefined : ColorDef.fromJSON(color));
  return {
    alpha,
    diffuse: diffuse && { weight: diffuse.weight, color: toColor(diffuse.color) },
    specular: specular && {
      weight: specular.weight,
      exponent: specular.exponent,
      color: toColor(specular.color),
    },
    textureMapping: toTextureMapping(maps, textures),
  };
}

/** Pictures that could not be loaded are left out. */
function toTextureMapping(
  { Pattern, Normal }: NonNullable<VxtlMaterialProps["Map"]> = {},
  textures: ReadonlyMap<string, RenderTexture>,
): TextureMapping | undefined {
  const texture = Pattern && textures.get(Pattern.TextureId);
  const normalMap = Normal && textures.get(Normal.TextureId);
  // One set of mapping parameters serves both textures. The pattern's are used when it is loaded,
  // even if the normal map has others; those of the normal map count only without the pattern.
  const picture = texture ? Pattern : normalMap && Normal;
  if (!picture) return undefined;
  const normalMapParams = normalMap && { normalMap, greenUp: Normal?.greenUp, scale: Normal?.scale };
  return new TextureMapping(texture, toMappingParams(picture), normalMapParams);
}

/** Returns the transform from metres on the surface to pictures. */
function toMappingParams({ size = [1, 1], angle = 0, weight, constantLod }: VxtlPictureProps): TextureMappingParams {
  // A single number makes a square, as the height defaults to the width. Sizes that aren't
  // positive become 1, since the matrix divides by them: [2, 4] stays, [0] gives 1 by 1.
  const [width, height = width] = size.map((metres) => (metres > 0 ? metres : 1));
  const turn = Angle.createDegrees(angle);
  const [c, s] = [turn.cos(), turn.sin()];
  // The matrix turns first and then divides by the size. With a size of [2, 4] and no angle, the
  // point (2, 4) lands on (1, 1), the far corner of the first repetition. At 90 degrees, (0, 2)
  // gives (1, 0).
  return new TextureMappingParams({
    mapMode: TextureMappingMode.Planar,
    worldMapping: true,
    useConstantLod: constantLod !== undefined,
    constantLodProps: constantLod && constantLodParamPropsFromJson(constantLod),
    textureWeight: weight,
    textureMat2x3: new Trans2x3(c / width, s / width, 0, -s / height, c / height, 0),
  });
}

/** What is absent has the defaults of `TextureMappingParams`. */
export function constantLodParamPropsFromJson({ offset, ...props }: VxtlConstantLodProps): Partial<ConstantLodParams> {
  // Offsets may be shorter than two numbers or missing; each missing part is 0, so that x and y
  // are both there.
  return { ...props, offset: { x: offset?.[0] ?? 0, y: offset?.[1] ?? 0 } };
}
