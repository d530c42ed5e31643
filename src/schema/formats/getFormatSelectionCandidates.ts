import type { FormatProps } from "#quantity/format/FormatProps.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import type { Format, UnitReference } from "#schema/model/quantities/Format.ts";
import type { InvertedUnit } from "#schema/model/quantities/InvertedUnit.ts";
import type { KindOfQuantity, PresentationFormatReference } from "#schema/model/quantities/KindOfQuantity.ts";
import { getFormatProps, type OverrideFormat } from "#schema/model/quantities/OverrideFormat.ts";
import type { Unit } from "#schema/model/quantities/Unit.ts";

/** What a kind of quantity offers for a group of unit systems. */
export type FormatSelectionCandidate =
  /** One of its formats, if the first unit of that is of one of the systems, which are in upper case. */
  | {
      readonly type: "presentation";
      readonly format: PresentationFormatReference;
      readonly unitSystems: readonly string[];
    }
  /** The unit in which values are stored, if that is of one of the systems. */
  | { readonly type: "persistence"; readonly unit: UnitReference | undefined; readonly unitSystems: readonly string[] }
  /** Its first format, whatever the units. */
  | { readonly type: "default"; readonly format: PresentationFormatReference };

/** A loaded unit, and the name of its unit system if it has one. */
export interface ResolvedUnit {
  readonly unit: Unit | InvertedUnit;
  readonly unitSystemName?: string;
}

/** The formats to try for a unit system, the best first. Without a system there is only the default one. */
export function* getFormatSelectionCandidates(
  { presentationFormats, persistenceUnit, defaultPresentationFormat }: KindOfQuantity,
  system: UnitSystemKey | undefined,
): Generator<FormatSelectionCandidate, void> {
  if (system) {
    const matchers = getUnitSystemGroupMatchers(system);
    for (const unitSystems of matchers)
      for (const format of presentationFormats) yield { type: "presentation", format, unitSystems };
    yield { type: "persistence", unit: persistenceUnit, unitSystems: matchers.flat() };
  }
  if (defaultPresentationFormat !== undefined) yield { type: "default", format: defaultPresentationFormat };
}

const unitSystemGroups: Readonly<Record<UnitSystemKey, readonly (readonly string[])[]>> = {
  metric: [["SI", "METRIC"], ["INTERNATIONAL"], ["FINANCE"]],
  imperial: [["IMPERIAL"], ["USCUSTOM"], ["INTERNATIONAL"], ["FINANCE"]],
  usCustomary: [["USCUSTOM"], ["INTERNATIONAL"], ["FINANCE"]],
  usSurvey: [["USSURVEY"], ["USCUSTOM"], ["INTERNATIONAL"], ["FINANCE"]],
};

/** The unit systems that serve a group, the best first; none for a group that isn't known. */
function getUnitSystemGroupMatchers(groupKey: UnitSystemKey): readonly (readonly string[])[] {
  return Object.hasOwn(unitSystemGroups, groupKey) ? unitSystemGroups[groupKey] : [];
}

/** The unit that decides whether a candidate suits. */
export function getDecidingUnit(
  candidate: FormatSelectionCandidate,
  format: Format | OverrideFormat | undefined,
): UnitReference | undefined {
  switch (candidate.type) {
    case "presentation":
      return format?.units?.[0]?.[0];
    case "persistence":
      return candidate.unit;
    case "default":
      return undefined;
  }
}

/** The props of a candidate that suits, given its format and its deciding unit. */
export function getFormatPropsForCandidate(
  candidate: FormatSelectionCandidate,
  format: Format | OverrideFormat | undefined,
  unit: ResolvedUnit | undefined,
): FormatProps | undefined {
  if (candidate.type !== "default") {
    const systemName = unit?.unitSystemName?.toUpperCase();
    if (unit === undefined || systemName === undefined || !candidate.unitSystems.includes(systemName)) return undefined;
    if (candidate.type === "persistence") return getPersistenceUnitFormatProps(unit.unit);
  }
  return format && getFormatProps(format);
}

/** The standard format "DefaultRealU" with one unit. */
function getPersistenceUnitFormatProps({ fullName, label }: Unit | InvertedUnit): FormatProps {
  return {
    formatTraits: ["keepSingleZero", "keepDecimalPoint", "showUnitLabel"],
    precision: 6,
    type: "Decimal",
    composite: { units: [label === undefined ? { name: fullName } : { name: fullName, label }] },
  };
}
