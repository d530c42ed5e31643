import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { normalizeFullClassName } from "#features/presentation/access/classNames.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";

/** Stands for a set of instances, such as a group in a tree. */
export interface CustomSelectable {
  /** Unique within its level. */
  readonly identifier: string;
  /** Whatever its creator needs to know it again. */
  readonly data: unknown;
  loadInstanceKeys(): AsyncIterable<InstanceKey>;
}

/** What people can select. */
export type Selectable = InstanceKey | CustomSelectable;

export const Selectable = {
  isInstanceKey: (selectable: Selectable): selectable is InstanceKey => "id" in selectable,
} as const;

/** Things that are selected together, each of them once. */
export interface Selectables {
  /** Ids by the full name of their class, with a point between schema and class. */
  readonly instanceKeys: ReadonlyMap<string, ReadonlySet<Id64String>>;
  /** Keyed by their identifiers. */
  readonly custom: ReadonlyMap<string, CustomSelectable>;
}

/** For those who own them. */
interface MutableSelectables extends Selectables {
  readonly instanceKeys: Map<string, Set<Id64String>>;
  readonly custom: Map<string, CustomSelectable>;
}

export const Selectables = {
  create(selectables: Iterable<Selectable> | Selectables = []): MutableSelectables {
    const created: MutableSelectables = { instanceKeys: new Map(), custom: new Map() };
    if (isSelectables(selectables)) Selectables.addAll(created, selectables);
    else Selectables.add(created, selectables);
    return created;
  },

  /** The same as `add`, and faster for many of one class. */
  addAll(selected: MutableSelectables, { instanceKeys, custom }: Selectables): boolean {
    let hasChanged = false;
    for (const [className, ids] of instanceKeys) {
      const own = selected.instanceKeys.get(className) ?? new Set();
      const all = CompactIdSet.join([own, ids]);
      if (all.size === own.size) continue;
      selected.instanceKeys.set(className, all);
      hasChanged = true;
    }
    return Selectables.add(selected, custom.values()) || hasChanged;
  },

  /** The same as `remove`, and faster for many of one class. */
  removeAll(selected: MutableSelectables, { instanceKeys, custom }: Selectables): boolean {
    let hasChanged = false;
    for (const [className, ids] of instanceKeys) {
      const own = selected.instanceKeys.get(className) ?? new Set();
      const kept = CompactIdSet.subtract(own, ids);
      if (kept.size === own.size) continue;
      if (kept.size > 0) selected.instanceKeys.set(className, kept);
      else selected.instanceKeys.delete(className);
      hasChanged = true;
    }
    return Selectables.remove(selected, custom.values()) || hasChanged;
  },

  areEqual(a: Selectables, b: Selectables): boolean {
    if (a.instanceKeys.size !== b.instanceKeys.size || a.custom.size !== b.custom.size) return false;
    const hasAll = ([className, ids]: [string, ReadonlySet<Id64String>]) => {
      const others = b.instanceKeys.get(className);
      return others?.size === ids.size && CompactIdSet.subtract(ids, others).size === 0;
    };
    return a.instanceKeys.entries().every(hasAll) && a.custom.keys().every((identifier) => b.custom.has(identifier));
  },

  /** Returns whether any of them was new. */
  add({ instanceKeys, custom }: MutableSelectables, selectables: Iterable<Selectable>): boolean {
    let hasChanged = false;
    // Neighbours mostly have the same class.
    let givenName: string | undefined;
    let ids = new Set<Id64String>();
    for (const selectable of selectables) {
      if (!Selectable.isInstanceKey(selectable)) {
        hasChanged ||= !custom.has(selectable.identifier);
        custom.set(selectable.identifier, selectable);
        continue;
      }
      if (selectable.className !== givenName) {
        givenName = selectable.className;
        const className = normalizeClassName(givenName);
        ids = instanceKeys.get(className) ?? new Set();
        instanceKeys.set(className, ids);
      }
      const { size } = ids;
      ids.add(selectable.id);
      hasChanged ||= ids.size > size;
    }
    return hasChanged;
  },

  /** Returns whether any of them was there. */
  remove({ instanceKeys, custom }: MutableSelectables, selectables: Iterable<Selectable>): boolean {
    let hasChanged = false;
    for (const selectable of selectables) {
      if (!Selectable.isInstanceKey(selectable)) {
        hasChanged = custom.delete(selectable.identifier) || hasChanged;
        continue;
      }
      const className = normalizeClassName(selectable.className);
      const ids = instanceKeys.get(className);
      if (!ids?.delete(selectable.id)) continue;
      if (ids.size === 0) instanceKeys.delete(className);
      hasChanged = true;
    }
    return hasChanged;
  },

  /** Returns whether there was anything. */
  clear(selectables: MutableSelectables): boolean {
    if (Selectables.isEmpty(selectables)) return false;
    selectables.instanceKeys.clear();
    selectables.custom.clear();
    return true;
  },

  has({ instanceKeys, custom }: Selectables, selectable: Selectable): boolean {
    if (!Selectable.isInstanceKey(selectable)) return custom.has(selectable.identifier);
    return instanceKeys.get(normalizeClassName(selectable.className))?.has(selectable.id) ?? false;
  },

  isEmpty: ({ instanceKeys, custom }: Selectables): boolean => instanceKeys.size === 0 && custom.size === 0,

  /** Custom ones count as one each, however many instances they represent. */
  size({ instanceKeys, custom }: Selectables): number {
    let { size } = custom;
    for (const ids of instanceKeys.values()) size += ids.size;
    return size;
  },

  /** All of them, the instance keys by class. */
  *iterate({ instanceKeys, custom }: Selectables): Generator<Selectable, void, undefined> {
    for (const [className, ids] of instanceKeys) for (const id of ids) yield { className, id };
    yield* custom.values();
  },
} as const;

function isSelectables(selectables: Iterable<Selectable> | Selectables): selectables is Selectables {
  return "instanceKeys" in selectables;
}

/** The names of transient elements have no schema, so all others pass too. */
function normalizeClassName(className: string): string {
  return className.includes(":") ? normalizeFullClassName(className) : className;
}
