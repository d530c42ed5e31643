import type { Format } from "#quantity/format/Format.ts";
import { QuantityError, QuantityStatus } from "#quantity/QuantityError.ts";
import { applyConversion } from "#quantity/units/applyConversion.ts";
import type { UnitConversionProps, UnitConversionSpec } from "#quantity/units/UnitConversionProps.ts";
import type { UnitProps } from "#quantity/units/UnitProps.ts";
import { findUnitByLabel, tryFindUnitConversion } from "./findUnitByLabel.ts";
import { ParseError, type ParseResult } from "./ParseResult.ts";
import type { ParseToken } from "./ParseToken.ts";

/**
 * Adds up the numbers of a text, each in its unit. Parts in a row, as in 5' 3", share the sign before the first, and
 * each is of a smaller unit than the one before it: 5' 5' is a slip of the finger.
 * A number without a label is in the unit that follows the one before it in the format, or in the default one.
 */
export function getQuantityValueFromParseTokens(
  tokens: readonly ParseToken[],
  format: Format,
  unitConversions: readonly UnitConversionSpec[],
  defaultConversion?: UnitConversionProps,
): ParseResult {
  const units = format.units ?? [];
  const defaultUnit = units[0]?.[0];
  const ordered = putSignBeforeNumber(tokens);
  let total: number | undefined;
  let sign = 1;
  /** The place in the format of the unit that a number without a label is in. */
  let nextUnit = 0;
  let lastFactor = Number.POSITIVE_INFINITY;
  let hadLabel = true;

  for (let i = 0; i < ordered.length; ) {
    const group = getNextTokenPair(i, ordered);
    const number = group?.find((token) => token.isNumber)?.value;
    if (group === undefined) return failure(ParseError.UnableToConvertParseTokensToQuantity);
    if (typeof number !== "number") return failure(ParseError.NoValueOrUnitFoundInString);
    i += group.length;

    const hasOperator = group[0].isOperator;
    if (hasOperator) {
      sign = group[0].value === "-" ? -1 : 1;
      nextUnit = 0;
      lastFactor = Number.POSITIVE_INFINITY;
    }
    const label = group.find((token) => token.isString)?.value;
    let conversion: UnitConversionProps | undefined;
    if (typeof label === "string") {
      const unit = findUnitByLabel(label, unitConversions, units);
      if (unit === undefined) {
        if (defaultConversion === undefined) getDefaultUnitConversion(tokens, unitConversions, defaultUnit);
        return failure(ParseError.UnitLabelSuppliedButNotMatched);
      }
      conversion = unit.conversion;
      const place = units.findIndex(([{ name }]) => name === unit.name);
      // "1 500 mm" isn't 1 m and 500 mm, though "5 3 in" are 5 feet and 3 inches where the format has both.
      if (!hadLabel && !hasOperator && place !== nextUnit)
        return failure(ParseError.UnableToConvertParseTokensToQuantity);
      nextUnit = place + 1;
    } else if (nextUnit === 0) {
      if (total !== undefined && !hasOperator) return failure(ParseError.UnableToConvertParseTokensToQuantity);
      conversion = defaultConversion ?? getDefaultUnitConversion(tokens, unitConversions, defaultUnit);
      nextUnit = 1;
    } else {
      const unit = units[nextUnit++]?.[0];
      conversion = unitConversions.find(({ name }) => name === unit?.name)?.conversion;
      if (conversion === undefined) return failure(ParseError.UnableToConvertParseTokensToQuantity);
    }
    hadLabel = label !== undefined;
    if (conversion?.error) return failure(ParseError.UnknownUnit);
    const value = convert(sign * number, conversion, total !== undefined);
    const factor = conversion?.factor ?? 1;
    if (value === undefined || !Number.isFinite(value) || factor >= lastFactor)
      return failure(ParseError.UnableToConvertParseTokensToQuantity);
    total = (total ?? 0) + value;
    lastFactor = factor;
  }
  return total === undefined ? failure(ParseError.NoValueOrUnitFoundInString) : { ok: true, value: total };
}

/** What is added to a value is a difference: five degrees more are five degrees, wherever the scale begins. */
function convert(value: number, conversion: UnitConversionProps | undefined, isAdded: boolean): number | undefined {
  if (conversion === undefined) return value;
  if (conversion.inversion !== undefined) return value === 0 ? undefined : applyConversion(value, conversion);
  return isAdded ? value * conversion.factor : applyConversion(value, conversion);
}

function failure(error: ParseError): ParseResult {
  return { ok: false, error };
}

/** "-$ 5" is "$ -5": the sign belongs to the number. */
function putSignBeforeNumber(tokens: readonly ParseToken[]): readonly ParseToken[] {
  const [sign, label, number, ...others] = tokens;
  return sign?.isOperator && label?.isString && number?.isNumber ? [sign, number, label, ...others] : tokens;
}

/** The tokens from `index` on that make up one value: up to three, or `undefined` when they make none. */
export function getNextTokenPair(index: number, tokens: readonly ParseToken[]): ParseToken[] | undefined {
  const [first, second, third] = [tokens[index], tokens[index + 1], tokens[index + 2]];
  if (first === undefined) return undefined;
  if (first.isOperator) {
    if (!second?.isNumber) return undefined;
    return third?.isString ? [first, second, third] : [first, second];
  }
  const isPair = first.isString ? second?.isNumber : second?.isString;
  return isPair ? [first, second] : [first];
}

/** Whether values are added or subtracted. An operator at the start is a sign. */
export function isMathematicOperation(tokens: readonly ParseToken[]): boolean {
  return tokens.some((token, i) => i > 0 && token.isOperator);
}

/** The conversion for a number without a label. */
export function getDefaultUnitConversion(
  tokens: readonly ParseToken[],
  unitConversions: readonly UnitConversionSpec[],
  defaultUnit?: UnitProps,
): UnitConversionProps | undefined {
  const conversion = defaultUnit && tryFindUnitConversion(defaultUnit.label, unitConversions, defaultUnit);
  if (conversion !== undefined) return conversion;

  const labels = new Set(tokens.filter((token) => token.isString).map((token) => String(token.value)));
  for (const label of labels) {
    const found = tryFindUnitConversion(label, unitConversions);
    if (found !== undefined) return found;
  }
  if (labels.size > 0)
    throw new QuantityError(
      QuantityStatus.UnitLabelSuppliedButNotMatched,
      `The unit label(s) ${Array.from(labels).join(", ")} could not be matched to a known unit.`,
    );
  return undefined;
}
