import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { QuantityError, QuantityStatus } from "#quantity/QuantityError.ts";
import { applyConversion } from "#quantity/units/applyConversion.ts";
import { Quantity } from "#quantity/units/Quantity.ts";
import { toAzimuth } from "./directions.ts";
import type { Format } from "./Format.ts";
import { FormatTraits } from "./FormatTraits.ts";
import { FormatType, isDirection } from "./FormatType.ts";
import type { FormatterSpec } from "./FormatterSpec.ts";
import { getRatioSides } from "./getRatioSides.ts";
import { padWithZeros, roundHalfUp, trimTrailingZeroes } from "./NumberWriter.ts";
import type { ShowSignOption } from "./ShowSignOption.ts";

/** What a sign puts around a value. */
export interface SignDecoration {
  readonly prefix: string;
  readonly suffix: string;
}

export interface RatioResult {
  readonly componentText: string;
  readonly isNegative: boolean;
}

const noSign: SignDecoration = { prefix: "", suffix: "" };
const minus: SignDecoration = { prefix: "-", suffix: "" };
const plus: SignDecoration = { prefix: "+", suffix: "" };
const parentheses: SignDecoration = { prefix: "(", suffix: ")" };

/** Writes magnitudes as text by a spec. Callers have a `FormatterSpec` and use its `applyFormatting`. */
export class Formatter {
  /** Keeps a ratio that conversions left just below a round number from being written as less. */
  static readonly FPV_MINTHRESHOLD = 1e-14;

  private constructor() {}

  /** The text of a magnitude in the persistence unit of `spec`. */
  static formatQuantity(magnitude: number, spec: FormatterSpec): string {
    const { format } = spec;
    switch (format.type) {
      case "Bearing":
        return addSign(Formatter.formatBearing(magnitude, spec), false, format);
      case "Azimuth":
        return addSign(Formatter.formatAzimuth(magnitude, spec), false, format);
      case "Ratio": {
        const { componentText, isNegative } = Formatter.formatRatioQuantity(magnitude, spec);
        return addSign(componentText, isNegative, format);
      }
    }
    let value = convertOrInfinity(magnitude, spec);
    if (format.roundFactor > 0 && format.hasFormatTraitSet(FormatTraits.ApplyRounding))
      value = Math.sign(value) * roundHalfUp(Math.abs(value) / format.roundFactor) * format.roundFactor;
    const size = Math.abs(value);
    const isZero = spec.numberWriter.isZero(toLastUnit(size, spec));
    if (isZero && format.hasFormatTraitSet(FormatTraits.ZeroEmpty)) return "";
    return addSign(Formatter.formatComposite(size, spec), value < 0 && !isZero, format);
  }

  /** Splits a value in the format's first unit, which is not negative, into all its units. */
  private static formatComposite(value: number, spec: FormatterSpec): string {
    const { format, unitConversions, partSizes, numberWriter, labelPosition } = spec;
    const last = unitConversions.length - 1;
    if (last <= 0 || !Number.isFinite(value))
      return Formatter.formatCompositePart(value, true, unitConversions[0]?.label ?? spec.persistenceUnit.label, spec);

    // Without labels, only its place tells the unit of a part: "6" would be six feet.
    const mayLeaveOutZero = !format.includeZero && labelPosition !== "none";
    let text = "";
    let rest = value * partSizes[0];
    for (let i = 0; i <= last; i++) {
      let part = rest;
      if (i < last) {
        const size = partSizes[i];
        part = Math.floor(rest / size);
        rest = Math.max(rest - part * size, 0);
        // What the last part would round up to a whole one of this unit belongs here.
        if (numberWriter.roundsUpTo(size, rest)) {
          part++;
          rest = 0;
        }
      }
      const isZero = i < last ? part === 0 : numberWriter.isZero(part);
      if (isZero && mayLeaveOutZero && (i < last || text !== "")) continue;
      if (text !== "") text += format.spacer;
      text += Formatter.formatCompositePart(part, i === last, unitConversions[i].label, spec);
    }
    return text;
  }

  /** One part of a value. Only the last one has decimals or a fraction. */
  static formatCompositePart(value: number, isLastPart: boolean, label: string, spec: FormatterSpec): string {
    const { format, labelPosition } = spec;
    const text = isLastPart
      ? Formatter.formatMagnitude(value, spec)
      : Formatter.countAndPad(Formatter.integerPartToText(value, spec), format.minWidth);
    if (labelPosition === "none") return text;
    return labelPosition === "before" ? label + format.uomSeparator + text : text + format.uomSeparator + label;
  }

  /** A number that is not negative, without its unit. */
  static formatMagnitude(value: number, spec: FormatterSpec): string {
    return spec.numberWriter.write(value);
  }

  static integerPartToText(wholePart: number, spec: FormatterSpec): string {
    return spec.numberWriter.writeWhole(roundHalfUp(wholePart));
  }

  static countAndPad(text: string, width: number): string {
    return padWithZeros(text, width);
  }

  /** The text without its last zeros, which may be all of it. */
  static trimTrailingZeroes(text: string): string {
    return trimTrailingZeroes(text);
  }

