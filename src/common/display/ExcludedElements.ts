import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64Arg, Id64String } from "#core/ids/Id64.ts";
import { MutableCompressedId64Set } from "#core/ids/MutableCompressedId64Set.ts";
import { OrderedId64Iterable } from "#core/ids/OrderedId64Iterable.ts";

/** Where the ids are stored: as a compressed set, or by older versions as a list. */
export interface ExcludedElementsContainer {
  excludedElements?: CompressedId64Set | Id64String[];
}

/** The elements that a display style never draws. Changes go into the style's JSON at once. */
export class ExcludedElements implements Iterable<Id64String> {
  private readonly container: ExcludedElementsContainer;
  private readonly elements: MutableCompressedId64Set;
  private isSynchronizing = false;

  constructor(container: ExcludedElementsContainer) {
    this.container = container;
    const stored = container.excludedElements;
    this.elements = new MutableCompressedId64Set();
    if (Array.isArray(stored)) {
      stored.sort((a, b) => OrderedId64Iterable.compare(String(a), String(b)));
      this.elements.reset(stored.filter((id) => typeof id === "string"));
    } else if (typeof stored === "string") {
      this.elements.reset(stored);
    }
  }

  /** The compressed set of the ids. */
  get ids(): CompressedId64Set {
    return this.elements.ids;
  }

  /** Replaces all ids. A sequence that isn't ascending throws, and changes nothing. */
  reset(ids?: CompressedId64Set | OrderedId64Iterable): void {
    this.synchronize(() => this.elements.reset(ids));
  }

  add(ids: Id64Arg): void {
    this.synchronize(() => this.elements.add(ids));
  }

  delete(ids: Id64Arg): void {
    this.synchronize(() => this.elements.delete(ids));
  }

  /** The ids in ascending order. */
  [Symbol.iterator](): Iterator<Id64String> {
    return this.elements[Symbol.iterator]();
  }

  private synchronize(change: () => void): void {
    if (this.isSynchronizing) return;
    this.isSynchronizing = true;
    try {
      change();
    } finally {
      this.isSynchronizing = false;
      const { ids } = this.elements;
      if (ids === "") delete this.container.excludedElements;
      else this.container.excludedElements = ids;
    }
  }
}
