import { QoEvent } from "#core/events/QoEvent.ts";
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** Ids by what they name. */
export interface SelectableIds {
  readonly elements?: Id64Arg;
  readonly models?: Id64Arg;
  readonly subcategories?: Id64Arg;
}

/** Plain ids are those of elements. */
export type Selectables = Id64Arg | SelectableIds;

const kinds = ["elements", "models", "subcategories"] as const;
type Kind = (typeof kinds)[number];

export const SelectionSetEventType = { Add: 0, Remove: 1, Replace: 2, Clear: 3 } as const;
export type SelectionSetEventType = (typeof SelectionSetEventType)[keyof typeof SelectionSetEventType];

export interface SelectAddEvent {
  readonly type: typeof SelectionSetEventType.Add;
  readonly set: SelectionSet;
  /** What was added, of the kinds that gained anything. */
  readonly additions: SelectableIds;
  /** The elements that were added. */
  readonly added: Id64Arg;
}

export interface SelectRemoveEvent {
  readonly type: typeof SelectionSetEventType.Remove | typeof SelectionSetEventType.Clear;
  readonly set: SelectionSet;
  readonly removals: SelectableIds;
  readonly removed: Id64Arg;
}

export interface SelectReplaceEvent {
  readonly type: typeof SelectionSetEventType.Replace;
  readonly set: SelectionSet;
  readonly additions: SelectableIds;
  readonly added: Id64Arg;
  readonly removals: SelectableIds;
  readonly removed: Id64Arg;
}

export type SelectionSetEvent = SelectAddEvent | SelectRemoveEvent | SelectReplaceEvent;

/** Returns the ids by what they name. */
export function toSelectableIds(ids: Selectables): SelectableIds {
  return typeof ids === "string" || Array.isArray(ids) || ids instanceof Set
    ? { elements: ids }
    : (ids as SelectableIds);
}

