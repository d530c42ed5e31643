import { assert } from "#core/assert.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import type { UnitsProvider } from "#quantity/units/UnitsProvider.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { InvertedUnit } from "#schema/model/quantities/InvertedUnit.ts";
import { KindOfQuantity } from "#schema/model/quantities/KindOfQuantity.ts";

export interface DefaultFormat {
  readonly unitSystems: readonly UnitSystemKey[];
  readonly format: FormatProps;
}

/** Formats for what is measured, keyed by the names of phenomena in upper case, such as "LENGTH". */
export type FormatsMap = Readonly<Record<string, DefaultFormat | readonly DefaultFormat[]>>;

export interface DefaultFormatsQuery {
  readonly schemaContext: SchemaContext;
  readonly formatsMap: FormatsMap;
  readonly unitSystem: UnitSystemKey;
  /** The full name of a kind of quantity. */
  readonly koqName: string;
}

/** Finds the first format of a map for what a kind of quantity measures. */
export async function getFormatPropsFromDefaultFormats({
  schemaContext,
  formatsMap,
  unitSystem,
  koqName,
}: DefaultFormatsQuery): Promise<FormatProps | undefined> {
  const kindOfQuantity = await schemaContext.getSchemaItem(koqName, KindOfQuantity);
  const persistenceUnit = await kindOfQuantity?.persistenceUnit;
  const unit = InvertedUnit.isInvertedUnit(persistenceUnit) ? await persistenceUnit.invertsUnit : persistenceUnit;
  const phenomenon = unit?.phenomenon?.name.toUpperCase();
  if (phenomenon === undefined || !Object.hasOwn(formatsMap, phenomenon)) return undefined;
  return [formatsMap[phenomenon]].flat().find(({ unitSystems }) => unitSystems.includes(unitSystem))?.format;
}

const unitSystemKeys: ReadonlyMap<string | undefined, UnitSystemKey> = new Map([
  ["METRIC", "metric"],
  ["IMPERIAL", "imperial"],
  ["USCUSTOM", "usCustomary"],
  ["USSURVEY", "usSurvey"],
]);

/** Finds the unit system of a format by its first unit; `undefined` for any other system, such as SI. */
export async function getUnitSystemKey(
  unitsProvider: UnitsProvider,
  { composite }: FormatProps,
): Promise<UnitSystemKey | undefined> {
  const name = composite?.units[0]?.name;
  assert(name, "The format has no unit");
  const { isValid, system } = await unitsProvider.findUnitByName(name);
  assert(isValid, `Unknown unit "${name}"`);
  return unitSystemKeys.get(system.split(/[.:]/)[1]?.toUpperCase());
}
