import { QoEvent } from "#core/events/QoEvent.ts";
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
    return this.changeBoth(adds, removes, false);
  }

  /** Selects those that aren't selected, and the other way round. */
  invert(ids: Selectables): boolean {
    const adds: ChangedIds = {};
    const removes: ChangedIds = {};
    const given = toSelectableIds(ids);
    for (const kind of kinds)
      for (const id of new Set(Id64.iterable(given[kind] ?? []))) {
        const target = this.selection[kind].has(id) ? removes : adds;
        append(target, kind, id);
      }
    return this.addAndRemove(adds, removes);
  }

  /**
   * Selects these ids and nothing else. Returns whether the selection changed. Listeners hear of a replacement then, also
   * when ids were only added or only removed: whoever keeps a selection beside this one has to replace that, too.
   */
  replace(ids: Selectables): boolean {
    const wanted = toSelectableIds(ids);
    const removes: ChangedIds = {};
    for (const kind of kinds) {
      const kept = Id64.toIdSet(wanted[kind] ?? []);
      removes[kind] = [...this.selection[kind]].filter((id) => !kept.has(id));
    }
    return this.changeBoth(wanted, removes, true);
  }

  private changeBoth(adds: Selectables, removes: Selectables, isReplaced: boolean): boolean {
    const additions = this.change(adds, (set, id) => !set.has(id) && set.add(id).has(id));
    const removals = this.change(removes, (set, id) => set.delete(id));
    if (!additions && !removals) return false;
    const added = additions?.elements ?? [];
    const removed = removals?.elements ?? [];
    const { Add, Remove, Replace } = SelectionSetEventType;
    if (isReplaced || (additions && removals))
      this.onChanged.raiseEvent({
        type: Replace,
        set: this,
        additions: additions ?? {},
        added,
        removals: removals ?? {},
        removed,
      });
    else if (additions) this.onChanged.raiseEvent({ type: Add, set: this, additions, added });
    else if (removals) this.onChanged.raiseEvent({ type: Remove, set: this, removals, removed });
    return true;
  }

  /** Returns the ids that were changed; `undefined` when there were none. */
  private change(ids: Selectables, change: (set: Set<Id64String>, id: Id64String) => boolean): ChangedIds | undefined {
    const given = toSelectableIds(ids);
    const changed: ChangedIds = {};
    for (const kind of kinds)
      for (const id of Id64.iterable(given[kind] ?? []))
        if (change(this.selection[kind], id)) append(changed, kind, id);
    return Object.keys(changed).length > 0 ? changed : undefined;
  }
}

type ChangedIds = Partial<Record<Kind, Id64String[]>>;

function append(ids: ChangedIds, kind: Kind, id: Id64String): void {
  const list = ids[kind];
  if (list) list.push(id);
  else ids[kind] = [id];
}

function newSelection(): Record<Kind, Set<Id64String>> {
  return { elements: new Set(), models: new Set(), subcategories: new Set() };
}
