/** A `ref` for the button of a dialog that Enter presses, where that isn't the first one: Enter must not lose anything. */
export function focusLater(button: HTMLButtonElement | null): void {
  requestAnimationFrame(() => button?.focus());
}
