import type { Format } from "#quantity/format/Format.ts";
import { FormatType } from "#quantity/format/FormatType.ts";
import { Parser } from "#quantity/parse/Parser.ts";
import type { ParserSpec } from "#quantity/parse/ParserSpec.ts";
import { getUserLocale } from "#ui/property/text/userLocale.ts";

/**
 * Returns how far a typed quantity may be off from being rounded, in the persistence unit: "1.25 m" means all lengths within
 * 5 mm of it.
 */
export function getPersistenceUnitRoundingError(numberStr: string, parser: ParserSpec): number | undefined {
  const precision = getPrecision(localizeDecimals(numberStr, parser.format), parser.format);
  if (precision === undefined) return undefined;
  const last = Parser.parseQuantitySpecification(numberStr, parser.format).at(-1);
  const unit = last?.isString ? last.value : "";
  const error = parser.parseToQuantityValue(`${precision}${unit}`);
  // 0.5 °C is far from 0.5 K: only the way from 0 °C counts.
  const zero = parser.parseToQuantityValue(`0${unit}`);
  return error.ok && zero.ok ? Math.abs(error.value - zero.value) : undefined;
}

/** Puts the separator of the user's language before the decimals: people may have chosen another one, or type both. */
function localizeDecimals(text: string, { decimalSeparator }: Pick<Format, "decimalSeparator">): string {
  return text.replace(/(\d*)([.,])(\d+)(?=\D*$)/, (number, whole: string, separator: string, decimals: string) => {
    const isThousands = separator !== decimalSeparator && decimals.length === 3 && whole !== "0";
    return isThousands ? number : whole + getLocalizedDecimalSeparator() + decimals;
  });
}

/** Returns half of the smallest step that a typed number can show. */
export function getPrecision(numberStr: string, { type }: Pick<Format, "type">): string | undefined {
  if (numberStr.includes(getLocalizedDecimalSeparator())) return getDecimalPrecision(numberStr);
  if (numberStr.includes("/")) return getFractionalPrecision(numberStr);
  if (type === FormatType.Decimal) return getDecimalPrecision(numberStr);
  return type === FormatType.Fractional ? getFractionalPrecision(numberStr) : undefined;
}

export function getDecimalPrecision(numStr: string): string | undefined {
  const digits = parseDigitsAfterSymbol(numStr, getLocalizedDecimalSeparator());
  // As a literal it has no error of its own.
  if (digits.result === "success") return String(Number(`5e-${digits.value.length + 1}`));
  return digits.result === "noSymbol" ? "0.5" : undefined;
}

/** "1 3/8" counts in eighths. */
export function getFractionalPrecision(numStr: string): string | undefined {
  const digits = parseDigitsAfterSymbol(numStr, "/");
  if (digits.result === "noNumber") return undefined;
  const denominator = digits.result === "success" ? Number(digits.value) : 1;
  return denominator === 0 ? undefined : String(0.5 / denominator);
}

let separator: string | undefined;

/** What stands before the decimals in the user's language. */
export function getLocalizedDecimalSeparator(): string {
  separator ??= /345(.+)67/.exec(new Intl.NumberFormat(getUserLocale()).format(12345.6789))?.[1] ?? ".";
  return separator;
}

export type ParsedDigits =
  { readonly result: "success"; readonly value: string } | { readonly result: "noSymbol" | "noNumber" };

/** Finds the last digits of a text, if they stand right behind a symbol. */
export function parseDigitsAfterSymbol(numStr: string, symbol: string): ParsedDigits {
  const last = /\d+(?=\D*$)/.exec(numStr);
  if (!last) return { result: "noNumber" };
  const isBehindSymbol = numStr.slice(0, last.index).endsWith(symbol);
  return isBehindSymbol ? { result: "success", value: last[0] } : { result: "noSymbol" };
}
