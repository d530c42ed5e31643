import { ImageSource, isValidImageSourceFormat } from "#common/render/ImageSource.ts";
import { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { getImageSourceMimeType, imageElementFromUrl } from "#frontend/services/images.ts";
import type { CreateTextureArgs, RenderSystem } from "./RenderSystem.ts";

/** The picture of a texture element. */
export interface TextureImage {
  readonly image: HTMLImageElement;
  readonly format: ImageSourceFormat;
}

/** Returns the texture of a texture element, which the connection keeps; `undefined` when the element has no picture. */
export async function loadTexture(
  system: RenderSystem,
  id: Id64String,
  varnix: VarnixConnection,
): Promise<RenderTexture | undefined> {
  const known = system.findTexture(id, varnix);
  if (known) return known;
  // Many tiles may ask for a texture at once.
  const images = pendingImages.get(varnix) ?? new Map<Id64String, Promise<TextureImage | undefined>>();
  pendingImages.set(varnix, images);
  const pending = images.get(id) ?? loadTextureImage(id, varnix);
  images.set(id, pending);
  try {
    const loaded = await pending;
    if (!loaded) return undefined;
    const isMixed = loaded.format === ImageSourceFormat.Png;
    const transparency = isMixed ? TextureTransparency.Mixed : TextureTransparency.Opaque;
    return system.createTexture({ ownership: { varnix, key: id }, image: { source: loaded.image, transparency } });
  } finally {
    images.delete(id);
  }
}

/** The pictures that are being loaded, by connection and element. */
const pendingImages = new WeakMap<VarnixConnection, Map<Id64String, Promise<TextureImage | undefined>>>();

/** Returns the picture of a texture element; `undefined` when there is none. Rejects for data that are no picture. */
export async function loadTextureImage(id: Id64String, varnix: VarnixConnection): Promise<TextureImage | undefined> {
  const elements = await varnix.elements.getProps(id);
  if (elements.length !== 1) return undefined;
  const { data, format } = elements[0] as { data?: unknown; format?: unknown };
  if (typeof data !== "string" || !isValidImageSourceFormat(format)) return undefined;
  const bytes = Uint8Array.from(atob(data), (character) => character.charCodeAt(0));
  return { image: await imageElementFromImageSource(new ImageSource(bytes, format)), format };
}

/** Decodes a picture. */
export async function imageElementFromImageSource({ data, format }: ImageSource): Promise<HTMLImageElement> {
  const url = URL.createObjectURL(new Blob([data], { type: getImageSourceMimeType(format) }));
  try {
    return await imageElementFromUrl(url);
  } finally {
    URL.revokeObjectURL(url);
  }
}

/** Makes a texture of an encoded picture; `undefined` when that fails in any way. A JPEG picture is always opaque. */
export async function createTextureFromSource(
  system: RenderSystem,
  args: Omit<CreateTextureArgs, "image"> & {
    readonly source: ImageSource;
    readonly transparency?: TextureTransparency;
  },
): Promise<RenderTexture | undefined> {
  const { type, ownership, source } = args;
  const isOpaque = source.format === ImageSourceFormat.Jpeg;
  const transparency = isOpaque ? TextureTransparency.Opaque : (args.transparency ?? TextureTransparency.Mixed);
  try {
    const image = await imageElementFromImageSource(source);
    return system.createTexture({ type, ownership, image: { source: image, transparency } });
  } catch {
    return undefined;
  }
}
