import { addSvg, type MarkupElement } from "#frontend/markup/svgElements.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { MarkupHandles } from "./MarkupHandles.ts";

/** How far from a handle the pointer still takes it. */
const touchPadding = 5;

/** Something at a selected element that people drag to change it. */
export abstract class ModifyHandle {
  protected readonly handles: MarkupHandles;

  constructor(handles: MarkupHandles) {
    this.handles = handles;
  }

  /** Draws the handle where it belongs. */
  abstract setPosition(): void;
  /** Changes the element as the pointer wants it. */
  abstract modify(event: QoButtonEvent): void;

  async onClick(_event: QoButtonEvent): Promise<EventHandled> {
    return EventHandled.Yes;
  }

  /** Lays an invisible edge around a handle, since fingers aren't exact. Returns the element that takes the pointer. */
  protected addTouchPadding(element: MarkupElement, handles: MarkupHandles): SVGGElement {
    const padded = addSvg(handles.group, "g");
    const { x, y, width, height } = element.getBBox();
    const radius = Math.max(width, height) / 2 + touchPadding;
    addSvg(padded, "circle", { cx: x + width / 2, cy: y + height / 2, r: radius, fill: "transparent" });
    padded.append(element);
    return padded;
  }

  /** Makes this the active handle while the pointer is on an element. */
  protected setMouseHandler(element: SVGElement, cursor: string): void {
    const { handles } = this;
    Object.assign(element.style, { cursor, pointerEvents: "all" });
    const activate = () => {
      if (!handles.dragging) handles.active = this;
    };
    element.addEventListener("pointerdown", activate);
    element.addEventListener("pointermove", ({ buttons }) => {
      if (buttons === 0) activate();
    });
    // With a button down a drag may have begun, which the handle keeps.
    element.addEventListener("pointerleave", ({ buttons }) => {
      if (buttons === 0 && !handles.dragging && handles.active === this) handles.active = undefined;
    });
  }
}
