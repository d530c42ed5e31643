import type { Format } from "#quantity/format/Format.ts";
import type { UnitConversionProps, UnitConversionSpec } from "#quantity/units/UnitConversionProps.ts";
import type { UnitProps } from "#quantity/units/UnitProps.ts";

/** The unit that a typed label means in a format. What the format calls its units goes first. */
export function findUnitByLabel(
  label: string,
  unitConversions: readonly UnitConversionSpec[],
  units: NonNullable<Format["units"]>,
): UnitConversionSpec | undefined {
  const lowerCase = label.toLowerCase();
  const named = units.find(([, ownLabel]) => ownLabel?.toLowerCase() === lowerCase)?.[0];
  return (
    (named && unitConversions.find(({ name }) => name === named.name)) ??
    findBestUnit(label, unitConversions, units[0]?.[0])
  );
}

/** The conversion of the unit that a typed label means. */
export function tryFindUnitConversion(
  label: string,
  unitConversions: readonly UnitConversionSpec[],
  preferredUnit?: UnitProps,
): UnitConversionProps | undefined {
  return findBestUnit(label, unitConversions, preferredUnit)?.conversion;
}

/**
 * If several units have the label, the preferred one wins if it goes by just this text, so that "ft" are survey feet
 * among survey feet; then the one whose own label it is, to tell "mW" from "MW"; then the preferred one, then its
 * system. Without any, the dots and commas that people write after a label are dropped: "5 ft., 3 in."
 */
function findBestUnit(
  label: string,
  unitConversions: readonly UnitConversionSpec[],
  preferredUnit: UnitProps | undefined,
): UnitConversionSpec | undefined {
  const lowerCase = label.toLowerCase();
  let best: UnitConversionSpec | undefined;
  let bestRank = 0;
  for (const unit of unitConversions) {
    if (!hasLabel(unit, lowerCase)) continue;
    let rank = 1;
    if (unit.label === label) rank += 4;
    if (unit.name === preferredUnit?.name) rank += unit.parseLabels?.includes(label) ? 8 : 2;
    if (unit.system === preferredUnit?.system) rank += 1;
    if (rank <= bestRank) continue;
    best = unit;
    bestRank = rank;
  }
  if (best !== undefined || !/[.,]/.test(label)) return best;
  return findBestUnit(label.replace(/[.,]/g, "").trim(), unitConversions, preferredUnit);
}

function hasLabel({ label, parseLabels }: UnitConversionSpec, lowerCase: string): boolean {
  if (parseLabels === undefined) return label.toLowerCase() === lowerCase;
  for (const parseLabel of parseLabels)
    if (parseLabel === lowerCase || (parseLabel.length === lowerCase.length && parseLabel.toLowerCase() === lowerCase))
      return true;
  return false;
}
