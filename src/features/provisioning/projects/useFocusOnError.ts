import { type RefObject, useCallback, useEffect, useState } from "react";

/** Returns what moves the focus to the first field of a form that is wrong, once the form says so. */
export function useFocusOnError(form: RefObject<HTMLElement | null>): () => void {
  const [count, setCount] = useState(0);
  useEffect(() => {
    if (count > 0) form.current?.querySelector<HTMLElement>("[aria-invalid=true]")?.focus();
  }, [form, count]);
  return useCallback(() => setCount((before) => before + 1), []);
}
