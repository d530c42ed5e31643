import { useCallback, useEffect, useInsertionEffect, useRef, useState } from "react";

/** Returns a reference that always holds the latest value. */
export function useLatestRef<T>(value: T): { readonly current: T } {
  const ref = useRef(value);
  ref.current = value;
  return ref;
}

/** Returns a function that stays the same and calls the latest one. For events and effects, not while drawing. */
export function useUnreactiveCallback<Args extends unknown[], Result>(
  callback: (...args: Args) => Result,
): (...args: Args) => Result {
  const latest = useRef(callback);
  useInsertionEffect(() => {
    latest.current = callback;
  });
  return useCallback((...args: Args) => latest.current(...args), []);
}

/** Returns `false` while a component is drawn for the first time, when none of its elements is in the page yet. */
export function useIsClient(): boolean {
  const [isClient, setClient] = useState(false);
  useEffect(() => setClient(true), []);
  return isClient;
}

/** Returns what the factory makes, and disposes it when there is another factory, and in the end. */
export function useDisposable<T extends { readonly dispose: () => void }>(createDisposable: () => T): T {
  const [made, setMade] = useState(() => ({ createDisposable, value: createDisposable() }));
  const latest = useRef<typeof made>(made);
  useEffect(() => {
    if (latest.current.createDisposable === createDisposable) return;
    latest.current.value.dispose();
    latest.current = { createDisposable, value: createDisposable() };
    setMade(latest.current);
  }, [createDisposable]);
  useEffect(() => () => latest.current.value.dispose(), []);
  return made.value;
}

/** Calls back every `delay` milliseconds; never without a delay. */
export function useInterval(callback: () => void, delay: number | null | undefined): void {
  const latest = useLatestRef(callback);
  useEffect(() => {
    if (delay === null || delay === undefined) return;
    const interval = setInterval(() => latest.current(), delay);
    return () => clearInterval(interval);
  }, [delay, latest]);
}

/** Cleans up in the end, if the condition then holds. */
export function useConditionalCleanup(condition: boolean, cleanup: () => void): void {
  const latest = useLatestRef({ condition, cleanup });
  useEffect(
    () => () => {
      if (latest.current.condition) latest.current.cleanup();
    },
    [latest],
  );
}

/** Returns a value as it was `delay` milliseconds ago. One that changes faster is never returned. */
export function useDelayed<T>(value: T, { delay }: { readonly delay?: number } = { delay: 500 }): T | undefined {
  const [delayed, setDelayed] = useState<T>();
  useEffect(() => {
    if (delay === 0) return setDelayed(() => value);
    const timer = setTimeout(() => setDelayed(() => value), delay);
    return () => clearTimeout(timer);
  }, [value, delay]);
  return delayed;
}
