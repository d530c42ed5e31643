import { unbounded } from "#schema/model/properties/Property.ts";

const limits = /^\(?\s*(\d+)\s*\.\.\s*(\d+|\*|N)\s*\)?$/i;

/** How many instances may stand at one end of a relationship; an upper limit of `unbounded` is none. */
export class RelationshipMultiplicity {
  static readonly zeroOne = new RelationshipMultiplicity(0, 1);

  readonly lowerLimit: number;
  readonly upperLimit: number;

  constructor(lowerLimit: number, upperLimit: number) {
    this.lowerLimit = lowerLimit;
    this.upperLimit = upperLimit;
  }

  /** Reads "(0..1)" or "(1..*)"; `undefined` for any other text, or when the limits are the wrong way round. */
  static fromString(text: string): RelationshipMultiplicity | undefined {
    const parts = limits.exec(text.trim());
    if (parts === null) return undefined;
    const lower = Number(parts[1]);
    const upper = /^\d/.test(parts[2]) ? Number(parts[2]) : unbounded;
    return lower <= upper && upper > 0 ? new RelationshipMultiplicity(lower, upper) : undefined;
  }

  toString(): string {
    return `(${this.lowerLimit}..${this.upperLimit === unbounded ? "*" : this.upperLimit})`;
  }
}
