/*
 * Limits the precision of a format to the values that its type allows, and narrows plain numbers
 * to them. Formats of type `Fractional` take denominators, powers of two up to 256, ratios take
 * those or digits, and the rest take 0 to 12 digits. The parsers throw an error that names the
 * format, while `fitsPrecision` only answers, by the same rules.
 */
import { FormatType } from "./FormatType.ts";
import { invalidAttribute } from "./parseMember.ts";

/** Digits after the decimal point. */
export const DecimalPrecision = {
  Zero: 0,
  One: 1,
  Two: 2,
  Three: 3,
  Four: 4,
  Five: 5,
  Six: 6,
  Seven: 7,
  Eight: 8,
  Nine: 9,
  Ten: 10,
  Eleven: 11,
  Twelve: 12,
} as const;
export type DecimalPrecision = (typeof DecimalPrecision)[keyof typeof DecimalPrecision];

/** The denominator that fractions are rounded to. */
export const FractionalPrecision = {
  One: 1,
  Two: 2,
  Four: 4,
  Eight: 8,
  Sixteen: 16,
  ThirtyTwo: 32,
  SixtyFour: 64,
  OneHundredTwentyEight: 128,
  TwoHundredFiftySix: 256,
} as const;
export type FractionalPrecision = (typeof FractionalPrecision)[keyof typeof FractionalPrecision];

/**
 * 1, 2, 4 and 8 belong to both kinds, so the number alone doesn't tell digits from a denominator.
 */
export type Precision = DecimalPrecision | FractionalPrecision;

/**
 * Typed as sets of `number`, so that `has` takes values which are not known to be members yet.
 */
const decimalPrecisions: ReadonlySet<number> = new Set(Object.values(DecimalPrecision));
const fractionalPrecisions: ReadonlySet<number> = new Set(Object.values(FractionalPrecision));

export function parseDecimalPrecision(value: number, formatName: string): DecimalPrecision {
  if (isDecimalPrecision(value)) return value;
  throw invalidAttribute(formatName, "precision");
}

export function parseFractionalPrecision(value: number, formatName: string): FractionalPrecision {
  if (isFractionalPrecision(value)) return value;
  throw invalidAttribute(formatName, "precision");
}

/** The precision of a format of this type. Ratios take either kind. */
export function parsePrecision(value: number, type: FormatType, formatName: string): Precision {
  if (type === FormatType.Fractional) return parseFractionalPrecision(value, formatName);
  // 16 passes here, 3 goes on to the digits below, and 13 is in neither set and throws.
  if (type === FormatType.Ratio && isFractionalPrecision(value)) return value;
  return parseDecimalPrecision(value, formatName);
}

/** Whether a format of this type can have the precision. */
export function fitsPrecision(value: number, type: FormatType): value is Precision {
  if (type === FormatType.Fractional) return isFractionalPrecision(value);
  return isDecimalPrecision(value) || (type === FormatType.Ratio && isFractionalPrecision(value));
}

function isDecimalPrecision(value: number): value is DecimalPrecision {
  return decimalPrecisions.has(value);
}

function isFractionalPrecision(value: number): value is FractionalPrecision {
  return fractionalPrecisions.has(value);
}
