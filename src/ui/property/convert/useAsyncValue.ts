/*
 * Waits for a promise in an effect and has the component drawn again with its result. Plain values
 * pass straight through.
 */
import { useEffect, useState } from "react";
import { Logger } from "#core/logging/Logger.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";

/** Returns a value; while there is only a promise of it, nothing. */
export function useAsyncValue<T>(value: T | Promise<T>): T | undefined {
  const [settled, setSettled] = useState<{ readonly promise: unknown; readonly value: T }>();
  useEffect(() => {
    if (!(value instanceof Promise)) return;
    let isWanted = true;
    value.then(
      (result) => isWanted && setSettled({ promise: value, value: result }),
      (error: unknown) => Logger.logError(UiComponents.loggerCategory("useAsyncValue"), error),
    );
    return () => {
      isWanted = false;
    };
  }, [value]);
  if (!(value instanceof Promise)) return value;
  // After a change of promise the state still holds the earlier result, which must not be shown
  // for the new one.
  return settled?.promise === value ? settled.value : undefined;
}
