import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
import { memberName } from "#core/errors/memberName.ts";

/** What went wrong with a schema. The numbers are this library's own; no other status enumeration uses them. */
export const EntoSchemaStatus = {
  Success: 0,
  ENTOSCHEMA_ERROR_BASE: 35840,
  DuplicateItem: 35841,
  DuplicateProperty: 35842,
  DuplicateSchema: 35843,
  InvalidEntoJson: 35844,
  InvalidSchemaXML: 35845,
  InvalidType: 35846,
  InvalidSchemaItemType: 35847,
  InvalidPrimitiveType: 35848,
  InvalidModifier: 35849,
  InvalidStrength: 35850,
  InvalidStrengthDirection: 35851,
  InvalidRelationshipEnd: 35852,
  InvalidSchemaKey: 35853,
  InvalidSchemaAlias: 35854,
  InvalidEntoName: 35855,
  ClassNotFound: 35856,
  UnableToLocateSchema: 35857,
  UnableToLoadSchema: 35858,
  NewerEntoSpecVersion: 35859,
} as const;
export type EntoSchemaStatus = (typeof EntoSchemaStatus)[keyof typeof EntoSchemaStatus];

/** A fault in a schema or in how one is used; `errorNumber` says which. */
export class EntoSchemaError extends CorvaneError {
  constructor(errorNumber: EntoSchemaStatus, message?: string, metaData?: LoggingMetaData) {
    super(errorNumber, message, metaData);
  }

  protected override _initName(): string {
    return memberName(EntoSchemaStatus, this.errorNumber) ?? super._initName();
  }
}
