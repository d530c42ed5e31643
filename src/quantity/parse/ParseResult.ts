/** Why a typed text has no value. */
export const ParseError = {
  /** The text holds no number. */
  NoValueOrUnitFoundInString: "NoValueOrUnitFoundInString",
  /** The label of a unit is unknown. */
  UnitLabelSuppliedButNotMatched: "UnitLabelSuppliedButNotMatched",
  /** A needed unit is not among those that the parser was given. */
  UnknownUnit: "UnknownUnit",
  /** The numbers and labels don't make up one value. */
  UnableToConvertParseTokensToQuantity: "UnableToConvertParseTokensToQuantity",
  /** A bearing goes from north or south towards east or west. */
  BearingDirectionMissing: "BearingDirectionMissing",
  /** The angle of a bearing is a quarter turn at most. */
  BearingAngleOutOfRange: "BearingAngleOutOfRange",
  /** There was no format to parse by. */
  InvalidParserSpec: "InvalidParserSpec",
} as const;
export type ParseError = (typeof ParseError)[keyof typeof ParseError];

export type ParseResult =
  { readonly ok: true; readonly value: number } | { readonly ok: false; readonly error: ParseError };
