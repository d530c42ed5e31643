import { markupProps } from "#frontend/markup/markupProps.ts";
import { addSvg, getTransform, type MarkupElement, setAttributes, setTransform } from "#frontend/markup/svgElements.ts";
import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { MarkupHandles } from "./MarkupHandles.ts";
import { ModifyHandle } from "./ModifyHandle.ts";

/** Whether sides of an element can be moved on their own. Circles, texts and groups keep their proportions. */
export function hasFreeSides(element: MarkupElement): boolean {
  return element instanceof SVGRectElement || element instanceof SVGEllipseElement;
}

/** Makes an element larger or smaller, by a corner or a side of its frame. What lies opposite stays where it is. */
export class StretchHandle extends ModifyHandle {
  private readonly npc: XAndY;
  private readonly knob: SVGGElement;

  /** `npc` is the handle's place in the unit square of the element's box. */
  constructor(handles: MarkupHandles, npc: XAndY) {
    super(handles);
    this.npc = npc;
    const { size, stretch } = markupProps.handles;
    const start = { x: -size / 2, y: -size / 2 };
    const square = addSvg(handles.group, "rect", { ...stretch, ...start, width: size, height: size, rx: 1.5 });
    this.knob = this.addTouchPadding(square, handles);
    this.setMouseHandler(this.knob, "move");
  }

  override setPosition(): void {
    const { x, y } = this.handles.npcToVb(this.npc);
    const { a, b } = getTransform(this.handles.el);
    setTransform(this.knob, new DOMMatrix().translate(x, y).rotate((Math.atan2(b, a) * 180) / Math.PI));
  }

  override modify({ viewPoint, isShiftKey }: QoButtonEvent): void {
    const { el, markup, start } = this.handles;
    const { box, transform } = start;
    const { x: npcX, y: npcY } = this.npc;
    const pointer = transform.inverse().transformPoint(markup.convertVpToVb(viewPoint));
    const fixed = { x: box.x + (1 - npcX) * box.width, y: box.y + (1 - npcY) * box.height };
    // A handle in the middle of a side leaves the other direction alone.
    let width = npcX === 0.5 ? box.width : Math.max(1, (pointer.x - fixed.x) * (2 * npcX - 1));
    let height = npcY === 0.5 ? box.height : Math.max(1, (pointer.y - fixed.y) * (2 * npcY - 1));
    const isCorner = npcX !== 0.5 && npcY !== 0.5;
    if (isCorner && (isShiftKey || !hasFreeSides(el))) {
      const scale = Math.max(width / box.width, height / box.height);
      width = scale * box.width;
      height = scale * box.height;
    }
    const x = fixed.x - (1 - npcX) * width;
    const y = fixed.y - (1 - npcY) * height;
    if (el instanceof SVGRectElement) setAttributes(el, { x, y, width, height });
    else if (el instanceof SVGEllipseElement)
      setAttributes(el, { cx: x + width / 2, cy: y + height / 2, rx: width / 2, ry: height / 2 });
    else if (el instanceof SVGCircleElement) setAttributes(el, { cx: x + width / 2, cy: y + height / 2, r: width / 2 });
    else {
      const scaled = transform.translate(fixed.x, fixed.y).scale(width / box.width);
      setTransform(el, scaled.translate(-fixed.x, -fixed.y));
    }
  }
}
