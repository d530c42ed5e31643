import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/** Between a label and what it keeps clear of, in pixels. */
const gap = 6;
/** How long the places of toolbars count, in milliseconds: views draw their labels with each frame. */
const lifetime = 500;

interface Covers {
  readonly time: number;
  readonly rects: readonly ViewRect[];
}
const coversOfViews = new WeakMap<ScreenViewport, Covers>();

/** Returns the shortest way that brings a box of a view out from under the toolbars which lie over the view. */
export function findWayOut(viewport: ScreenViewport, box: ViewRect): XAndY {
  const covers = getCovers(viewport);
  const cover = covers.find((other) => other.overlaps(box));
  if (!cover) return { x: 0, y: 0 };
  const ways = [
    { x: cover.right - box.left + gap, y: 0 },
    { x: cover.left - box.right - gap, y: 0 },
    { x: 0, y: cover.bottom - box.top + gap },
    { x: 0, y: cover.top - box.bottom - gap },
  ].sort((first, second) => Math.abs(first.x + first.y) - Math.abs(second.x + second.y));
  const isFree = ({ x, y }: XAndY) => {
    const moved = new ViewRect(box.left + x, box.top + y, box.right + x, box.bottom + y);
    return viewport.viewRect.isContained(moved) && !covers.some((other) => other.overlaps(moved));
  };
  return ways.find(isFree) ?? { x: 0, y: 0 };
}

function getCovers(viewport: ScreenViewport): readonly ViewRect[] {
  const now = performance.now();
  const known = coversOfViews.get(viewport);
  if (known && now - known.time < lifetime) return known.rects;
  const { canvas } = viewport;
  const { left, top } = canvas.getBoundingClientRect();
  const rects = Array.from(canvas.ownerDocument.querySelectorAll("[role=toolbar]"), (toolbar) => {
    const rect = toolbar.getBoundingClientRect();
    return new ViewRect(rect.left - left, rect.top - top, rect.right - left, rect.bottom - top);
  });
  coversOfViews.set(viewport, { time: now, rects });
  return rects;
}
