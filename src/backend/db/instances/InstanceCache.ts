import { LRUMap } from "#core/collections/LRUCache.ts";
import type { Id64String } from "#core/ids/Id64.ts";

interface Entry<V> {
  readonly value: V;
  readonly aliases: readonly string[];
}

/** What was read of instances last, by their ids, or by other texts that name them. */
export class InstanceCache<V> {
  private readonly entries: LRUMap<Id64String, Entry<V>>;
  private readonly ids = new Map<string, Id64String>();

  /** @param limit how many instances are kept in memory */
  constructor(limit: number) {
    this.entries = new LRUMap(limit);
  }

  get(id: Id64String): V | undefined {
    return this.entries.get(id)?.value;
  }

  idOf(alias: string): Id64String | undefined {
    return this.ids.get(alias);
  }

  /** `aliases` replace those that the instance had. */
  set(id: Id64String, value: V, aliases: readonly string[] = []): void {
    this.delete(id);
    if (this.entries.size >= this.entries.limit) this.forget(this.entries.shift()?.[1]);
    this.entries.set(id, { value, aliases });
    for (const alias of aliases) this.ids.set(alias, id);
  }

  delete(id: Id64String): void {
    this.forget(this.entries.delete(id));
  }

  clear(): void {
    this.entries.clear();
    this.ids.clear();
  }

  private forget(entry: Entry<V> | undefined): void {
    for (const alias of entry?.aliases ?? []) this.ids.delete(alias);
  }
}
