/*
 * Lists the different values of one field over all instances of a content, for a page of an
 * answer. The stored values are read by class, turned into display texts by the value writers, and
 * grouped by text. Grouping and sorting happen in memory, so the page is cut only at the end, when
 * all groups are known.
 */
import { entoSql, writeName } from "#backend/presentation/queries/entoSql.ts";
import { followPath } from "#backend/presentation/queries/followPath.ts";
import { writeFrom } from "#backend/presentation/queries/InstanceSet.ts";
import { type QueriedModel, writeClass } from "#backend/presentation/queries/QueriedModel.ts";
import type { DisplayValueGroupProps, ValueProps } from "#common/presentation/ContentProps.ts";
import type { FieldDescriptor } from "#common/presentation/DescriptorProps.ts";
import { maxItemsOfAnswer, type Paged, type PageOptions } from "#common/presentation/PresentationRequests.ts";
import type { SchemaViewProperty } from "#schema/view/SchemaViewProperty.ts";
import { type FoundField, findField } from "./findField.ts";
import { NavigationTargets } from "./NavigationTargets.ts";
import type { ContentSource, RequestedContent } from "./RequestedContent.ts";
import { getValueWriters, type WrittenValue } from "./ValueWriters.ts";

/** Reads the values of a field in all its instances, in order. Those that look alike are one. */
export async function readDistinctValues(
  { context, fields, sources }: RequestedContent,
  descriptor: FieldDescriptor,
  { start = 0, size = maxItemsOfAnswer }: PageOptions = {},
): Promise<Paged<DisplayValueGroupProps>> {
  const found = findField(fields, descriptor);
  const { model } = context;
  // Each query is distinct only within its own class and source, so the same value can still occur
  // several times in `stored`.
  const stored = (await Promise.all(sources.map((source) => readStoredValues(model, source, found)))).flat();
  const targets = new NavigationTargets();
  // The values of all classes are added before the one read, and that read comes before the
  // writers are used, because they are given `targets` to write from.
  for (const { property, values } of stored) targets.add(property, values);
  await targets.read(model);

  /** Keyed by what values look like, then by what they are. */
  const groups = new Map<string, Map<string, ValueProps | null>>();
  const writers = getValueWriters(context);
  for (const { property, values } of stored) {
    const write = await writers.createWriter(property, targets);
    for (const value of values) {
      const written = write(value);
      // A value for which the writer returns nothing goes to the group with the empty text, with
      // null as its raw value.
      const text = written ? toText(written, found) : "";
      const group = groups.get(text) ?? new Map<string, ValueProps | null>();
      const raw = written?.value ?? null;
      // If 1.001 and 1.002 are both shown as "1.00", they make one item with two raw values. The
      // JSON text as key keeps equal raw values from different classes only once, objects
      // included.
      groups.set(text, group.set(JSON.stringify(raw), raw));
    }
  }
  const items = Array.from(groups, ([displayValue, values]) => ({
    displayValue,
    groupedRawValues: [...values.values()],
  }));
  const { compare } = new Intl.Collator(context.locale, { numeric: true });
  // The first raw value of a group stands for it. Where that decides nothing, the texts are
  // compared with numbers in them taken as numbers, so "A2" comes before "A10".
  items.sort(
    (a, b) => compareValues(a.groupedRawValues[0], b.groupedRawValues[0]) || compare(a.displayValue, b.displayValue),
  );
  // The total counts all groups, while a size above `maxItemsOfAnswer` is cut down to it.
  return { total: items.length, items: items.slice(start, start + Math.min(size, maxItemsOfAnswer)) };
}

interface StoredValues {
  readonly property: SchemaViewProperty;
  readonly values: readonly unknown[];
}

/** The values in the instances of each class. */
function readStoredValues(
  model: QueriedModel,
  { set, counts }: ContentSource,
  { field, related }: FoundField,
): Promise<StoredValues[]> {
  // A related field belongs to one class at the end of its path; a direct one is looked for in
  // each class that the source counted.
  const classNames = related ? [related.related.className] : [...counts.keys()];
  return Promise.all(
    classNames.flatMap((className) => {
      const property = field.properties.get(className);
      const onlyClass = model.schemas.findClass(className);
      // A class without this property adds no values.
      if (!property || !onlyClass) return [];
      const column = entoSql`SELECT DISTINCT this.${writeName(property.name)}`;
      // The pairs lead from the instances of the set to the related ones, and the join then reads
      // the property from the latter.
      const end = related && followPath(model, set, related.related.specification.path);
      const from = end
        ? entoSql`FROM (${end.pairs}) pair JOIN ONLY ${writeClass(onlyClass)} this ON this.EntoInstanceId=pair.id`
        : writeFrom(set, { onlyClass });
      const rows = model.query<[unknown]>(entoSql`${column} ${from}`);
      return rows.then((found) => ({ property, values: found.map(([value]) => value) }));
    }),
  );
}

/** Dates are written in ISO form, which the page can read again. */
function toText({ value, displayValue }: WrittenValue, { field }: FoundField): string {
  // Structs and lists have display values that aren't strings; their JSON text makes them usable
  // as keys of groups.
  if (typeof displayValue !== "string") return JSON.stringify(displayValue);
  return field.props.type.typeName === "dateTime" ? String(value) : displayValue;
}

/**
 * Two numbers are ordered by amount, so 2 and 10 give -8. Otherwise null comes first: null against
 * "x" gives 0 - 1. Two values that aren't null and aren't both numbers give 0 and leave the order
 * to the texts.
 */
function compareValues(a: ValueProps | null, b: ValueProps | null): number {
  if (typeof a === "number" && typeof b === "number") return a - b;
  return Number(a !== null) - Number(b !== null);
}
