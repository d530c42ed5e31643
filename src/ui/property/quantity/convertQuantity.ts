import type { Format } from "#quantity/format/Format.ts";
import { FormatTraits } from "#quantity/format/FormatTraits.ts";
import { FormatType } from "#quantity/format/FormatType.ts";
import { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { DecimalPrecision } from "#quantity/format/Precision.ts";
import type { UnitConversionSpec } from "#quantity/units/UnitConversionProps.ts";
import type { UnitProps } from "#quantity/units/UnitProps.ts";

/** Returns a spec that writes a quantity as one decimal number in the first unit of its format, without a label. */
export function adjustFormatterSpec(formatterSpec: FormatterSpec | undefined): FormatterSpec | undefined {
  if (!formatterSpec) return undefined;
  const { format, unitConversions, persistenceUnit } = formatterSpec;
  const singleFormat = format.clone({
    showOnlyPrimaryUnit: true,
    traits: getTraits(format) & ~FormatTraits.ShowUnitLabel,
    type: FormatType.Decimal,
    precision: format.type === FormatType.Decimal ? format.precision : DecimalPrecision.Four,
  });
  return new FormatterSpec("single-value", singleFormat, unitConversions.slice(0, 1), persistenceUnit);
}

function getTraits(format: Format): number {
  return Object.values(FormatTraits)
    .filter((trait) => format.hasFormatTraitSet(trait))
    .reduce((traits: number, trait) => traits | trait, 0);
}

/** Converts a number that people have typed in a unit of the format to the unit that it is kept in. */
export function convertValueFromDisplayToPersistence(
  value: number,
  unitConversions: readonly UnitConversionSpec[] | undefined,
  unit: UnitProps,
): number {
  const found = unitConversions?.find(({ name }) => name === unit.name);
  return found ? value * found.conversion.factor + found.conversion.offset : value;
}
