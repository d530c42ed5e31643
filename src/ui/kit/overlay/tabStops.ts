import { focusable } from "#ui/kit/foundation/getFocusableElements.ts";

/** Returns what the Tab key stops at in a container, in document order. */
export function getTabStops(container: Element): HTMLElement[] {
  const all = Array.from(container.querySelectorAll<HTMLElement>(focusable)).filter(
    (element) =>
      element.tabIndex >= 0 &&
      !element.matches(":disabled") &&
      !element.closest("[inert]") &&
      element.checkVisibility({ visibilityProperty: true }),
  );
  return all.filter((element) => !isPassedOver(element, all));
}

/** The radio buttons of a group are one stop: the one that is checked. */
function isPassedOver(element: HTMLElement, all: readonly HTMLElement[]): boolean {
  if (!isRadio(element) || element.checked || element.name === "") return false;
  return all.some(
    (other) => isRadio(other) && other.checked && other.name === element.name && other.form === element.form,
  );
}

function isRadio(element: HTMLElement): element is HTMLInputElement {
  return element.matches('input[type="radio"]');
}

/** Whether the focus is in a container, and the Tab key leaves it there. */
export function staysInside(container: Element, isBackwards: boolean): boolean {
  const { activeElement } = container.ownerDocument;
  if (!activeElement || !container.contains(activeElement)) return false;
  const wanted = isBackwards ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  return getTabStops(container).some((stop) => activeElement.compareDocumentPosition(stop) & wanted);
}

/**
 * Lets the Tab key go on behind the control that opened a box, as if the box stood there. Returns whether the key is
 * done with.
 */
export function leaveToOpener(
  box: Element | null,
  opener: HTMLElement | null | undefined,
  event: KeyboardEvent,
): boolean {
  if (event.key !== "Tab" || !opener || !box?.contains(box.ownerDocument.activeElement)) return false;
  (opener.tabIndex >= 0 ? opener : getTabStops(opener)[0])?.focus();
  // Forwards the browser itself goes on from there.
  if (event.shiftKey) event.preventDefault();
  return event.shiftKey;
}
