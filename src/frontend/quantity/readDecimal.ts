import { AppServices } from "#frontend/AppServices.ts";
import { findSeparators } from "#quantity/format/Separators.ts";
import { parseDecimal } from "#quantity/parse/parseDecimal.ts";

/** Reads a number that people have typed, with a point or a comma before its decimals; NaN for anything else. */
export function readDecimal(text: string): number {
  const own = AppServices.hasFormatsProvider && findSeparators(AppServices.quantityFormatter.getFormatSet());
  return parseDecimal(text, own ? own.decimalSeparator : undefined);
}
