/*
 * Wraps the built-in `Map` for text keys and for number keys, and copies keys or values out as
 * arrays or as `AList`. Setting a key again keeps its place in the order, while removing and
 * setting it again moves it to the end. `set` and `put` do the same, as do `contains` and
 * `containsKey`.
 */
import { AList } from "./AList.ts";

/** Values by text, in the order in which their keys first came. */
export class StringMap<T> {
  private readonly entries = new Map<string, T>();

  size(): number {
    return this.entries.size;
  }

  contains(key: string): boolean {
    return this.entries.has(key);
  }

  containsKey(key: string): boolean {
    return this.entries.has(key);
  }

  get(key: string): T | undefined {
    // Also `undefined` for a key stored with that value; `contains` tells the two cases apart.
    return this.entries.get(key);
  }

  set(key: string, value: T): void {
    this.entries.set(key, value);
  }

  put(key: string, value: T): void {
    this.entries.set(key, value);
  }

  remove(key: string): void {
    this.entries.delete(key);
  }

  clear(): void {
    this.entries.clear();
  }

  keysArray(): string[] {
    // A copy, so the map may be changed while the caller walks through it.
    return [...this.entries.keys()];
  }

  valuesArray(): T[] {
    return [...this.entries.values()];
  }

  keys(): AList<string> {
    return toList(this.entries.keys());
  }

  values(): AList<T> {
    return toList(this.entries.values());
  }
}

/** Values by whole numbers. */
export class IntMap<T> {
  private readonly values = new Map<number, T>();

  size(): number {
    return this.values.size;
  }

  contains(key: number): boolean {
    return this.values.has(key);
  }

  get(key: number): T | undefined {
    return this.values.get(key);
  }

  set(key: number, value: T): void {
    this.values.set(key, value);
  }

  clear(): void {
    this.values.clear();
  }
}

function toList<T>(elements: Iterable<T>): AList<T> {
  const list = new AList<T>();
  for (const element of elements) list.add(element);
  return list;
}