/** The ids that a user has selected in a model: of elements, models and sub-categories. */
export class SelectionSet {
  /** Raised after each change. */
  readonly onChanged = new QoEvent<(event: SelectionSetEvent) => void>();
  readonly varnix: VarnixConnection;
  private selection = newSelection();

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
  }

  get active(): Readonly<Record<Kind, ReadonlySet<Id64String>>> {
    return this.selection;
  }

  get elements(): ReadonlySet<Id64String> {
    return this.selection.elements;
  }

  get models(): ReadonlySet<Id64String> {
    return this.selection.models;
  }

  get subcategories(): ReadonlySet<Id64String> {
    return this.selection.subcategories;
  }

  /** How many ids of all kinds are selected. */
  get size(): number {
    return this.elements.size + this.models.size + this.subcategories.size;
  }

  /** Whether anything is selected. */
  get isActive(): boolean {
    return this.size > 0;
  }

  /** Whether an element is selected. */
  has(elementId?: Id64String): boolean {
    return elementId !== undefined && this.elements.has(elementId);
  }

  isSelected(elementId?: Id64String): boolean {
    return this.has(elementId);
  }

  emptyAll(): void {
    if (!this.isActive) return;
    const removals = this.selection;
    this.selection = newSelection();
    const type = SelectionSetEventType.Clear;
    this.onChanged.raiseEvent({ type, set: this, removals, removed: removals.elements });
  }

  /** Returns whether any of the ids was new. */
  add(ids: Selectables): boolean {
    return this.addAndRemove(ids, []);
  }

  /** Returns whether any of the ids was selected. */
  remove(ids: Selectables): boolean {
    return this.addAndRemove([], ids);
  }

  /** Adds ids, then removes others, and tells listeners once. Returns whether the selection changed. */
  addAndRemove(adds: Selectables, removes: Selectables): boolean {
    const additions = this.change(adds, (kind, ids) => this.addIds(kind, ids));
    const removals = this.change(removes, (kind, ids) => this.removeIds(kind, ids));
    return this.tell(additions, removals);
  }

  /** Selects those that aren't selected, and the other way round. */
  invert(ids: Selectables): boolean {
    const adds: ChangedIds = {};
    const removes: ChangedIds = {};
    const given = toSelectableIds(ids);
    for (const kind of kinds) {
      const wanted = Id64.toIdSet(given[kind] ?? []);
      adds[kind] = CompactIdSet.subtract(wanted, this.selection[kind]);
      removes[kind] = CompactIdSet.subtract(wanted, adds[kind]);
    }
    return this.addAndRemove(adds, removes);
  }

  /**
   * Selects these ids and nothing else. Returns whether the selection changed. Listeners hear of a replacement then, also
   * when ids were only added or only removed: whoever keeps a selection beside this one has to replace that, too.
   */
  replace(ids: Selectables): boolean {
    const given = toSelectableIds(ids);
    const additions: ChangedIds = {};
    const removals: ChangedIds = {};
    for (const kind of kinds) {
      const before = this.selection[kind];
      const after = Id64.toIdSet(given[kind] ?? [], true);
      const added = CompactIdSet.subtract(after, before);
      const removed = CompactIdSet.subtract(before, after);
      if (added.size > 0) additions[kind] = added;
      if (removed.size > 0) removals[kind] = removed;
      if (added.size + removed.size > 0) this.selection[kind] = after;
    }
    return this.tell(additions, removals, SelectionSetEventType.Replace);
  }

  /** Returns the ids that were changed. */
  private change(ids: Selectables, change: (kind: Kind, ids: Id64Arg) => ReadonlySet<Id64String>): ChangedIds {
    const given = toSelectableIds(ids);
    const changed: ChangedIds = {};
    for (const kind of kinds) {
      const changedIds = change(kind, given[kind] ?? []);
      if (changedIds.size > 0) changed[kind] = changedIds;
    }
    return changed;
  }

  private addIds(kind: Kind, ids: Id64Arg): ReadonlySet<Id64String> {
    const selected = this.selection[kind];
    if (CompactIdSet.isCompact(ids) || CompactIdSet.isCompact(selected)) {
      const added = CompactIdSet.subtract(Id64.toIdSet(ids), selected);
      if (added.size === 0) return added;
      this.selection[kind] = CompactIdSet.join([selected, added]);
      return added;
    }
    const added = new Set<Id64String>();
    for (const id of Id64.iterable(ids)) {
      if (selected.has(id)) continue;
      selected.add(id);
      added.add(id);
    }
    return added;
  }

  private removeIds(kind: Kind, ids: Id64Arg): ReadonlySet<Id64String> {
    const selected = this.selection[kind];
    if (CompactIdSet.isCompact(ids) || CompactIdSet.isCompact(selected)) {
      const kept = CompactIdSet.subtract(selected, Id64.toIdSet(ids));
      this.selection[kind] = kept;
      return CompactIdSet.subtract(selected, kept);
    }
    const removed = new Set<Id64String>();
    for (const id of Id64.iterable(ids)) if (selected.delete(id)) removed.add(id);
    return removed;
  }

  /** Returns whether there was a change. `type` is for those that are made in one step. */
  private tell(added: ChangedIds, removed: ChangedIds, type?: typeof SelectionSetEventType.Replace): boolean {
    const hasAdded = Object.keys(added).length > 0;
    const hasRemoved = Object.keys(removed).length > 0;
    if (!hasAdded && !hasRemoved) return false;
    const additions = toLists(added);
    const removals = toLists(removed);
    const getAdded = () => additions.elements ?? [];
    const getRemoved = () => removals.elements ?? [];
    const { Add, Remove, Replace } = SelectionSetEventType;
    if (type === Replace || (hasAdded && hasRemoved))
      this.onChanged.raiseEvent({
        type: Replace,
        set: this,
        additions,
        get added() {
          return getAdded();
        },
        removals,
        get removed() {
          return getRemoved();
        },
      });
    else if (hasAdded)
      this.onChanged.raiseEvent({
        type: Add,
        set: this,
        additions,
        get added() {
          return getAdded();
        },
      });
    else
      this.onChanged.raiseEvent({
        type: Remove,
        set: this,
        removals,
        get removed() {
          return getRemoved();
        },
      });
    return true;
  }
}

type ChangedIds = Partial<Record<Kind, ReadonlySet<Id64String>>>;

const setsOfLists = new WeakMap<SelectableIds, ChangedIds>();

/** Returns ids as lists, which are made when somebody reads them: of large selections, that takes long. */
function toLists(sets: ChangedIds): SelectableIds {
  const lists: SelectableIds = {};
  for (const kind of kinds) {
    const ids = sets[kind];
    let list: readonly Id64String[] | undefined;
    if (ids)
      Object.defineProperty(lists, kind, {
        enumerable: true,
        get: () => {
          list ??= [...ids];
          return list;
        },
      });
  }
  setsOfLists.set(lists, sets);
  return lists;
}

/** Returns what an event has added or removed as sets, which are faster to read than its lists. */
export function toChangedSets(ids: SelectableIds): SelectableIds {
  return setsOfLists.get(ids) ?? ids;
}

function newSelection(): Record<Kind, Set<Id64String>> {
  return { elements: new Set(), models: new Set(), subcategories: new Set() };
}
