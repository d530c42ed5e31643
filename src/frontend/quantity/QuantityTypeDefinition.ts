import { Format } from "#quantity/format/Format.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { ParserSpec } from "#quantity/parse/ParserSpec.ts";
import type { AlternateUnitLabelsProvider, UnitsProvider } from "#quantity/units/UnitsProvider.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { SchemaFormatsProvider } from "#schema/formats/SchemaFormatsProvider.ts";
import { SchemaJsonLocater } from "#schema/locating/SchemaJsonLocater.ts";
import { getStandardSchemaProps } from "#schema/standard/standardSchemas.ts";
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
const standardTypes: readonly (readonly [type: QuantityType, kindOfQuantity: string, persistenceUnit: string])[] = [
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
  return standardTypes.find(([, name]) => name === kindOfQuantityName)?.[0];
}

/** Finds the kinds of quantity that have the formats of a type. */
export function findKindsOfQuantityType(key: QuantityTypeKey): string[] {
  return standardTypes
    .filter(([type, name]) => getQuantityTypeKey(type) === key && findTypeOfKindOfQuantity(name) === type)
    .map(([, name]) => name);
}

class StandardQuantityTypeDefinition implements QuantityTypeDefinition {
  readonly key: QuantityTypeKey;
  private readonly persistenceUnit: string;
  private readonly formats: ReadonlyMap<UnitSystemKey, FormatProps>;

  constructor(type: QuantityType, persistenceUnit: string, formats: ReadonlyMap<UnitSystemKey, FormatProps>) {
    this.key = getQuantityTypeKey(type);
    this.persistenceUnit = persistenceUnit;
    this.formats = formats;
  }

  getDefaultFormatPropsBySystem(system: UnitSystemKey): FormatProps {
    const props = this.formats.get(system);
    if (props) return props;
    throw new Error(`${this.key} has no format in the unit system "${system}"`);
  }

  async generateFormatterSpec(formatProps: FormatProps, unitsProvider: UnitsProvider): Promise<FormatterSpec> {
    const format = await Format.createFromJSON(this.key, unitsProvider, formatProps);
    const unit = await unitsProvider.findUnitByName(this.persistenceUnit);
    return FormatterSpec.create(format.name, format, unitsProvider, unit);
  }

  async generateParserSpec(
    formatProps: FormatProps,
    unitsProvider: UnitsProvider,
    alternateUnitLabelsProvider?: AlternateUnitLabelsProvider,
  ): Promise<ParserSpec> {
    const format = await Format.createFromJSON(this.key, unitsProvider, formatProps);
    const unit = await unitsProvider.findUnitByName(this.persistenceUnit);
    return ParserSpec.create(format, unitsProvider, unit, alternateUnitLabelsProvider);
  }
}

/** Makes the definitions of the built-in types, with the formats of the standard schemas. */
export async function createStandardQuantityTypes(): Promise<QuantityTypeDefinition[]> {
  const context = new SchemaContext();
  context.addLocater(new SchemaJsonLocater(getStandardSchemaProps));
  const provider = new SchemaFormatsProvider(context);
  return Promise.all(
    standardTypes.map(async ([type, kindOfQuantity, persistenceUnit]) => {
      const formats = new Map<UnitSystemKey, FormatProps>();
      for (const system of unitSystemKeys) {
        const props = await provider.getFormat(kindOfQuantity, system);
        if (props) formats.set(system, props);
      }
      return new StandardQuantityTypeDefinition(type, persistenceUnit, formats);
    }),
  );
}
