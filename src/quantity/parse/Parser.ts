/*
 * Turns typed text, or tokens already made from it, into a value in one target unit. One path is
 * synchronous: it takes a spec whose conversions were gathered beforehand, adds the format's own
 * labels to them and picks a reader by format type. The other is asynchronous: it asks a units
 * provider for the units that the format and the tokens name, then runs the same token evaluation.
 * Conversions that can't be resolved travel along with an error mark, which the evaluation turns
 * into a failed result.
 */
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { Format } from "#quantity/format/Format.ts";
import { FormatTraits } from "#quantity/format/FormatTraits.ts";
import { QuantityLoggerCategory } from "#quantity/QuantityLoggerCategory.ts";
import { Quantity } from "#quantity/units/Quantity.ts";
import type { UnitConversionProps, UnitConversionSpec } from "#quantity/units/UnitConversionProps.ts";
import type { UnitProps } from "#quantity/units/UnitProps.ts";
import type { AlternateUnitLabelsProvider, UnitsProvider } from "#quantity/units/UnitsProvider.ts";
import {
  getDefaultUnitConversion,
  getNextTokenPair,
  getQuantityValueFromParseTokens,
  isMathematicOperation,
} from "./evaluateTokens.ts";
import { tryFindUnitConversion } from "./findUnitByLabel.ts";
import type { ParseResult } from "./ParseResult.ts";
import type { ParserSpec } from "./ParserSpec.ts";
import type { ParseToken } from "./ParseToken.ts";
import {
  convertAzimuthToPersistenceConvention,
  getRevolution,
  parseAzimuthFormat,
  parseBearingFormat,
  processSpecialBearingDirection,
} from "./parseDirection.ts";
import { checkForScientificNotation, parseQuantitySpecification, tokenLog } from "./parseQuantitySpecification.ts";
import { parseRatioFormat } from "./parseRatioFormat.ts";

/** Reads what people type as quantities. Callers have a `ParserSpec` and use its `parseToQuantityValue`. */
export class Parser {
  /** Writes the tokens of every text to the console. */
  static get _log(): boolean {
    // The switch lives in the shared `tokenLog` object, so setting it here holds for direct
    // callers of the tokenizer too.
    return tokenLog.isOn;
  }
  static set _log(isOn: boolean) {
    tokenLog.isOn = isOn;
  }

  static readonly checkForScientificNotation = checkForScientificNotation;
  static readonly convertAzimuthToPersistenceConvention = convertAzimuthToPersistenceConvention;
  static readonly getDefaultUnitConversion = getDefaultUnitConversion;
  static readonly getNextTokenPair = getNextTokenPair;
  static readonly getQuantityValueFromParseTokens = getQuantityValueFromParseTokens;
  static readonly getRevolution = getRevolution;
  static readonly isMathematicOperation = isMathematicOperation;
  static readonly parseAzimuthFormat = parseAzimuthFormat;
  static readonly parseBearingFormat = parseBearingFormat;
  static readonly parseQuantitySpecification = parseQuantitySpecification;
  static readonly parseRatioFormat = parseRatioFormat;
  static readonly processSpecialBearingDirection = processSpecialBearingDirection;
  static readonly tryFindUnitConversion = tryFindUnitConversion;

  private constructor() {}

  /** The value of a text in the persistence unit of `spec`. */
  static parseQuantityString(text: string, spec: ParserSpec): ParseResult {
    const { format, unitConversions } = spec;
    // Has to come before the reading, which matches labels against the `parseLabels` that this
    // call extends.
    addFormatLabels(format, unitConversions);
    switch (format.type) {
      case "Bearing":
        return parseBearingFormat(text, spec);
      case "Azimuth":
        return parseAzimuthFormat(text, spec);
      case "Ratio":
        return parseRatioFormat(text, spec);
      default:
        return Parser.parseAndProcessTokens(text, format, unitConversions);
    }
  }

