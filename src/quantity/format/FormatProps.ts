import type { UnitProps } from "#quantity/units/UnitProps.ts";

/** A quantity format as JSON: how a number is written and read, and in which units. */
export interface FormatProps {
  /** A `FormatType`, in any case. */
  type: string;
  /** Digits after the decimal point, or the denominator of a fractional format. */
  precision?: number;
  /** Names of traits: a list, or one text with commas, semicolons or bars between them. */
  formatTraits?: string | string[];
  /** A `ShowSignOption`. */
  showSignOption?: string;
  /** Whole digits that a number is filled up to with zeros. */
  minWidth?: number;
  /** With the trait `applyRounding`, values are rounded to its multiples. */
  roundFactor?: number;
  decimalSeparator?: string;
  thousandSeparator?: string;
  /** Between a value and the label of its unit. */
  uomSeparator?: string;
  /** A `ScientificType`. */
  scientificType?: string;
  /** A `RatioType`. */
  ratioType?: string;
  /** A `RatioFormatType`. */
  ratioFormatType?: string;
  /** Whole digits after the separator of a station: 2 writes 1234.5 as "12+34.5". */
  stationOffsetSize?: number;
  stationSeparator?: string;
  /** The stored angle that reads as azimuth 0, in `azimuthBaseUnit`. */
  azimuthBase?: number;
  azimuthBaseUnit?: string;
  /** Whether azimuths grow against the sense of the stored angles. */
  azimuthCounterClockwise?: boolean;
  /** The unit of one full turn. Azimuths and bearings need it. */
  revolutionUnit?: string;
  composite?: FormatCompositeProps;
}

export interface FormatCompositeProps {
  /** Between the parts: one character at most. */
  spacer?: string;
  /** Whether parts that are zero are written. */
  includeZero?: boolean;
  /** One to four units, the largest first; those of a ratio name its two sides. */
  units: FormatUnitProps[];
}

export interface FormatUnitProps {
  /** The unit's full name. */
  name: string;
  /** Stands in for the unit's own label. */
  label?: string;
}

/** A format's JSON with its units in place of their names. */
export interface ResolvedFormatProps extends Omit<FormatProps, "azimuthBaseUnit" | "revolutionUnit" | "composite"> {
  azimuthBaseUnit?: UnitProps;
  revolutionUnit?: UnitProps;
  composite?: ResolvedFormatCompositeProps;
}

export interface ResolvedFormatCompositeProps extends Omit<FormatCompositeProps, "units"> {
  units: ResolvedFormatUnitProps[];
}

export interface ResolvedFormatUnitProps {
  unit: UnitProps;
  label?: string;
}

/** A format with settings of an application's own. */
export interface CustomFormatProps extends FormatProps {
  custom: unknown;
}

export function isCustomFormatProps(item: FormatProps): item is CustomFormatProps {
  return "custom" in item;
}
