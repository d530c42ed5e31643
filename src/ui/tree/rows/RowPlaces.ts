/** Where the rows of a list lie, each as high as it is. */
export class RowPlaces {
  readonly count: number;
  /** Where each row begins, and where the last one ends. */
  private readonly starts: Float64Array;

  constructor(count: number, getHeight: (index: number) => number) {
    this.count = count;
    this.starts = new Float64Array(count + 1);
    let start = 0;
    for (let index = 0; index < count; index++) {
      start += getHeight(index);
      this.starts[index + 1] = start;
    }
  }

  get height(): number {
    return this.starts[this.count];
  }

  getStart(index: number): number {
    return this.starts[index];
  }

  getEnd(index: number): number {
    return this.starts[index + 1];
  }

  /** Returns the row at a height; the first or the last one beyond them. */
  getIndexAt(y: number): number {
    let low = 0;
    let high = this.count - 1;
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (this.starts[middle] <= y) low = middle;
      else high = middle - 1;
    }
    return low;
  }
}
