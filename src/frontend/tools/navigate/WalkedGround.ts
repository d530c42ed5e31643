import { PixelSelector } from "#frontend/render/Pixel.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";

/** The height of what was seen below the middle of the view, by its horizontal distance from where that was. */
interface Contour {
  readonly reference: Point3d;
  readonly samples: readonly { readonly distance: number; readonly z: number }[];
}

/** After this many metres the ground ahead is looked at again. */
const contourStep = 0.5;
/** How near people come to walls, in metres. */
const bodyRadius = 0.4;
const rowStep = 4;

/**
 * Finds the ground for somebody who walks through a view: what is to be seen ahead now is below the feet a little
 * later. So nothing has to be drawn but the view itself.
 */
export class WalkedGround {
  private last: Contour | undefined;
  private current: Contour | undefined;

  clear(): void {
    this.last = this.current = undefined;
  }

  /** Returns how much higher the eye has to be to stand on the ground; 0 where that isn't known. */
  findRise(viewport: ScreenViewport): number {
    const eye = (viewport.view as CameraViewState).getEyePoint();
    if (!this.current || this.current.reference.distanceXY(eye) > contourStep) {
      this.last = this.current;
      this.current = { reference: eye.clone(), samples: readContour(viewport, eye) };
    }
    const feet = eye.z - ToolSettings.walkEyeHeight;
    const ground = findHeight(this.last, eye) ?? findHeight(this.current, eye);
    if (ground === undefined) return 0;
    const rise = ground - feet;
    // Higher steps are walls or tables.
    return rise <= ToolSettings.walkStepHeight ? rise : 0;
  }

  /** Whether there is something in the way, so many metres ahead. */
  isBlocked(viewport: ScreenViewport, distance: number): boolean {
    const eye = (viewport.view as CameraViewState).getEyePoint();
    const center = viewport.npcToWorld({ x: 0.5, y: 0.5, z: 0.5 });
    const seen = viewport.pickNearestVisibleGeometry(center, 8, true);
    return seen !== undefined && seen.distanceXY(eye) < bodyRadius + distance;
  }
}

function findHeight(contour: Contour | undefined, eye: Point3d): number | undefined {
  if (!contour) return undefined;
  const distance = contour.reference.distanceXY(eye);
  const { samples } = contour;
  const next = samples.findIndex((sample) => sample.distance >= distance);
  // What lies before the first sample was below the view.
  return next > 0 ? samples[next - 1].z : undefined;
}

function readContour(viewport: ScreenViewport, eye: Point3d): Contour["samples"] {
  const { width, height } = viewport.viewRect;
  const middle = Math.floor(0.5 * width);
  const rect = new ViewRect(middle, Math.floor(0.5 * height), middle + 1, height);
  const samples: { distance: number; z: number }[] = [];
  viewport.readPixels({
    rect,
    selector: PixelSelector.All,
    receiver: (pixels) => {
      if (!pixels) return;
      const x = viewport.cssPixelsToDevicePixels(middle);
      const point = Point3d.createZero();
      for (let row = height - 1; row >= rect.top; row -= rowStep) {
        const y = viewport.cssPixelsToDevicePixels(row);
        if (!viewport.getPixelDataWorldPoint({ pixels, x, y, out: point, preserveModelDisplayTransforms: true }))
          continue;
        const distance = point.distanceXY(eye);
        // Upright things show many heights at one distance: they aren't the ground.
        if (distance > (samples.at(-1)?.distance ?? 0) + 0.01) samples.push({ distance, z: point.z });
      }
    },
  });
  return samples;
}
