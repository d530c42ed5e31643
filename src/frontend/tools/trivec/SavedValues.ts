import { Geometry } from "#geometry/foundation/Geometry.ts";

/** How many typed values are remembered, to take them again. */
const maxValues = 10;

/** The last values that people have used, to take them again. */
export class SavedValues {
  readonly values: number[] = [];
  /** The index of the current value; -1 while there is none. */
  index = -1;

  /** Makes a value the current one. The oldest goes when there are too many. */
  save(value: number): void {
    const known = this.values.findIndex((other) => Geometry.isAlmostEqualNumber(other, value));
    this.index = known === -1 ? (this.index + 1) % maxValues : known;
    if (known === -1) this.values[this.index] = value;
  }

  /** Returns the current value, and goes on to the next one or to the one before. */
  recall(next: boolean): number | undefined {
    const { values, index } = this;
    if (index === -1) return undefined;
    this.index = (index + (next ? 1 : values.length - 1)) % values.length;
    return values[index];
  }
}
