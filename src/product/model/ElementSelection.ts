/*
 * Lets lists of elements read and change the selection that the whole page shares. The ids aren't
 * held here: each question goes to the unified selection storage, and each change is written there
 * and comes back to listeners as an event. Only the element selected last is remembered, because
 * the storage groups ids by class. The calls share one `place`, the key of the model and the
 * source "Lists".
 */
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import { Selectables } from "#features/presentation/selection/Selectables.ts";
import { getUnifiedSelectionStorage } from "#features/presentation/selection/unifiedSelection.ts";
import type { SelectionSet } from "#frontend/connection/SelectionSet.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

/** What lists of elements need of a selection. */
export interface SelectedIds extends Pick<SelectionSet, "elements" | "has" | "emptyAll"> {
  readonly onChanged: { addListener(listener: () => void): () => void };
  replace(ids: Id64Arg): void;
  /** Selects those that aren't selected, and the other way round. */
  invert(ids: Id64Arg): void;
}

/** The elements of a model that are selected in the whole page. */
export class ElementSelection implements SelectedIds {
  readonly onChanged: SelectedIds["onChanged"];
  private readonly storage = getUnifiedSelectionStorage();
  private readonly place: { readonly varnixKey: string; readonly source: string };
  private readonly findClass: (id: Id64String) => string;
  /** The element that was selected last, as far as anybody listens. */
  private latest: Id64String | undefined;

  /** `findClass` returns the full name of an element's class. */
  constructor(varnix: VarnixConnection, findClass: (id: Id64String) => string) {
    const varnixKey = createVarnixKey(varnix);
    this.place = { varnixKey, source: "Lists" };
    this.findClass = findClass;
    this.onChanged = {
      addListener: (listener) =>
        this.storage.selectionChangeEvent.addListener((change) => {
          // The storage tells of all models and levels; only the first level of this model matters
          // here.
          if (change.varnixKey !== varnixKey || change.level !== 0) return;
          // A removal leaves `latest` as it is, since `elements` skips one that is no longer
          // selected.
          if (change.changeType !== "remove") this.latest = idsOf(change.selectables).at(-1);
          listener();
        }),
    };
  }

  /** The one that was selected last stands last. */
  get elements(): ReadonlySet<Id64String> {
    // A `Set` keeps the order of insertion, so deleting and adding moves an id to the end: a, b, c
    // with a as the latest gives b, c, a. If the latest isn't selected any more, `delete` returns
    // false and it isn't added.
    const ids = new Set(idsOf(this.selected));
    if (this.latest !== undefined && ids.delete(this.latest)) ids.add(this.latest);
    return ids;
  }

  /**
   * Accepts undefined, so that a list can ask about a row it hasn't read yet. It looks through the
   * ids of all classes and so needs no `findClass`.
   */
  has(id?: Id64String): boolean {
    return id !== undefined && this.selected.instanceKeys.values().some((ids) => ids.has(id));
  }

  emptyAll(): void {
    this.storage.clearSelection(this.place);
  }

  replace(ids: Id64Arg): void {
    this.storage.replaceSelection({ ...this.place, selectables: this.toKeys(Id64.iterable(ids)) });
  }

  invert(ids: Id64Arg): void {
    const keys = this.toKeys(Id64.iterable(ids));
    const { selected } = this;
    // Sorted into both groups before either is written, so that what is removed isn't added again.
    // With a and b selected, inverting b and c removes b and adds c.
    const { added = [], removed = [] } = Object.groupBy(keys, (key) =>
      Selectables.has(selected, key) ? "removed" : "added",
    );
    this.storage.removeFromSelection({ ...this.place, selectables: removed });
    this.storage.addToSelection({ ...this.place, selectables: added });
  }

  private get selected(): Selectables {
    return this.storage.getSelection(this.place);
  }

  /**
   * The storage wants a class with each id, so `findClass` must know every id that is given to
   * `replace` or `invert`.
   */
  private toKeys(ids: Iterable<Id64String>) {
    return Array.from(ids, (id) => ({ className: this.findClass(id), id }));
  }
}

/**
 * Goes class by class, so the last id is the last of the last class, not always the one selected
 * last.
 */
function idsOf({ instanceKeys }: Selectables): Id64String[] {
  return Array.from(instanceKeys.values(), (ids) => [...ids]).flat();
}
