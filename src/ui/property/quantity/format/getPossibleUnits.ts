import type { UnitProps } from "#quantity/units/UnitProps.ts";
import type { UnitsProvider } from "#quantity/units/UnitsProvider.ts";

/**
 * Returns the units that measure the same as another. With `ensureCompatibleComposite` only those that can stand below it
 * in a format such as feet and inches: smaller ones of its system, the largest first.
 */
export async function getPossibleUnits(
  parentUnit: UnitProps,
  unitsProvider: UnitsProvider,
  ensureCompatibleComposite: boolean,
): Promise<UnitProps[]> {
  const units = await unitsProvider.getUnitsByFamily(parentUnit.phenomenon);
  if (!ensureCompatibleComposite) return units;
  const sizes = await Promise.all(
    units
      .filter(({ system }) => system === parentUnit.system)
      .map(async (unit) => ({ unit, conversion: await unitsProvider.getConversion(unit, parentUnit) })),
  );
  return sizes
    .filter(({ conversion }) => !conversion.error && conversion.factor < 1)
    .sort((first, second) => second.conversion.factor - first.conversion.factor)
    .map(({ unit }) => unit);
}
