import { PixelSelector } from "#frontend/render/Pixel.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { MomentData } from "#geometry/frames/MomentData.ts";

/** How far from the point the surface is looked at, in CSS pixels. */
const reach = 8;
/** How many places are read in each direction. */
const stepCount = 4;

/**
 * Returns the normal of the surface that a view shows at a point: that of scans, whose faces nobody knows. Beside an
 * edge, it is that of the side on which the point lies. `undefined` where nothing is to be seen.
 */
export function readSurfaceNormal(viewport: ScreenViewport, point: XYAndZ): Vector3d | undefined {
  const center = viewport.worldToView(point);
  const [x, y] = [Math.floor(center.x), Math.floor(center.y)];
  const around = new ViewRect(x - reach, y - reach, x + reach + 1, y + reach + 1);
  const rect = around.computeOverlap(viewport.viewRect);
  if (!rect || rect.isNull) return undefined;
  let [normal, least]: [Vector3d | undefined, number] = [undefined, Number.POSITIVE_INFINITY];
  viewport.readPixels({
    rect,
    selector: PixelSelector.GeometryAndDistance,
    receiver: (pixels) => {
      if (!pixels) return;
      const read = (right: number, down: number): Point3d | undefined => {
        const [cssX, cssY] = [x + right, y + down];
        if (cssX < rect.left || cssX >= rect.right || cssY < rect.top || cssY >= rect.bottom) return undefined;
        const [pixelX, pixelY] = [viewport.cssPixelsToDevicePixels(cssX), viewport.cssPixelsToDevicePixels(cssY)];
        return viewport.getPixelDataWorldPoint({ pixels, x: pixelX, y: pixelY, preserveModelDisplayTransforms: true });
      };
      const middle = read(0, 0);
      if (!middle) return;
      // The flattest of the four corners around the point has no edge in it.
      for (const [right, down] of [
        [1, 1],
        [-1, 1],
        [-1, -1],
        [1, -1],
      ] as const) {
        const points: Point3d[] = [];
        for (let i = 0; i <= stepCount; i++)
          for (let j = 0; j <= stepCount; j++) {
            const seen = read((right * i * reach) / stepCount, (down * j * reach) / stepCount);
            // With the points opposite, the plane goes through the middle.
            if (seen) points.push(seen, middle.plus(seen.vectorTo(middle)));
          }
        // A few points, as along an outline, don't tell how the surface lies.
        const axes = points.length > (stepCount + 1) ** 2 ? MomentData.pointsToPrincipalAxes(points) : undefined;
        if (!axes) continue;
        const { x: a, y: b, z: c } = axes.radiusOfGyration;
        const thickness = a * a + b * b - c * c;
        if (thickness >= least) continue;
        [normal, least] = [axes.localToWorldMap.matrix.columnZ(), thickness];
      }
    },
  });
  return normal;
}
