import { compareNumbers } from "#core/collections/compare.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Interpolation } from "./RenderScheduleProps.ts";
import type { TimelineEntry, TransformEntry, VisibilityEntry } from "./timelineEntries.ts";

/** A place between two entries of a list. */
export class Interval {
  lowerIndex = 0;
  upperIndex = 0;
  /** From 0 at the lower entry to 1 at the upper one. */
  fraction = 0;

  constructor(lower?: number, upper?: number, fraction?: number) {
    this.init(lower, upper, fraction);
  }

  init(lower: number = 0, upper: number = 0, fraction: number = 0): void {
    this.lowerIndex = lower;
    this.upperIndex = upper;
    this.fraction = fraction;
  }
}

/** The entries of one kind, in ascending order of their times. Immutable. */
export class TimelineEntryList<T extends TimelineEntry & { readonly value: V }, V> implements Iterable<T> {
  /** From the first to the last entry; null without entries. */
  readonly duration: Readonly<Range1d>;
  protected readonly entries: readonly T[];

  constructor(entries: readonly T[]) {
    this.entries = entries;
    this.duration = Range1d.createArray(entries.map((entry) => entry.time));
  }

  get length(): number {
    return this.entries.length;
  }

  getEntry(index: number): T | undefined {
    return this.entries[index];
  }

  getValue(index: number): V | undefined {
    return this.entries[index]?.value;
  }

  /** `undefined` without entries. The first and the last entry also count before and after their times. */
  findInterval(time: number, result: Interval = new Interval()): Interval | undefined {
    const { entries } = this;
    if (entries.length === 0) return undefined;
    let lower = 0;
    let end = entries.length;
    while (end - lower > 1) {
      const middle = (lower + end) >>> 1;
      if (entries[middle].time <= time) lower = middle;
      else end = middle;
    }
    const upper = Math.min(lower + 1, entries.length - 1);
    const { time: start, interpolation } = entries[lower];
    const length = entries[upper].time - start;
    const isBetween = interpolation === Interpolation.Linear && time > start && length > 0;
    result.init(lower, upper, isBetween ? (time - start) / length : 0);
    return result;
  }

  /** Shorter lists first, then by the first entries that differ. */
  compareTo(other: TimelineEntryList<T, V>): number {
    let order = compareNumbers(this.length, other.length);
    for (let i = 0; order === 0 && i < this.length; i++) order = this.entries[i].compareTo(other.entries[i]);
    return order;
  }

  toJSON(): ReturnType<T["toJSON"]>[] {
    return this.entries.map((entry) => entry.toJSON() as ReturnType<T["toJSON"]>);
  }

  [Symbol.iterator](): Iterator<T> {
    return this.entries[Symbol.iterator]();
  }
}

/** Where there is no entry, geometry is fully visible. */
export class VisibilityTimelineEntries extends TimelineEntryList<VisibilityEntry, number> {
  override getValue(index: number): number {
    return super.getValue(index) ?? 100;
  }
}

/** Where there is no entry, geometry stays in its place. */
export class TransformTimelineEntries extends TimelineEntryList<TransformEntry, Readonly<Transform>> {
  override getValue(index: number): Readonly<Transform> {
    return super.getValue(index) ?? Transform.identity;
  }

  /** The transform at a time; `undefined` without entries. */
  getTransform(time: number): Transform | undefined {
    const interval = this.findInterval(time);
    const lower = interval && this.getEntry(interval.lowerIndex);
    const upper = interval && this.getEntry(interval.upperIndex);
    if (!lower || !upper) return undefined;
    return interval.fraction > 0 ? lower.interpolate(interval.fraction, upper) : lower.toTransform();
  }
}
