import { QoEvent } from "#core/events/QoEvent.ts";

/**
 * Keeps the content of each tab in an element of its own, which moves to where the tab shows: between panels, floating
 * widgets and windows. What people have typed, opened and scrolled there stays.
 */
export class WidgetContentManager {
  /** Raised with a tab's id before its content leaves its place. */
  readonly onSaveTransientState = new QoEvent<(tabId: string) => void>();
  /** Raised with a tab's id once its content is in a place again. */
  readonly onRestoreTransientState = new QoEvent<(tabId: string) => void>();
  /** Raised when tabs are shown for the first time. */
  readonly onContentsChanged = new QoEvent();
  /** Holds the contents that don't show. */
  readonly parking: HTMLElement;
  private readonly contents = new Map<string, TabContent>();

  constructor() {
    this.parking = document.createElement("div");
    this.parking.hidden = true;
  }

  /** Returns the element that holds a tab's content, wherever it is; `undefined` until the tab is shown. */
  getContent(tabId: string): HTMLElement | undefined {
    return this.contents.get(tabId)?.element;
  }

  /** Shows a tab's content in an element. Without one, the content waits until it is shown again. */
  setContainer(tabId: string, container: HTMLElement | undefined): void {
    const content = this.contents.get(tabId) ?? new TabContent();
    if (container === content.container) return;
    if (!container) this.onSaveTransientState.raiseEvent(tabId);
    content.container = container;
    content.moveTo(container ?? this.parking);
    if (!this.contents.has(tabId)) {
      this.contents.set(tabId, content);
      this.onContentsChanged.raiseEvent();
    } else if (container) this.onRestoreTransientState.raiseEvent(tabId);
  }

  /** Takes a tab's content out of an element. */
  clearContainer(tabId: string, container: HTMLElement): void {
    if (this.contents.get(tabId)?.container === container) this.setContainer(tabId, undefined);
  }

  /** Forgets the contents of tabs that have gone from the layout. */
  dropOthers(tabs: Readonly<Record<string, unknown>>): void {
    const gone = Array.from(this.contents.entries()).filter(([tabId]) => !(tabId in tabs));
    for (const [tabId, { element }] of gone) {
      this.contents.delete(tabId);
      element.remove();
    }
    if (gone.length > 0) this.onContentsChanged.raiseEvent();
  }
}

class TabContent {
  readonly element: HTMLElement;
  container: HTMLElement | undefined;
  private scrolled: readonly ScrolledElement[] = [];
  private focused: HTMLElement | undefined;

  constructor() {
    this.element = document.createElement("div");
    this.element.className = "nz-tab-content";
  }

  moveTo(place: HTMLElement): void {
    const { element } = this;
    const { activeElement } = element.ownerDocument;
    if (element.checkVisibility()) {
      this.scrolled = findScrolledElements(element);
      this.focused = element.contains(activeElement) ? (activeElement as HTMLElement) : undefined;
    }
    // This keeps the focus, and frames keep their pages. It doesn't reach into another document.
    if (element.isConnected && place.isConnected && element.ownerDocument === place.ownerDocument)
      place.moveBefore(element, null);
    else place.append(element);
    if (!element.checkVisibility()) return;
    for (const { descendant, left, top } of this.scrolled) descendant.scrollTo({ left, top, behavior: "instant" });
    // Unless people have gone on elsewhere meanwhile.
    const { activeElement: current, body } = element.ownerDocument;
    if (current === body) this.focused?.focus({ preventScroll: true });
  }
}

interface ScrolledElement {
  readonly descendant: Element;
  readonly left: number;
  readonly top: number;
}

function findScrolledElements(element: HTMLElement): ScrolledElement[] {
  const scrolled: ScrolledElement[] = [];
  for (const descendant of element.querySelectorAll("*")) {
    const { scrollLeft: left, scrollTop: top } = descendant;
    if (left !== 0 || top !== 0) scrolled.push({ descendant, left, top });
  }
  return scrolled;
}
