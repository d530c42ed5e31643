/*
 * Sets up the formats for quantities in fields, and writes single numbers with them. The providers
 * are built once and then serve any number of calls to formatMagnitude. A number passes from its
 * quantity to a format, then to unit conversions, and comes out as text; wherever a format, a unit
 * or a conversion is missing, the plain number is returned instead.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { FieldFormatOptions } from "#common/text/formatFieldValue.ts";
import { Format } from "#quantity/format/Format.ts";
import type { FormatSet, SyncFormatsProvider, UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import { buildFormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { resolveFormatPropsSync } from "#quantity/format/resolveFormatProps.ts";
import { findSeparators } from "#quantity/format/Separators.ts";
import { BasicUnitsProvider } from "#quantity/units/BasicUnitsProvider.ts";
import { getConversion } from "#quantity/units/convert.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { FormatSetFormatsProvider } from "#schema/formats/FormatSetFormatsProvider.ts";
import { SchemaFormatsProvider } from "#schema/formats/SchemaFormatsProvider.ts";
import { KindOfQuantity } from "#schema/model/quantities/KindOfQuantity.ts";

export interface CreateFieldFormattingArgs {
  readonly varnix: VarnixDb;
  readonly unitSystem?: UnitSystemKey;
  /** Formats that come before those of the schemas. */
  readonly formatSet?: FormatSet;
  /** Further ones, for fields that name them. */
  readonly formatSets?: readonly { readonly id: string; readonly formatSet: FormatSet }[];
}

/** How fields write quantities. */
export interface FieldFormatting {
  readonly schemaContext: SchemaContext;
  readonly unitsProvider: BasicUnitsProvider;
  /** For fields that name no format set. */
  readonly defaultFormats: SyncFormatsProvider;
  readonly formatSets: ReadonlyMap<string, SyncFormatsProvider>;
}

/**
 * Formats are looked up along a chain: a named set falls back to the default formats, and these
 * fall back from the given set, if there is one, to the schemas.
 */
export function createFieldFormatting(args: CreateFieldFormattingArgs): FieldFormatting {
  const { varnix, formatSet, formatSets = [] } = args;
  const { schemaContext } = varnix;
  // An explicit unit system wins over that of the format set; "metric" applies when neither names
  // one.
  const unitSystem = args.unitSystem ?? formatSet?.unitSystem ?? "metric";
  const separators = formatSet && findSeparators(formatSet);
  const schemaFormats = new SchemaFormatsProvider(schemaContext, unitSystem, separators);
  const defaultFormats = formatSet
    ? new FormatSetFormatsProvider({ formatSet, fallbackProvider: schemaFormats })
    : schemaFormats;
  return {
    schemaContext,
    unitsProvider: new BasicUnitsProvider(),
    defaultFormats,
    formatSets: new Map(
      formatSets.map(({ id, formatSet: set }) => [
        id,
        new FormatSetFormatsProvider({ formatSet: set, fallbackProvider: defaultFormats }),
      ]),
    ),
  };
}

/** A number as people read it; in the unit and format of its quantity where these are known. */
export function formatMagnitude(
  magnitude: number,
  quantityName: string | undefined,
  options: FieldFormatOptions | undefined,
  formatting: FieldFormatting,
): string {
  // A quantity named in the field's own options takes precedence over that of the property. With
  // neither, no lookup is made and the number stays plain.
  const name = options?.kindOfQuantity ?? quantityName;
  const kindOfQuantity =
    name === undefined ? undefined : formatting.schemaContext.getSchemaItemSync(name, KindOfQuantity);
  const { unitsProvider, formatSets, defaultFormats } = formatting;
  // A field may name a set that isn't registered; it then gets the default formats rather than
  // failing.
  const formats = (options?.formatSet !== undefined && formatSets.get(options.formatSet)) || defaultFormats;
  const props = kindOfQuantity && formats.getFormatSync(kindOfQuantity.fullName);
  const unitName = kindOfQuantity?.persistenceUnit?.fullName;
  // The stored unit must stay first, because unitNames[0] is later taken as the unit to convert
  // from. The units that the format shows follow it, and one unknown name among them all is enough
  // for plain text.
  const unitNames = [unitName ?? "", ...(props?.composite?.units.map(({ name: unit }) => unit) ?? [])];
  // Up to six digits behind the point, without noise of the last bits.
  const plainText = String(Number(magnitude.toFixed(6)));
  // Schemas may have units of their own.
  if (!props || !unitNames.every((unit) => unitsProvider.findUnitByNameSync(unit).isValid)) return plainText;
  const format = new Format(
    kindOfQuantity.fullName,
    resolveFormatPropsSync(kindOfQuantity.fullName, unitsProvider, props),
  );
  // This generator yields the pairs of units it needs conversions for, and returns the finished
  // formatter at the end.
  const steps = buildFormatterSpec(kindOfQuantity.fullName, format, unitsProvider.findUnitByNameSync(unitNames[0]));
  let step = steps.next();
  while (!step.done) {
    // Each answer goes back in through next(), so the conversions must be given in the order they
    // were asked for.
    const [from, to] = step.value;
    const conversion = getConversion(from.name, to.name);
    // Units of different kinds, such as a length and a mass, can't be converted; the stored number
    // is then shown without a unit.
    if (conversion.error) return plainText;
    step = steps.next(conversion);
  }
  return step.value.applyFormatting(magnitude);
}
