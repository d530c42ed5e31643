import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

const eventTypes = [
  "mousedown",
  "mouseup",
  "mousemove",
  "mouseover",
  "mouseout",
  "wheel",
  "touchstart",
  "touchend",
  "touchcancel",
  "touchmove",
] as const;

/** An event that comes with a promise waits for it, and so do those behind it. */
type AddEvent = (event: Event, viewport: ScreenViewport, ready?: Promise<void>) => void;

/** Hands the input over a viewport to the tools. */
export class EventController {
  private readonly removals: (() => void)[] = [];
  private readonly element: HTMLElement;
  private readonly addEvent: AddEvent;

  constructor(viewport: ScreenViewport, addEvent: AddEvent) {
    this.addEvent = addEvent;
    const element = viewport.parentDiv;
    this.element = element;
    for (const type of eventTypes)
      this.listen(element, type, (event) => {
        event.preventDefault();
        // Within the viewport, from one layer to another.
        const isCrossing = type === "mouseover" || type === "mouseout";
        if (isCrossing && element.contains((event as MouseEvent).relatedTarget as Node | null)) return;
        if (type === "mousedown") this.followPress(viewport);
        this.addEvent(event, viewport, type === "mousedown" || type === "touchstart" ? this.endTyping() : undefined);
      });
    // The right button belongs to the tools, and a drag selects no texts.
    for (const type of ["contextmenu", "selectstart"]) this.listen(element, type, (event) => event.preventDefault());
  }

  destroy(): void {
    for (const remove of this.removals.splice(0)) remove();
  }

  /** A drag goes on outside the viewport, and ends there. */
  private followPress(viewport: ScreenViewport): void {
    // The viewport may stand in another window than the page.
    const { defaultView: view } = this.element.ownerDocument;
    if (!view) return;
    const stop = () => {
      view.removeEventListener("mousemove", follow, true);
      view.removeEventListener("mouseup", follow, true);
    };
    const follow = (event: MouseEvent) => {
      if (event.buttons === 0) stop();
      if (this.element.contains(event.target as Node)) return;
      if (viewport.isDisposed) stop();
      else this.addEvent(event, viewport);
    };
    view.addEventListener("mousemove", follow, true);
    view.addEventListener("mouseup", follow, true);
    this.removals.push(stop);
  }

  /**
   * Takes the keyboard from a text field, as the default action of the event would have done. Fields hand over what was
   * typed in the next turn: the press has to wait, so that the tool knows it by then.
   */
  private endTyping(): Promise<void> | undefined {
    const { activeElement: focused, body } = this.element.ownerDocument;
    if (!focused || focused === body || !("blur" in focused) || this.element.contains(focused)) return undefined;
    (focused as HTMLElement).blur();
    return new Promise((resolve) => setTimeout(resolve));
  }

  private listen(element: HTMLElement, type: string, listener: (event: Event) => void): void {
    element.addEventListener(type, listener, { passive: false });
    this.removals.push(() => element.removeEventListener(type, listener));
  }
}
