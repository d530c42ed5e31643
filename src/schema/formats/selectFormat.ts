import type { FormatProps } from "#quantity/format/FormatProps.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import type { UnitReference } from "#schema/model/quantities/Format.ts";
import type { KindOfQuantity } from "#schema/model/quantities/KindOfQuantity.ts";
import {
  type FormatSelectionCandidate,
  getDecidingUnit,
  getFormatPropsForCandidate,
  getFormatSelectionCandidates,
  type ResolvedUnit,
} from "./getFormatSelectionCandidates.ts";

export interface SelectedFormat {
  readonly props: FormatProps;
  /** "presentation" when the kind of quantity has a format of its own for the unit system. */
  readonly type: FormatSelectionCandidate["type"];
}

/** Finds the best format that a kind of quantity has for a unit system. Loads the schemas that it takes. */
export async function selectFormat(
  kindOfQuantity: KindOfQuantity,
  system: UnitSystemKey | undefined,
): Promise<SelectedFormat | undefined> {
  for (const candidate of getFormatSelectionCandidates(kindOfQuantity, system)) {
    const format = candidate.type === "persistence" ? undefined : await candidate.format;
    const reference = getDecidingUnit(candidate, format);
    const unit = reference && (await resolveUnit(reference));
    const props = getFormatPropsForCandidate(candidate, format, unit);
    if (props !== undefined) return { props, type: candidate.type };
  }
  return undefined;
}

async function resolveUnit(reference: UnitReference): Promise<ResolvedUnit> {
  const unit = await reference;
  return { unit, unitSystemName: (await unit.unitSystem)?.name };
}
