/*
 * Replaces the display texts of a record's numbers once formatters for its fields are known. An
 * asynchronous phase gathers the kinds of quantity of the fields, inner ones included, and looks
 * for a FormatterSpec for each. A synchronous phase then walks values and texts side by side with
 * the fields. The map of formatters links the two: the first phase fills it, and the returned
 * function keeps it. A text without a formatter stays as it came.
 */
import type { DisplayValueProps, NestedRecordProps, ValueProps } from "#common/presentation/ContentProps.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { Format } from "#quantity/format/Format.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { findSeparators, replaceSeparators } from "#quantity/format/Separators.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { selectFormat } from "#schema/formats/selectFormat.ts";
import { KindOfQuantity } from "#schema/model/quantities/KindOfQuantity.ts";
import { SchemaUnitProvider } from "#schema/units/SchemaUnitProvider.ts";
import { getFormatterParserSpec } from "#ui/property/quantity/getFormatterParserSpec.ts";
import { DisplayValue, Value } from "./Content.ts";
import { type FormatsMap, getFormatPropsFromDefaultFormats } from "./defaultFormats.ts";
import type { Field } from "./fields.ts";

/** Formatters, keyed by the names of kinds of quantity. */
type Formatters = ReadonlyMap<string | undefined, FormatterSpec>;

export interface ItemFormatterOptions {
  readonly schemaContext: SchemaContext;
  /**
   * Fixed for the life of the created function, so another unit system takes a new call. With
   * `undefined`, the default formats aren't tried.
   */
  readonly unitSystem: UnitSystemKey | undefined;
  /** For quantities that the model has no format for in the unit system. */
  readonly defaultFormats?: FormatsMap | undefined;
}

/**
 * Returns a function that writes the quantities of a record in the formats that the app has for them: the backend knows those
 * of the model alone. Nothing when the app has none for these fields.
 */
export async function createItemFormatter(
  fields: readonly Field[],
  options: ItemFormatterOptions,
): Promise<(<T extends NestedRecordProps>(item: T) => T) | undefined> {
  const formatters = new Map<string, FormatterSpec>();
  // The default formats are asked only when the app has no format. A type with neither gets no
  // entry, and formatValue then keeps the text.
  const find = async (type: string) => {
    const formatter = (await findFormatOfApp(type, options)) ?? (await findDefaultFormat(type, options));
    if (formatter) formatters.set(type, formatter);
  };
  // The set lets fields that share a kind of quantity look it up once. All lookups must end before
  // the size is read, since it decides whether there is a function at all.
  await Promise.all(Array.from(new Set(fields.flatMap(listKindsOfQuantity)), find));
  return formatters.size > 0 ? (item) => formatRecord(item, fields, formatters) : undefined;
}

async function findFormatOfApp(
  type: string,
  { schemaContext, unitSystem }: ItemFormatterOptions,
): Promise<FormatterSpec | undefined> {
  // getFormatterParserSpec below isn't told a unit system, so a request for any but the active one
  // is left to the default formats.
  if (!AppServices.hasFormatsProvider || unitSystem !== AppServices.quantityFormatter.activeUnitSystem)
    return undefined;
  if (!(await AppServices.formatsProvider.getFormat(type, unitSystem))) return undefined;
  return (await getFormatterParserSpec({ varnix: { schemaContext }, type }))?.formatterSpec;
}

async function findDefaultFormat(
  koqName: string,
  { schemaContext, unitSystem, defaultFormats }: ItemFormatterOptions,
): Promise<FormatterSpec | undefined> {
  if (!defaultFormats || !unitSystem) return undefined;
  try {
    // Awaited within the `try`: a promise returned as it is would reject outside it, and one bad
    // format would fail the whole createItemFormatter call.
    return await createDefaultFormatter(koqName, schemaContext, unitSystem, defaultFormats);
  } catch (error) {
    // The text of the backend stays.
    const message = `The default format for ${koqName} doesn't work: ${CorvaneError.getErrorMessage(error)}`;
    Logger.logWarning("Presentation", message);
    return undefined;
  }
}

