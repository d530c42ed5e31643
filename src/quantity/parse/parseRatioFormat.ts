/*
 * Reads a typed ratio by splitting it at the colon, evaluating each side as a number and
 * converting the quotient. A text without a colon is evaluated as an ordinary quantity if it has a
 * label, and otherwise counts as a ratio to 1.
 */
import type { Format } from "#quantity/format/Format.ts";
import { applyConversion } from "#quantity/units/applyConversion.ts";
import { getQuantityValueFromParseTokens } from "./evaluateTokens.ts";
import { ParseError, type ParseResult } from "./ParseResult.ts";
import type { ParserSpec } from "./ParserSpec.ts";
import { getNegatedText, parseQuantitySpecification } from "./parseQuantitySpecification.ts";

/** Reads "1:2.5", the ratio as one number, or a value with the label of a unit such as "40%". */
export function parseRatioFormat(text: string, spec: ParserSpec): ParseResult {
  const { format, unitConversions } = spec;
  const negated = getNegatedText(text, format);
  const sides = (negated ?? text).split(":");
  if (sides.length > 2) return { ok: false, error: ParseError.UnableToConvertParseTokensToQuantity };
  if (sides.length === 1) {
    // Gets the whole text, parentheses included, since the tokenizer turns those into a minus
    // itself.
    const tokens = parseQuantitySpecification(text, format);
    if (tokens.some((token) => token.isString)) return getQuantityValueFromParseTokens(tokens, format, unitConversions);
  }
  const numerator = parseSide(sides[0], 0, format);
  if (!numerator.ok) return numerator;
  const denominator = parseSide(sides[1] ?? "1", 1, format);
  if (!denominator.ok) return denominator;
  // The parentheses were removed before the split, so their minus is applied here, once, to the
  // numerator.
  return convertRatio(negated === undefined ? numerator.value : -numerator.value, denominator.value, spec);
}

/** One number, with the label of its side's unit at most. */
function parseSide(text: string, side: number, format: Format): ParseResult {
  const tokens = parseQuantitySpecification(text, format);
  const { units = [] } = format;
  // The sides take the last two units of the format: of three units, side 0 has the second and
  // side 1 the third. With fewer than two, no label is accepted.
  const [unit, label] = units.length > 1 ? units[units.length - 2 + side] : [];
  const labels = [label, unit?.label].map((known) => known?.toLowerCase());
  if (tokens.some(({ isString, value }) => isString && !labels.includes(String(value).toLowerCase())))
    return { ok: false, error: ParseError.UnitLabelSuppliedButNotMatched };
  return getQuantityValueFromParseTokens(
    tokens.filter((token) => !token.isString),
    format,
    [],
  );
}

function convertRatio(numerator: number, denominator: number, { ratioConversion }: ParserSpec): ParseResult {
  // Swapping the sides already takes the reciprocal, so the inversion is kept out of what
  // applyConversion gets. "1:2.5" is 1 / 2.5 = 0.4, or 2.5 / 1 = 2.5 when inverted.
  const { inversion, ...conversion } = ratioConversion ?? { factor: 1, offset: 0 };
  // The reciprocal is a matter of sides, so that "1:0" of run and rise is flat.
  const [upper, lower] = inversion === undefined ? [numerator, denominator] : [denominator, numerator];
  // Checked after the swap: "1:0" fails here without an inversion, but with one it is 0 / 1 = 0.
  if (lower === 0) return { ok: false, error: ParseError.UnableToConvertParseTokensToQuantity };
  return { ok: true, value: applyConversion(upper / lower, conversion) };
}
