import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { UnitConversionInvert, type UnitConversionProps } from "#quantity/units/UnitConversionProps.ts";
import type { UnitExtraData } from "#quantity/units/UnitExtraData.ts";
import { BadUnit, type UnitProps } from "#quantity/units/UnitProps.ts";
import type { UnitsProvider } from "#quantity/units/UnitsProvider.ts";
import { getCachedSchemaSync, getLoadedUnitSync } from "#schema/context/getLoadedUnitSync.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import type { ISchemaLocater } from "#schema/context/SchemaLocater.ts";
import { toSchemaContext } from "#schema/context/toSchemaContext.ts";
import { EntoSchemaError } from "#schema/EntoSchemaError.ts";
import { InvertedUnit } from "#schema/model/quantities/InvertedUnit.ts";
import { Unit } from "#schema/model/quantities/Unit.ts";
import { parseFullName, SchemaItemKey } from "#schema/SchemaItemKey.ts";
import { SchemaKey, SchemaMatchType } from "#schema/SchemaKey.ts";
import { UnitConverter } from "./UnitConverter.ts";

/** Finds units in all schemas of a context. */
export class SchemaUnitProvider implements UnitsProvider {
  private readonly context: SchemaContext;
  private readonly unitExtraData: readonly UnitExtraData[];
  private readonly unitConverter: UnitConverter;
  /** Where labels are looked for: the standard units, and the schemas of all units that were asked for. */
  private readonly schemaNames = new Set(["Units"]);

  /** The extra data says under which further labels people may enter units. */
  constructor(contextOrLocater: ISchemaLocater, unitExtraData: readonly UnitExtraData[] = []) {
    this.context = toSchemaContext(contextOrLocater);
    this.unitExtraData = unitExtraData;
    this.unitConverter = new UnitConverter(this.context);
  }

  async findUnitByName(unitName: string): Promise<UnitProps> {
    const [schemaName, itemName] = parseFullName(unitName);
    const schema = await this.context.getSchema(new SchemaKey(schemaName));
    if (schema === undefined) return new BadUnit();
    const item = await this.context.getSchemaItem(new SchemaItemKey(itemName, schema.schemaKey));
    if (!Unit.isUnit(item) && !InvertedUnit.isInvertedUnit(item)) return new BadUnit();
    this.schemaNames.add(schema.name);
    return this.getUnitsProps(item);
  }

  /** Like `findUnitByName`, among the schemas that are loaded. */
  findUnitByNameSync(unitName: string): UnitProps {
    const [schemaName, name] = parseFullName(unitName);
    const schema = getCachedSchemaSync(this.context, new SchemaKey(schemaName), SchemaMatchType.Latest);
    const unit = schema && getLoadedUnitSync(this.context, { schemaKey: schema.schemaKey, name });
    if (!InvertedUnit.isInvertedUnit(unit)) return toUnitProps(unit, unit);
    return toUnitProps(unit, unit.invertsUnit && getLoadedUnitSync(this.context, unit.invertsUnit));
  }

  async getUnitsProps(unit: Unit | InvertedUnit): Promise<UnitProps> {
    if (!InvertedUnit.isInvertedUnit(unit)) return toUnitProps(unit, unit);
    try {
      return toUnitProps(unit, await unit.invertsUnit);
    } catch (error) {
      // The schema has no such unit.
      if (error instanceof EntoSchemaError) return new BadUnit();
      throw error;
    }
  }

  /** Finds a unit by its label, else by its label in another case, else by one of the further labels. */
  async findUnit(unitLabel: string, phenomenon?: string, unitSystem?: string): Promise<UnitProps> {
    const units = (await this.loadUnits(phenomenon)).filter(({ system }) => !unitSystem || system === unitSystem);
    const lowerCase = unitLabel.toLowerCase();
    return (
      units.find(({ label }) => label === unitLabel) ??
      units.find(({ label }) => label.toLowerCase() === lowerCase) ??
      this.findUnitByAltDisplayLabel(lowerCase, undefined, phenomenon?.toLowerCase(), unitSystem?.toLowerCase())
    );
  }

  getUnitsByFamily(phenomenon: string): Promise<UnitProps[]> {
    return this.loadUnits(phenomenon);
  }

