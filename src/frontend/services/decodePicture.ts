import { type PictureSize, readPictureSize } from "./readPictureSize.ts";

/** How large a picture may be, in pixels. It takes half a gigabyte. */
const largestPicture = 2 ** 27;
/** For tiles of maps, which have 256 to 1024 pixels a side. Many are decoded at once. */
export const largestMapTile = 2 ** 24;

/**
 * Decodes a PNG, a JPEG or another picture that the page knows. Rejects for one with more than `maxPixels`, which is larger
 * than any useful texture unless given: plain colours pack gigabytes into some bytes.
 */
export async function decodePicture(
  bytes: Uint8Array<ArrayBuffer>,
  options?: ImageBitmapOptions,
  maxPixels = largestPicture,
): Promise<ImageBitmap> {
  expectDecodable(readPictureSize(bytes), maxPixels);
  return createImageBitmap(new Blob([bytes]), options);
}

/** Throws for a picture that takes too much memory. */
export function expectDecodable({ width, height }: PictureSize, maxPixels = largestPicture): void {
  if (width * height > maxPixels)
    throw new Error(`A picture of ${width} x ${height} pixels is too large; up to ${maxPixels} pixels are decoded`);
}
