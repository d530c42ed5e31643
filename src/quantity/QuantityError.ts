import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
import { memberName } from "#core/errors/memberName.ts";

/** What went wrong with a quantity. The numbers are this library's own; no other status enumeration uses them. */
export const QuantityStatus = {
  Success: 0,
  QUANTITY_ERROR_BASE: 35039,
  InvalidJson: 35040,
  InvalidCompositeFormat: 35041,
  UnableToGenerateParseTokens: 35042,
  NoValueOrUnitFoundInString: 35043,
  UnitLabelSuppliedButNotMatched: 35044,
  UnknownUnit: 35045,
  UnableToConvertParseTokensToQuantity: 35046,
  UnsupportedUnit: 35047,
  MissingRequiredProperty: 35048,
  InvertingZero: 35049,
  InvalidUnitConversion: 35050,
} as const;
export type QuantityStatus = (typeof QuantityStatus)[keyof typeof QuantityStatus];

/** A fault in a format, a unit or a conversion; `errorNumber` says which. */
export class QuantityError extends CorvaneError {
  constructor(errorNumber: QuantityStatus, message?: string, metaData?: LoggingMetaData) {
    super(errorNumber, message, metaData);
  }

  protected override _initName(): string {
    return memberName(QuantityStatus, this.errorNumber) ?? super._initName();
  }
}
