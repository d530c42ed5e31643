/** Sums up numbers by their sign, with the item that each belongs to. */
export class SignedDataSummary<T> {
  readonly positiveItemArray: T[] | undefined;
  readonly negativeItemArray: T[] | undefined;
  readonly zeroItemArray: T[] | undefined;
  positiveSum: number = 0;
  negativeSum: number = 0;
  numPositive: number = 0;
  numNegative: number = 0;
  numZero: number = 0;
  largestPositiveValue: number = 0;
  largestPositiveItem: T | undefined = undefined;
  /** The number farthest below zero, and its item. */
  largestNegativeValue: number = 0;
  largestNegativeItem: T | undefined = undefined;

  /** @param collectAll keep all items, not only the largest ones */
  constructor(collectAll: boolean) {
    if (!collectAll) return;
    this.positiveItemArray = [];
    this.negativeItemArray = [];
    this.zeroItemArray = [];
  }

  announceItem(item: T, value: number): void {
    if (value > 0) {
      this.numPositive++;
      this.positiveSum += value;
      this.positiveItemArray?.push(item);
      if (value > this.largestPositiveValue) {
        this.largestPositiveValue = value;
        this.largestPositiveItem = item;
      }
    } else if (value < 0) {
      this.numNegative++;
      this.negativeSum += value;
      this.negativeItemArray?.push(item);
      if (value < this.largestNegativeValue) {
        this.largestNegativeValue = value;
        this.largestNegativeItem = item;
      }
    } else {
      this.numZero++;
      this.zeroItemArray?.push(item);
    }
  }
}
