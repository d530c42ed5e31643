import { splitFormatTraits } from "#quantity/format/FormatTraits.ts";

/** Would fill up a number that is written with many decimals. */
const fillingTraits: readonly string[] = ["trailzeroes", "keepdecimalpoint"];

/** Returns the traits of a format without those that add to a number what it doesn't have. */
export function getHighPrecisionFormatTraits(formatTraits: string | string[] | undefined): string[] | undefined {
  if (formatTraits === undefined) return undefined;
  return splitFormatTraits(formatTraits).filter((trait) => !fillingTraits.includes(trait.trim().toLowerCase()));
}
