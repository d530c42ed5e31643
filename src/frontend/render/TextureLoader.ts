import type { ElementProps } from "#common/element/ElementProps.ts";
import { toBase64 } from "#common/ipc/binaryJson.ts";
import type { LoadedTextureProps } from "#common/ipc/IpcAppFunctions.ts";
import { ImageSource, isValidImageSourceFormat } from "#common/render/ImageSource.ts";
import { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { getImageSourceMimeType, imageElementFromBlob, imageElementFromUrl } from "#frontend/services/images.ts";
import type { CreateTextureArgs, RenderSystem } from "./RenderSystem.ts";

/** The picture of a texture element. */
export interface TextureImage {
  readonly image: HTMLImageElement;
  readonly format: ImageSourceFormat;
  /** Whether any of it may be seen through. */
  readonly hasAlpha: boolean;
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
  const images = findPendingImages(varnix);
  const pending = images.get(id) ?? loadTextureImage(id, varnix);
  images.set(id, pending);
  try {
    const loaded = await pending;
    if (!loaded) return undefined;
    const transparency = loaded.hasAlpha ? TextureTransparency.Mixed : TextureTransparency.Opaque;
    return system.createTexture({ ownership: { varnix, key: id }, image: { source: loaded.image, transparency } });
  } finally {
    images.delete(id);
  }
}

/** How long pictures that are loaded ahead wait for the tiles that show them, in milliseconds. */
const aheadTime = 10_000;

/** Loads the pictures of textures that tiles are likely to show soon. */
export function loadImagesAhead(textures: readonly LoadedTextureProps[], varnix: VarnixConnection): void {
  const images = findPendingImages(varnix);
  for (const texture of textures) {
    if (images.has(texture.id)) continue;
    const pending = createTextureImage(texture);
    // Whoever needs it hears why it can't be loaded.
    pending.catch(() => {});
    images.set(texture.id, pending);
    setTimeout(() => {
      if (images.get(texture.id) === pending) images.delete(texture.id);
    }, aheadTime);
  }
}

/** The pictures that are being loaded, by connection and element. */
const pendingImages = new WeakMap<VarnixConnection, Map<Id64String, Promise<TextureImage | undefined>>>();

function findPendingImages(varnix: VarnixConnection): Map<Id64String, Promise<TextureImage | undefined>> {
  const images = pendingImages.get(varnix) ?? new Map<Id64String, Promise<TextureImage | undefined>>();
  pendingImages.set(varnix, images);
  return images;
}

/** Returns the picture of a texture element; `undefined` when there is none. Rejects for data that are no picture. */
export async function loadTextureImage(id: Id64String, varnix: VarnixConnection): Promise<TextureImage | undefined> {
  const element = await readElement(id, varnix);
  return element && createTextureImage(element);
}

async function createTextureImage(element: object): Promise<TextureImage | undefined> {
  const { data, format } = element as { data?: unknown; format?: unknown };
  if (!isValidImageSourceFormat(format)) return undefined;
  const bytes = typeof data === "string" ? Uint8Array.from(atob(data), (text) => text.charCodeAt(0)) : data;
  if (!(bytes instanceof Uint8Array)) return undefined;
  const image = await imageElementFromImageSource(new ImageSource(new Uint8Array(bytes), format));
  return { image, format, hasAlpha: format === ImageSourceFormat.Png ? hasPngAlpha(bytes) : false };
}

/** How many texture elements are read together: all at once might be more than an answer can hold. */
const maxBatch = 16;

interface ElementBatch {
  readonly ids: Set<Id64String>;
  readonly elements: Promise<readonly ElementProps[]>;
}

/** Elements that will be read at the end of the turn. */
const openBatches = new WeakMap<VarnixConnection, ElementBatch>();

/** Reads an element together with others that are asked for in the same turn: a first tile may show a hundred pictures. */
async function readElement(id: Id64String, varnix: VarnixConnection): Promise<ElementProps | undefined> {
  let batch = openBatches.get(varnix);
  if (!batch || batch.ids.size === maxBatch) {
    const ids = new Set<Id64String>();
    const read = () => {
      if (openBatches.get(varnix)?.ids === ids) openBatches.delete(varnix);
      return varnix.elements.getProps(ids);
    };
    batch = { ids, elements: Promise.resolve().then(read) };
    openBatches.set(varnix, batch);
  }
  batch.ids.add(id);
  // Large pictures may only come one by one.
  const elements = await batch.elements.catch(() => varnix.elements.getProps(id));
  return elements.find((element) => element.id === id);
}

/** Returns whether a PNG picture has transparency. Opaque surfaces are drawn faster, and hide what is behind them. */
function hasPngAlpha(bytes: Uint8Array): boolean {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  // Its chunks begin after 8 bytes: length, type, data and a checksum each. The first one tells the type of its colours.
  const colorType = bytes.length > 25 ? bytes[25] : 6;
  if (colorType === 4 || colorType === 6) return true;
  for (let at = 8; at + 8 <= bytes.length; at += 12 + view.getUint32(at)) {
    const type = String.fromCharCode(...bytes.subarray(at + 4, at + 8));
    if (type === "tRNS") return true;
    if (type === "IDAT") return false;
  }
  return false;
}

/** Pictures with more bytes are handed over as blobs. */
const largestInline = 2 ** 20;

/** Decodes a picture. */
export function imageElementFromImageSource({ data, format }: ImageSource): Promise<HTMLImageElement> {
  const type = getImageSourceMimeType(format);
  // The page waits for another process to get the address of a blob: with a hundred pictures, that took a quarter of a second.
  if (typeof data !== "string" && data.length <= largestInline)
    return imageElementFromUrl(`data:${type};base64,${toBase64(data)}`);
  return imageElementFromBlob(new Blob([data], { type }));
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
