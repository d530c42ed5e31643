import { decodePicture } from "#frontend/services/decodePicture.ts";
import { imageElementFromBlob } from "#frontend/services/images.ts";
import { MeshoptDecompressor } from "#frontend/tiles/vxtl/MeshoptDecompressor.ts";
import type { Bytes } from "#frontend/tiles/vxtl/VxtlDocument.ts";
import {
  type Gltf,
  type GltfBuffer,
  type GltfBufferViewProps,
  type GltfDictionary,
  type GltfId,
  type GltfImage,
  getGltfIds,
  getGltfObject,
} from "./gltfSchema.ts";

export type FetchFile = (url: URL) => Promise<Response>;

/**
 * Fetches the buffers of a document, then decodes its images, all of a kind at once. What fails stays unresolved.
 * `shouldAbort` is asked between the steps.
 */
export async function resolveGltfResources(
  glTF: Gltf,
  baseUrl: URL | undefined,
  shouldAbort: () => boolean,
  fetchFile: FetchFile = fetch,
): Promise<void> {
  // Data in the document itself have addresses too.
  const fetchAny: FetchFile = (url) => (/^https?:$/.test(url.protocol) ? fetchFile(url) : fetch(url));
  await Promise.all(getAll(glTF.buffers).map((buffer) => resolveBuffer(buffer, baseUrl, shouldAbort, fetchAny)));
  if (shouldAbort()) return;
  await unpackBufferViews(glTF);
  await Promise.all(getAll(glTF.images).map((image) => resolveImage(glTF, image, baseUrl, fetchAny)));
}

function getAll<T>(objects: GltfDictionary<T> | undefined): T[] {
  return getGltfIds(objects)
    .map((id) => getGltfObject(objects, id))
    .filter((object) => object !== undefined);
}

async function resolveBuffer(
  buffer: GltfBuffer,
  baseUrl: URL | undefined,
  shouldAbort: () => boolean,
  fetchFile: FetchFile,
): Promise<void> {
  const url = buffer.resolvedBuffer ? undefined : resolveUrl(buffer.uri, baseUrl);
  if (!url) return;
  try {
    const response = await fetchFile(url);
    if (!response.ok || shouldAbort()) return;
    const data = await response.arrayBuffer();
    if (!shouldAbort()) buffer.resolvedBuffer = new Uint8Array(data);
  } catch {
    // Whatever needs the buffer is left out.
  }
}

async function unpackBufferViews(glTF: Gltf): Promise<void> {
  const compressed = getAll(glTF.bufferViews).filter((view) => view.extensions?.EXT_meshopt_compression);
  if (compressed.length === 0) return;
  const decompressor = await MeshoptDecompressor.load();
  for (const view of compressed) {
    const extension = view.extensions?.EXT_meshopt_compression;
    const bytes = extension && findBytes(glTF, extension);
    if (!bytes) continue;
    const { count, byteStride, mode, filter } = extension;
    try {
      view.resolvedData = decompressor?.decodeBufferView(count, byteStride, bytes, mode, filter);
    } catch {
      // Whatever needs the buffer view is left out.
    }
  }
}

const imageTypes = new Set(["image/jpeg", "image/jpg", "image/png", "image/webp", "image/svg+xml;charset=utf-8"]);

async function resolveImage(
  glTF: Gltf,
  image: GltfImage,
  baseUrl: URL | undefined,
  fetchFile: FetchFile,
): Promise<void> {
  if (image.resolvedImage) return;
  const { bufferView, mimeType: type } = { ...image, ...image.extensions?.KHR_binary_glTF };
  try {
    if (bufferView !== undefined) {
      const bytes = findBufferView(glTF, bufferView)?.data;
      if (!bytes || !type || !imageTypes.has(type)) return;
      image.resolvedImage = await decodeImage(bytes, type);
      return;
    }
    const url = resolveUrl(image.uri, baseUrl);
    const response = url && (await fetchFile(url));
    if (!response?.ok) return;
    const contentType = response.headers.get("content-type")?.toLowerCase() ?? "";
    image.resolvedImage = await decodeImage(new Uint8Array(await response.arrayBuffer()), contentType);
  } catch {
    // The surface is drawn without its texture.
  }
}

async function decodeImage(bytes: Bytes, type: string): Promise<ImageBitmap | HTMLImageElement> {
  if (!type.startsWith("image/svg")) return decodePicture(bytes, { premultiplyAlpha: "premultiply" });
  // Only elements can show these.
  return imageElementFromBlob(new Blob([bytes], { type }));
}

/**
 * Returns the address of a resource. One that is given relative to `baseUrl` gets its query, in which tilesets have their
 * access keys; one on another host never does.
 */
export function resolveUrl(uri: string | undefined, baseUrl: URL | undefined): URL | undefined {
  if (uri === undefined || !URL.canParse(uri, baseUrl)) return undefined;
  const url = new URL(uri, baseUrl);
  if (baseUrl && !URL.canParse(uri) && url.origin === baseUrl.origin && url.search === "") url.search = baseUrl.search;
  return url;
}

/** Returns the bytes of a buffer view; `undefined` if they are missing. */
export function findBufferView(
  glTF: Gltf,
  id: GltfId | undefined,
): { readonly data: Bytes; readonly view: GltfBufferViewProps } | undefined {
  const view = getGltfObject(glTF.bufferViews, id);
  const data = view && (view.resolvedData ?? findBytes(glTF, view));
  return data && { data, view };
}

function findBytes(
  glTF: Gltf,
  { buffer: id, byteOffset = 0, byteLength = 0 }: Pick<GltfBufferViewProps, "buffer" | "byteOffset" | "byteLength">,
): Bytes | undefined {
  const buffer = getGltfObject(glTF.buffers, id)?.resolvedBuffer;
  const isSound = buffer && byteLength > 0 && byteOffset >= 0 && byteOffset + byteLength <= buffer.length;
  return isSound ? buffer.subarray(byteOffset, byteOffset + byteLength) : undefined;
}
