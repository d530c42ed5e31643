import { useEffect, useState } from "react";

export interface AsyncValue<T> {
  /** Until a new value is there, the one before. */
  readonly value: T | undefined;
  readonly inProgress: boolean;
}

type Getter<T> = () => Promise<T>;

interface Outcome<T> {
  readonly getter: Getter<T>;
  readonly value?: T;
  readonly error?: Error;
}

/**
 * Gets a value whenever the function is another one, so callers memoize it. A late result of an earlier function is
 * dropped. A failure is thrown when the component is drawn next, for the error boundary around it.
 */
export function useDebouncedAsyncValue<T>(getter: Getter<T> | undefined): AsyncValue<T> {
  const [outcome, setOutcome] = useState<Outcome<T>>();
  useEffect(() => {
    if (!getter) return setOutcome(undefined);
    let isWanted = true;
    // A function that is replaced in the same turn is never called.
    const started = Promise.resolve().then(() => (isWanted ? getter() : undefined));
    started.then(
      (value) => isWanted && setOutcome({ getter, value }),
      (error: unknown) => {
        const known = error instanceof Error ? error : new Error("Exception in useDebouncedAsyncValue");
        if (isWanted) setOutcome({ getter, error: known });
      },
    );
    return () => {
      isWanted = false;
    };
  }, [getter]);
  if (!getter) return { value: undefined, inProgress: false };
  if (outcome?.error && outcome.getter === getter) throw outcome.error;
  return { value: outcome?.value, inProgress: outcome?.getter !== getter };
}
