/*
 * Looks up units in the built-in table, by label, full name or phenomenon, and hands them out as
 * valid UnitProps. A unit that isn't found is a BadUnit, not a rejected promise, so callers have
 * to check the result.
 */
import { type BasicUnitData, basicUnitConversionData } from "./basicUnitConversionData.ts";
import { getConversion } from "./convert.ts";
import type { UnitConversionProps } from "./UnitConversionProps.ts";
import { UNIT_EXTRA_DATA } from "./UnitExtraData.ts";
import { BadUnit, type UnitProps } from "./UnitProps.ts";
import type { UnitsProvider } from "./UnitsProvider.ts";

/** Finds the standard units, which every process carries. */
export class BasicUnitsProvider implements UnitsProvider {
  /** Finds a unit by its label, else by its label in another case, else by one of its further labels. */
  async findUnit(unitLabel: string, phenomenon?: string, unitSystem?: string): Promise<UnitProps> {
    // An empty phenomenon or system filters nothing, just like one left out.
    const candidates = Array.from(basicUnitConversionData().values()).filter(
      (unit) => (!phenomenon || unit.phenomenon === phenomenon) && (!unitSystem || unit.system === unitSystem),
    );
    const lowerCase = unitLabel.toLowerCase();
    // Each step searches all candidates before the next begins, so "ft" finds a unit labelled that
    // way before the survey foot, which has it as a further label. Within a step the first in
    // table order wins, as for "feet", which several units share; a phenomenon or system narrows
    // the choice.
    const found =
      candidates.find(({ label }) => label === unitLabel) ??
      candidates.find(({ label }) => label.toLowerCase() === lowerCase) ??
      candidates.find(({ name }) => alternateLabels.get(name)?.includes(lowerCase));
    return found === undefined ? new BadUnit() : toUnitProps(found);
  }

  async findUnitByName(unitName: string): Promise<UnitProps> {
    return this.findUnitByNameSync(unitName);
  }

  findUnitByNameSync(unitName: string): UnitProps {
    const unit = basicUnitConversionData().get(unitName);
    return unit === undefined ? new BadUnit() : toUnitProps(unit);
  }

  async getUnitsByFamily(phenomenon: string): Promise<UnitProps[]> {
    return Array.from(basicUnitConversionData().values())
      .filter((unit) => unit.phenomenon === phenomenon)
      .map(toUnitProps);
  }

  async getConversion(fromUnit: UnitProps, toUnit: UnitProps): Promise<UnitConversionProps> {
    return getConversion(fromUnit.name, toUnit.name);
  }
}

/**
 * Keyed by full name, such as "Units.FT". The lists have to be in lower case, because findUnit
 * looks for the lowered text in them.
 */
const alternateLabels = new Map(UNIT_EXTRA_DATA.map(({ name, altDisplayLabels }) => [name, altDisplayLabels]));

function toUnitProps({ name, label, phenomenon, system }: BasicUnitData): UnitProps {
  return { name, label, phenomenon, system, isValid: true };
}
