import { Logger } from "#core/logging/Logger.ts";
import { QuantityLoggerCategory } from "#quantity/QuantityLoggerCategory.ts";
import type { UnitConversionProps, UnitConversionSpec } from "#quantity/units/UnitConversionProps.ts";
import type { UnitProps } from "#quantity/units/UnitProps.ts";
import type { UnitsProvider } from "#quantity/units/UnitsProvider.ts";
import type { Format } from "./Format.ts";
import { FormatTraits } from "./FormatTraits.ts";
import { FormatType } from "./FormatType.ts";
import { Formatter } from "./Formatter.ts";
import { NumberWriter } from "./NumberWriter.ts";
import { RatioFormatType } from "./RatioType.ts";

/** A format with all the conversions that it needs, so that writing a value makes no requests. It never changes. */
export class FormatterSpec {
  readonly name: string;
  readonly format: Format;
  /** The unit of the magnitudes to be written. */
  readonly persistenceUnit: UnitProps;
  /**
   * From the persistence unit to each unit of the format. Ratios of two units have three entries:
   * what scales the ratio, and the units of its two sides.
   */
  readonly unitConversions: readonly UnitConversionSpec[];
  /** From the unit of the format's base direction to the persistence unit. */
  readonly azimuthBaseConversion?: UnitConversionProps;
  /** From the unit of a full turn to the persistence unit. */
  readonly revolutionConversion?: UnitConversionProps;
  /** How many of the smallest unit make up one of each unit of the format. */
  readonly partSizes: readonly number[];
  readonly numberWriter: NumberWriter;
  /** Where the label of a unit stands, seen from the number. */
  readonly labelPosition: "none" | "before" | "after";
  private _ratioSideSpec?: FormatterSpec;

  constructor(
    name: string,
    format: Format,
    conversions?: readonly UnitConversionSpec[],
    persistenceUnit?: UnitProps,
    azimuthBaseConversion?: UnitConversionProps,
    revolutionConversion?: UnitConversionProps,
  ) {
    const unit = persistenceUnit ?? format.units?.[0]?.[0];
    if (unit === undefined) throw new Error("Formatter Spec needs persistence unit to be specified");
    this.name = name;
    this.format = format;
    this.persistenceUnit = unit;
    this.unitConversions = conversions ?? [];
    this.azimuthBaseConversion = azimuthBaseConversion;
    this.revolutionConversion = revolutionConversion;
    this.partSizes = getPartSizes(this.unitConversions);
    this.numberWriter = new NumberWriter(format);
    this.labelPosition = "none";
    if (format.hasFormatTraitSet(FormatTraits.ShowUnitLabel))
      this.labelPosition = format.hasFormatTraitSet(FormatTraits.PrependUnitLabel) ? "before" : "after";
  }

  static async create(
    name: string,
    format: Format,
    unitsProvider: UnitsProvider,
    inputUnit?: UnitProps,
  ): Promise<FormatterSpec> {
    const steps = buildFormatterSpec(name, format, inputUnit);
    let step = steps.next();
    while (!step.done) {
      const [fromUnit, toUnit] = step.value;
      step = steps.next(await unitsProvider.getConversion(fromUnit, toUnit));
    }
    return step.value;
  }

  /** The text of a magnitude in the persistence unit. */
  applyFormatting(magnitude: number): string {
    return Formatter.formatQuantity(magnitude, this);
  }

  /** For the two sides of a ratio, which are plain numbers or fractions. */
  get ratioSideSpec(): FormatterSpec {
    const { name, format, unitConversions, persistenceUnit } = this;
    const type = format.ratioFormatType === RatioFormatType.Fractional ? FormatType.Fractional : FormatType.Decimal;
    this._ratioSideSpec ??= new FormatterSpec(name, format.clone({ type }), unitConversions, persistenceUnit);
    return this._ratioSideSpec;
  }
}

/** Asks for the conversion between two units, and takes the answer. */
export type ConversionRequest = readonly [fromUnit: UnitProps, toUnit: UnitProps];
export type ConversionSteps<T> = Generator<ConversionRequest, T, UnitConversionProps>;

const noConversion: UnitConversionProps = { factor: 1, offset: 0 };

/** Builds a spec. The caller fulfils its requests, at once or later. */
export function* buildFormatterSpec(
  name: string,
  format: Format,
  inputUnit?: UnitProps,
): ConversionSteps<FormatterSpec> {
  const conversions = yield* buildUnitConversions(format, inputUnit);
  const toInputUnit = function* (unit: UnitProps | undefined) {
    if (unit === undefined) return undefined;
    return inputUnit === undefined ? noConversion : yield* requestConversion(unit, inputUnit);
  };
  const azimuthBaseConversion = yield* toInputUnit(format.azimuthBaseUnit);
  const revolutionConversion = yield* toInputUnit(format.revolutionUnit);
  return new FormatterSpec(name, format, conversions, inputUnit, azimuthBaseConversion, revolutionConversion);
}

/** The conversions to the format's units; a format without units writes values in the input unit. */
export function* buildUnitConversions(format: Format, inputUnit?: UnitProps): ConversionSteps<UnitConversionSpec[]> {
  const units = format.units?.length ? format.units : inputUnit && [[inputUnit, undefined] as const];
  if (units === undefined) return [];
  const entries = units.map(([unit, label = unit.label]) => ({ name: unit.name, label, system: unit.system }));
  const from = inputUnit ?? units[0][0];

  if (format.type === FormatType.Ratio && units.length > 1) {
    const sides = entries.slice(-2).map((entry) => ({ ...entry, conversion: noConversion }));
    if (units.length > 2) return [{ ...entries[0], conversion: yield* requestConversion(from, units[0][0]) }, ...sides];
    // One metre per metre is 12 inches per foot: the size of the lower unit in upper ones scales the ratio.
    const [numerator, denominator] = entries;
    const scale = yield* requestConversion(units[1][0], units[0][0]);
    const ratio = { name: `${numerator.name}/${denominator.name}`, label: `${numerator.label}/${denominator.label}` };
    return [{ ...ratio, conversion: scale }, ...sides];
  }

  const conversions: UnitConversionSpec[] = [];
  for (const [i, [unit]] of units.entries())
    conversions.push({ ...entries[i], conversion: yield* requestConversion(from, unit) });
  return conversions;
}

/** A conversion that can't be resolved is logged, and used as it is. */
export function* requestConversion(fromUnit: UnitProps, toUnit: UnitProps): ConversionSteps<UnitConversionProps> {
  const conversion = yield [fromUnit, toUnit];
  if (conversion.error)
    Logger.logWarning(
      QuantityLoggerCategory.Formatting,
      `Unit conversion from "${fromUnit.name}" to "${toUnit.name}" could not be resolved.`,
    );
  return conversion;
}

function getPartSizes(conversions: readonly UnitConversionSpec[]): number[] {
  const smallest = conversions.at(-1)?.conversion.factor ?? 1;
  return conversions.map(({ conversion }) => smallest / conversion.factor);
}
