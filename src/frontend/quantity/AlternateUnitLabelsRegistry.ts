import { UNIT_EXTRA_DATA } from "#quantity/units/UnitExtraData.ts";
import type { UnitProps } from "#quantity/units/UnitProps.ts";
import type { AlternateUnitLabelsProvider } from "#quantity/units/UnitsProvider.ts";

/** The labels of the standard units that people may type besides the usual ones, by the units' full names. */
export function getDefaultAlternateUnitLabels(): Map<string, Set<string>> | undefined {
  const labels = new Map<string, Set<string>>();
  for (const { name, altDisplayLabels } of UNIT_EXTRA_DATA)
    if (altDisplayLabels?.length) labels.set(name, new Set(altDisplayLabels));
  return labels.size > 0 ? labels : undefined;
}

/** Further labels that the parser takes for units. */
export class AlternateUnitLabelsRegistry implements AlternateUnitLabelsProvider {
  private readonly labelsByUnit: Map<string, Set<string>>;

  /** Keeps the map itself. */
  constructor(defaultAlternates: Map<string, Set<string>> = new Map()) {
    this.labelsByUnit = defaultAlternates;
  }

  /** Adds labels to a unit, "Units.FT". */
  addAlternateLabels(unitName: string, ...labels: string[]): void {
    const known = this.labelsByUnit.get(unitName);
    if (known) for (const label of labels) known.add(label);
    else this.labelsByUnit.set(unitName, new Set(labels));
  }

  getAlternateUnitLabels(unit: UnitProps): string[] | undefined {
    const labels = this.labelsByUnit.get(unit.name);
    return labels && [...labels];
  }
}
