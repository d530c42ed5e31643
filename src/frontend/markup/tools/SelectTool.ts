/*
 * Turns pointer, touch and key input over the drawing into changes of the selection and of the
 * elements. A drag belongs to an active handle first, then to the element below the pointer, and
 * otherwise opens a selection box; motion and release ask in the same order. Moves and copies work
 * on clones that stand in the drawing beside their originals, and the release settles within one
 * undo operation which of the two stay. Restart, cleanup, undo and the editing keys first drop
 * whatever is unfinished, so that no clone or box is left behind.
 */
import { addOutline, addSvg, type MarkupElement, setAttributes, translateBy } from "#frontend/markup/svgElements.ts";
import { isOverlapWanted } from "#frontend/select/selectionArea.ts";
import {
  EventHandled,
  InputSource,
  QoButton,
  QoButtonEvent,
  QoModifierKeys,
  type QoTouchEvent,
} from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { EditTextTool } from "./EditTextTool.ts";
import { MarkupTool } from "./MarkupTool.ts";

/** An element on the move: a copy that follows the pointer, after the element itself. */
interface DraggedElement {
  readonly clone: MarkupElement;
  readonly originalEl: MarkupElement;
}

/** How far from a thin line the pointer still picks it, in pixels. */
const aperture = 5;
/**
 * Eight points on a circle, 45 degrees apart: index 0 gives (5, 0), index 1 about (3.54, 3.54),
 * index 2 about (0, 5).
 */
const around = Array.from({ length: 8 }, (_, index) => ({
  x: aperture * Math.cos((index * Math.PI) / 4),
  y: aperture * Math.sin((index * Math.PI) / 4),
}));

