/** A number with a point, with commas between whole groups of three digits, with an exponent. */
const numberPattern = /^\s*([-+\u2212]?(?:\d{1,3}(?:,\d{3})+(?:\.\d*)?|\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?)\s*(.*?)\s*$/i;
/** A unit such as "m", "ft³", "W/m²K", "°" or "%". */
const unitPattern = /^(?:[\p{L}°%‰'"][\p{L}\p{N}\p{M}°%/·*^'".-]*)?$/u;

/**
 * Reads the number that a whole text stands for. A unit may follow it.
 * Anything else is no number: "1,5" and "12 or 13" would otherwise lose their second half.
 */
export function readNumber(text: string): number | undefined {
  const [, digits, rest] = numberPattern.exec(text) ?? [];
  if (digits === undefined || !unitPattern.test(rest)) return undefined;
  const value = Number(digits.replaceAll(",", "").replace("\u2212", "-"));
  return Number.isFinite(value) ? value : undefined;
}
