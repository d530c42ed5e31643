import { Logger } from "#core/logging/Logger.ts";
import { UiCore } from "#ui/kit/foundation/UiCore.ts";

/** Whether an element may take the focus when what it stands in opens. */
export function isFocusable(element: Element | null | undefined): boolean {
  // Elements of other windows are of other classes.
  if (!element || !("tabIndex" in element)) return false;
  const hasTabIndex = element.hasAttribute("tabindex");
  if (hasTabIndex && Number(element.tabIndex) < 0) return false;
  if (element.classList.contains("core-focus-trap-ignore-initial") || element.hasAttribute("disabled")) return false;
  if (hasTabIndex) return true;
  if (element.matches("a")) return element.matches('[href]:not([href=""], [rel="ignore"])');
  if (element.matches("input")) return !element.matches('[type="hidden"], [type="file"]');
  return /^(button|select|textarea)$/i.test(element.tagName);
}

/** Returns the first element in document order that may take the focus. */
export function findFirstFocusableDescendant(container: Element): Element | undefined {
  for (const child of container.children) {
    const found = isFocusable(child) ? child : findFirstFocusableDescendant(child);
    if (found) return found;
  }
  return undefined;
}

export function processFindLastFocusableDescendant(container: Element): Element | undefined {
  for (const child of Array.from(container.children).reverse()) {
    const found = processFindLastFocusableDescendant(child) ?? (isFocusable(child) ? child : undefined);
    if (found) return found;
  }
  return undefined;
}

/** A selector, or a reference to the element itself. */
export type InitialFocus = string | { readonly current: Element | null };

/** Returns the element that takes the focus when `container` opens. */
export function getInitialFocusElement(
  container: Element | null | undefined,
  initialFocus?: InitialFocus,
): Element | undefined {
  if (!container) return undefined;
  if (typeof initialFocus === "object") return initialFocus.current ?? undefined;
  if (initialFocus !== undefined) {
    const found = container.querySelector(initialFocus);
    if (found) return found;
    Logger.logError(`${UiCore.packageName}.FocusTrap`, `Unable to locate element via selector ${initialFocus}`);
  }
  return findFirstFocusableDescendant(container);
}
