import type { Markup } from "#frontend/markup/Markup.ts";
import { markupProps } from "#frontend/markup/markupProps.ts";
import {
  addOutline,
  addSvg,
  getScreenTransform,
  getTransform,
  type MarkupElement,
} from "#frontend/markup/svgElements.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { MarkupUndoManager } from "./MarkupUndoManager.ts";
import type { ModifyHandle } from "./ModifyHandle.ts";
import { RotateHandle } from "./RotateHandle.ts";
import { hasFreeSides, StretchHandle } from "./StretchHandle.ts";
import { VertexHandle } from "./VertexHandle.ts";

/** Handles in the middle of shorter sides would leave nothing to move the element by. In units of the view box. */
const shortestSide = 60;

/** The handles of one selected element. A drag changes a copy, which takes the element's place. */
export class MarkupHandles {
  /** The element that the handles change. */
  el: MarkupElement;
  /** The handle under the pointer. */
  active: ModifyHandle | undefined;
  dragging = false;
  readonly markup: Markup;
  readonly group: SVGGElement;
  /** The element's box in its own coordinates and its transform, when the drag began. */
  start = { box: new DOMRect(0, 0, 1, 1), transform: new DOMMatrix() };
  private original: MarkupElement | undefined;
  private frame: SVGRectElement | undefined;
  private readonly handles: readonly ModifyHandle[];

  constructor(markup: Markup, element: MarkupElement) {
    this.markup = markup;
    this.el = element;
    this.group = addSvg(markup.svgDecorations, "g");
    this.handles = this.createHandles();
    this.setPositions();
  }

  private createHandles(): ModifyHandle[] {
    if (this.el instanceof SVGLineElement) return [new VertexHandle(this, 0), new VertexHandle(this, 1)];
    const { width, height } = this.el.getBBox();
    const getSteps = (length: number) => (hasFreeSides(this.el) && length >= shortestSide ? [0, 0.5, 1] : [0, 1]);
    const places = getSteps(width)
      .flatMap((x) => getSteps(height).map((y) => ({ x, y })))
      .filter(({ x, y }) => x !== 0.5 || y !== 0.5);
    return [new RotateHandle(this), ...places.map((npc) => new StretchHandle(this, npc))];
  }

  /** Maps a point of the unit square of the element's box to the view box. */
  npcToVb({ x, y }: XAndY): DOMPoint {
    const box = this.el.getBBox();
    const point = new DOMPoint(box.x + x * box.width, box.y + y * box.height);
    return this.markup.screenToVbMtx().multiply(getScreenTransform(this.el)).transformPoint(point);
  }

  startDrag(_event: QoButtonEvent): EventHandled {
    if (!this.active) return EventHandled.No;
    this.dragging = true;
    this.original = this.el;
    const { x, y, width, height } = this.el.getBBox();
    const box = new DOMRect(x, y, Math.max(width, 1), Math.max(height, 1));
    this.start = { box, transform: getTransform(this.el) };
    this.el = this.el.cloneNode(true) as MarkupElement;
    this.original.replaceWith(this.el);
    return EventHandled.Yes;
  }

  drag(event: QoButtonEvent): EventHandled {
    if (!this.dragging) return EventHandled.No;
    this.active?.modify(event);
    this.setPositions();
    return EventHandled.Yes;
  }

  /** Notes the change as one step. */
  endDrag(undo: MarkupUndoManager): EventHandled {
    const { original, el } = this;
    if (!original) return EventHandled.No;
    this.dragging = false;
    this.original = undefined;
    undo.performOperation(this.markup.getActionName("modify"), () => undo.onModified(el, original));
    return EventHandled.Yes;
  }

  /** Puts the element back as it was before an unfinished drag. */
  cancelDrag(): void {
    if (!this.original) return;
    this.el.replaceWith(this.original);
    this.el = this.original;
    this.original = undefined;
    this.dragging = false;
    this.active = undefined;
    this.setPositions();
  }

  destroy(): void {
    this.cancelDrag();
    this.group.remove();
  }

  private setPositions(): void {
    this.frame?.remove();
    this.frame = undefined;
    if (!(this.el instanceof SVGLineElement)) {
      this.frame = addOutline(this.group, this.el, { ...markupProps.handles.frame, "pointer-events": "none" });
      this.group.prepend(this.frame);
    }
    for (const handle of this.handles) handle.setPosition();
  }
}
