/** Collects what is to be selected and deselected at once. What is both is neither, unless all else gets deselected. */
export class BatchSelectionOperation<T> {
  readonly selections: T[] = [];
  readonly deselections: T[] = [];
  /** Whether only what is selected here stays selected. */
  readonly shouldReplace: boolean;
  private readonly areEqual: (a: T, b: T) => boolean;

  constructor(shouldReplace: boolean, areEqual: (a: T, b: T) => boolean) {
    this.shouldReplace = shouldReplace;
    this.areEqual = areEqual;
  }

  select(entries: T | readonly T[]): void {
    this.move(entries, this.selections, this.deselections);
  }

  deselect(entries: T | readonly T[]): void {
    this.move(entries, this.deselections, this.selections);
  }

  private move(entries: T | readonly T[], to: T[], opposite: T[]): void {
    for (const entry of Array.isArray(entries) ? (entries as readonly T[]) : [entries as T]) {
      const cancelled = this.shouldReplace ? -1 : opposite.findIndex((other) => this.areEqual(entry, other));
      if (cancelled < 0) to.push(entry);
      else opposite.splice(cancelled, 1);
    }
  }
}
