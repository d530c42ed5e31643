/**
 * Makes each call wait for the end of the one before. Calls with the same arguments share one run for as long as it
 * waits or runs, so that a flood of them is one.
 */
export function oneAtATime<Args extends readonly unknown[], Result>(
  run: (...args: Args) => Promise<Result>,
): (...args: Args) => Promise<Result> {
  const open = new Map<string, Promise<Result>>();
  let last: Promise<unknown> = Promise.resolve();
  return (...args) => {
    const key = JSON.stringify(args);
    const present = open.get(key);
    if (present) return present;
    const start = () => run(...args);
    const result = last.then(start, start).finally(() => open.delete(key));
    open.set(key, result);
    last = result;
    return result;
  };
}
