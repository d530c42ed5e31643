import { useCallback, useRef, useState } from "react";

/**
 * Returns a value that an owner may control, and its setter. Without a controlled value the component keeps its own.
 * Setting the value that is there already reports nothing.
 */
export function useControlledState<T>(
  initial: T,
  controlled: T | undefined,
  setControlled?: (value: T) => void,
): readonly [value: T, setValue: (value: T) => void] {
  const [own, setOwn] = useState(initial);
  const value = controlled !== undefined ? controlled : own;
  const latest = useRef({ value, setControlled });
  latest.current = { value, setControlled };
  const setValue = useCallback((next: T) => {
    if (Object.is(next, latest.current.value)) return;
    latest.current.value = next;
    setOwn(() => next);
    latest.current.setControlled?.(next);
  }, []);
  return [value, setValue];
}
