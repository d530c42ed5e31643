/** What is known of many numbers without keeping them: how many there were, their mean and their extremes. */
export class UsageSums {
  private _count = 0;
  private sum = 0;
  private _min = Infinity;
  private _max = -Infinity;

  accumulate(x: number): void {
    this._count++;
    this.sum += x;
    this._min = Math.min(this._min, x);
    this._max = Math.max(this._max, x);
  }

  get count(): number {
    return this._count;
  }

  /** No value before the first number, like the extremes. */
  get mean(): number | undefined {
    return this._count > 0 ? this.sum / this._count : undefined;
  }

  get min(): number | undefined {
    return this._count > 0 ? this._min : undefined;
  }

  get max(): number | undefined {
    return this._count > 0 ? this._max : undefined;
  }
}
