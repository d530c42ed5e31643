import { CompressedId64Set } from "./CompressedId64Set.ts";
import { Id64, type Id64Arg, type Id64Set, type Id64String } from "./Id64.ts";
import type { OrderedId64Iterable } from "./OrderedId64Iterable.ts";

/** A set of ids that rests as a compressed text, and is spread out only between a change and the next reading. */
export class MutableCompressedId64Set implements Iterable<Id64String> {
  private text: CompressedId64Set;
  /** The ids after a change, while the text is out of date. */
  private changed: Id64Set | undefined;

  constructor(ids?: CompressedId64Set) {
    this.text = ids ?? "";
  }

  /** The compressed text of the set as it is now. */
  get ids(): CompressedId64Set {
    if (this.changed) {
      this.text = CompressedId64Set.compressSet(this.changed);
      this.changed = undefined;
    }
    return this.text;
  }

  /** Replaces all ids by those of a compressed text or an ascending sequence; any other order throws. */
  reset(ids?: CompressedId64Set | OrderedId64Iterable): void {
    this.text = CompressedId64Set.compressIds(ids ?? "");
    this.changed = undefined;
  }

  add(ids: Id64Arg): void {
    this.changed ??= CompressedId64Set.decompressSet(this.text);
    for (const id of Id64.iterable(ids)) this.changed.add(id);
  }

  delete(ids: Id64Arg): void {
    this.changed ??= CompressedId64Set.decompressSet(this.text);
    for (const id of Id64.iterable(ids)) this.changed.delete(id);
  }

  /** The ids in ascending order. */
  [Symbol.iterator](): Iterator<Id64String> {
    return CompressedId64Set.iterable(this.ids)[Symbol.iterator]();
  }
}
