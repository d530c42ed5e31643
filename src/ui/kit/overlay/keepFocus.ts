import { focusable } from "#ui/kit/foundation/getFocusableElements.ts";
import { getTabStops } from "./tabStops.ts";

/** How long to wait, in milliseconds: whoever removes a control may move the focus, or add new content, right afterwards. */
const patience = 250;

/** Elements that got the focus from `keepFocus`, and not from people. */
const substitutes = new WeakSet<Element>();

/** Marks a bar that takes the focus when it appears and the control that had it goes. */
export const takesFocus = { "data-takes-focus": "" } as const;

/**
 * Moves the focus to what is beside a control that is removed, hidden or disabled while people work with the keyboard.
 * The browser would leave it nowhere: arrow keys do nothing then, and screen readers begin again at the top of the page.
 * Returns a function that ends it.
 *
 * @param isLeft Says of a control whether what is around it gets the keys anyway, such as a view. Nothing is done there.
 */
export function keepFocus(document: Document, isLeft?: (control: Element) => boolean): () => void {
  let usesKeyboard = false;
  /** Where people were before the open dialog. What had the focus there may be gone by the time it closes. */
  let opener: FocusPlace | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const follow = (place: FocusPlace) => {
    const { activeElement, body } = document;
    const isNowhere = !activeElement || activeElement === body;
    if (isNowhere && usesKeyboard && !canHaveFocus(place.element))
      focusNearest((isInDialog(place.element) && opener) || place);
    if (isNowhere) opener = undefined;
  };
  const listeners = {
    keydown: () => {
      usesKeyboard = true;
    },
    pointerdown: () => {
      usesKeyboard = false;
    },
    focusin: ({ target }: FocusEvent) => {
      if (!isInDialog(target as Element)) opener = undefined;
    },
    focusout: ({ target, relatedTarget }: FocusEvent) => {
      const left = target as Element;
      substitutes.delete(left);
      const opensDialog = !isInDialog(left) && (!relatedTarget || isInDialog(relatedTarget as Element));
      if ((relatedTarget && !opensDialog) || !document.hasFocus() || isLeft?.(left)) return;
      const place = notePlace(left);
      if (opensDialog) opener = place;
      if (relatedTarget) return;
      clearTimeout(timer);
      timer = setTimeout(follow, patience, place);
    },
  };
  for (const [type, listener] of Object.entries(listeners))
    document.addEventListener(type, listener as EventListener, true);
  return () => {
    clearTimeout(timer);
    for (const [type, listener] of Object.entries(listeners))
      document.removeEventListener(type, listener as EventListener, true);
  };
}

const isInDialog = (element: Element) => element.closest("dialog, [role=dialog], [role=alertdialog]") !== null;

/** Whether nothing has the focus, or only what was beside a control that is gone: then what opens can take it. */
export function isFocusFree({ activeElement, body }: Document): boolean {
  return !activeElement || activeElement === body || substitutes.has(activeElement);
}

interface FocusPlace {
  readonly element: Element;
  /** The elements around it, the innermost first. */
  readonly around: readonly Element[];
  /** What could have the focus instead, the nearest first: those that follow it, then those before it. */
  readonly others: readonly Element[];
  /** The first element with `takesFocus`, if there was one. */
  readonly taker: Element | null;
}

const findTaker = (document: Document) => document.querySelector("[data-takes-focus]");

function notePlace(element: Element): FocusPlace {
  const around: Element[] = [];
  for (let outer = element.parentElement; outer; outer = outer.parentElement) around.push(outer);
  const all = Array.from(element.ownerDocument.querySelectorAll(focusable));
  const index = all.indexOf(element);
  const others = [...all.slice(index + 1), ...all.slice(0, Math.max(index, 0)).reverse()];
  return { element, around, others, taker: findTaker(element.ownerDocument) };
}

function canHaveFocus(element: Element): boolean {
  return (
    element.isConnected &&
    element.checkVisibility({ visibilityProperty: true }) &&
    !element.matches(":disabled, [inert] *")
  );
}

function focusNearest({ element, around, others, taker }: FocusPlace): void {
  const newTaker = findTaker(element.ownerDocument);
  if (newTaker && newTaker !== taker && getTabStops(newTaker).some(tryFocus)) return;
  const isScreenGone = around.some((outer) => !outer.isConnected && outer.querySelector("h1, h2, h3") !== null);
  for (const outer of around) {
    if (!outer.isConnected || outer === outer.ownerDocument.body) continue;
    const stops = isScreenGone ? [] : getTabStops(outer);
    const nearest = others.find((other) => stops.includes(other as HTMLElement)) ?? stops[0];
    if (isScreenGone ? focusStart(outer as HTMLElement) : nearest && tryFocus(nearest as HTMLElement)) return;
  }
}

/** Focuses an element itself, such as the place of a new screen: the Tab key then goes to its first control. */
function focusStart(container: HTMLElement): boolean {
  if (container.hasAttribute("tabindex")) return tryFocus(container);
  container.tabIndex = -1;
  container.style.outline = "none";
  const restore = () => {
    container.removeAttribute("tabindex");
    container.style.outline = "";
  };
  container.addEventListener("blur", restore, { once: true });
  const isFocused = tryFocus(container);
  if (!isFocused) restore();
  return isFocused;
}

function tryFocus(element: HTMLElement): boolean {
  element.focus({ preventScroll: true });
  const isFocused = element.ownerDocument.activeElement === element;
  if (isFocused) substitutes.add(element);
  return isFocused;
}