  static applySignFormatting(isNegative: boolean, option: ShowSignOption, type: FormatType): SignDecoration {
    if (!isNegative) return option === "SignAlways" ? plus : noSign;
    switch (option) {
      case "NegativeParentheses":
        return parentheses;
      case "SignAlways":
        return minus;
      case "OnlyNegative":
        return isDirection(type) ? noSign : minus;
      default:
        return noSign;
    }
  }

  /** A full turn in the persistence unit. */
  static getRevolution(spec: FormatterSpec): number {
    const { format, persistenceUnit, revolutionConversion } = spec;
    if (revolutionConversion === undefined)
      throw new QuantityError(
        QuantityStatus.MissingRequiredProperty,
        `Missing revolution unit conversion for calculating ${spec.name}'s revolution.`,
      );
    const revolution = new Quantity(format.revolutionUnit, 1).convertTo(persistenceUnit, revolutionConversion);
    if (!revolution.isValid)
      throw new QuantityError(
        QuantityStatus.UnsupportedUnit,
        `Failed to convert revolution unit to ${persistenceUnit.name}.`,
      );
    return revolution.magnitude;
  }

  private static formatAzimuth(magnitude: number, spec: FormatterSpec): string {
    if (!Number.isFinite(magnitude)) return spec.numberWriter.write(Number.NaN);
    const revolution = Formatter.getRevolution(spec);
    const azimuth = convertToFirstUnit(toAzimuth(magnitude, spec, revolution), spec);
    const fullTurn = convertToFirstUnit(revolution, spec);
    // 359.999° is 0° again, not 360°.
    const isFullTurn = spec.numberWriter.roundsUpTo(toLastUnit(fullTurn, spec), toLastUnit(azimuth, spec));
    return Formatter.formatComposite(isFullTurn ? 0 : azimuth, spec);
  }

  /** The angle from north or south towards east or west: "N45°E". */
  private static formatBearing(magnitude: number, spec: FormatterSpec): string {
    if (!Number.isFinite(magnitude)) return spec.numberWriter.write(Number.NaN);
    const revolution = Formatter.getRevolution(spec);
    const azimuth = toAzimuth(magnitude, spec, revolution);
    const isNorth = azimuth <= revolution / 4 || azimuth >= revolution * 0.75;
    const isEast = azimuth <= revolution / 2;
    const angle = isNorth ? Math.min(azimuth, revolution - azimuth) : Math.abs(revolution / 2 - azimuth);
    const text = Formatter.formatComposite(convertToFirstUnit(angle, spec), spec);
    return (isNorth ? "N" : "S") + text + (isEast ? "E" : "W");
  }

  static formatRatioQuantity(magnitude: number, spec: FormatterSpec): RatioResult {
    let value: number;
    try {
      value = convertToFirstUnit(magnitude, spec) + Formatter.FPV_MINTHRESHOLD;
    } catch (error) {
      if (CorvaneError.isError(error, QuantityStatus.InvertingZero)) return { componentText: "1:0", isNegative: false };
      throw error;
    }
    return { componentText: Formatter.formatRatio(value, spec), isNegative: value < 0 };
  }

  /** The two sides of a ratio, without its sign. */
  static formatRatio(value: number, spec: FormatterSpec): string {
    const [numerator, denominator] = getRatioSides(Math.abs(value), spec.format.ratioType);
    const upper = Formatter.formatRatioPart(numerator, spec, "numerator");
    const lower = Formatter.formatRatioPart(denominator, spec, "denominator");
    return `${upper}:${lower}`;
  }

  static formatRatioPart(value: number, spec: FormatterSpec, side: "numerator" | "denominator"): string {
    const { format, unitConversions, ratioSideSpec } = spec;
    let text = Formatter.formatMagnitude(value, ratioSideSpec);
    // A fraction alone needs no whole number before it.
    if (ratioSideSpec.format.type === FormatType.Fractional) text = text.replace(/^0[ -]/, "");
    if (format.hasFormatTraitSet(FormatTraits.ShowUnitLabel) && unitConversions.length >= 3)
      text += unitConversions[side === "numerator" ? 1 : 2].label;
    return text;
  }
}

function addSign(text: string, isNegative: boolean, { showSignOption, type }: Format): string {
  const sign = Formatter.applySignFormatting(isNegative, showSignOption, type);
  return sign === noSign ? text : sign.prefix + text + sign.suffix;
}

function convertToFirstUnit(magnitude: number, { unitConversions }: FormatterSpec): number {
  return unitConversions.length === 0 ? magnitude : applyConversion(magnitude, unitConversions[0].conversion);
}

/** Zero in a unit whose reciprocal is wanted has no number; to people it is infinite. */
function convertOrInfinity(magnitude: number, spec: FormatterSpec): number {
  try {
    return convertToFirstUnit(magnitude, spec);
  } catch (error) {
    if (CorvaneError.isError(error, QuantityStatus.InvertingZero)) return Number.POSITIVE_INFINITY;
    throw error;
  }
}

/** A value in the format's first unit in its last one, which alone has decimals or a fraction. */
function toLastUnit(value: number, { partSizes }: FormatterSpec): number {
  return partSizes.length > 1 ? value * partSizes[0] : value;
}
