/*
 * Loads the formats of each built-in type from the standard schemas and wraps them in definitions.
 * The loading is asynchronous and finishes before a definition exists, so default formats can then
 * be read synchronously. Formatter and parser specs are made anew on each call, from the format
 * and units provider that the caller passes.
 */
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
import { getQuantityTypeKey, type QuantityType, type QuantityTypeKey } from "./QuantityType.ts";
import { type QuantityTypeDefinition, standardQuantityTypes, unitSystemKeys } from "./QuantityTypeDefinition.ts";

/** Makes the definitions of the built-in types, with the formats of the standard schemas. */
export async function createStandardQuantityTypes(): Promise<QuantityTypeDefinition[]> {
  const context = new SchemaContext();
  context.addLocater(new SchemaJsonLocater(getStandardSchemaProps));
  const provider = new SchemaFormatsProvider(context);
  // The definitions keep the order of `standardQuantityTypes`. If one lookup rejects, the whole
  // call rejects.
  return Promise.all(
    standardQuantityTypes.map(async ([type, kindOfQuantity, persistenceUnit]) => {
      const formats = new Map<UnitSystemKey, FormatProps>();
      for (const system of unitSystemKeys) {
        const props = await provider.getFormat(kindOfQuantity, system);
        // A system without a format is left out of the map and raises no error here;
        // `getDefaultFormatPropsBySystem` throws once somebody asks for it.
        if (props) formats.set(system, props);
      }
      return new StandardQuantityTypeDefinition(type, persistenceUnit, formats);
    }),
  );
}

class StandardQuantityTypeDefinition implements QuantityTypeDefinition {
  readonly key: QuantityTypeKey;
  private readonly persistenceUnit: string;
  private readonly formats: ReadonlyMap<UnitSystemKey, FormatProps>;

  constructor(type: QuantityType, persistenceUnit: string, formats: ReadonlyMap<UnitSystemKey, FormatProps>) {
    // Keys stay distinct even where formats are shared: Angle and LatLong both use
    // "DefaultToolsUnits.ANGLE", but get "QuantityTypeEnumValue-2" and "QuantityTypeEnumValue-5".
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
    // The persistence unit is the one that the numbers to be written are in, whatever units the
    // format shows. For Angle it is "Units.RAD", so callers pass radians.
    const unit = await unitsProvider.findUnitByName(this.persistenceUnit);
    return FormatterSpec.create(format.name, format, unitsProvider, unit);
  }

  async generateParserSpec(
    formatProps: FormatProps,
    unitsProvider: UnitsProvider,
    alternateUnitLabelsProvider?: AlternateUnitLabelsProvider,
  ): Promise<ParserSpec> {
    const format = await Format.createFromJSON(this.key, unitsProvider, formatProps);
    // The same unit as in `generateFormatterSpec`, so that numbers read and numbers written agree.
    const unit = await unitsProvider.findUnitByName(this.persistenceUnit);
    return ParserSpec.create(format, unitsProvider, unit, alternateUnitLabelsProvider);
  }
}
