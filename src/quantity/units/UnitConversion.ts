/** The numbers in the definition of a unit or constant. */
export interface NumericDefinition {
  readonly numerator: number;
  readonly denominator: number;
  readonly offset?: number;
}

/**
 * How a value in the base units becomes one in a unit that is made of them: times `factor`, plus `offset`.
 *
 * One of a unit is `numerator / denominator` of its definition. The `offset` of its definition is what a value gains
 * on the way there: 273.15 for degrees Celsius, which are defined by kelvins.
 */
export class UnitConversion {
  static readonly identity = new UnitConversion(1, 0);

  readonly factor: number;
  readonly offset: number;

  constructor(factor: number, offset: number) {
    this.factor = factor;
    this.offset = offset;
  }

  /** What one unit adds to the conversion of its definition. */
  static from({ numerator, denominator, offset = 0 }: NumericDefinition): UnitConversion {
    return new UnitConversion(denominator / numerator, -offset);
  }

  /** The conversion of a power. A zero point of its own makes sense only for the unit itself, and is dropped. */
  raise(exponent: number): UnitConversion {
    if (exponent === 1) return this;
    return exponent === 0 ? UnitConversion.identity : new UnitConversion(this.factor ** exponent, 0);
  }

  /** The conversion of a product. */
  multiply(other: UnitConversion): UnitConversion {
    return new UnitConversion(this.factor * other.factor, this.offset * other.factor + other.offset * this.factor);
  }

  /** This conversion, and then the next one. */
  compose(next: UnitConversion): UnitConversion {
    return new UnitConversion(this.factor * next.factor, this.offset * next.factor + next.offset);
  }
}
