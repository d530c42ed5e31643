import type { UnitConversionProps } from "./UnitConversionProps.ts";
import type { UnitProps } from "./UnitProps.ts";

/** Finds units and the conversions between them. A unit that is not found is an invalid one, never an exception. */
export interface UnitsProvider {
  /** The unit that people mean by a label, among those of a phenomenon and a unit system when these are given. */
  findUnit(unitLabel: string, phenomenon?: string, unitSystem?: string): Promise<UnitProps>;
  findUnitByName(unitName: string): Promise<UnitProps>;
  /** Every unit of a phenomenon. */
  getUnitsByFamily(phenomenon: string): Promise<UnitProps[]>;
  /** A conversion that cannot be resolved has its `error` set. */
  getConversion(fromUnit: UnitProps, toUnit: UnitProps): Promise<UnitConversionProps>;
  findUnitByNameSync(unitName: string): UnitProps;
}

/** Further labels of units, such as "feet" in addition to "ft". */
export interface AlternateUnitLabelsProvider {
  getAlternateUnitLabels(unit: UnitProps): string[] | undefined;
}
