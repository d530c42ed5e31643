import { collect } from "#features/presentation/access/collect.ts";
import { type InstanceKey, Key } from "#features/presentation/keys/Key.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import type { CustomSelectable, Selectables } from "./Selectables.ts";

/** Reads selectables as keys. The instances behind custom ones are loaded once. */
export class SelectableKeys {
  private readonly loading = new WeakMap<CustomSelectable, Promise<void>>();
  private readonly loaded = new WeakMap<CustomSelectable, readonly InstanceKey[]>();

  /** The keys that are known by now. Nodes of trees are keys themselves. */
  toKeySet({ instanceKeys, custom }: Selectables): KeySet {
    const keys = new KeySet();
    for (const [className, ids] of instanceKeys) keys.addIds(className, ids);
    for (const selectable of custom.values())
      keys.add(Key.isNodeKey(selectable.data) ? selectable.data : (this.loaded.get(selectable) ?? []));
    return keys;
  }

  /** Waits until all keys are known. */
  async load({ custom }: Selectables): Promise<void> {
    const unknown = [...custom.values()].filter(({ data }) => !Key.isNodeKey(data));
    await Promise.all(unknown.map((selectable) => this.loadOne(selectable)));
  }

  private loadOne(selectable: CustomSelectable): Promise<void> {
    let loading = this.loading.get(selectable);
    if (!loading) {
      loading = collect(selectable.loadInstanceKeys()).then(
        (keys) => void this.loaded.set(selectable, keys),
        (error: unknown) => {
          this.loading.delete(selectable);
          throw error;
        },
      );
      this.loading.set(selectable, loading);
    }
    return loading;
  }
}
