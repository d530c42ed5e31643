import type { Format } from "#quantity/format/Format.ts";
import type { UnitConversionProps, UnitConversionSpec } from "#quantity/units/UnitConversionProps.ts";
import type { UnitProps } from "#quantity/units/UnitProps.ts";
import type { AlternateUnitLabelsProvider, UnitsProvider } from "#quantity/units/UnitsProvider.ts";
import type { ParseResult } from "./ParseResult.ts";
import { getConversionOrWarn, Parser } from "./Parser.ts";

/** Conversions that only some types of format need. */
export interface ParserConversions {
  /** From the unit of the format's base direction to the persistence unit. */
  readonly azimuthBaseConversion?: UnitConversionProps;
  /** From the unit of a full turn to the persistence unit. */
  readonly revolutionConversion?: UnitConversionProps;
  /** From a ratio as the format writes it to the persistence unit. */
  readonly ratioConversion?: UnitConversionProps;
}

/** A format with all that is needed to read what people type, so that reading makes no requests. */
export class ParserSpec {
  readonly format: Format;
  /** The persistence unit, in which results are. */
  readonly outUnit: UnitProps;
  /** From every unit of the same phenomenon to the persistence unit. */
  readonly unitConversions: readonly UnitConversionSpec[];
  readonly azimuthBaseConversion?: UnitConversionProps;
  readonly revolutionConversion?: UnitConversionProps;
  readonly ratioConversion?: UnitConversionProps;

  constructor(
    outUnit: UnitProps,
    format: Format,
    unitConversions: readonly UnitConversionSpec[],
    conversions: ParserConversions = {},
  ) {
    this.outUnit = outUnit;
    this.format = format;
    this.unitConversions = unitConversions;
    this.azimuthBaseConversion = conversions.azimuthBaseConversion;
    this.revolutionConversion = conversions.revolutionConversion;
    this.ratioConversion = conversions.ratioConversion;
  }

  static async create(
    format: Format,
    unitsProvider: UnitsProvider,
    outUnit: UnitProps,
    alternateUnitLabelsProvider?: AlternateUnitLabelsProvider,
  ): Promise<ParserSpec> {
    const toOutUnit = async (unit: UnitProps | undefined) =>
      unit && (await getConversionOrWarn(unitsProvider, unit, outUnit));
    return new ParserSpec(
      outUnit,
      format,
      await Parser.createUnitConversionSpecsForUnit(unitsProvider, outUnit, alternateUnitLabelsProvider),
      {
        azimuthBaseConversion: await toOutUnit(format.azimuthBaseUnit),
        revolutionConversion: await toOutUnit(format.revolutionUnit),
        ratioConversion: await getRatioConversion(format, unitsProvider, outUnit),
      },
    );
  }

  parseToQuantityValue(text: string): ParseResult {
    return Parser.parseQuantityString(text, this);
  }
}

/** The opposite of how the formatter scales a ratio. */
async function getRatioConversion(
  { type, units }: Format,
  unitsProvider: UnitsProvider,
  outUnit: UnitProps,
): Promise<UnitConversionProps | undefined> {
  if (type !== "Ratio" || !units?.length) return undefined;
  const [[numerator], denominator] = units;
  return getConversionOrWarn(unitsProvider, numerator, units.length === 2 ? denominator[0] : outUnit);
}
