/*
 * Keeps the unit-free settings of a format and checks them as they are read from JSON.
 * `loadFormatProperties` reads the type first, since the required units, the default precision and
 * the allowed precisions depend on it. Settings that name an option go through their own parse
 * functions, while plain numbers, texts and flags are checked against the table `plainSettings`.
 * Faulty input throws a `QuantityError` that names the format, and settings assigned before the
 * throw stay changed.
 */
import { QuantityError, QuantityStatus } from "#quantity/QuantityError.ts";
import type { FormatProps, ResolvedFormatProps } from "./FormatProps.ts";
import { type FormatTraits, parseFormatTrait, splitFormatTraits } from "./FormatTraits.ts";
import { FormatType, isDirection, parseFormatType } from "./FormatType.ts";
import { DecimalPrecision, FractionalPrecision, type Precision, parsePrecision } from "./Precision.ts";
import { invalidAttribute } from "./parseMember.ts";
import { parseRatioFormatType, parseRatioType, RatioFormatType, RatioType } from "./RatioType.ts";
import { parseScientificType, ScientificType } from "./ScientificType.ts";
import { parseShowSignOption, ShowSignOption } from "./ShowSignOption.ts";

/** The settings of a quantity format that need no units. `FormatProps` says what each of them does. */
export class BaseFormat {
  readonly name: string;
  type: FormatType = FormatType.Decimal;
  precision: Precision = DecimalPrecision.Six;
  /** A set of `FormatTraits`. */
  formatTraits = 0;
  showSignOption: ShowSignOption = ShowSignOption.OnlyNegative;
  minWidth = 0;
  /** 0 when the format has none. */
  roundFactor = 0;
  decimalSeparator = ".";
  thousandSeparator = ",";
  uomSeparator = " ";
  scientificType: ScientificType = ScientificType.Normalized;
  ratioType: RatioType = RatioType.OneToN;
  ratioFormatType: RatioFormatType = RatioFormatType.Decimal;
  stationOffsetSize = 2;
  stationSeparator = "+";
  azimuthBase?: number;
  azimuthCounterClockwise = false;
  /** Between the parts of a value that is split into several units. */
  spacer = " ";
  includeZero = true;

  constructor(name: string) {
    this.name = name;
  }

  hasFormatTraitSet(trait: FormatTraits): boolean {
    // For a combination of several traits, one of them being set is enough.
    return (this.formatTraits & trait) !== 0;
  }

  /** Adds the traits of format JSON to those already set. */
  parseFormatTraits(formatTraits: string | readonly string[]): void {
    // Null gets here too, because the caller leaves out only `undefined`.
    if (typeof formatTraits !== "string" && !Array.isArray(formatTraits))
      throw invalidAttribute(this.name, "formatTraits");
    // Collected in a local variable, so that an unknown name throws before the format's own traits
    // change.
    let traits = this.formatTraits;
    for (const name of splitFormatTraits(formatTraits)) traits |= parseFormatTrait(name, this.name);
    this.formatTraits = traits;
  }

