/** In pixels. It takes half a gigabyte. */
const largestPicture = 2 ** 27;

/**
 * Decodes a PNG, a JPEG or another picture that the page knows. Rejects for one that is larger than any useful texture:
 * plain colours pack gigabytes into some kilobytes.
 */
export async function decodePicture(
  bytes: Uint8Array<ArrayBuffer>,
  options?: ImageBitmapOptions,
): Promise<ImageBitmap> {
  const { width, height } = readPictureSize(bytes) ?? { width: 0, height: 0 };
  if (width * height > largestPicture)
    throw new Error(
      `A picture of ${width} x ${height} pixels is too large; up to ${largestPicture} pixels are decoded`,
    );
  return createImageBitmap(new Blob([bytes]), options);
}

/** Returns what the header of a PNG or JPEG says; `undefined` for anything else. */
export function readPictureSize(bytes: Uint8Array): { readonly width: number; readonly height: number } | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  if (bytes.length >= 24 && view.getUint32(0) === 0x89504e47)
    return { width: view.getUint32(16), height: view.getUint32(20) };
  if (bytes.length < 4 || view.getUint16(0) !== 0xffd8) return undefined;
  // Segments of any number and length come before the frame. Decoders skip what lies between them.
  for (let at = bytes.indexOf(0xff, 2); at >= 0 && at + 9 <= bytes.length; at = bytes.indexOf(0xff, at)) {
    const marker = bytes[at + 1];
    if (isFrameMarker(marker)) return { width: view.getUint16(at + 7), height: view.getUint16(at + 5) };
    if (marker === 0xff) at++;
    else at += 2 + (hasLength(marker) ? view.getUint16(at + 2) : 0);
  }
  return undefined;
}

/** C4, C8 and CC are tables and an extension. */
function isFrameMarker(marker: number): boolean {
  return marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc;
}

function hasLength(marker: number): boolean {
  return marker > 0x01 && !(marker >= 0xd0 && marker <= 0xd9);
}
