import { invalidAttribute } from "./parseMember.ts";

/** Details of how a format writes numbers: one bit each, combined in one number. */
export const FormatTraits = {
  /** Fills decimals up with zeros to the precision. */
  TrailZeroes: 1,
  /** Keeps one zero after the decimal point of a whole number: "5.0". */
  KeepSingleZero: 2,
  /** Writes zero as an empty text. */
  ZeroEmpty: 4,
  /** Keeps the decimal point of a whole number: "5.". */
  KeepDecimalPoint: 8,
  /** Rounds values to multiples of the format's `roundFactor`. */
  ApplyRounding: 16,
  /** Puts a dash between a whole number and its fraction: "5-1/2". */
  FractionDash: 32,
  ShowUnitLabel: 64,
  /** Puts the unit's label, when it is shown, before the value. */
  PrependUnitLabel: 128,
  Use1000Separator: 256,
  /** Writes the sign of an exponent only when it is negative. */
  ExponentOnlyNegative: 512,
} as const;
/** One trait. A set of them is a plain number. */
export type FormatTraits = (typeof FormatTraits)[keyof typeof FormatTraits];

const traitNames = new Map<number, string>(
  Object.entries(FormatTraits).map(([member, bit]) => [bit, member[0].toLowerCase() + member.slice(1)]),
);
const traitsByLowerCaseName = new Map(
  Object.entries(FormatTraits).map(([member, bit]) => [member.toLowerCase(), bit] as const),
);

/** The trait's name in format JSON. */
export function getTraitString(trait: FormatTraits): string {
  return traitNames.get(trait) ?? "exponentOnlyNegative";
}

/** Reads one name, in any case. */
export function parseFormatTrait(text: string, formatName: string): FormatTraits {
  const trait = typeof text === "string" ? traitsByLowerCaseName.get(text.toLowerCase()) : undefined;
  if (trait === undefined) throw invalidAttribute(formatName, "formatTraits");
  return trait;
}

/** The names in the traits of format JSON, as they are written there. */
export function splitFormatTraits(formatTraits: string | readonly string[]): readonly string[] {
  return typeof formatTraits === "string" ? formatTraits.split(/[,;|]/) : formatTraits;
}

/** The names of all traits in a set. */
export function getTraitStrings(traits: number): string[] {
  return Array.from(traitNames)
    .filter(([bit]) => (traits & bit) !== 0)
    .map(([, name]) => name);
}
