import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { QuantityStatus } from "#quantity/QuantityError.ts";
import { applyConversion } from "./applyConversion.ts";
import type { UnitConversionProps } from "./UnitConversionProps.ts";
import { BadUnit, type UnitProps } from "./UnitProps.ts";

/** A magnitude and its unit. Made without them, it is invalid and represents a quantity that could not be found. */
export class Quantity {
  readonly unit: UnitProps;
  readonly magnitude: number;
  readonly isValid: boolean;

  constructor(unit?: UnitProps, magnitude?: number) {
    this.unit = unit ?? new BadUnit();
    this.magnitude = magnitude ?? 0;
    this.isValid = unit !== undefined && magnitude !== undefined;
  }

  /** The same quantity in another unit; an invalid one when it has no value there. */
  convertTo(toUnit: UnitProps, conversion: UnitConversionProps): Quantity {
    if (!this.isValid || conversion.error) return new Quantity();
    try {
      return new Quantity(toUnit, applyConversion(this.magnitude, conversion));
    } catch (error) {
      if (CorvaneError.isError(error, QuantityStatus.InvertingZero)) return new Quantity();
      throw error;
    }
  }
}
