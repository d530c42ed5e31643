import { useEffect, useState } from "react";

/** In milliseconds. */
const delay = 200;

/** Returns `initial` at first and whenever that is the present value again; another value only after a moment. */
export function useDelayed<T>({ initial, current }: { readonly initial: T; readonly current: T }): T {
  const [shown, setShown] = useState(initial);
  useEffect(() => {
    if (current === initial) return setShown(initial);
    const timer = setTimeout(() => setShown(current), delay);
    return () => clearTimeout(timer);
  }, [initial, current]);
  return shown;
}
