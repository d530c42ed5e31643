import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { composeConversion } from "#quantity/units/convert.ts";
import type { UnitConversion } from "#quantity/units/UnitConversion.ts";
import type { UnitConversionProps } from "#quantity/units/UnitConversionProps.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { Unit } from "#schema/model/quantities/Unit.ts";
import { parseFullName } from "#schema/SchemaItemKey.ts";
import { type BaseUnitsMap, UnitGraph } from "./UnitGraph.ts";

/** Works out the conversion between any two units of a context that are made of the same base units. */
export class UnitConverter {
  private readonly context: SchemaContext;
  private readonly graph: UnitGraph;

  constructor(context: SchemaContext) {
    this.context = context;
    this.graph = new UnitGraph(context);
  }

  /** Takes the full names of two units, neither of them an inverted one. */
  async calculateConversion(fromUnitName: string, toUnitName: string): Promise<UnitConversionProps> {
    const [from, to] = await Promise.all([this.reduce(fromUnitName), this.reduce(toUnitName)]);
    const [fromText, toText] = [describe(from.baseUnits), describe(to.baseUnits)];
    if (fromText !== toText)
      throw new CorvaneError(
        CorvaneStatus.ERROR,
        `"${fromUnitName}" does not convert to "${toUnitName}": one is made of ${fromText}, the other of ${toText}.`,
      );
    return composeConversion(from.conversion, to.conversion);
  }

  /** The conversion from the base units to a unit. */
  private async reduce(unitName: string): Promise<{ conversion: UnitConversion; baseUnits: BaseUnitsMap }> {
    const unit = await this.context.getSchemaItem(unitName, Unit);
    if (unit === undefined) throw new CorvaneError(CorvaneStatus.ERROR, `There is no unit "${unitName}".`);
    await this.graph.addUnit(unit);
    const baseUnits: BaseUnitsMap = new Map();
    const conversion = this.graph.reduce(unit, baseUnits).get(unit.fullName);
    if (conversion === undefined) throw new Error(`"${unitName}" was not reduced.`);
    return { conversion, baseUnits };
  }
}

/** The same text for units that convert into each other: "Units.KG*Units.M(-1)". */
function describe(baseUnits: BaseUnitsMap): string {
  const factors = Array.from(baseUnits)
    .filter(([name, exponent]) => exponent !== 0 && !isOne(name))
    .map(([name, exponent]) => (exponent === 1 ? name : `${name}(${exponent})`));
  return factors.sort().join("*") || "numbers";
}

/** Multiplying by the unit one, as constants do, changes nothing of what is measured. */
function isOne(unitName: string): boolean {
  return parseFullName(unitName)[1].toUpperCase() === "ONE";
}
