/*
 * Checks `findPlace` with real boxes in a browser. A corner of 100 by 100 pixels stands at the top
 * right of the content, beside a column of tools and a note, and each row gives where its right
 * and top edges should end up.
 */
import { afterEach, expect, test } from "vitest";
import { findPlace } from "./useCornerOfActiveView.ts";

afterEach(() => document.body.replaceChildren());

function addBox(x: number, y: number, width: number, height: number, className = "", parent = document.body) {
  const box = document.createElement("div");
  box.className = className;
  box.style.cssText = `position: fixed; left: ${x}px; top: ${y}px; width: ${width}px; height: ${height}px`;
  parent.append(box);
  return box;
}

const content = new DOMRect(0, 0, 800, 600);
const leftHalf = new DOMRect(0, 0, 400, 600);

test.each<[name: string, view: DOMRect, noteWidth: number, corner: [right: number, top: number]]>([
  ["one view", content, 0, [790, 10]],
  ["the right one", new DOMRect(400, 0, 400, 600), 0, [790, 10]],
  ["the left one", leftHalf, 0, [390, 58]],
  ["the left one, below a note that reaches as far", leftHalf, 300, [390, 98]],
  ["the left one, beside a short note", leftHalf, 100, [390, 58]],
  ["the lower one, beside the tools of the view", new DOMRect(0, 300, 800, 300), 0, [742, 310]],
  ["one that is too narrow", new DOMRect(0, 0, 200, 600), 0, [790, 10]],
])("the corner of %s", (_, view, noteWidth, expected) => {
  const area = addBox(0, 0, 0, 0);
  const corner = addBox(690, 10, 100, 100, "", area);
  const column = addBox(0, 0, 0, 0, "uifw-vertical", area);
  addBox(750, 120, 40, 250, "uifw-toolbar", column);
  const note = addBox(60, 60, noteWidth, noteWidth && 30);
  const { x, y } = findPlace(corner, view, content, note);
  // `findPlace` returns a shift, so it is added to the first right and top edge, 790 and 10. For
  // the lower view, the tools at 750 less the gap of 8 give 742.
  expect([790 + x, 10 + y]).toEqual(expected);
});
