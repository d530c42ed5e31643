/*
 * Puts a round knob on one end of a line and writes the dragged point into the attributes that
 * hold that end. Both ways lead through screen coordinates, because the line may have a transform
 * of its own: `setPosition` goes from the line to the view box, `modify` from the viewport to the
 * line. So dragging changes the attributes and leaves the transform alone.
 */
import { markupProps } from "#frontend/markup/markupProps.ts";
import { addSvg, getScreenTransform, setAttributes, setTransform } from "#frontend/markup/svgElements.ts";
import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { MarkupHandles } from "./MarkupHandles.ts";
import { ModifyHandle } from "./ModifyHandle.ts";

/** Moves one end of a line. */
export class VertexHandle extends ModifyHandle {
  /** The attributes that hold the vertex. */
  private readonly x: string;
  private readonly y: string;
  private readonly knob: SVGGElement;

  /** `index` counts from 0. */
  constructor(handles: MarkupHandles, index: number) {
    super(handles);
    // An `index` of 0 gives `x1` and `y1`, 1 gives `x2` and `y2`.
    this.x = `x${index + 1}`;
    this.y = `y${index + 1}`;
    const { size, vertex } = markupProps.handles;
    const circle = addSvg(handles.group, "circle", { ...vertex, r: size / 2, class: "markup-vertex-handle" });
    this.knob = this.addTouchPadding(circle, handles);
    this.setMouseHandler(this.knob, "move");
  }

  override setPosition(): void {
    const { el, markup } = this.handles;
    const point = new DOMPoint(Number(el.getAttribute(this.x)), Number(el.getAttribute(this.y)));
    const { x, y } = markup.screenToVbMtx().multiply(getScreenTransform(el)).transformPoint(point);
    setTransform(this.knob, new DOMMatrix().translate(x, y));
  }

  override modify({ viewPoint }: QoButtonEvent): void {
    const { el, markup } = this.handles;
    // Read from the right: viewport to screen, then screen to the line's coordinates.
    const toElement = getScreenTransform(el).inverse().multiply(markup.getVpToScreenMtx());
    const { x, y } = toElement.transformPoint({ x: viewPoint.x, y: viewPoint.y });
    setAttributes(el, { [this.x]: x, [this.y]: y });
  }
}
