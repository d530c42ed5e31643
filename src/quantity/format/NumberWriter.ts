import type { BaseFormat } from "./BaseFormat.ts";
import { FormatTraits } from "./FormatTraits.ts";
import { FormatType } from "./FormatType.ts";
import { ScientificType } from "./ScientificType.ts";

const powersOfTen = Array.from({ length: 13 }, (_, exponent) => 10 ** exponent);
/** From here on, a number has no digits after the point that could be rounded. */
const largestExact = 2 ** 52;

/**
 * Writes numbers that are not negative by the type, precision and traits of a format, without a unit.
 * It looks the settings up once: every value on the screen passes through here.
 */
export class NumberWriter {
  /** Steps of the precision in 1. Less than half a step is written as zero. */
  private readonly stepsPerUnit: number;
  private readonly format: BaseFormat;
  private readonly type: FormatType;
  private readonly decimals: number;
  private readonly minWidth: number;
  private readonly decimalSeparator: string;
  /** Between groups of three digits; empty when there are none. */
  private readonly groupSeparator: string;
  private readonly keepsZeros: boolean;
  /** What a number without decimals ends with: nothing, "." or ".0". */
  private readonly wholeNumberEnd: string;

  constructor(format: BaseFormat) {
    this.format = format;
    this.type = format.type;
    this.decimals = Math.min(format.precision, 12);
    this.minWidth = format.minWidth;
    this.decimalSeparator = format.decimalSeparator;
    this.groupSeparator = format.hasFormatTraitSet(FormatTraits.Use1000Separator) ? format.thousandSeparator : "";
    this.keepsZeros = format.hasFormatTraitSet(FormatTraits.TrailZeroes);
    this.wholeNumberEnd = format.hasFormatTraitSet(FormatTraits.KeepSingleZero)
      ? `${format.decimalSeparator}0`
      : format.hasFormatTraitSet(FormatTraits.KeepDecimalPoint)
        ? format.decimalSeparator
        : "";
    if (format.type === FormatType.Fractional) this.stepsPerUnit = format.precision;
    else this.stepsPerUnit = format.type === FormatType.Scientific ? Number.MAX_VALUE : powersOfTen[this.decimals];
  }

  write(value: number): string {
    if (!Number.isFinite(value)) return Number.isNaN(value) ? "NaN" : "∞";
    if (this.type === "Fractional") return this.writeFractional(value);
    if (this.type === "Scientific") return this.writeScientific(value);
    return this.writeDecimal(value);
  }

  /** Whether nothing is left of a value at this precision. */
  isZero(value: number): boolean {
    return roundHalfUp(value * this.stepsPerUnit) === 0;
  }

  /** Whether a value below `whole` is written as all of it: 11.96 inches are a foot, not 12.0 inches. */
  roundsUpTo(whole: number, value: number): boolean {
    if (this.isZero(whole - value)) return true;
    if (this.type === "Scientific") return Number(this.toExponential(value)) >= whole;
    return whole - roundHalfUp(value * this.stepsPerUnit) / this.stepsPerUnit < whole * 1e-12;
  }

  /** A whole number, with its digits in groups of three when the format has them. */
  writeWhole(value: number): string {
    const text = value < 1e21 ? String(value) : String(BigInt(value));
    const { length } = text;
    if (length <= 3 || this.groupSeparator === "") return text;
    let end = length % 3 || 3;
    let grouped = text.slice(0, end);
    for (; end < length; end += 3) grouped += this.groupSeparator + text.slice(end, end + 3);
    return grouped;
  }

  private writeDecimal(value: number): string {
    const steps = this.stepsPerUnit;
    const scaled = value * steps;
    if (scaled >= largestExact) return this.writeLargeDecimal(value);
    const rounded = roundHalfUp(scaled);
    const whole = Math.floor(rounded / steps);
    const fraction = rounded - whole * steps;
    // The leading 1 keeps the zeros that the decimals begin with.
    const decimals = steps === 1 ? "" : String(steps + fraction).slice(1);
    return this.writeWholeDigits(whole) + this.writeDecimals(decimals);
  }

  /** A number has some 16 digits. What is too large for all the decimals shows those that it has. */
  private writeLargeDecimal(value: number): string {
    const [, decimals = ""] = value < 1e21 ? value.toFixed(this.decimals).split(".") : [];
    return this.writeWholeDigits(Math.floor(value)) + this.writeDecimals(decimals);
  }

  private writeWholeDigits(whole: number): string {
    if (this.type !== "Station") return padWithZeros(this.writeWhole(whole), this.minWidth);
    const { stationOffsetSize, stationSeparator } = this.format;
    const size = 10 ** stationOffsetSize;
    const station = Math.floor(whole / size);
    const offset = padWithZeros(String(whole - station * size), stationOffsetSize);
    return padWithZeros(this.writeWhole(station), this.minWidth) + stationSeparator + offset;
  }

  /** The decimal point and what follows it. */
  private writeDecimals(digits: string): string {
    const shown = this.keepsZeros ? digits : trimTrailingZeroes(digits);
    return shown === "" ? this.wholeNumberEnd : this.decimalSeparator + shown;
  }

  private writeFractional(value: number): string {
    let denominator = this.stepsPerUnit;
    const rounded = roundHalfUp(value * denominator);
    const whole = Math.floor(rounded / denominator);
    let numerator = rounded - whole * denominator;
    const text = padWithZeros(this.writeWhole(whole), this.minWidth);
    if (numerator === 0) return text;
    // Denominators are powers of two.
    while (numerator % 2 === 0) {
      numerator /= 2;
      denominator /= 2;
    }
    const separator = this.format.hasFormatTraitSet(FormatTraits.FractionDash) ? "-" : " ";
    return `${text}${separator}${numerator}/${denominator}`;
  }

  private get isZeroNormalized(): boolean {
    return this.format.scientificType === ScientificType.ZeroNormalized;
  }

  /** The value with as many digits as are shown of it. */
  private toExponential(value: number): string {
    return value.toExponential(this.isZeroNormalized && value !== 0 ? Math.max(this.decimals - 1, 0) : this.decimals);
  }

  private writeScientific(value: number): string {
    const startsWithZero = this.isZeroNormalized && value !== 0;
    const [mantissa, power] = this.toExponential(value).split("e");
    const digits = mantissa.replace(".", "");
    const [whole, fraction] = startsWithZero ? ["0", digits] : [digits[0], digits.slice(1)];
    const exponent = Number(power) + (startsWithZero ? 1 : 0);
    const sign = exponent < 0 || this.format.hasFormatTraitSet(FormatTraits.ExponentOnlyNegative) ? "" : "+";
    return `${whole}${this.writeDecimals(fraction)}e${sign}${exponent}`;
  }
}

/** The nearest whole number, halves up. What conversions lose to rounding doesn't turn a half into less. */
export function roundHalfUp(value: number): number {
  return value < largestExact ? Math.floor(value + 0.5 + Math.min(value * 4.5e-16, 1e-6)) : value;
}

export function padWithZeros(text: string, width: number): string {
  return text.length < width ? text.padStart(width, "0") : text;
}

/** The text without its last zeros, which may be all of it. */
export function trimTrailingZeroes(text: string): string {
  let end = text.length;
  while (end > 0 && text.charCodeAt(end - 1) === 48) end--;
  return end === text.length ? text : text.slice(0, end);
}
