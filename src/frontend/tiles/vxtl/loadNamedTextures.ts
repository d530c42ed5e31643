/*
 * Gathers the textures that the materials of a tile refer to, from three origins: elements of the
 * model, pictures embedded in the tile and gradients. Elements and pictures load side by side,
 * then gradients are added to the same map. A failure anywhere becomes `undefined` and costs the
 * tile just that one texture.
 */
import { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { GradientSymb, type GradientSymbProps } from "#common/symbology/Gradient.ts";
import { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
import type { VxtlNamedTextureProps } from "#common/tile/VxtlDocumentProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { decodePicture } from "#frontend/services/decodePicture.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { VxtlGraphicsOptions } from "./decodeVxtlGraphics.ts";
import { VxtlBuffers } from "./VxtlBuffers.ts";

/** Returns the textures of a tile by their names, without those that can't be loaded. The connection keeps them. */
export async function loadNamedTextures(options: VxtlGraphicsOptions): Promise<Map<string, RenderTexture>> {
  const { json } = options.document;
  const entries = Object.entries(json.namedTextures ?? {});
  const materials = Object.values(json.materials ?? {});
  // An absent mapping becomes an empty list that vanishes on flattening: a material with a mapping
  // and two pictures gives three sources, one with neither gives none.
  const sources = materials.flatMap(({ textureMapping, pictures = [] }) => [textureMapping ?? [], pictures].flat());
  // A source that is neither a gradient nor embedded in the tile has the id of an element as its
  // name. The others leave `undefined` here, which is filtered out after loading.
  const ids = [
    ...materials.flatMap(({ material }) => [material?.Map?.Pattern?.TextureId, material?.Map?.Normal?.TextureId]),
    ...sources.map(({ name, gradient }) => (gradient || json.namedTextures?.[name] ? undefined : name)),
  ];
  const { system, varnix } = options;
  // The set makes one request per element, however many materials share it. An embedded picture is
  // decoded only if the system doesn't have it by its name yet. As embedded ones come last, they
  // win over an element of the same name in the map.
  const loaded = await Promise.all([
    ...Array.from(new Set(ids), async (id) => [id ?? "", id && (await loadTextureOfElement(id, options))] as const),
    ...entries.map(
      async ([name, props]) =>
        [name, system.findTexture(name, varnix) ?? (await loadTexture(name, props, options))] as const,
    ),
  ]);
  const textures = new Map(loaded.filter((entry): entry is [string, RenderTexture] => typeof entry[1] === "object"));
  // Gradients are set last, so they replace a loaded texture of the same name.
  for (const { name, gradient } of sources) {
    const texture = gradient && createGradientTexture(gradient, options);
    if (texture) textures.set(name, texture);
  }
  return textures;
}

function createGradientTexture(
  gradient: GradientSymbProps,
  { system, varnix }: VxtlGraphicsOptions,
): RenderTexture | undefined {
  // The try covers both reading the gradient and making its texture.
  try {
    return system.getGradientTexture(GradientSymb.fromJSON(gradient), varnix);
  } catch (error) {
    Logger.logWarning(FrontendLoggerCategory.Render, `A gradient can't be read: ${error}`);
    return undefined;
  }
}

/** Many tiles show the same pictures, so these come with the model. `undefined` when one can't be had. */
async function loadTextureOfElement(
  id: Id64String,
  { system, varnix }: VxtlGraphicsOptions,
): Promise<RenderTexture | undefined> {
  try {
    return await system.loadTexture(id, varnix);
  } catch (error) {
    Logger.logWarning(FrontendLoggerCategory.Render, `The texture ${id} can't be loaded: ${error}`);
    return undefined;
  }
}

async function loadTexture(
  name: string,
  props: VxtlNamedTextureProps,
  { document, system, varnix }: VxtlGraphicsOptions,
): Promise<RenderTexture | undefined> {
  const bytes = new VxtlBuffers(document.binaryData, document.json.bufferViews).find(props.bufferView);
  if (!bytes) return undefined;
  const isJpeg = props.format === ImageSourceFormat.Jpeg;
  try {
    const source = await decodePicture(bytes, { premultiplyAlpha: "premultiply" });
    // JPEG has no alpha channel, so it is opaque whatever the properties say. Other formats count
    // as mixed unless the tile tells more.
    const transparency = isJpeg ? TextureTransparency.Opaque : (props.transparency ?? TextureTransparency.Mixed);
    // The name is the key that `findTexture` looks for when a later tile has the same picture.
    return system.createTexture({ ownership: { varnix, key: name }, image: { source, transparency } });
  } catch {
    return undefined;
  }
}
