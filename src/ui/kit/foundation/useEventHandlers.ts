import { useUnreactiveCallback } from "./lifecycleHooks.ts";

/** Returns one handler that calls the given ones in order. It stays the same. */
export function useEventHandlers<Event>(
  ...handlers: readonly (((event: Event) => void) | undefined)[]
): (event: Event) => void {
  return useUnreactiveCallback((event: Event) => {
    for (const handler of handlers) handler?.(event);
  });
}
