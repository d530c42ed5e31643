import type { HitDetail } from "#frontend/tools/input/HitDetail.ts";

/** Hits of one search, the best first, with a place in the list. */
export class HitList<T extends HitDetail = HitDetail> {
  hits: (T | undefined)[] = [];
  /** -1 before the first one. */
  currHit = -1;

  get length(): number {
    return this.hits.length;
  }

  empty(): void {
    this.hits.length = 0;
    this.currHit = -1;
  }

  resetCurrentHit(): void {
    this.currHit = -1;
  }

  getCurrentHit(): T | undefined {
    return this.hits[this.currHit];
  }

  /** Goes on to the next hit. `undefined` after the last one. */
  getNextHit(): T | undefined {
    this.currHit = Math.min(this.currHit + 1, this.hits.length);
    while (this.currHit < this.hits.length && !this.hits[this.currHit]) this.currHit++;
    return this.getCurrentHit();
  }

  /** Goes to a hit of the list. */
  setCurrentHit(hit: HitDetail): void {
    this.currHit = this.hits.findIndex((other) => other?.isSameHit(hit));
  }

  /** Leaves the hit's place in the list empty, so that the next one is still the next. */
  removeCurrentHit(): void {
    if (this.currHit >= 0) this.removeHit(this.currHit);
  }

  removeHit(index: number): void {
    if (index < this.hits.length) this.hits[index] = undefined;
  }

  /** Adds a hit before the one at `index`; at the end without an index. */
  insertHit(index: number | undefined, hit: T): void {
    this.hits.splice(index ?? this.hits.length, 0, hit);
  }
}
