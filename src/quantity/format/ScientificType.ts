import { parseMember } from "./parseMember.ts";

/** Where the decimal point of a number in scientific notation stands. */
export const ScientificType = {
  /** After the first digit: "1.25e+3". */
  Normalized: "Normalized",
  /** Before the first digit: "0.125e+4". */
  ZeroNormalized: "ZeroNormalized",
} as const;
export type ScientificType = (typeof ScientificType)[keyof typeof ScientificType];

export function parseScientificType(text: string, formatName: string): ScientificType {
  return parseMember(ScientificType, text, formatName, "scientificType");
}
