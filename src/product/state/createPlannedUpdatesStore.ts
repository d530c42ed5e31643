/** A value outside of components, which redraws those that read it by `useSyncExternalStore`. */
export interface PlannedUpdatesStore<T> {
  getSnapshot(): T;
  /** Returns a function that ends it. */
  subscribe(listener: () => void): () => void;
  setSnapshot(next: T): void;
}

export function createPlannedUpdatesStore<T>(initial: T): PlannedUpdatesStore<T> {
  const listeners = new Set<() => void>();
  let current = initial;
  return {
    getSnapshot: () => current,
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    setSnapshot(next) {
      current = next;
      for (const listener of listeners) listener();
    },
  };
}
