import type { IDisposable } from "./dispose.ts";

/**
 * Calls `action` with the resources and disposes them, in their order, when it is done.
 * A promise counts as done when it settles.
 */
export function using<T extends IDisposable, R>(resources: T, action: (resource: T) => R): R;
export function using<T extends IDisposable[], R>(resources: [...T], action: (...resources: T) => R): R;
export function using(
  resources: IDisposable | IDisposable[],
  action: (...resources: IDisposable[]) => unknown,
): unknown {
  const list = Array.isArray(resources) ? resources : [resources];
  const disposeAll = () => {
    for (const resource of list) resource.dispose();
  };
  let result: unknown;
  try {
    result = action(...list);
  } catch (error) {
    disposeAll();
    throw error;
  }
  if (result instanceof Promise) return result.finally(disposeAll);
  disposeAll();
  return result;
}