  /** Reads every setting but the composite ones. What the JSON leaves out keeps its value. */
  loadFormatProperties(props: FormatProps | ResolvedFormatProps): void {
    const { name } = this;
    this.type = parseFormatType(props.type, name);
    checkDirectionUnits(this.type, props, name);
    checkPlainSettings(props, name);
    // Without a precision the type decides, not the field's present value: a fractional format
    // gets 8 as its denominator, the others get 6 decimals.
    this.precision =
      props.precision === undefined ? defaultPrecision(this.type) : parsePrecision(props.precision, this.type, name);
    if (props.formatTraits !== undefined) this.parseFormatTraits(props.formatTraits);
    if (props.showSignOption !== undefined) this.showSignOption = parseShowSignOption(props.showSignOption, name);
    if (props.scientificType !== undefined) this.scientificType = parseScientificType(props.scientificType, name);
    if (props.ratioType !== undefined) this.ratioType = parseRatioType(props.ratioType, name);
    if (props.ratioFormatType !== undefined) this.ratioFormatType = parseRatioFormatType(props.ratioFormatType, name);

    // `checkPlainSettings` has refused null by now, so `??` falls back only for settings left out.
    // A width of 0 or an empty `uomSeparator` is kept, which `||` would drop.
    this.minWidth = props.minWidth ?? this.minWidth;
    this.roundFactor = props.roundFactor ?? this.roundFactor;
    this.uomSeparator = props.uomSeparator ?? this.uomSeparator;
    this.decimalSeparator = props.decimalSeparator ?? this.decimalSeparator;
    // Has to follow the decimal separator, from which the default is derived so that the two
    // differ. JSON with only `decimalSeparator: ","` gets "." here, as in 1.234,5.
    this.thousandSeparator = props.thousandSeparator ?? (this.decimalSeparator === "," ? "." : ",");
    this.stationOffsetSize = props.stationOffsetSize ?? this.stationOffsetSize;
    this.stationSeparator = props.stationSeparator ?? this.stationSeparator;
    this.azimuthBase = props.azimuthBase ?? this.azimuthBase;
    this.azimuthCounterClockwise = props.azimuthCounterClockwise ?? this.azimuthCounterClockwise;
  }
}

/** Directions need the unit of a full turn, and that of the base direction when they have one. */
export function checkDirectionUnits(
  type: FormatType,
  props: FormatProps | ResolvedFormatProps,
  formatName: string,
): void {
  // Other types may carry these attributes, whatever they hold; they aren't looked at here.
  if (!isDirection(type)) return;
  if (props.revolutionUnit === undefined)
    throw new QuantityError(
      QuantityStatus.InvalidJson,
      `The Format ${formatName} is 'Azimuth' or 'Bearing' type therefore the attribute 'revolutionUnit' is required.`,
    );
  // Compared with `undefined` because 0 is a real base and needs its unit as well.
  if (props.azimuthBase !== undefined && props.azimuthBaseUnit === undefined)
    throw new QuantityError(
      QuantityStatus.InvalidJson,
      `The Format ${formatName} has an 'azimuthBase' attribute therefore the attribute 'azimuthBaseUnit' is required.`,
    );
}

function defaultPrecision(type: FormatType): Precision {
  return type === FormatType.Fractional ? FractionalPrecision.Eight : DecimalPrecision.Six;
}

const isText = (value: unknown) => typeof value === "string";
/**
 * An empty separator would run the digits together: 1.5 would read as 15.
 */
const isSeparator = (value: unknown) => typeof value === "string" && value !== "";
const isBoolean = (value: unknown) => typeof value === "boolean";
/**
 * `Number.isSafeInteger` doesn't convert, so "2" fails as 2.5 does. `Number(value)` therefore
 * changes nothing and only satisfies the type checker.
 */
const isWholeFrom = (smallest: number) => (value: unknown) => Number.isSafeInteger(value) && Number(value) >= smallest;

/**
 * `Number.isFinite` refuses texts and NaN without converting them. A plain setting added to
 * `loadFormatProperties` needs an entry here, or it is taken over unchecked.
 */
const plainSettings: Partial<Record<keyof FormatProps, (value: unknown) => boolean>> = {
  minWidth: isWholeFrom(0),
  roundFactor: Number.isFinite,
  uomSeparator: isText,
  decimalSeparator: isSeparator,
  thousandSeparator: isText,
  stationOffsetSize: isWholeFrom(1),
  stationSeparator: isSeparator,
  azimuthBase: Number.isFinite,
  azimuthCounterClockwise: isBoolean,
};

/** The props may come from a file: each setting that is there has to be of its type. */
function checkPlainSettings(props: FormatProps | ResolvedFormatProps, formatName: string): void {
  const values: Readonly<Record<string, unknown>> = { ...props };
  // Null counts as present and fails each of these checks, while `undefined` counts as left out.
  for (const [key, isValid] of Object.entries(plainSettings))
    if (values[key] !== undefined && !isValid(values[key])) throw invalidAttribute(formatName, key);
}
