import { CompressedId64Set } from "./CompressedId64Set.ts";
import { readIntegers } from "./readIntegers.ts";

/** Compresses ids as `group_concat` gives them in queries: integers in decimal digits, with "," between them. */
export function compressDecimals(text: string): CompressedId64Set {
  if (text === "") return "";
  const numbers = readIntegers(text);
  if (numbers) return CompressedId64Set.compressNumbers(numbers);
  // A number can't hold the ids of some briefcases.
  const ids = text.split(",").map((id) => `0x${BigInt.asUintN(64, BigInt(id)).toString(16)}`);
  return CompressedId64Set.sortAndCompress(ids);
}