/** Selects, moves, copies and changes what is drawn. It is the default tool while a view is marked up. */
export class SelectTool extends MarkupTool {
  static override toolId = "Markup.Select";
  static override iconSpec = "icon-cursor";
  /**
   * Empty unless elements are being moved; motion and release tell a move from a box by its
   * length.
   */
  private readonly _dragging: DraggedElement[] = [];
  /** Where the drag is, in the view box. */
  private _anchorPt: XAndY = { x: 0, y: 0 };
  /**
   * Stays set while the element is selected, even though no outline is shown then.
   */
  private _flashedElement: MarkupElement | undefined;
  private flash: SVGElement | undefined;
  /**
   * In pixels of the view. Being set is what marks a box as under way; the rectangle itself
   * appears with the first motion.
   */
  private boxStart: XAndY | undefined;
  private box: SVGRectElement | undefined;

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    this.setCursor("default");
    this.provideToolAssistance(`${MarkupTool.toolKey}Select.Prompts.Select`);
  }

  override async onCleanup(): Promise<void> {
    this.cancel();
    this.flashedElement = undefined;
  }

  override async onRestartTool(): Promise<void> {
    this.cancel();
  }

  // What is under the pointer

  get flashedElement(): MarkupElement | undefined {
    return this._flashedElement;
  }

  /** Shows that a click would take an element. */
  set flashedElement(element: MarkupElement | undefined) {
    // The same element may have been selected since it was flashed, so its outline may have to go
    // even though nothing else changes.
    if (element === this._flashedElement) {
      this.unflashSelected();
      return;
    }
    this._flashedElement = element;
    this.flash?.remove();
    this.flash = undefined;
    this.setCursor(element ? "move" : "default");
    if (!element || this.markup.selected.has(element)) return;
    const look = { stroke: "var(--dxu-accent, #27649c)", "stroke-width": 1.5, "pointer-events": "none" };
    this.flash = addOutline(this.markup.svgDecorations, element, look, 5);
  }

  /** Selected elements have frames instead. */
  unflashSelected(): void {
    if (!this._flashedElement || !this.markup.selected.has(this._flashedElement)) return;
    this.flash?.remove();
    this.flash = undefined;
  }

  /** Returns the topmost element at a point of the view. Thin lines are found from a little beside them, too. */
  pickElement(viewPoint: XAndY): MarkupElement | undefined {
    const { svgMarkup, vp } = this.markup;
    const { left, top } = vp.vpDiv.getBoundingClientRect();
    // The exact point comes first, so a direct hit wins over a line that merely passes nearby.
    for (const { x, y } of [{ x: 0, y: 0 }, ...around]) {
      // The browser wants client coordinates, hence the offset of the view, and lists the topmost
      // element first.
      const hits = vp.vpDiv.ownerDocument.elementsFromPoint(left + viewPoint.x + x, top + viewPoint.y + y);
      const hit = hits.find((element) => element !== svgMarkup && svgMarkup.contains(element));
      // A hit may lie deep inside a group or be a line of a text. What gets picked is the direct
      // child of the drawing that holds it. Without a hit, `contains(null)` is false and the next
      // point is tried.
      const found = [...svgMarkup.children].find((child) => child.contains(hit ?? null));
      if (hit && found) return found as MarkupElement;
    }
    return undefined;
  }

  // Clicks

  override async onDataButtonUp(event: QoButtonEvent): Promise<EventHandled> {
    const { selected, undo } = this.markup;
    const { handles } = selected;
    if (handles?.dragging) return handles.endDrag(undo);
    // An active handle takes the click before anything is picked, so the selection isn't emptied
    // below.
    if (handles?.active) {
      if (event.isControlKey) selected.drop(handles.el);
      else await handles.active.onClick(event);
      handles.active = undefined;
      return EventHandled.Yes;
    }
    const element = this.pickElement(event.viewPoint);
    this.flashedElement = element;
    // With Ctrl the click toggles: a selected element is dropped, and returning here keeps the
    // `add` below from taking it back. An unselected one joins the others, and empty ground
    // changes nothing. Without Ctrl the click replaces the selection.
    if (event.isControlKey) {
      if (element && selected.drop(element)) return EventHandled.Yes;
    } else selected.emptyAll();
    if (element) selected.add(element);
    // The outline was drawn before the element got selected, so it has to be taken away now.
    this.unflashSelected();
    if (event.isDoubleClick && element instanceof SVGTextElement) await new EditTextTool(element).run();
    return EventHandled.Yes;
  }

  /** A tap with two fingers adds an element, or takes it off. */
  override async onTouchTap(event: QoTouchEvent): Promise<EventHandled> {
    if (!event.isTwoFingerTap) return super.onTouchTap(event);
    const element = this.pickElement(event.viewPoint);
    this.flashedElement = element;
    if (!element) return super.onTouchTap(event);
    const { selected } = this.markup;
    if (!selected.drop(element)) selected.add(element);
    return EventHandled.Yes;
  }

  // Drags

  override async onMouseStartDrag(event: QoButtonEvent): Promise<EventHandled> {
    if (event.button !== QoButton.Data) return EventHandled.No;
    const { selected } = this.markup;
    if (selected.handles?.active) {
      this.flashedElement = undefined;
      return selected.handles.startDrag(event);
    }
    const element = this.pickElement(event.viewPoint);
    this.flashedElement = element;
    if (!element) return this.boxSelectStart(event) ? EventHandled.Yes : EventHandled.No;
    // Dragging an unselected element makes it the whole selection; dragging a selected one takes
    // all the others along.
    if (!selected.has(element)) selected.restart(element);
    selected.clearEditors();
    this.flashedElement = undefined;
    this._anchorPt = this.markup.convertVpToVb(event.viewPoint);
    // Clears clones left by a drag that never got its release, before the list is filled anew.
    this.cancelDrag();
    for (const originalEl of selected.elements) {
      const clone = originalEl.cloneNode(true) as MarkupElement;
      originalEl.after(clone);
      this._dragging.push({ clone, originalEl });
    }
    return EventHandled.Yes;
  }

  override async onMouseMotion(event: QoButtonEvent): Promise<void> {
    const { handles } = this.markup.selected;
    if (handles?.dragging) {
      this.receivedDownEvent = true;
      handles.drag(event);
      return;
    }
    if (this._dragging.length > 0) return this.moveClones(event);
    if (this.boxSelect(event, true)) return;
    // A finger doesn't hover, so only other input flashes what lies below. An active handle keeps
    // the element behind it from being flashed.
    if (event.inputSource !== InputSource.Touch)
      this.flashedElement = handles?.active ? undefined : this.pickElement(event.viewPoint);
  }

  override async onMouseEndDrag(event: QoButtonEvent): Promise<EventHandled> {
    const { selected, undo, getActionName } = this.markup;
    if (selected.handles?.dragging) return selected.handles.endDrag(undo);
    if (this._dragging.length === 0) return this.boxSelect(event, false) ? EventHandled.Yes : EventHandled.No;
    // Brings the clones to the point of release, which may differ from that of the last motion.
    this.moveClones(event);
    // Takes the clones out of the field: they now belong to the drawing, and a later `cancelDrag`
    // must not remove them.
    const dragged = this._dragging.splice(0);
    // With Shift the originals stay and the clones become the new selection.
    if (event.isShiftKey) selected.emptyAll();
    undo.performOperation(getActionName("copy"), () => {
      for (const { clone, originalEl } of dragged)
        if (event.isShiftKey) {
          selected.add(clone);
          undo.onAdded(clone);
        } else {
          // The copy stands after the element, whose place it takes.
          originalEl.remove();
          undo.onModified(clone, originalEl);
        }
    });
    return EventHandled.Yes;
  }

  /** Drops the copies of an unfinished drag. */
  cancelDrag(): void {
    for (const { clone } of this._dragging.splice(0)) clone.remove();
  }

  /**
   * Moves by the way since the last call, not since the start, as `translateBy` adds to where the
   * clones already are. With the anchor at x = 10, motions to 14 and 17 move them by 4 and then 3,
   * together 7.
   */
  private moveClones({ viewPoint }: QoButtonEvent): void {
    const point = this.markup.convertVpToVb(viewPoint);
    const delta = { x: point.x - this._anchorPt.x, y: point.y - this._anchorPt.y };
    for (const { clone } of this._dragging) translateBy(clone, delta);
    this._anchorPt = point;
  }

  private cancel(): void {
    const { selected } = this.markup;
    selected.handles?.cancelDrag();
    this.cancelDrag();
    this.endBox();
    selected.sizeChanged();
  }

  // Boxes

  boxSelectStart({ viewPoint }: QoButtonEvent): boolean {
    this.boxStart = { x: viewPoint.x, y: viewPoint.y };
    return true;
  }

  /** Draws the box, or selects what it holds. Returns `false` when there is none. */
  boxSelect({ viewPoint, isShiftKey, isControlKey }: QoButtonEvent, isDynamics: boolean): boolean {
    const { boxStart, markup } = this;
    if (!boxStart) return false;
    const isOverlap = isOverlapWanted(boxStart, viewPoint, isShiftKey);
    // Puts the corners in order, whichever way the box was drawn: from 300 to 120 gives x = 120
    // and right = 300. The comparison is needed because a plain sort goes by text and would put
    // 120 before 90. `isOverlapWanted` gets the points unsorted, so it can still see the
    // direction.
    const [x, right] = [boxStart.x, viewPoint.x].sort((a, b) => a - b);
    const [y, bottom] = [boxStart.y, viewPoint.y].sort((a, b) => a - b);
    if (isDynamics) {
      // The rectangle is drawn in units of the view box, while the selection below compares pixels
      // of the view.
      const [low, high] = [markup.convertVpToVb({ x, y }), markup.convertVpToVb({ x: right, y: bottom })];
      this.box ??= addSvg(markup.svgDecorations, "rect", { "pointer-events": "none", "stroke-width": 1.5 });
      const color = isOverlap ? "rgb(40,140,70)" : "rgb(30,100,200)";
      const look = { fill: color, "fill-opacity": 0.12, stroke: color, "stroke-dasharray": isOverlap ? "6 4" : "none" };
      setAttributes(this.box, { x: low.x, y: low.y, width: high.x - low.x, height: high.y - low.y, ...look });
      return true;
    }
    this.endBox();
    const { left, top } = markup.vp.vpDiv.getBoundingClientRect();
    // Ctrl adds what the box holds to the selection there is.
    if (!isControlKey) markup.selected.emptyAll();
    for (const element of markup.svgMarkup.children) {
      const bounds = element.getBoundingClientRect();
      const [l, t, r, b] = [bounds.left - left, bounds.top - top, bounds.right - left, bounds.bottom - top];
      // For a box from 100 to 200, an element from 180 to 220 is touched but not inside, so it is
      // taken just when overlap is wanted.
      const isInside = l >= x && r <= right && t >= y && b <= bottom;
      const isTouched = l <= right && r >= x && t <= bottom && b >= y;
      if (isInside || (isOverlap && isTouched)) markup.selected.add(element as MarkupElement);
    }
    return true;
  }

  private endBox(): void {
    this.boxStart = undefined;
    this.box?.remove();
    this.box = undefined;
  }

  // Keys

  /** Shift changes what a handle does, at once. */
  override async onModifierKeyTransition(_wentDown: boolean, modifier: QoModifierKeys): Promise<EventHandled> {
    const { handles } = this.markup.selected;
    if (modifier !== QoModifierKeys.Shift || !handles?.dragging) return EventHandled.No;
    // A key brings no pointer position, so an event is filled from where the cursor is. The handle
    // then reacts without waiting for a motion.
    const event = new QoButtonEvent();
    ToolServices.toolAdmin.fillEventFromCursorLocation(event);
    if (!event.viewport) return EventHandled.No;
    handles.drag(event);
    return EventHandled.Yes;
  }

  /**
   * Acts when a key goes down. Keys without an action are reported as not handled and keep their
   * meaning in the browser.
   */
  override async onKeyTransition(wentDown: boolean, keyEvent: KeyboardEvent): Promise<EventHandled> {
    if (!wentDown) return EventHandled.No;
    const act = this.findKeyAction(keyEvent);
    if (!act) return EventHandled.No;
    // The browser has its own uses for some of them.
    keyEvent.preventDefault();
    await act();
    return EventHandled.Yes;
  }

  private findKeyAction({ key, altKey, shiftKey, ctrlKey }: KeyboardEvent): (() => Promise<void> | void) | undefined {
    const { markup } = this;
    // Wraps actions that change the elements: clones and boxes have to be gone before the drawing
    // is deleted from or regrouped.
    const change = (apply: () => void) => () => {
      this.cancel();
      this.unflashSelected();
      apply();
    };
    // With Shift held the key arrives as "B" or "F", so the case is levelled first.
    switch (key.toLowerCase()) {
      case "delete":
      case "backspace":
        return change(() => markup.deleteSelected());
      case "escape":
        return () => this.exitTool();
      case "b":
        return altKey && shiftKey ? () => markup.sendToBack() : undefined;
      case "f":
        return altKey && shiftKey ? () => markup.bringToFront() : undefined;
      case "g":
        return ctrlKey ? change(() => markup.groupSelected()) : undefined;
      case "u":
        return ctrlKey ? change(() => markup.ungroupSelected()) : undefined;
      default:
        return undefined;
    }
  }

  /**
   * Unfinished clones go first, so that the undo step meets the drawing without them.
   */
  protected override async onUndoPreviousStep(): Promise<boolean> {
    this.cancel();
    return super.onUndoPreviousStep();
  }
}
