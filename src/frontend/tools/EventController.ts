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

type AddEvent = (event: Event, viewport: ScreenViewport) => void;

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
        this.addEvent(event, viewport);
      });
    // The right button belongs to the tools, and a drag selects no texts.
    for (const type of ["contextmenu", "selectstart"]) this.listen(element, type, (event) => event.preventDefault());
  }

  destroy(): void {
    for (const remove of this.removals.splice(0)) remove();
  }

  /** A drag goes on outside the viewport, and ends there. */
  private followPress(viewport: ScreenViewport): void {
    const focused = document.activeElement;
    // The default action would have taken the keyboard from a text field.
    if (focused instanceof HTMLElement && !this.element.contains(focused)) focused.blur();
    const stop = () => {
      removeEventListener("mousemove", follow, true);
      removeEventListener("mouseup", follow, true);
    };
    const follow = (event: MouseEvent) => {
      if (event.buttons === 0) stop();
      if (event.target instanceof Node && this.element.contains(event.target)) return;
      if (viewport.isDisposed) stop();
      else this.addEvent(event, viewport);
    };
    addEventListener("mousemove", follow, true);
    addEventListener("mouseup", follow, true);
    this.removals.push(stop);
  }

  private listen(element: HTMLElement, type: string, listener: (event: Event) => void): void {
    element.addEventListener(type, listener, { passive: false });
    this.removals.push(() => element.removeEventListener(type, listener));
  }
}
