import { useEffect, useState } from "react";

/** Returns whether a component has been there for a while, so that an indicator which would only flash is held back. */
export function useDelay(delayMilliseconds = 250): boolean {
  const [isOver, setOver] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setOver(true), delayMilliseconds);
    return () => clearTimeout(timer);
  }, [delayMilliseconds]);
  return isOver;
}
