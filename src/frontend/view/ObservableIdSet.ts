import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** A set of ids that tells of its changes. What changes nothing is not told. */
export class ObservableIdSet extends Set<Id64String> {
  readonly onAdded = new QoEvent<(id: Id64String) => void>();
  readonly onDeleted = new QoEvent<(id: Id64String) => void>();
  readonly onCleared = new QoEvent();
  /** Raised once for several ids. */
  readonly onBatchAdded = new QoEvent();
  readonly onBatchDeleted = new QoEvent();

  constructor(ids: Iterable<Id64String> = []) {
    super();
    // The events don't exist yet while the base class is constructed.
    for (const id of ids) super.add(id);
  }

  override add(id: Id64String): this {
    if (this.has(id)) return this;
    super.add(id);
    this.onAdded.raiseEvent(id);
    return this;
  }

  override delete(id: Id64String): boolean {
    const wasPresent = super.delete(id);
    if (wasPresent) this.onDeleted.raiseEvent(id);
    return wasPresent;
  }

  override clear(): void {
    if (this.size === 0) return;
    super.clear();
    this.onCleared.raiseEvent();
  }

  /** Returns how many ids were new. */
  addAll(ids: Iterable<Id64String>): number {
    const before = this.size;
    for (const id of ids) super.add(id);
    const count = this.size - before;
    if (count > 0) this.onBatchAdded.raiseEvent();
    return count;
  }

  /** Returns how many ids were there. */
  deleteAll(ids: Iterable<Id64String>): number {
    const before = this.size;
    for (const id of ids) super.delete(id);
    const count = before - this.size;
    if (count > 0) this.onBatchDeleted.raiseEvent();
    return count;
  }

  /** Calls back after every change. Returns a function that removes it. */
  addChangeListener(listener: () => void): () => void {
    const events = [this.onAdded, this.onDeleted, this.onCleared, this.onBatchAdded, this.onBatchDeleted];
    const removers = events.map((event) => event.addListener(listener));
    return () => {
      for (const remove of removers) remove();
    };
  }
}
