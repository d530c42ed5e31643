import { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
import { type ImageBuffer, ImageBufferFormat } from "#common/symbology/ImageBuffer.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { expectDecodable } from "./decodePicture.ts";
import { ViewRect } from "./ViewRect.ts";

const formatsByMimeType = new Map<string, ImageSourceFormat>([
  ["image/jpeg", ImageSourceFormat.Jpeg],
  // Often written, though wrong.
  ["image/jpg", ImageSourceFormat.Jpeg],
  ["image/png", ImageSourceFormat.Png],
  ["image/svg+xml;charset=utf-8", ImageSourceFormat.Svg],
]);

/** `undefined` for types that textures can't be made of. */
export function getImageSourceFormatForMimeType(mimeType: string): ImageSourceFormat | undefined {
  return formatsByMimeType.get(mimeType);
}

export function getImageSourceMimeType(format: ImageSourceFormat): string | undefined {
  for (const [mimeType, known] of formatsByMimeType) if (known === format) return mimeType;
  return undefined;
}

/** Returns the largest rectangle of a form that fits in the middle of another one. */
export function getCenteredViewRect({ width, height }: ViewRect, aspectRatio = 1.4): ViewRect {
  const scale = Math.min(width / aspectRatio, height);
  const [centeredWidth, centeredHeight] = [scale * aspectRatio, scale];
  const [left, top] = [(width - centeredWidth) / 2, (height - centeredHeight) / 2];
  return new ViewRect(left, top, left + centeredWidth, top + centeredHeight);
}

/** Returns a canvas in another size, with bars around it. `barSize` is that of both bars of a direction together. */
export function canvasToResizedCanvasWithBars(
  canvas: HTMLCanvasElement,
  targetSize: XAndY,
  barSize: XAndY = { x: 0, y: 0 },
  barStyle = "#C0C0C0",
): HTMLCanvasElement {
  const [result, context] = createCanvas(targetSize.x + barSize.x, targetSize.y + barSize.y);
  context.fillStyle = barStyle;
  context.fillRect(0, 0, result.width, result.height);
  const center = (size: number) => size / 2 + (size % 2) / 2;
  context.drawImage(canvas, center(barSize.x), center(barSize.y), targetSize.x, targetSize.y);
  return result;
}

/** Draws the pixels of a buffer, all opaque without `preserveAlpha`. `undefined` when the page can't draw so many. */
export function imageBufferToCanvas(buffer: ImageBuffer, preserveAlpha = true): HTMLCanvasElement | undefined {
  const { data, format, width, height } = buffer;
  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = [width, height];
  const context = canvas.getContext("2d");
  if (!context) return undefined;
  const pixels = context.createImageData(width, height);
  const { numBytesPerPixel } = buffer;
  const hasAlpha = preserveAlpha && format !== ImageBufferFormat.Rgb;
  for (let i = 0, from = 0; i < pixels.data.length; i += 4, from += numBytesPerPixel) {
    for (let channel = 0; channel < 3; channel++)
      pixels.data[i + channel] = data[from + Math.min(channel, numBytesPerPixel - 1)];
    pixels.data[i + 3] = hasAlpha ? data[from + numBytesPerPixel - 1] : 255;
  }
  context.putImageData(pixels, 0, 0);
  return canvas;
}

/**
 * Loads an image; rejects for one that is too large for a texture. Unless the check is skipped, its server must allow other
 * pages to read it, as textures need.
 */
export function imageElementFromUrl(url: string, skipCrossOriginCheck = false): Promise<HTMLImageElement> {
  const { promise, resolve, reject } = Promise.withResolvers<HTMLImageElement>();
  const image = new Image();
  if (!skipCrossOriginCheck) image.crossOrigin = "anonymous";
  image.addEventListener("load", () => {
    try {
      // It is decoded only when it is drawn.
      expectDecodable({ width: image.naturalWidth, height: image.naturalHeight });
      resolve(image);
    } catch (error) {
      reject(error);
    }
  });
  image.addEventListener("error", (event) => {
    reject(new Error("Failed to create image from url", { cause: event }));
  });
  image.src = url;
  return promise;
}

/** Loads an image of an encoded picture. */
export async function imageElementFromBlob(blob: Blob): Promise<HTMLImageElement> {
  const url = URL.createObjectURL(blob);
  try {
    return await imageElementFromUrl(url);
  } finally {
    URL.revokeObjectURL(url);
  }
}

/** Returns a canvas as the data URL of the best JPEG below a size in bytes; `undefined` when none is small enough. */
export function getCompressedJpegFromCanvas(
  canvas: HTMLCanvasElement,
  maxBytes = 60_000,
  minCompressionQuality = 0.1,
): string | undefined {
  // In tenths, so that the sum of many small errors doesn't add or leave out a step.
  for (let tenths = 10; tenths / 10 > minCompressionQuality || tenths === 10; tenths--) {
    const url = canvas.toDataURL("image/jpeg", tenths / 10);
    if (url.length * 2 < maxBytes) return url;
  }
  return undefined;
}

function createCanvas(width: number, height: number): [HTMLCanvasElement, CanvasRenderingContext2D] {
  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = [width, height];
  const context = canvas.getContext("2d");
  if (context) return [canvas, context];
  throw new Error(`The page can't draw an image of ${width} x ${height} pixels`);
}
