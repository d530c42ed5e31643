import { parseMember } from "./parseMember.ts";

/** How the two sides of a ratio are chosen. The examples are those of 0.4. */
export const RatioType = {
  /** "1:2.5" */
  OneToN: "OneToN",
  /** "0.4:1" */
  NToOne: "NToOne",
  /** The smaller side is 1: "1:2.5", and "2.5:1" for the reciprocal. */
  SmallerIsOne: "SmallerIsOne",
  /** The smallest whole numbers: "2:5". */
  WholeNumbers: "WholeNumbers",
} as const;
export type RatioType = (typeof RatioType)[keyof typeof RatioType];

/** How each side of a ratio is written. */
export const RatioFormatType = {
  Decimal: "Decimal",
  Fractional: "Fractional",
} as const;
export type RatioFormatType = (typeof RatioFormatType)[keyof typeof RatioFormatType];

export function parseRatioType(text: string, formatName: string): RatioType {
  return parseMember(RatioType, text, formatName, "ratioType");
}

export function parseRatioFormatType(text: string, formatName: string): RatioFormatType {
  return parseMember(RatioFormatType, text, formatName, "ratioFormatType");
}
