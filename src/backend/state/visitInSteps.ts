import { setImmediate } from "node:timers/promises";

/** In milliseconds: how long others wait at most. */
const stepLength = 10;

/** Calls a function for each item. The process answers others in between. */
export async function visitInSteps<T>(items: Iterable<T>, visit: (item: T) => void): Promise<void> {
  let end = performance.now() + stepLength;
  for (const item of items) {
    visit(item);
    if (performance.now() < end) continue;
    await setImmediate();
    end = performance.now() + stepLength;
  }
}
