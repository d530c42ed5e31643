/*
 * Finds elements by what is drawn on the screen: it reads the features in a pixel rectangle and,
 * without `overlap`, takes away those that also show on its one-pixel border. The two corners may
 * come in any order.
 */
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { queryVisibleFeatures } from "#frontend/viewport/queryVisibleFeatures.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/** Returns the elements that are to be seen between two points of a view; with `overlap` also those that reach out. */
export function findElementsInBox(
  viewport: ScreenViewport,
  first: XAndY,
  second: XAndY,
  overlap: boolean,
): Set<Id64String> {
  // Points at x 10.7 and 4.2 give left 4 and right 10; the box then runs to 11, so that pixel 10
  // counts.
  const [left, right] = [Math.min(first.x, second.x), Math.max(first.x, second.x)].map(Math.floor);
  const [top, bottom] = [Math.min(first.y, second.y), Math.max(first.y, second.y)].map(Math.floor);
  const collect = (box: ViewRect): Set<Id64String> => {
    const ids = new Set<Id64String>();
    // A side wholly outside the view yields no ids, so it removes nothing.
    const rect = box.computeOverlap(viewport.viewRect);
    if (!rect || rect.isNull) return ids;
    queryVisibleFeatures(viewport, { source: "screen", rect }, (features) => {
      for (const { elementId } of features)
        if (Id64.isValid(elementId) && !Id64.isTransientId64(elementId)) ids.add(elementId);
    });
    return ids;
  };
  const found = collect(new ViewRect(left, top, right + 1, bottom + 1));
  if (overlap) return found;
  // What reaches out crosses a side.
  const sides = [
    new ViewRect(left, top, right + 1, top + 1),
    new ViewRect(left, bottom, right + 1, bottom + 1),
    new ViewRect(left, top, left + 1, bottom + 1),
    new ViewRect(right, top, right + 1, bottom + 1),
  ];
  // One pixel on the border is enough to drop an element, even if it ends there.
  for (const side of sides) for (const id of collect(side)) found.delete(id);
  return found;
}
