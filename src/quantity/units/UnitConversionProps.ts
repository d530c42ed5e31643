/** When a conversion between a unit and the reciprocal of another takes the reciprocal of the value. */
export const UnitConversionInvert = {
  /** First: the value comes in the inverted unit. */
  InvertPreConversion: "InvertPreConversion",
  /** Last: the inverted unit is the one wanted. */
  InvertPostConversion: "InvertPostConversion",
} as const;
export type UnitConversionInvert = (typeof UnitConversionInvert)[keyof typeof UnitConversionInvert];

/** How a value goes from one unit to another: times `factor`, plus `offset`. */
export interface UnitConversionProps {
  readonly factor: number;
  readonly offset: number;
  readonly inversion?: UnitConversionInvert;
  /** True when no conversion was found; factor and offset then change nothing. */
  readonly error?: boolean;
}

/** The conversion of one unit, as the specs of formatters and parsers hold it. */
export interface UnitConversionSpec {
  /** The unit's full name. */
  readonly name: string;
  /** The unit's label, or the one that the format gives it. */
  readonly label: string;
  readonly conversion: UnitConversionProps;
  /** Texts by which the parser knows the unit, in lower case; custom labels of formats as they are written. */
  readonly parseLabels?: string[];
  /** The full name of the unit system. */
  readonly system?: string;
}