  static parseAndProcessTokens(
    text: string,
    format: Format,
    unitConversions: readonly UnitConversionSpec[],
  ): ParseResult {
    // Where zero is written as nothing, nothing is zero.
    const typed = text.trim() === "" && format.hasFormatTraitSet(FormatTraits.ZeroEmpty) ? "0" : text;
    // No default conversion is passed, so the evaluation derives one itself. That can throw a
    // `QuantityError` instead of returning a failure: it happens when a label matches no unit and
    // the format's first unit has no conversion either.
    return getQuantityValueFromParseTokens(parseQuantitySpecification(typed, format), format, unitConversions);
  }

  /** Like `getQuantityValueFromParseTokens`, with the units that the provider knows. Invalid when the text has no value. */
  static async createQuantityFromParseTokens(
    tokens: readonly ParseToken[],
    format: Format,
    unitsProvider: UnitsProvider,
    alternateUnitLabelsProvider?: AlternateUnitLabelsProvider,
  ): Promise<Quantity> {
    const { outUnit, specs } = await Parser.getRequiredUnitsConversionsToParseTokens(
      tokens,
      format,
      unitsProvider,
      alternateUnitLabelsProvider,
    );
    if (outUnit === undefined) return new Quantity();
    // The target unit converted to itself serves numbers without a label. With feet and inches in
    // the format, the tokens 5 and 3 give 5 + 3/12 = 5.25 feet. Having this default also means
    // that an unmatched label gives a failed result, not an exception.
    const defaultConversion = await getConversionOrWarn(unitsProvider, outUnit, outUnit);
    const result = getQuantityValueFromParseTokens(tokens, format, specs, defaultConversion);
    // The reason for a failure is dropped here. Callers who need it must use
    // `getQuantityValueFromParseTokens`.
    return result.ok ? new Quantity(outUnit, result.value) : new Quantity();
  }

  /** The units of a text and of its format, converted to the first one of the format, or else of the text. */
  static async getRequiredUnitsConversionsToParseTokens(
    tokens: readonly ParseToken[],
    format: Format,
    unitsProvider: UnitsProvider,
    alternateUnitLabelsProvider?: AlternateUnitLabelsProvider,
  ): Promise<{ outUnit: UnitProps | undefined; specs: UnitConversionSpec[] }> {
    // The format's units go in first, which is what makes its first unit the target even if the
    // text names another.
    const units = (format.units ?? []).map(([unit, label]) => ({ unit, typedLabel: label ?? unit.label }));
    for (const { isString, value } of tokens) {
      if (!isString || typeof value !== "string") continue;
      // Awaited one by one, so that units keep the order of the text. Without units in the format,
      // the first label found decides the target unit.
      const unit = await Parser.lookupUnitByLabel(value, format, unitsProvider, alternateUnitLabelsProvider);
      if (unit.isValid) units.push({ unit, typedLabel: value });
    }
    const outUnit = units[0]?.unit;
    const specs: UnitConversionSpec[] = [];
    // A unit that both the format and the text name gets two specs. The second is needed because
    // it carries the label as typed. With no units at all the loop doesn't run, so `outUnit` is
    // defined wherever it is used here.
    for (const { unit, typedLabel } of units)
      specs.push({
        name: unit.name,
        label: unit.label,
        conversion: await getConversionOrWarn(unitsProvider, unit, outUnit),
        parseLabels: [unit.label.toLowerCase(), typedLabel.toLowerCase()],
        system: unit.system,
      });
    return { outUnit, specs };
  }

