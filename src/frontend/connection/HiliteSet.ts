import { QoEvent } from "#core/events/QoEvent.ts";
import { Id64, type Id64Array, type Id64Set, type Id64String } from "#core/ids/Id64.ts";
import { Uint32Set } from "#core/ids/Uint32Set.ts";
import {
  type Selectables,
  type SelectionSetEvent,
  SelectionSetEventType,
  toChangedSets,
  toSelectableIds,
} from "./SelectionSet.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

type Change = (action: () => void) => void;

/** Ids of one kind. Every change runs within the function given, which tells the listeners. */
export class HilitedIds extends Uint32Set {
  private readonly change: Change;

  constructor(change: Change) {
    super();
    this.change = change;
  }

  override add(lower: number, upper: number): void {
    this.change(() => super.add(lower, upper));
  }

  override delete(lower: number, upper: number): boolean {
    let wasPresent = false;
    this.change(() => {
      wasPresent = super.delete(lower, upper);
    });
    return wasPresent;
  }

  override clear(): void {
    this.change(() => super.clear());
  }

  override addIds(ids: Iterable<Id64String>): void {
    this.change(() => super.addIds(ids));
  }

  override deleteIds(ids: Iterable<Id64String>): void {
    this.change(() => super.deleteIds(ids));
  }

  toId64Array(): Id64Array {
    const ids: Id64Array = [];
    this.forEach((lower, upper) => void ids.push(Id64.fromUint32Pair(lower, upper)));
    return ids;
  }

  toId64Set(): Id64Set {
    return new Set(this.toId64Array());
  }
}

/** Whether a feature stands out with its model or its sub-category ("union"), or only with both ("intersection"). */
export type ModelSubCategoryHiliteMode = "union" | "intersection";

/**
 * What stands out in the views of a model. It follows the selection until somebody who knows better, such as the
 * presentation layer, sets `wantSyncWithSelectionSet` to false.
 */
export class HiliteSet {
  /** Raised once after each change, however many ids it had. */
  readonly onChanged = new QoEvent();
  readonly onModelSubCategoryModeChanged = new QoEvent<(mode: ModelSubCategoryHiliteMode) => void>();
  readonly varnix: VarnixConnection;
  readonly elements: HilitedIds;
  readonly models: HilitedIds;
  readonly subcategories: HilitedIds;
  private mode: ModelSubCategoryHiliteMode = "union";
  private followsSelection = true;
  /** How many changes are running, one inside the other. */
  private depth = 0;
  private hasChanged = false;

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
    const change: Change = (action) => this.batch(action);
    this.elements = new HilitedIds(change);
    this.models = new HilitedIds(change);
    this.subcategories = new HilitedIds(change);
    varnix.selectionSet.onChanged.addListener((event) => {
      if (this.followsSelection) this.follow(event);
    });
  }

  get modelSubCategoryMode(): ModelSubCategoryHiliteMode {
    return this.mode;
  }

  set modelSubCategoryMode(mode: ModelSubCategoryHiliteMode) {
    if (mode === this.mode) return;
    this.mode = mode;
    this.onModelSubCategoryModeChanged.raiseEvent(mode);
  }

  get wantSyncWithSelectionSet(): boolean {
    return this.followsSelection;
  }

  set wantSyncWithSelectionSet(wanted: boolean) {
    if (wanted === this.followsSelection) return;
    this.followsSelection = wanted;
    if (wanted) this.replace(this.varnix.selectionSet.active);
  }

  get isEmpty(): boolean {
    return this.elements.isEmpty && this.models.isEmpty && this.subcategories.isEmpty;
  }

  add(ids: Selectables): void {
    const { elements = [], models = [], subcategories = [] } = toSelectableIds(ids);
    this.batch(() => {
      this.elements.addIds(elements);
      this.models.addIds(models);
      this.subcategories.addIds(subcategories);
    });
  }

  remove(ids: Selectables): void {
    const { elements = [], models = [], subcategories = [] } = toSelectableIds(ids);
    this.batch(() => {
      this.elements.deleteIds(elements);
      this.models.deleteIds(models);
      this.subcategories.deleteIds(subcategories);
    });
  }

  replace(ids: Selectables): void {
    this.batch(() => {
      this.clear();
      this.add(ids);
    });
  }

  clear(): void {
    this.batch(() => {
      this.elements.clear();
      this.models.clear();
      this.subcategories.clear();
    });
  }

  /** Runs changes that belong together: listeners are notified once. */
  batch(action: () => void): void {
    const size = this.size;
    this.depth++;
    try {
      action();
    } finally {
      // Each single change only adds or only removes, so it shows in the size.
      if (this.size !== size) this.hasChanged = true;
      if (--this.depth === 0 && this.hasChanged) {
        this.hasChanged = false;
        this.onChanged.raiseEvent();
      }
    }
  }

  private get size(): number {
    return this.elements.size + this.models.size + this.subcategories.size;
  }

  private follow(event: SelectionSetEvent): void {
    this.batch(() => {
      if (event.type === SelectionSetEventType.Clear) this.clear();
      if ("additions" in event) this.add(toChangedSets(event.additions));
      if ("removals" in event) this.remove(toChangedSets(event.removals));
    });
  }
}
