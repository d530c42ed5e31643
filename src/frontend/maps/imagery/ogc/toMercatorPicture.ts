import type { ImageSource } from "#common/render/ImageSource.ts";
import type { TileExtent4326 } from "#frontend/maps/imagery/tileExtents.ts";
import { decodePicture, largestMapTile } from "#frontend/services/decodePicture.ts";
import { Angle } from "#geometry/foundation/Angle.ts";

/**
 * Moves the rows of a picture that is linear in latitude to where a tile of the web-mercator map has them. The picture
 * stays as it is where no row is off by half a pixel.
 */
export async function toMercatorPicture(
  source: ImageSource,
  { latitudeTop, latitudeBottom }: TileExtent4326,
): Promise<ImageSource | ImageBitmap> {
  if (typeof source.data === "string") return source;
  const top = toMercatorAngle(latitudeTop);
  const bottom = toMercatorAngle(latitudeBottom);
  /** From the part of the tile above a row to that of the picture. */
  const toSource = (y: number) => (latitudeTop - toLatitude(top + (bottom - top) * y)) / (latitudeTop - latitudeBottom);
  const bitmap = await decodePicture(source.data, undefined, largestMapTile);
  const { width, height } = bitmap;
  const canvas = new OffscreenCanvas(width, height);
  // Drawn by the processor: for so few pixels that is faster than a graphics card, and far faster than none.
  const context = canvas.getContext("2d", { willReadFrequently: true });
  // The middle row moves farthest.
  if (!context || Math.abs(toSource(0.5) - 0.5) * height < 0.5) return bitmap;
  for (let row = 0; row < height; row++) {
    const sourceRow = Math.min(Math.floor(toSource((row + 0.5) / height) * height), height - 1);
    context.drawImage(bitmap, 0, sourceRow, width, 1, 0, row, width, 1);
  }
  bitmap.close();
  return canvas.transferToImageBitmap();
}

function toMercatorAngle(latitude: number): number {
  return Math.log(Math.tan(Math.PI / 4 + (latitude * Angle.radiansPerDegree) / 2));
}

function toLatitude(angle: number): number {
  return (2 * Math.atan(Math.exp(angle)) - Math.PI / 2) / Angle.radiansPerDegree;
}
