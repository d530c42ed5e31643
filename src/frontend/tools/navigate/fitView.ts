/*
 * Works out the box to be shown and moves the view to it, either by a flight over the globe or by
 * fitting the view's volume directly. The flight needs a spatial view, a wish for animation and a
 * center that can be expressed as a place on the globe; everything else takes the direct way.
 */
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { ViewChangeOptions } from "#frontend/viewport/ViewChangeOptions.ts";
import { rangeToCartographicArea } from "#frontend/viewport/viewGlobalLocation.ts";
import { ClipUtilities } from "#geometry/clip/ClipUtilities.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";

/** Returns the box around what a view shows, cut off where the view cuts. */
export function computeFitRange(viewport: ScreenViewport): Range3d {
  const range = viewport.view.computeFitRange();
  const clip = viewport.viewFlags.clipVolume ? viewport.view.getViewClip() : undefined;
  const clipped = clip instanceof ClipVector && ClipUtilities.rangeOfClipperIntersectionWithRange(clip, range);
  // If the clip leaves nothing of the range, the whole range is used, since a null box can't be
  // fitted.
  return clipped && !clipped.isNull ? clipped : range;
}

/** Shows all that there is. A view of the globe flies there. */
export function fitViewWithGlobeAnimation(
  viewport: ScreenViewport,
  animateFrustumChange: boolean,
  options?: ViewChangeOptions,
): void {
  const range = computeFitRange(viewport);
  const { view } = viewport;
  viewport.viewCmdTargetCenter = undefined;
  if (animateFrustumChange && view.isSpatialView() && (viewport.viewingGlobe || !view.getIsViewingProject())) {
    const center = view.rootToCartographic(range.center);
    if (center) {
      const area = rangeToCartographicArea(view, range);
      // The flight isn't awaited, and it doesn't use the options.
      viewport.animateFlyoverToGlobalLocation({ center, area }).catch(UnexpectedErrors.handle);
      return;
    }
  }
  // A margin in the options replaces the viewport's own, because they are spread after it.
  view.lookAtVolume(range, viewport.viewRect.aspect, { marginPercent: viewport.fitMargin, ...options });
  viewport.synchWithView({ ...options, animateFrustumChange });
}
