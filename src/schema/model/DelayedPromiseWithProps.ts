import type { SchemaItemKey } from "#schema/SchemaItemKey.ts";
import type { SchemaKey } from "#schema/SchemaKey.ts";

/**
 * A reference to an item that may not be loaded yet. Names and comparisons only need the item's key; awaiting it gives the
 * item, which it loads once. A load that fails is tried again by the next `await`.
 */
export class DelayedPromiseWithProps<T> implements PromiseLike<T> {
  readonly key: SchemaItemKey;
  private readonly load: () => T | PromiseLike<T>;
  private loaded?: Promise<T>;

  constructor(key: SchemaItemKey, load: () => T | PromiseLike<T>) {
    this.key = key;
    this.load = load;
  }

  get name(): string {
    return this.key.name;
  }

  get schemaName(): string {
    return this.key.schemaName;
  }

  get schemaKey(): SchemaKey {
    return this.key.schemaKey;
  }

  get fullName(): string {
    return this.key.fullName;
  }

  matches(other: SchemaItemKey): boolean {
    return this.key.matches(other);
  }

  matchesFullName(text: string): boolean {
    return this.key.matchesFullName(text);
  }

  // biome-ignore lint/suspicious/noThenProperty: being awaited is what a reference is for.
  then<R = T, E = never>(
    fulfilled?: ((item: T) => R | PromiseLike<R>) | null,
    rejected?: ((reason: unknown) => E | PromiseLike<E>) | null,
  ): Promise<R | E> {
    this.loaded ??= this.loadOnce();
    return this.loaded.then(fulfilled, rejected);
  }

  private async loadOnce(): Promise<T> {
    try {
      return await this.load();
    } catch (error) {
      this.loaded = undefined;
      throw error;
    }
  }
}

/** A reference to an item that is at hand already. */
export function referTo<T extends { readonly key: SchemaItemKey }>(item: T): DelayedPromiseWithProps<T> {
  return new DelayedPromiseWithProps(item.key, () => item);
}
