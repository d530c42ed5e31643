// What apps import of this folder, in the page from "@lumaro/frontend" and in the backend from "@lumaro/backend".
export { BaseFormat } from "./format/BaseFormat.ts";
export { type CloneOptions, Format } from "./format/Format.ts";
export {
  type CustomFormatProps,
  type FormatCompositeProps,
  type FormatProps,
  type FormatUnitProps,
  isCustomFormatProps,
  type ResolvedFormatCompositeProps,
  type ResolvedFormatProps,
  type ResolvedFormatUnitProps,
} from "./format/FormatProps.ts";
export type {
  FormatDefinition,
  FormatSet,
  FormatsChangedArgs,
  FormatsProvider,
  SyncFormatsProvider,
  UnitSystemKey,
} from "./format/FormatsProvider.ts";
export { FormatTraits, getTraitString, parseFormatTrait } from "./format/FormatTraits.ts";
export { FormatType, formatTypeToString, parseFormatType } from "./format/FormatType.ts";
export { Formatter, type RatioResult, type SignDecoration } from "./format/Formatter.ts";
export {
  buildFormatterSpec,
  buildUnitConversions,
  type ConversionRequest,
  type ConversionSteps,
  FormatterSpec,
  requestConversion,
} from "./format/FormatterSpec.ts";
export { FormattingReadyCollector } from "./format/FormattingReadyCollector.ts";
export { trimTrailingZeroes } from "./format/NumberWriter.ts";
export {
  DecimalPrecision,
  FractionalPrecision,
  type Precision,
  parseDecimalPrecision,
  parseFractionalPrecision,
  parsePrecision,
} from "./format/Precision.ts";
export {
  getItemNamesFromFormatString,
  type PresentationFormat,
  parseFormatString,
} from "./format/parseFormatString.ts";
export { parseRatioFormatType, parseRatioType, RatioFormatType, RatioType } from "./format/RatioType.ts";
export { resolveFormatProps, resolveFormatPropsSync } from "./format/resolveFormatProps.ts";
export { parseScientificType, ScientificType } from "./format/ScientificType.ts";
export type { Separators } from "./format/Separators.ts";
export { parseShowSignOption, ShowSignOption, showSignOptionToString } from "./format/ShowSignOption.ts";
export { ParseError, type ParseResult } from "./parse/ParseResult.ts";
export { Parser } from "./parse/Parser.ts";
export { type ParserConversions, ParserSpec } from "./parse/ParserSpec.ts";
export { ParseToken } from "./parse/ParseToken.ts";
export type { ScientificToken } from "./parse/parseQuantitySpecification.ts";
export { QuantityError, QuantityStatus } from "./QuantityError.ts";
export { QuantityLoggerCategory } from "./QuantityLoggerCategory.ts";
export { applyConversion, convertValueOrThrow } from "./units/applyConversion.ts";
export { BasicUnitsProvider } from "./units/BasicUnitsProvider.ts";
export { type BasicUnitsData, resolveBasicUnitsData, type UnitsSchemaProps } from "./units/basicUnitConversionData.ts";
export { composeConversion, convert, getConversion, isCompatible } from "./units/convert.ts";
export { parseDefinition } from "./units/parseDefinition.ts";
export { Quantity } from "./units/Quantity.ts";
export { qualifyItemName, stripAliasPrefix } from "./units/qualifyItemName.ts";
export {
  UnitConversionInvert,
  type UnitConversionProps,
  type UnitConversionSpec,
} from "./units/UnitConversionProps.ts";
export { UNIT_EXTRA_DATA, type UnitExtraData } from "./units/UnitExtraData.ts";
export { BadUnit, BasicUnit, type UnitProps } from "./units/UnitProps.ts";
export type { AlternateUnitLabelsProvider, UnitsProvider } from "./units/UnitsProvider.ts";
