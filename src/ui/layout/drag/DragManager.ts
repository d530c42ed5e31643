import { QoEvent } from "#core/events/QoEvent.ts";
import { Point } from "#ui/kit/foundation/Rectangle.ts";
import type { DropTarget } from "#ui/stage/nineZone/LayoutAction.ts";
import type { PanelSide } from "#ui/stage/nineZone/NineZoneState.ts";

export type ResizeHandle = "left" | "top" | "right" | "bottom" | "topLeft" | "topRight" | "bottomLeft" | "bottomRight";

/** What the pointer drags. */
export type DragItem =
  | { readonly type: "panelGrip"; readonly id: PanelSide }
  /** The border between the sections of a panel. */
  | { readonly type: "splitter"; readonly id: PanelSide }
  | { readonly type: "resizeHandle"; readonly id: ResizeHandle; readonly widgetId: string }
  | { readonly type: "widget"; readonly id: string }
  | { readonly type: "tab"; readonly id: string };

/** Points in client coordinates of the window. */
export interface DragInfo {
  readonly initialPointerPosition: Point;
  readonly pointerPosition: Point;
  readonly lastPointerPosition: Point;
}

/** How a drag ended. */
export interface DragResult {
  /** Where the tabs were dropped; `undefined` outside of all targets. */
  readonly target: DropTarget | undefined;
  /** Whether Escape or the system ended it. Then nothing changes. */
  readonly isCancelled: boolean;
}

type DragListener = (item: DragItem, info: DragInfo) => void;

/**
 * Follows the pointer while people drag parts of a layout. The page's root gets the events of the pointer meanwhile, so that
 * neither the view nor what lies on the way does. Nothing is drawn again at a move, but when another place would take the
 * tabs.
 */
export class DragManager {
  readonly onDragStart = new QoEvent<DragListener>();
  readonly onDrag = new QoEvent<DragListener>();
  readonly onDragEnd = new QoEvent<(item: DragItem, info: DragInfo, result: DragResult) => void>();
  /** Raised when a drag begins or ends, or has another target. */
  readonly onDragUpdate = new QoEvent();
  private readonly targets = new Map<Element, DropTarget>();
  private dragged: { readonly item: DragItem; readonly info: DragInfo } | undefined;
  private target: DropTarget | undefined;
  private release: (() => void) | undefined;

  get draggedItem(): { readonly item: DragItem; readonly info: DragInfo } | undefined {
    return this.dragged;
  }

  /** Starts to drag. `press` is the event that the pointer went down or moved with. */
  handleDragStart(item: DragItem, initialPointerPosition: Point, press: PointerEvent): void {
    this.finish(true);
    const info = {
      initialPointerPosition,
      pointerPosition: initialPointerPosition,
      lastPointerPosition: initialPointerPosition,
    };
    this.dragged = { item, info };
    this.release = this.capture(press);
    this.onDragStart.raiseEvent(item, info);
    this.onDragUpdate.raiseEvent();
  }

  handleDrag(x: number, y: number): void {
    if (!this.dragged) return;
    const { item, info } = this.dragged;
    const { initialPointerPosition, pointerPosition: lastPointerPosition } = info;
    const moved = { initialPointerPosition, lastPointerPosition, pointerPosition: new Point(x, y) };
    this.dragged = { item, info: moved };
    if (item.type === "widget" || item.type === "tab") this.handleTargetChanged(this.findTarget(x, y));
    this.onDrag.raiseEvent(item, moved);
  }

  handleDragEnd(): void {
    this.finish(false);
  }

  cancel(): void {
    this.finish(true);
  }

  isTargeted(target: DropTarget): boolean {
    return this.target === target;
  }

  handleTargetChanged(target: DropTarget | undefined): void {
    if (this.target === target) return;
    this.target = target;
    this.onDragUpdate.raiseEvent();
  }

  /** Makes an element a drop target for tabs. Returns a function that ends that. */
  addTarget(element: Element, target: DropTarget): () => void {
    this.targets.set(element, target);
    return () => {
      this.targets.delete(element);
      if (this.target === target) this.handleTargetChanged(undefined);
    };
  }

  private findTarget(x: number, y: number): DropTarget | undefined {
    for (let element = document.elementFromPoint(x, y); element; element = element.parentElement) {
      const target = this.targets.get(element);
      if (target) return target;
    }
    return undefined;
  }

  private finish(isCancelled: boolean): void {
    if (!this.dragged) return;
    const { item, info } = this.dragged;
    // The targets go when the drag does.
    const result = { target: isCancelled ? undefined : this.target, isCancelled };
    this.dragged = undefined;
    this.target = undefined;
    this.release?.();
    this.release = undefined;
    this.onDragEnd.raiseEvent(item, info, result);
    this.onDragUpdate.raiseEvent();
  }

  /** Returns what gives the pointer back. */
  private capture({ pointerId }: PointerEvent): () => void {
    const root = document.documentElement;
    const listeners = new AbortController();
    const options = { signal: listeners.signal, capture: true };
    const listen = <Type extends "pointermove" | "pointerup" | "pointercancel">(
      type: Type,
      onEvent: (event: PointerEvent) => void,
    ) => root.addEventListener(type, (event) => event.pointerId === pointerId && onEvent(event), options);
    root.setPointerCapture(pointerId);
    listen("pointermove", ({ clientX, clientY }) => this.handleDrag(clientX, clientY));
    listen("pointerup", () => this.handleDragEnd());
    listen("pointercancel", () => this.cancel());
    root.ownerDocument.addEventListener(
      "keydown",
      (event) => {
        if (event.key !== "Escape") return;
        event.preventDefault();
        event.stopPropagation();
        this.cancel();
      },
      options,
    );
    return () => {
      listeners.abort();
      if (root.hasPointerCapture(pointerId)) root.releasePointerCapture(pointerId);
    };
  }
}
