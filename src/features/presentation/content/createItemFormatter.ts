import type { DisplayValueProps, NestedRecordProps, ValueProps } from "#common/presentation/ContentProps.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import type { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { getFormatterParserSpec } from "#ui/property/quantity/getFormatterParserSpec.ts";
import { DisplayValue, Value } from "./Content.ts";
import type { Field } from "./fields.ts";

/** Formatters, keyed by the names of kinds of quantity. */
type Formatters = ReadonlyMap<string | undefined, FormatterSpec>;

/**
 * Returns a function that writes the quantities of a record in the formats that the app has for them: the backend knows those
 * of the model alone. Nothing when the app has none for these fields.
 */
export async function createItemFormatter(
  fields: readonly Field[],
  varnix: VarnixConnection,
  unitSystem: UnitSystemKey | undefined,
): Promise<(<T extends NestedRecordProps>(item: T) => T) | undefined> {
  if (!AppServices.hasFormatsProvider || unitSystem !== AppServices.quantityFormatter.activeUnitSystem)
    return undefined;
  const formatters = new Map<string, FormatterSpec>();
  const find = async (type: string) => {
    if (!(await AppServices.formatsProvider.getFormat(type, unitSystem))) return;
    const specs = await getFormatterParserSpec({ varnix, type });
    if (specs) formatters.set(type, specs.formatterSpec);
  };
  await Promise.all(Array.from(new Set(fields.flatMap(listKindsOfQuantity)), find));
  return formatters.size > 0 ? (item) => formatRecord(item, fields, formatters) : undefined;
}

function getKindOfQuantity(field: Field): string | undefined {
  return field.isPropertiesField() ? field.properties[0]?.property.kindOfQuantity?.name : undefined;
}

function listKindsOfQuantity(field: Field): string[] {
  const name = getKindOfQuantity(field);
  return [...(name === undefined ? [] : [name]), ...getInnerFields(field).flatMap(listKindsOfQuantity)];
}

function getInnerFields(field: Field): readonly Field[] {
  if (field.isNestedContentField()) return field.nestedFields;
  if (!field.isPropertiesField()) return [];
  if (field.isArrayPropertiesField()) return [field.itemsField];
  return field.isStructPropertiesField() ? field.memberFields : [];
}

function formatRecord<T extends NestedRecordProps>(record: T, fields: readonly Field[], formatters: Formatters): T {
  const values = { ...record.values };
  const displayValues = { ...record.displayValues };
  for (const field of fields) {
    const { name } = field;
    const [value, text] = [values[name], displayValues[name]];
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
  if (Value.isArray(value) && DisplayValue.isArray(text))
    return text.map((entry, index) => formatValue(value[index], entry, inner[0] ?? field, formatters));
  if (Value.isMap(value) && DisplayValue.isMap(text)) {
    const members = Object.entries(text).map(([name, entry]) => {
      const member = inner.find((candidate) => candidate.name === name);
      return [name, member && name in value ? formatValue(value[name], entry, member, formatters) : entry];
    });
    return Object.fromEntries(members);
  }
  return typeof value === "number" ? (formatters.get(getKindOfQuantity(field))?.applyFormatting(value) ?? text) : text;
}