  /** The unit that a typed label means: one of the format's, or else one like them. It may be invalid. */
  static async lookupUnitByLabel(
    label: string,
    format: Format,
    unitsProvider: UnitsProvider,
    alternateUnitLabelsProvider?: AlternateUnitLabelsProvider,
  ): Promise<UnitProps> {
    const lowerCase = label.toLowerCase();
    const isTyped = (known: string | undefined) => known?.toLowerCase() === lowerCase;
    const { units = [] } = format;
    // The first unit in format order wins. Its standard label isn't compared here, just the
    // format's label and the alternates; the rest is left to the provider.
    for (const [unit, ownLabel] of units)
      if (isTyped(ownLabel) || alternateUnitLabelsProvider?.getAlternateUnitLabels(unit)?.some(isTyped)) return unit;

    const defaultUnit = units[0]?.[0];
    const found = await unitsProvider.findUnit(label, defaultUnit?.phenomenon, defaultUnit?.system);
    if (found.isValid || defaultUnit === undefined) return found;
    // The second search drops the system but keeps the phenomenon, so a format in feet can still
    // accept a metric length.
    return unitsProvider.findUnit(label, defaultUnit.phenomenon);
  }

  /** The conversions to a unit from every unit that measures the same, with the labels that people may type. */
  static async createUnitConversionSpecsForUnit(
    unitsProvider: UnitsProvider,
    outUnit: UnitProps,
    alternateUnitLabelsProvider?: AlternateUnitLabelsProvider,
  ): Promise<UnitConversionSpec[]> {
    const specs: UnitConversionSpec[] = [];
    // The provider's order matters: when two units match a label equally well, the earlier spec is
    // taken. A failure of this request itself isn't caught and rejects the whole call.
    for (const unit of await unitsProvider.getUnitsByFamily(outUnit.phenomenon)) {
      // Some providers throw. One faulty unit must not spoil the use of the others.
      const conversion = await getConversionOrWarn(unitsProvider, unit, outUnit).catch((error: unknown) => {
        warnOfUnresolved(unit, outUnit, () => CorvaneError.getErrorProps(error));
        // The factor and offset are never applied in token evaluation, which checks `error` first
        // and returns `UnknownUnit`. Keeping the spec lets the label still be recognized.
        return { factor: 1, offset: 0, error: true };
      });
      const labels = [unit.label, ...(alternateUnitLabelsProvider?.getAlternateUnitLabels(unit) ?? [])];
      // Lower case is what label matching compares with, while `label` keeps its case to rank
      // exact matches higher. "FT" with the alternates "ft" and "foot" gives "ft" and "foot".
      const parseLabels = Array.from(new Set(labels.map((label) => label.toLowerCase())));
      specs.push({ name: unit.name, label: unit.label, conversion, parseLabels, system: unit.system });
    }
    return specs;
  }
}

/** A conversion that can't be resolved is logged and stays marked: nothing is read in its unit. */
export async function getConversionOrWarn(
  unitsProvider: UnitsProvider,
  fromUnit: UnitProps,
  toUnit: UnitProps,
): Promise<UnitConversionProps> {
  // A rejection passes through to the caller. `createUnitConversionSpecsForUnit` catches it per
  // unit; the other callers in this class don't.
  const conversion = await unitsProvider.getConversion(fromUnit, toUnit);
  if (conversion.error) warnOfUnresolved(fromUnit, toUnit);
  return conversion;
}

function warnOfUnresolved(fromUnit: UnitProps, toUnit: UnitProps, metaData?: LoggingMetaData): void {
  Logger.logWarning(
    QuantityLoggerCategory.Parsing,
    `Unit conversion from "${fromUnit.name}" to "${toUnit.name}" could not be resolved.`,
    metaData,
  );
}

/** What the format calls its units, people may type. */
function addFormatLabels({ units }: Format, unitConversions: readonly UnitConversionSpec[]): void {
  if (units === undefined) return;
  for (const [unit, label] of units) {
    if (label === undefined || label === unit.label) continue;
    const parseLabels = unitConversions.find(({ name }) => name === unit.name)?.parseLabels;
    // This changes the spec's own array, so the label stays for later texts, and the check keeps
    // repeated calls from adding it again. It is stored in its original case, which is why
    // matching also compares entries in lower case.
    if (parseLabels !== undefined && !parseLabels.includes(label)) parseLabels.push(label);
  }
}