async function createDefaultFormatter(
  koqName: string,
  schemaContext: SchemaContext,
  unitSystem: UnitSystemKey,
  formatsMap: FormatsMap,
): Promise<FormatterSpec | undefined> {
  const kindOfQuantity = await schemaContext.getSchemaItem(koqName, KindOfQuantity);
  const unitName = kindOfQuantity?.persistenceUnit?.fullName;
  if (!kindOfQuantity || unitName === undefined) return undefined;
  // A presentation format that the model has for this unit system goes before the default ones, so
  // the text of the backend is kept.
  if ((await selectFormat(kindOfQuantity, unitSystem))?.type === "presentation") return undefined;
  const props = await getFormatPropsFromDefaultFormats({ schemaContext, formatsMap, unitSystem, koqName });
  if (!props) return undefined;
  const separators = findSeparators(AppServices.quantityFormatter.getFormatSet());
  const units = new SchemaUnitProvider(schemaContext);
  const format = await Format.createFromJSON(koqName, units, separators ? replaceSeparators(props, separators) : props);
  return FormatterSpec.create(koqName, format, units, await units.findUnitByName(unitName));
}

function getKindOfQuantity(field: Field): string | undefined {
  // Only the first property counts where a field has several. The result is `undefined` for an
  // empty list too.
  return field.isPropertiesField() ? field.properties[0]?.property.kindOfQuantity?.name : undefined;
}

function listKindsOfQuantity(field: Field): string[] {
  const name = getKindOfQuantity(field);
  // Descends through the same inner fields as the formatting does, so that a quantity in an array
  // of structs has its formatter ready. Names may repeat here.
  return [...(name === undefined ? [] : [name]), ...getInnerFields(field).flatMap(listKindsOfQuantity)];
}

function getInnerFields(field: Field): readonly Field[] {
  if (field.isNestedContentField()) return field.nestedFields;
  if (!field.isPropertiesField()) return [];
  if (field.isArrayPropertiesField()) return [field.itemsField];
  return field.isStructPropertiesField() ? field.memberFields : [];
}

function formatRecord<T extends NestedRecordProps>(record: T, fields: readonly Field[], formatters: Formatters): T {
  // The copies take the changes, so the record passed in keeps its own values and texts.
  const values = { ...record.values };
  const displayValues = { ...record.displayValues };
  for (const field of fields) {
    const { name } = field;
    const [value, text] = [values[name], displayValues[name]];
    // Nested records carry their own display texts, so the rewritten ones go back under `values`.
    if (field.isNestedContentField() && Value.isNestedContent(value))
      values[name] = value.map((nested) => formatRecord(nested, field.nestedFields, formatters));
    else if (value !== undefined && text !== undefined)
      displayValues[name] = formatValue(value, text, field, formatters);
  }
  return { ...record, values, displayValues };
}

function formatValue(
  value: ValueProps,
  text: DisplayValueProps,
  field: Field,
  formatters: Formatters,
): DisplayValueProps {
  const inner = getInnerFields(field);
  // Entries pair up by position: for the values [1, 2], the second text is rewritten from 2. The
  // single items field of an array serves each entry; without one, the field itself gives the kind
  // of quantity.
  if (Value.isArray(value) && DisplayValue.isArray(text))
    return text.map((entry, index) => formatValue(value[index], entry, inner[0] ?? field, formatters));
  if (Value.isMap(value) && DisplayValue.isMap(text)) {
    // Goes by the texts, so a member keeps its text when no inner field has its name or the value
    // lacks it.
    const members = Object.entries(text).map(([name, entry]) => {
      const member = inner.find((candidate) => candidate.name === name);
      return [name, member && name in value ? formatValue(value[name], entry, member, formatters) : entry];
    });
    return Object.fromEntries(members);
  }
  // A field without a kind of quantity looks up `undefined`, which is never a key of the map, and
  // so keeps its text.
  return typeof value === "number" ? (formatters.get(getKindOfQuantity(field))?.applyFormatting(value) ?? text) : text;
}
