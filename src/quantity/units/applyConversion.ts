import { QuantityError, QuantityStatus } from "#quantity/QuantityError.ts";
import { UnitConversionInvert, type UnitConversionProps } from "./UnitConversionProps.ts";

/** Converts a value, even by a conversion that was not resolved: such a one changes nothing. */
export function applyConversion(value: number, conversion: UnitConversionProps): number {
  return applyConversionInternal(value, conversion, false);
}

/** Like `applyConversion`, with an error for a conversion that was not resolved. */
export function convertValueOrThrow(value: number, conversion: UnitConversionProps): number {
  return applyConversionInternal(value, conversion, true);
}

export function applyConversionInternal(
  value: number,
  conversion: UnitConversionProps,
  failOnInvalidConversion: boolean,
): number {
  if (failOnInvalidConversion && conversion.error)
    throw new QuantityError(QuantityStatus.InvalidUnitConversion, "Cannot apply an invalid unit conversion.");
  const { factor, offset, inversion } = conversion;
  if (inversion === undefined) return value * factor + offset;
  if (inversion === UnitConversionInvert.InvertPreConversion) return invert(value) * factor + offset;
  return invert(value * factor + offset);
}

function invert(value: number): number {
  if (value === 0) throw new QuantityError(QuantityStatus.InvertingZero, "Zero has no reciprocal to convert.");
  return 1 / value;
}