  /** The units of a phenomenon, or all, of its own schema first. */
  private async loadUnits(phenomenon = ""): Promise<UnitProps[]> {
    const [ownSchema] = parseFullName(phenomenon);
    const found: UnitProps[] = [];
    for (const schemaName of new Set([ownSchema, ...this.schemaNames])) {
      const schema = schemaName ? await this.context.getSchema(new SchemaKey(schemaName)) : undefined;
      for (const item of schema?.getItems() ?? [])
        if (Unit.isUnit(item) || InvertedUnit.isInvertedUnit(item)) found.push(await this.getUnitsProps(item));
    }
    return phenomenon ? found.filter((unit) => unit.phenomenon === phenomenon) : found;
  }

  /** Expects all it is given in lower case. Without filters the first entry with the label decides. */
  private async findUnitByAltDisplayLabel(
    altDisplayLabel: string,
    schemaName?: string,
    phenomenon?: string,
    unitSystem?: string,
  ): Promise<UnitProps> {
    for (const { name, altDisplayLabels } of this.unitExtraData) {
      if (!altDisplayLabels?.some((label) => label.toLowerCase() === altDisplayLabel)) continue;
      const unit = await this.findUnitByName(name);
      if (
        (!schemaName || unit.name.toLowerCase().startsWith(schemaName)) &&
        (!phenomenon || unit.phenomenon.toLowerCase() === phenomenon) &&
        (!unitSystem || unit.system.toLowerCase() === unitSystem)
      )
        return unit;
    }
    return new BadUnit();
  }

  /** The further labels of a unit. */
  getAlternateDisplayLabels(unitName: string): readonly string[] {
    const lowerCase = unitName.toLowerCase();
    return this.unitExtraData.findLast(({ name }) => name.toLowerCase() === lowerCase)?.altDisplayLabels ?? [];
  }

  /** Throws when there is no such conversion. */
  async getConversion(fromUnit: UnitProps, toUnit: UnitProps): Promise<UnitConversionProps> {
    if (!fromUnit.isValid || !toUnit.isValid)
      throw new CorvaneError(CorvaneStatus.ERROR, "Both provided units must be valid.", { fromUnit, toUnit });
    const from = await this.checkUnitPropsForConversion(fromUnit, this.context);
    const to = await this.checkUnitPropsForConversion(toUnit, this.context);
    // The reciprocals of two units convert the other way round.
    if (from.isInverted && to.isInverted) return this.unitConverter.calculateConversion(to.unitName, from.unitName);
    const conversion = await this.unitConverter.calculateConversion(from.unitName, to.unitName);
    if (from.isInverted === to.isInverted) return conversion;
    const { InvertPreConversion, InvertPostConversion } = UnitConversionInvert;
    return { ...conversion, inversion: from.isInverted ? InvertPreConversion : InvertPostConversion };
  }

  /** The unit to convert by: for an inverted one the unit that it inverts. */
  async checkUnitPropsForConversion({ name }: UnitProps, context: SchemaContext): Promise<ConversionTarget> {
    const [schemaName, itemName] = parseFullName(name);
    const schema = await context.getSchema(new SchemaKey(schemaName));
    if (schema === undefined)
      throw new CorvaneError(CorvaneStatus.ERROR, "Could not obtain schema for unit.", { name });
    const inverted = await schema.getItem(itemName, InvertedUnit);
    return inverted?.invertsUnit === undefined
      ? { unitName: name, isInverted: false }
      : { unitName: inverted.invertsUnit.fullName, isInverted: true };
  }
}

interface ConversionTarget {
  readonly unitName: string;
  readonly isInverted: boolean;
}

/** What a unit measures is said by the unit that it inverts, if it does. */
function toUnitProps(unit: Unit | InvertedUnit | undefined, measuring: Unit | InvertedUnit | undefined): UnitProps {
  if (unit === undefined || !Unit.isUnit(measuring)) return new BadUnit();
  return {
    name: unit.fullName,
    label: unit.label ?? "",
    phenomenon: measuring.phenomenon?.fullName ?? "",
    isValid: true,
    system: unit.unitSystem?.fullName ?? "",
  };
}
