/*
 * Lets a group of controls share one tab stop. An effect keeps `tabIndex` 0 on a single control
 * and -1 on the others, and updates that when the content or the focus changes. The returned key
 * handler only moves the focus; the `focusin` that follows makes the newly focused control the tab
 * stop. Both read the controls from the page each time, so no list can become stale.
 */
import { type KeyboardEvent, type RefObject, useLayoutEffect } from "react";

const items = "button, a[href], input, select, [tabindex]";

export interface RovingFocusOptions {
  readonly orientation?: "horizontal" | "vertical";
  /** Which descendants the arrow keys go to: all controls when absent. */
  readonly selector?: string;
  readonly isDisabled?: boolean;
}

/**
 * Makes the controls in a container one tab stop. Arrow keys move along its orientation, Home and End jump.
 * Returns the container's key handler.
 */
export function useRovingFocus(
  container: RefObject<HTMLElement | null>,
  { orientation = "horizontal", selector = items, isDisabled = false }: RovingFocusOptions = {},
): (event: KeyboardEvent<HTMLElement>) => void {
  useLayoutEffect(() => {
    const element = container.current;
    if (!element || isDisabled) return;
    const keepOneStop = () => {
      const controls = getControls(element, selector);
      const { activeElement } = element.ownerDocument;
      // In order of preference: the focused control, a selected or checked one, the stop so far,
      // the first. With no controls this is `undefined` and the loop does nothing.
      const stop =
        controls.find((control) => control === activeElement) ??
        controls.find((control) => control.matches('[aria-selected="true"], [aria-checked="true"]')) ??
        controls.find(({ tabIndex }) => tabIndex === 0) ??
        controls[0];
      for (const control of controls) {
        const tabIndex = control === stop ? 0 : -1;
        // A button without the attribute reads 0 as well, so the attribute is checked separately.
        if (control.tabIndex !== tabIndex || !control.hasAttribute("tabindex")) control.tabIndex = tabIndex;
      }
    };
    keepOneStop();
    const observer = new MutationObserver(keepOneStop);
    // `tabindex` is not among the watched attributes, so what `keepOneStop` writes doesn't call it
    // again.
    observer.observe(element, { childList: true, subtree: true, attributeFilter: ["disabled", "aria-selected"] });
    element.addEventListener("focusin", keepOneStop);
    return () => {
      observer.disconnect();
      element.removeEventListener("focusin", keepOneStop);
    };
  }, [container, selector, isDisabled]);

  return (event) => {
    if (isDisabled || event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return;
    const element = container.current;
    const target = event.target as HTMLElement;
    // Menus that a control has opened report their keys here too.
    if (!element?.contains(target) || isTyping(target)) return;
    const controls = getControls(element, selector);
    const current = controls.indexOf(target);
    // The key may come from an element that `selector` leaves out; there is no place to move from
    // then.
    if (current < 0) return;
    const isRightToLeft = orientation === "horizontal" && getComputedStyle(element).direction === "rtl";
    const [back, forth] = orientation === "vertical" ? ["ArrowUp", "ArrowDown"] : ["ArrowLeft", "ArrowRight"];
    // In right-to-left text the next control is on the left, so ArrowLeft goes forward.
    const steps: Readonly<Record<string, number>> = { [back]: isRightToLeft ? 1 : -1, [forth]: isRightToLeft ? -1 : 1 };
    const step = steps[event.key];
    const { length } = controls;
    // Adding `length` keeps the sum from being negative: with 4 controls, back from the first is
    // (0 - 1 + 4) % 4 = 3, the last. Other keys have no step and give `undefined`, which leaves
    // the event alone.
    const next =
      event.key === "Home" ? 0 : event.key === "End" ? length - 1 : step && (current + step + length) % length;
    if (next === undefined) return;
    event.preventDefault();
    controls[next]?.focus();
  };
}

function getControls(container: HTMLElement, selector: string): HTMLElement[] {
  // Disabled or undisplayed controls can't take the focus, and the arrow keys would get stuck at
  // them.
  return Array.from(container.querySelectorAll<HTMLElement>(selector)).filter(
    (control) => !control.hasAttribute("disabled") && control.checkVisibility(),
  );
}

/** Whether arrow keys have a meaning of their own in a control. */
function isTyping(element: HTMLElement): boolean {
  return element.matches('select, textarea, input:not([type="checkbox"], [type="radio"], [type="button"])');
}
