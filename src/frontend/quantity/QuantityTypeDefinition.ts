import type { FormatProps } from "#quantity/format/FormatProps.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import type { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import type { ParserSpec } from "#quantity/parse/ParserSpec.ts";
import type { AlternateUnitLabelsProvider, UnitsProvider } from "#quantity/units/UnitsProvider.ts";
import { getQuantityTypeKey, QuantityType, type QuantityTypeKey } from "./QuantityType.ts";

export const unitSystemKeys: readonly UnitSystemKey[] = ["metric", "imperial", "usCustomary", "usSurvey"];

/** How the quantities of one type are written and read. */
export interface QuantityTypeDefinition {
  readonly key: QuantityTypeKey;
  getDefaultFormatPropsBySystem(system: UnitSystemKey): FormatProps;
  generateFormatterSpec(formatProps: FormatProps, unitsProvider: UnitsProvider): Promise<FormatterSpec>;
  generateParserSpec(
    formatProps: FormatProps,
    unitsProvider: UnitsProvider,
    alternateUnitLabelsProvider?: AlternateUnitLabelsProvider,
  ): Promise<ParserSpec>;
}

/** The definition of a type that isn't built in. */
export interface CustomQuantityTypeDefinition extends QuantityTypeDefinition {
  /** Whether a format can write these quantities. */
  isCompatibleFormatProps(formatProps: FormatProps): boolean;
}

export function isCustomQuantityTypeDefinition(item: QuantityTypeDefinition): item is CustomQuantityTypeDefinition {
  return "isCompatibleFormatProps" in item;
}

/** Each built-in type with the kind of quantity whose formats it has, and the unit that programs keep it in. */
export const standardQuantityTypes: readonly (readonly [
  type: QuantityType,
  kindOfQuantity: string,
  persistenceUnit: string,
])[] = [
  [QuantityType.Length, "DefaultToolsUnits.LENGTH", "Units.M"],
  [QuantityType.Angle, "DefaultToolsUnits.ANGLE", "Units.RAD"],
  [QuantityType.Area, "DefaultToolsUnits.AREA", "Units.SQ_M"],
  [QuantityType.Volume, "DefaultToolsUnits.VOLUME", "Units.CUB_M"],
  [QuantityType.LatLong, "DefaultToolsUnits.ANGLE", "Units.RAD"],
  [QuantityType.Coordinate, "DefaultToolsUnits.LENGTH_COORDINATE", "Units.M"],
  [QuantityType.Stationing, "CivilUnits.STATION", "Units.M"],
  [QuantityType.LengthSurvey, "CivilUnits.LENGTH", "Units.M"],
  [QuantityType.LengthEngineering, "AecUnits.LENGTH", "Units.M"],
];

/** Finds the built-in type with the formats of a kind of quantity. */
export function findTypeOfKindOfQuantity(kindOfQuantityName: string): QuantityType | undefined {
  return standardQuantityTypes.find(([, name]) => name === kindOfQuantityName)?.[0];
}

/** Finds the kinds of quantity that have the formats of a type. */
export function findKindsOfQuantityType(key: QuantityTypeKey): string[] {
  return standardQuantityTypes
    .filter(([type, name]) => getQuantityTypeKey(type) === key && findTypeOfKindOfQuantity(name) === type)
    .map(([, name]) => name);
}
