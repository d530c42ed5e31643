import { readDecimal } from "#frontend/quantity/readDecimal.ts";

/** Digits with their separators, and an exponent. */
const numberPattern = /^\s*([-+\u2212]?[\d.,]*\d[.,]?(?:e[-+]?\d+)?)\s*(.*?)\s*$/i;
/** A unit such as "m", "ft³", "W/m²K", "°" or "%". */
const unitPattern = /^(?:[\p{L}°%‰'"][\p{L}\p{N}\p{M}°%/·*^'".-]*)?$/u;

/**
 * Reads the number that a whole text means. A unit may follow it. Anything else is no number: "1.2.3" and "12 or 13" would
 * otherwise lose their second half.
 */
export function readNumber(text: string): number | undefined {
  const [, digits, rest] = numberPattern.exec(text) ?? [];
  if (digits === undefined || !unitPattern.test(rest)) return undefined;
  const value = readDecimal(digits.replace("\u2212", "-"));
  return Number.isFinite(value) ? value : undefined;
}
