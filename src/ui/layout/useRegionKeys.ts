import { type RefCallback, useCallback } from "react";
import { getTabStops } from "#ui/kit/overlay/tabStops.ts";

/**
 * Moves the focus from region to region with F6, and back with Shift+F6: to the panels, the content and everything else
 * in the page that has the attribute `data-nz-region`. Returns the reference of the layout.
 */
export function useRegionKeys(): RefCallback<HTMLElement> {
  return useCallback((layout) => {
    const ownerDocument = layout?.ownerDocument;
    if (!ownerDocument) return;
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== "F6" || event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return;
      event.preventDefault();
      goToRegion(ownerDocument, event.shiftKey ? -1 : 1);
    };
    ownerDocument.addEventListener("keydown", onKeyDown);
    return () => ownerDocument.removeEventListener("keydown", onKeyDown);
  }, []);
}

function goToRegion(ownerDocument: Document, step: number): void {
  const regions = Array.from(ownerDocument.querySelectorAll<HTMLElement>("[data-nz-region]")).filter((region) =>
    region.checkVisibility(),
  );
  const { activeElement } = ownerDocument;
  const current = regions.findIndex((region) => region.contains(activeElement));
  for (let count = 1; count <= regions.length; count++) {
    const start = current < 0 && step < 0 ? 0 : current;
    const region = regions[(start + step * count + regions.length * 2) % regions.length];
    const stop = region.tabIndex >= 0 ? region : getTabStops(region)[0];
    if (!stop) continue;
    stop.focus();
    return;
  }
}
