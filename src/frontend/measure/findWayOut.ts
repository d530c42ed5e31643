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

/** Returns the shortest way that brings a box wholly into a view, and out from under the toolbars which lie over it. */
export function findWayOut(viewport: ScreenViewport, box: ViewRect): XAndY {
  const { viewRect } = viewport;
  const inwards = {
    x: getWayBetween(box.left, box.right, viewRect.left, viewRect.right),
    y: getWayBetween(box.top, box.bottom, viewRect.top, viewRect.bottom),
  };
  const inside = move(box, inwards);
  const covers = getCovers(viewport);
  const cover = covers.find((other) => other.overlaps(inside));
  if (!cover) return inwards;
  const ways = [
    { x: cover.right - inside.left + gap, y: 0 },
    { x: cover.left - inside.right - gap, y: 0 },
    { x: 0, y: cover.bottom - inside.top + gap },
    { x: 0, y: cover.top - inside.bottom - gap },
  ].sort((first, second) => Math.abs(first.x + first.y) - Math.abs(second.x + second.y));
  const isFree = (way: XAndY) => {
    const moved = move(inside, way);
    return viewRect.isContained(moved) && !covers.some((other) => other.overlaps(moved));
  };
  const { x, y } = ways.find(isFree) ?? { x: 0, y: 0 };
  return { x: inwards.x + x, y: inwards.y + y };
}

/** Returns how far a stretch has to move to lie between two ends. One that is too long begins at the first. */
function getWayBetween(low: number, high: number, first: number, last: number): number {
  return Math.max(first - low, Math.min(0, last - high));
}

function move({ left, top, right, bottom }: ViewRect, { x, y }: XAndY): ViewRect {
  return new ViewRect(left + x, top + y, right + x, bottom + y);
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
