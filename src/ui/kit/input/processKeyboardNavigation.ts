/**
 * Moves through the options of a list by a key, past those that are disabled.
 * Returns the new index, and whether the key means anything to a list.
 */
export function processKeyboardNavigation(
  options: readonly { readonly disabled?: boolean }[],
  currentIndex: number,
  key: string,
): readonly [index: number, isHandled: boolean] {
  const start = Math.max(currentIndex, 0);
  const isEnabled = ({ disabled }: { readonly disabled?: boolean }) => !disabled;
  const choose = (index: number) => [index < 0 ? start : index, true] as const;
  switch (key) {
    case "ArrowDown":
    case "PageDown":
      return choose(options.findIndex((option, index) => index > currentIndex && isEnabled(option)));
    case "ArrowUp":
    case "PageUp":
      return choose(options.slice(0, start).findLastIndex(isEnabled));
    case "Home":
      return choose(options.findIndex(isEnabled));
    case "End":
      return choose(options.findLastIndex(isEnabled));
    default:
      return [start, false];
  }
}
