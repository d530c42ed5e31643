/*
 * Turns an element in small steps while its knob is dragged. `modify` turns by the angle between
 * the knob's last `location` and the pointer, then `MarkupHandles.drag` calls `setPosition`, which
 * moves `location` along with the element. Without that update the next step would repeat turns
 * already made.
 */
import { markupProps } from "#frontend/markup/markupProps.ts";
import { addSvg, getTransform, setAttributes, setTransform } from "#frontend/markup/svgElements.ts";
import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { MarkupHandles } from "./MarkupHandles.ts";
import { ModifyHandle } from "./ModifyHandle.ts";

/** Turns an element about its centre. It stands above the middle of the top edge. */
export class RotateHandle extends ModifyHandle {
  /** The centre of the circle, in the view box. */
  location: XAndY = { x: 0, y: 0 };
  private readonly line: SVGLineElement;
  private readonly knob: SVGGElement;

  constructor(handles: MarkupHandles) {
    super(handles);
    const { size, rotateLine, rotate } = markupProps.handles;
    this.line = addSvg(handles.group, "line", { ...rotateLine, class: "markup-rotate-line" });
    // Drawn around the origin, so that a mere translation in `setPosition` places it.
    const circle = addSvg(handles.group, "circle", { ...rotate, r: (1.25 * size) / 2, class: "markup-rotate-handle" });
    this.knob = this.addTouchPadding(circle, handles);
    this.setMouseHandler(this.knob, "grab");
  }

  override setPosition(): void {
    const anchor = this.handles.npcToVb({ x: 0.5, y: 0 });
    const centre = this.handles.npcToVb({ x: 0.5, y: 0.5 });
    // A box without height has both points in one place, which gives no direction; up on the
    // screen serves then.
    const up = Vector3d.create(anchor.x - centre.x, anchor.y - centre.y).normalize() ?? Vector3d.create(0, -1);
    const distance = 3 * markupProps.handles.size;
    this.location = { x: anchor.x + distance * up.x, y: anchor.y + distance * up.y };
    const { x, y } = this.location;
    setAttributes(this.line, { x1: anchor.x, y1: anchor.y, x2: x, y2: y });
    setTransform(this.knob, new DOMMatrix().translate(x, y));
  }

  override modify({ viewPoint }: QoButtonEvent): void {
    const { el, markup } = this.handles;
    const { x, y } = this.handles.npcToVb({ x: 0.5, y: 0.5 });
    const pointer = markup.convertVpToVb(viewPoint);
    const from = Vector3d.create(this.location.x - x, this.location.y - y);
    const angle = from.angleToXY(Vector3d.create(pointer.x - x, pointer.y - y));
    // Read from right to left: centre to the origin, turn, back again. With the knob at (0, -10)
    // from the centre and the pointer at (10, 0), the angle is 90 degrees.
    const turn = new DOMMatrix().translate(x, y).rotate(angle.degrees).translate(-x, -y);
    setTransform(el, turn.multiply(getTransform(el)));
  }
}
