/** Where the rows of a list lie, each as high as it is. */
export class RowPlaces {
  readonly count: number;
  /** The height of all rows, or where each of them begins and the last one ends. */
  private readonly rows: number | Float64Array;

  constructor(count: number, height: number | ((index: number) => number)) {
    this.count = count;
    if (typeof height === "number") {
      this.rows = height;
      return;
    }
    const starts = new Float64Array(count + 1);
    for (let index = 0; index < count; index++) starts[index + 1] = starts[index] + height(index);
    this.rows = starts;
  }

  get height(): number {
    return this.getStart(this.count);
  }

  getStart(index: number): number {
    return typeof this.rows === "number" ? index * this.rows : this.rows[index];
  }

  getEnd(index: number): number {
    return this.getStart(index + 1);
  }

  /** Returns the row at a height; the first or the last one beyond them. */
  getIndexAt(y: number): number {
    let low = 0;
    let high = this.count - 1;
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (this.getStart(middle) <= y) low = middle;
      else high = middle - 1;
    }
    return low;
  }
}
