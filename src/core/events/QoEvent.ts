import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";

/** Any function; the parameters are those that the event is raised with. */
export type Listener = (...args: never[]) => unknown;

interface Entry<T extends Listener> {
  /** Cleared when the entry is removed while the event is being raised. */
  listener: T | undefined;
  readonly scope: object | undefined;
  readonly once: boolean;
}

/**
 * A synchronous event: `new QoEvent<(id: string) => void>()`.
 * Listeners are called in the order they were added. They may add and remove listeners, and raise the event again;
 * what one throws goes to `UnexpectedErrors`, and the others still run.
 */
export class QoEvent<T extends Listener = () => void> {
  private entries: Entry<T>[] = [];
  /** How many raises of this event are running, one inside the other. */
  private depth = 0;
  private hasRemovedEntries = false;

  /** Includes those removed during a raise that is still running. */
  get numberOfListeners(): number {
    return this.entries.length;
  }

  /** Adds a listener, called with `scope` as `this`. Returns a function that removes it. */
  addListener(listener: T, scope?: object): () => void {
    return this.add(listener, scope, false);
  }

  /** Like `addListener`, for the next raise only. */
  addOnce(listener: T, scope?: object): () => void {
    return this.add(listener, scope, true);
  }

  /** Removes the first entry with this very listener and scope, and tells whether there was one. */
  removeListener(listener: T, scope?: object): boolean {
    const index = this.find(listener, scope);
    if (index < 0) return false;
    if (this.depth > 0) this.release(this.entries[index]);
    else this.entries.splice(index, 1);
    return true;
  }

  /** Calls the listeners there are now; those added meanwhile wait for the next raise. */
  raiseEvent(...args: Parameters<T>): void {
    const entries = this.entries;
    const count = entries.length;
    if (count === 0) return;
    this.depth++;
    try {
      for (let i = 0; i < count; i++) {
        const entry = entries[i];
        const listener = entry.listener;
        if (!listener) continue;
        // Before the call: the listener may raise this event again.
        if (entry.once) this.release(entry);
        try {
          this.call(listener, entry.scope, args);
        } catch (error) {
          UnexpectedErrors.handle(error);
        }
      }
    } finally {
      this.depth--;
      if (this.depth === 0 && this.hasRemovedEntries) {
        this.entries = this.entries.filter((entry) => entry.listener);
        this.hasRemovedEntries = false;
      }
    }
  }

  has(listener: T, scope?: object): boolean {
    return this.find(listener, scope) >= 0;
  }

  /** Removes all listeners. A running raise calls none of those it has yet to call. */
  clear(): void {
    for (const entry of this.entries) entry.listener = undefined;
    this.entries = [];
  }

  protected call(listener: T, scope: object | undefined, args: Parameters<T>): unknown {
    return Reflect.apply(listener, scope, args);
  }

  private add(listener: T, scope: object | undefined, once: boolean): () => void {
    this.entries.push({ listener, scope, once });
    return () => {
      this.removeListener(listener, scope);
    };
  }

  private find(listener: T, scope: object | undefined): number {
    return this.entries.findIndex((entry) => entry.listener === listener && entry.scope === scope);
  }

  private release(entry: Entry<T>): void {
    entry.listener = undefined;
    this.hasRemovedEntries = true;
  }
}
