/** What can have the focus. */
export const focusable =
  'a[href], button, input:not([type="hidden"]), select, textarea, summary, iframe, audio[controls], video[controls], [contenteditable]:not([contenteditable="false"]), [tabindex]';

/** Returns what can take the focus in a container, by the Tab key or from code, in document order. */
export function getFocusableElements(container: Element | null | undefined): HTMLElement[] {
  if (!container) return [];
  return Array.from(container.querySelectorAll<HTMLElement>(focusable)).filter(
    (element) =>
      !element.hasAttribute("disabled") &&
      !element.classList.contains("dxu-disabled") &&
      element.getAttribute("aria-disabled") !== "true",
  );
}
