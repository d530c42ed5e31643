/*
 * Works out how far visible toolbars reach into an element and returns that as shares of its size,
 * added to the default margin. Each toolbar that overlaps the element counts for one edge: left,
 * right or top.
 */
import { defaultMargin, MarginPercent } from "#frontend/view/MarginPercent.ts";

const toolbars = ".uifw-toolbars-area:not([data-hidden]) > :is(.uifw-corner, :has(.uifw-toolbar))";

/** Returns the margin that has to stay free in an element so that no toolbar covers what it shows. */
export function measureToolbars(element: HTMLElement): MarginPercent {
  const { left, right, top, bottom, width, height } = element.getBoundingClientRect();
  // It may be hidden.
  if (width === 0 || height === 0) return defaultMargin;
  const covered = { left: 0, right: 0, top: 0 };
  for (const toolbar of element.ownerDocument.querySelectorAll(toolbars)) {
    const surface = (toolbar.querySelector(".uifw-toolbar") ?? toolbar).getBoundingClientRect();
    const isOver = surface.left < right && surface.right > left && surface.top < bottom && surface.bottom > top;
    if (!isOver) continue;
    // A column counts for the nearer side, anything else, squares included, for the top. In an
    // element from 0 to 1000, a column from 10 to 50 leaves 10 on its left and 950 on its right,
    // so covered.left becomes 50, a share of 0.05.
    const isColumn = surface.height > surface.width;
    if (!isColumn) covered.top = Math.max(covered.top, surface.bottom - top);
    else if (surface.left - left < right - surface.right) covered.left = Math.max(covered.left, surface.right - left);
    else covered.right = Math.max(covered.right, right - surface.left);
  }
  return new MarginPercent(
    covered.left / width + defaultMargin.left,
    covered.top / height + defaultMargin.top,
    covered.right / width + defaultMargin.right,
    defaultMargin.bottom,
  );
}
