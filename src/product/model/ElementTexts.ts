/*
 * Turns the raw values of one element into labelled texts under headings. `describe` picks the
 * properties fit for people, has the names of the elements they lead to read in one request, and
 * hands both to `describeAll`. From there `write` chooses the form by the kind of property, and
 * structs lead back to `describeAll` through `describeStruct`, so nesting can go to any depth. An
 * empty text or list marks a value with nothing to show, and `describeAll` leaves it out at each
 * level.
 */
import { RelatedElement } from "#common/element/RelatedElement.ts";
import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { text } from "#product/texts.ts";
import { PrimitiveType, StrengthDirection } from "#schema/EntoObjects.ts";
import type { QuantityTexts } from "#schema/formats/QuantityTexts.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";
import {
  SchemaViewNavigationProperty,
  SchemaViewPrimitiveArrayProperty,
  SchemaViewPrimitiveProperty,
  type SchemaViewProperty,
  SchemaViewStructArrayProperty,
  SchemaViewStructProperty,
} from "#schema/view/SchemaViewProperty.ts";
import type { SchemaViewKindOfQuantity } from "#schema/view/SchemaViewSchema.ts";
import type { PropertyGroup, PropertyText } from "./ModelContents.ts";

/** The values of an element or a struct, by the names that properties have in records. */
export type Instance = Readonly<Record<string, unknown>>;
/**
 * By element id. An id without an entry, or with an empty name, is written as the id itself.
 */
export type ElementNames = ReadonlyMap<Id64String, string>;

/** Writes the properties of elements for people: with labels, units, and names in place of ids. */
export class ElementTexts {
  private readonly quantities: QuantityTexts;
  /**
   * Called once for each `describe`, with valid ids only. The list may be empty, and may hold an
   * id twice when two properties lead to the same element.
   */
  private readonly readNames: (elements: readonly Id64String[]) => Promise<ElementNames>;
  private readonly numbers: Intl.NumberFormat;
  private readonly days: Intl.DateTimeFormat;
  private readonly times: Intl.DateTimeFormat;

  constructor(quantities: QuantityTexts, readNames: ElementTexts["readNames"], language: string) {
    this.quantities = quantities;
    this.readNames = readNames;
    // With a point, as the formats of quantities have it.
    this.numbers = new Intl.NumberFormat("en", { maximumFractionDigits: 6, useGrouping: false });
    // Must stay in UTC: a day is stored as midnight UTC, which is still the evening before in
    // zones west of it.
    this.days = new Intl.DateTimeFormat(language, { dateStyle: "medium", timeZone: "UTC" });
    // Has no fixed zone, so a moment is shown in the local time of whoever reads it.
    this.times = new Intl.DateTimeFormat(language, { dateStyle: "medium", timeStyle: "short" });
  }

  /** The properties that have a value, grouped and ordered as the schemas say. */
  async describe(elementClass: SchemaViewClass, element: Instance): Promise<PropertyGroup[]> {
    const properties = elementClass.getProperties().filter(isForPeople);
    const ids = properties.filter(leadsToElement).map((property) => idOf(readValue(element, property)));
    // Names have to be there before any text is written, since the nested calls only look them up
    // in this map.
    const names = await this.readNames(ids.filter(Id64.isValidId64));
    // The label is the key, not the category: two categories with the same label share one
    // heading, and the first property among them gives the rank. Properties without a category
    // meet under `undefined`.
    const groups = await Promise.all(
      Array.from(
        Map.groupBy(properties, (property) => getGroup(property).label),
        async ([label, members]) => ({
          label,
          rank: getGroup(members[0]).rank,
          properties: await this.describeAll(members, element, names),
        }),
      ),
    );
    // Whether a group is empty shows only after its texts are written. The order is descending:
    // the group without a category has rank Infinity and leads, then a priority of 20 stands
    // before 10. Groups with equal labels are already merged, so Infinity is not subtracted from
    // itself, which would give NaN.
    return groups.filter((group) => group.properties.length > 0).sort((a, b) => b.rank - a.rank);
  }

  private async describeAll(
    properties: readonly SchemaViewProperty[],
    instance: Instance,
    names: ElementNames,
  ): Promise<PropertyText[]> {
    // Sorts a copy, higher priority first; equal priorities keep the order of the class. The texts
    // are written at the same time, and `Promise.all` returns them in this order whichever is
    // ready first.
    const texts = properties
      .toSorted((a, b) => b.priority - a.priority)
      .map(async (property) => {
        const value = readValue(instance, property);
        // The loose comparison catches both null and undefined. Zero and false are values and do
        // get written.
        const written = value == null ? "" : await this.write(property, value, names);
        return { name: property.name, label: property.label, value: written };
      });
    // `length` serves texts and lists alike, so a struct whose members are all empty disappears
    // together with its label.
    return (await Promise.all(texts)).filter(({ value }) => value.length > 0);
  }

