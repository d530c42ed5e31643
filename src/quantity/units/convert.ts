import { QuantityError, QuantityStatus } from "#quantity/QuantityError.ts";
import { convertValueOrThrow } from "./applyConversion.ts";
import { type BasicUnitData, basicUnitConversionData } from "./basicUnitConversionData.ts";
import { UnitConversionInvert, type UnitConversionProps } from "./UnitConversionProps.ts";

/** Converts a value between two of the standard units, given by full name. */
export function convert(fromUnitName: string, toUnitName: string, value: number): number {
  const conversion = getConversion(fromUnitName, toUnitName);
  if (conversion.error)
    throw new QuantityError(
      QuantityStatus.InvalidUnitConversion,
      `Cannot convert value from "${fromUnitName}" to "${toUnitName}" using invalid conversion metadata.`,
    );
  return convertValueOrThrow(value, conversion);
}

/** The conversion between two of the standard units; one with an error when they measure different things. */
export function getConversion(fromUnitName: string, toUnitName: string): UnitConversionProps {
  const from = findComparable(fromUnitName);
  const to = findComparable(toUnitName);
  if (from === undefined || to === undefined || from.unit.phenomenon !== to.unit.phenomenon)
    return { factor: 1, offset: 0, error: true };
  // The reciprocals of two units convert the other way round: 4 per truck of 4 axles are 1 per axle.
  if (from.isInverted && to.isInverted) return composeConversion(to.unit, from.unit);
  const conversion = composeConversion(from.unit, to.unit);
  if (from.isInverted === to.isInverted) return conversion;
  const { InvertPreConversion, InvertPostConversion } = UnitConversionInvert;
  return { ...conversion, inversion: from.isInverted ? InvertPreConversion : InvertPostConversion };
}

/** Whether values convert between two of the standard units. */
export function isCompatible(fromUnitName: string, toUnitName: string): boolean {
  return !getConversion(fromUnitName, toUnitName).error;
}

export function composeConversion(
  from: Pick<BasicUnitData, "factor" | "offset">,
  to: Pick<BasicUnitData, "factor" | "offset">,
): UnitConversionProps {
  return { factor: to.factor / from.factor, offset: to.offset - (to.factor * from.offset) / from.factor };
}

/** The unit itself, or for an inverted one the unit that it inverts. */
function findComparable(unitName: string): { unit: BasicUnitData; isInverted: boolean } | undefined {
  const units = basicUnitConversionData();
  const unit = units.get(unitName);
  if (unit?.invertsUnitName === undefined) return unit && { unit, isInverted: false };
  const inverted = units.get(unit.invertsUnitName);
  return inverted && { unit: inverted, isInverted: true };
}
