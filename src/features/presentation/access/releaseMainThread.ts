/** Gives the page a turn: input and drawing come first. */
export function releaseMainThread(): Promise<void> {
  // Much sooner than a timer, which browsers hold back by 4 ms.
  return globalThis.scheduler?.yield() ?? new Promise((resolve) => setTimeout(resolve, 0));
}

/** How long work may hold the page up, in milliseconds: half a frame. */
const timeSlice = 8;

/** Returns a function to await in a long loop. It gives the page a turn once the last one is a while ago. */
export function createMainThreadReleaseOnTimePassedHandler(): () => Promise<void> | undefined {
  let start = performance.now();
  return () => {
    if (performance.now() - start < timeSlice) return undefined;
    return releaseMainThread().then(() => {
      start = performance.now();
    });
  };
}