  /**
   * Gives a string for primitives and links, and a list for structs and arrays of structs. The
   * value must not be null here; `describeAll` sees to that.
   */
  private async write(
    property: SchemaViewProperty,
    value: unknown,
    names: ElementNames,
  ): Promise<PropertyText["value"]> {
    // The lookup yields false or `undefined` when the property leads elsewhere or the name is
    // unknown, and `||` then falls back to the id.
    if (property instanceof SchemaViewNavigationProperty)
      return (leadsToElement(property) && names.get(idOf(value))) || idOf(value);
    if (property instanceof SchemaViewPrimitiveProperty) return this.writePrimitive(property, value);
    if (property instanceof SchemaViewPrimitiveArrayProperty)
      return (await Promise.all(listOf(value).map((entry) => this.writePrimitive(property, entry)))).join(", ");
    if (property instanceof SchemaViewStructProperty) return this.describeStruct(property, value, names);
    if (property instanceof SchemaViewStructArrayProperty)
      return Promise.all(
        listOf(value).map(async (entry, i) => {
          // Entries have no names of their own, so they are called by position, counted from 1:
          // the entry at index 0 becomes "1".
          const number = `${i + 1}`;
          return { name: number, label: number, value: await this.describeStruct(property, entry, names) };
        }),
      );
    return "";
  }

  private describeStruct(
    { structClass }: SchemaViewStructProperty | SchemaViewStructArrayProperty,
    struct: unknown,
    names: ElementNames,
  ): Promise<PropertyText[]> {
    // A struct without a known class yields an empty list, which makes the caller leave the
    // property out.
    return this.describeAll(structClass?.getProperties().filter(isForPeople) ?? [], struct as Instance, names);
  }

  private async writePrimitive(
    { primitiveType, enumeration, kindOfQuantity }: SchemaViewPrimitiveProperty | SchemaViewPrimitiveArrayProperty,
    value: unknown,
  ): Promise<string> {
    // Enumerators come first, because their values are plain numbers or strings that the later
    // checks would write as they are. A value that matches no enumerator goes on to those checks.
    const enumerator = enumeration?.enumerators.find((known) => known.value === value);
    if (enumerator) return enumerator.label;
    // Has to precede the checks by type of value: a date held as a string would otherwise reach
    // the last line and be written unchanged.
    if (primitiveType === PrimitiveType.DateTime) return this.writeDate(new Date(String(value)));
    if (typeof value === "boolean") return text(value ? "properties.yes" : "properties.no");
    if (typeof value === "number") return this.writeNumber(value, kindOfQuantity);
    // Points arrive as objects with one number for each coordinate: { x: 1, y: 2.5 } without a
    // unit becomes "1, 2.5".
    if (typeof value === "object" && value !== null) {
      const coordinates = Object.values(value).map((coordinate) => this.writeNumber(coordinate, kindOfQuantity));
      // A line ends after a coordinate, not before its unit.
      return (await Promise.all(coordinates)).map((written) => written.replaceAll(" ", "\u00a0")).join(", ");
    }
    return String(value);
  }

  private async writeNumber(value: number, kindOfQuantity: SchemaViewKindOfQuantity | undefined): Promise<string> {
    // A number without a kind of quantity, or whose kind has no format, is written plainly with at
    // most six decimals: 1234.5678912 becomes "1234.567891".
    return (kindOfQuantity && (await this.quantities.write(value, kindOfQuantity))) ?? this.numbers.format(value);
  }

  /** A day without a time is stored as its first moment in UTC. */
  private writeDate(date: Date): string {
    // A day has 86,400,000 milliseconds, so midnight UTC leaves no remainder, while 12:30 leaves
    // 45,000,000 and is written with its time. A moment that falls exactly on midnight UTC counts
    // as a day, too.
    const isDay = date.getTime() % 86_400_000 === 0;
    return (isDay ? this.days : this.times).format(date);
  }
}

/**
 * Records use the JavaScript form of a name, not the one in the schema, so values have to be
 * looked up through this conversion.
 */
function readValue(instance: Instance, { name }: SchemaViewProperty): unknown {
  return instance[EntoJsNames.toJsName(name)];
}

function idOf(value: unknown): Id64String {
  return RelatedElement.idFromJson(value);
}

/** Models count too: they have the name and the id of the element that they detail. */
function leadsToElement(property: SchemaViewProperty): boolean {
  // Also narrows the type for the lines below. Any other kind of property has no relationship to
  // follow.
  if (!(property instanceof SchemaViewNavigationProperty)) return false;
  const { relationshipClass, direction } = property;
  if (!relationshipClass?.isRelationship()) return false;
  // The far end of the relationship: followed forward, the property points at the target,
  // otherwise at the source.
  const end = direction === StrengthDirection.Forward ? relationshipClass.target : relationshipClass.source;
  return (
    end?.constraintClasses.some((target) => target.is("FundoCore:Element") || target.is("FundoCore:Model")) ?? false
  );
}

/**
 * Anything but an array counts as empty, so that its property is left out.
 */
function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

/**
 * Applied to the members of structs as well as to those of the element. Structs and links pass
 * unless they are hidden.
 */
function isForPeople(property: SchemaViewProperty): boolean {
  if (property.isHidden) return false;
  if (!(property instanceof SchemaViewPrimitiveProperty || property instanceof SchemaViewPrimitiveArrayProperty))
    return true;
  // Binary data is readable only as a Guid. Geometry and Json are left out, even though Json is
  // stored as an ordinary primitive.
  const { primitiveType, extendedTypeName } = property;
  if (primitiveType === PrimitiveType.Binary) return extendedTypeName === "Guid";
  return primitiveType !== PrimitiveType.IGeometry && extendedTypeName !== "Json";
}

/** Under which heading a property stands. What has none comes first. */
function getGroup({ category }: SchemaViewProperty): { readonly label?: string; readonly rank: number } {
  // Infinity outranks any finite priority when `describe` sorts the groups.
  return category ? { label: category.label, rank: category.priority } : { rank: Infinity };
}
