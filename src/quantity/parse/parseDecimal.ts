/**
 * Reads a number as people type it, with a point or a comma before its decimals: "1.5", "1,5", "1,234.5". NaN for anything
 * else. A comma before three digits stands between thousands, unless "," is the decimal separator; "0,125" leaves no doubt.
 */
export function parseDecimal(text: string, decimalSeparator = "."): number {
  const typed = text.trim();
  if (typed === "") return Number.NaN;
  const isGrouped = decimalSeparator !== "," && /^[-+]?[1-9]\d{0,2}(,\d{3})+(?!\d|,)/.test(typed);
  return Number(isGrouped ? typed.replaceAll(",", "") : typed.replace(/^([^.,]*),(?=\d)([^.,]*)$/, "$1.$2"));
}
