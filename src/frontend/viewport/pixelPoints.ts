import type { PixelBuffer } from "#frontend/render/Pixel.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Viewport } from "./Viewport.ts";

export interface PixelWorldPointArgs {
  readonly pixels: PixelBuffer;
  /** In device pixels. */
  readonly x: number;
  readonly y: number;
  readonly out?: Point3d;
  /** Where the pixel's model is shown, rather than where it is. */
  readonly preserveModelDisplayTransforms?: boolean;
}

/** Returns where the geometry lies that a device pixel shows, in the unit cube of the view; `undefined` without any. */
export function getPixelDataNpcPoint(
  viewport: Viewport,
  pixels: PixelBuffer,
  x: number,
  y: number,
  out?: Point3d,
): Point3d | undefined {
  const distance = pixels.getPixel(x, y).distanceFraction;
  if (distance <= 0) return undefined;
  const { viewRect, target } = viewport;
  const left = target.cssPixelsToDevicePixels(viewRect.left);
  const top = target.cssPixelsToDevicePixels(viewRect.top);
  const width = target.cssPixelsToDevicePixels(viewRect.right) - left;
  const height = target.cssPixelsToDevicePixels(viewRect.bottom) - top;
  const fraction = viewport.frustFraction;
  // A camera's cube is denser towards the front.
  const z = fraction < 1 ? (distance * fraction) / (1 + distance * (fraction - 1)) : distance;
  return Point3d.create((x + 0.5 - left) / width, 1 - (y + 0.5 - top) / height, z, out);
}

/** Returns where in its model the geometry lies that a device pixel shows; `undefined` without any. */
export function getPixelDataWorldPoint(viewport: Viewport, args: PixelWorldPointArgs): Point3d | undefined {
  const { pixels, x, y, out, preserveModelDisplayTransforms } = args;
  const point = getPixelDataNpcPoint(viewport, pixels, x, y, out);
  if (!point) return undefined;
  viewport.npcToWorld(point, point);
  const { modelId, feature, viewAttachmentId, inSectionDrawingAttachment } = pixels.getPixel(x, y);
  if (preserveModelDisplayTransforms || modelId === undefined) return point;
  const elementId = feature?.elementId;
  const transform = viewport.view.computeDisplayTransform({
    modelId,
    elementId,
    viewAttachmentId,
    inSectionDrawingAttachment,
  });
  transform?.multiplyInversePoint3d(point, point);
  return point;
}
