/*
 * Reads the pixels in a square around a point, cut to the viewport, and searches them for the
 * nearest one that shows geometry. That pixel is then turned into a world point.
 */
import { type PixelBuffer, type PixelReceiver, PixelSelector } from "#frontend/render/Pixel.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { getPixelDataWorldPoint } from "./pixelPoints.ts";
import type { Viewport } from "./Viewport.ts";

/**
 * Finds the visible geometry that is nearest to a point on the screen, within some CSS pixels. Returns where it lies in
 * the world; `undefined` without any.
 */
export function pickNearestVisibleGeometry(
  viewport: Viewport,
  point: XYAndZ,
  radius: number = viewport.pixelsFromInches(0.2),
  excludeNonLocatable = false,
): Point3d | undefined {
  const center = viewport.worldToView(point);
  // Right and bottom are exclusive: a radius of 5 around 100 gives 95 to 106, so 11 columns with
  // 100 in the middle.
  const rect = new ViewRect(center.x - radius, center.y - radius, center.x + radius + 1, center.y + radius + 1);
  const visible = rect.computeOverlap(viewport.viewRect);
  if (!visible || visible.isNull) return undefined;
  let found: Point3d | undefined;
  const receiver: PixelReceiver = (pixels) => {
    found = pixels && findNearestPoint(viewport, pixels, visible, center);
  };
  // The receiver has to run before this call returns, as `found` is returned right after it.
  viewport.readPixels({ rect: visible, selector: PixelSelector.All, receiver, excludeNonLocatable });
  return found;
}

function findNearestPoint(viewport: Viewport, pixels: PixelBuffer, rect: ViewRect, center: XAndY): Point3d | undefined {
  // The buffer is indexed in device pixels, while the rectangle and the centre are in CSS pixels.
  const toDevice = (cssPixels: number) => viewport.target.cssPixelsToDevicePixels(cssPixels);
  const [centerX, centerY] = [toDevice(center.x), toDevice(center.y)];
  let [nearestX, nearestY, nearest] = [0, 0, Infinity];
  for (let y = toDevice(rect.top); y < toDevice(rect.bottom); y++)
    for (let x = toDevice(rect.left); x < toDevice(rect.right); x++) {
      const distance = (x - centerX) ** 2 + (y - centerY) ** 2;
      // A fraction of 0 or less means no geometry. Among equally near pixels the first one read
      // wins.
      if (distance >= nearest || pixels.getPixel(x, y).distanceFraction <= 0) continue;
      [nearestX, nearestY, nearest] = [x, y, distance];
    }
  if (nearest === Infinity) return undefined;
  // Keeps the point where the geometry is shown, not where its model holds it.
  return getPixelDataWorldPoint(viewport, { pixels, x: nearestX, y: nearestY, preserveModelDisplayTransforms: true });
}
