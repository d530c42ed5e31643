import { encodePng, isPng } from "./png.ts";

/** The pixel rows of a BMP image in an ICO file, the top row first, without header and colours. */
export function processBmpInIco(bmpBuffer: Buffer, width: number, height: number): Buffer {
  const headerSize = bmpBuffer.readUInt32LE(0);
  const bitsPerPixel = bmpBuffer.readUInt16LE(14);
  const colorsUsed = bmpBuffer.readUInt32LE(32);
  const colorTableSize = bitsPerPixel <= 8 ? (colorsUsed || 2 ** bitsPerPixel) * 4 : 0;
  const pixels = bmpBuffer.subarray(headerSize + colorTableSize);
  const stride = Math.ceil((width * bitsPerPixel) / 8 / 4) * 4;
  const rows = Buffer.alloc(pixels.length);
  for (let y = 0; y < height; y++) pixels.copy(rows, (height - 1 - y) * stride, y * stride, (y + 1) * stride);
  return rows;
}

/** The largest image of an ICO file, as a PNG file; `undefined` when it has none in full colour. */
export function getIcoNativeImage(ico: Buffer): Buffer | undefined {
  const images = Array.from({ length: ico.readUInt16LE(4) }, (_, index) => {
    const entry = 6 + index * 16;
    const start = ico.readUInt32LE(entry + 12);
    // The format writes 256 as 0.
    const [width, height] = [ico[entry] || 256, ico[entry + 1] || 256];
    return { width, height, image: ico.subarray(start, start + ico.readUInt32LE(entry + 8)) };
  });
  images.sort((a, b) => b.width - a.width);
  for (const { width, height, image } of images) {
    if (isPng(image)) return image;
    if (image.readUInt16LE(14) === 32)
      return encodePng(swapColors(processBmpInIco(image, width, height)), width, height);
  }
  return undefined;
}

/** Swaps blue, green, red to red, green, blue. */
function swapColors(rows: Buffer): Buffer {
  for (let i = 0; i + 3 < rows.length; i += 4) [rows[i], rows[i + 2]] = [rows[i + 2], rows[i]];
  return rows;
}
