export interface CancellableTimeout {
  readonly promise: Promise<void>;
  /** Stops the timer, and rejects the promise without a reason if the time isn't over yet. */
  cancel(): void;
}

/** Returns a promise that resolves after some milliseconds. */
export function createCancellableTimeoutPromise(timeoutMs: number): CancellableTimeout {
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  const timer = setTimeout(resolve, timeoutMs);
  return {
    promise,
    cancel() {
      clearTimeout(timer);
      reject();
    },
  };
}
