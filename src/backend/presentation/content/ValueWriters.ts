/*
 * Turns values as queries return them into pairs of a raw value and what people read.
 * `getValueWriters` keeps one `ValueWriters` for each combination of language, unit system and
 * separators, and `createWriter` makes a function for one property, with labels and formats looked
 * up beforehand. Writers for structs and lists are put together from those of their members and
 * items, so nested values go through the same functions. Navigation writers take their labels when
 * they are made, so the targets have to be read before that.
 */
import type { RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import type { DisplayValueProps, ValueProps } from "#common/presentation/ContentProps.ts";
import { dropLocalizationMarks, markLocalizationKey } from "#common/presentation/localizationKeys.ts";
import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import type { Separators } from "#quantity/format/Separators.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { PrimitiveType } from "#schema/EntoObjects.ts";
import { QuantityTexts } from "#schema/formats/QuantityTexts.ts";
import type { SchemaView } from "#schema/view/SchemaView.ts";
import {
  SchemaViewNavigationProperty,
  SchemaViewPrimitiveArrayProperty,
  SchemaViewPrimitiveProperty,
  type SchemaViewProperty,
  SchemaViewStructArrayProperty,
  SchemaViewStructProperty,
} from "#schema/view/SchemaViewProperty.ts";
import { getTargetId, type NavigationTargets } from "./NavigationTargets.ts";
import { getShownMembers, type StructHolder } from "./shownProperties.ts";

/**
 * Both have the same shape: a struct gives two records with the same names, a list two arrays of
 * the same length.
 */
export interface WrittenValue {
  readonly value: ValueProps;
  readonly displayValue: DisplayValueProps;
}

/** Turns a value as queries give it into that of a record. `undefined` for no value. */
export type ValueWriter = (stored: unknown) => WrittenValue | undefined;

export interface ValueWritersOptions {
  readonly locale?: string | undefined;
  readonly unitSystem?: UnitSystemKey | undefined;
  /** Replace those of the model's formats. */
  readonly separators?: Separators | undefined;
}

/** Makes the writers of values in one language and unit system. What they need is looked up once for each property. */
export class ValueWriters {
  private readonly quantities: QuantityTexts;
  private readonly decimalSeparator: string;
  /**
   * Grouping is off so that the point is the one separator in the text, and a single `replace` can
   * exchange it: 1234.5 becomes `1234.5` and then, with a decimal comma, `1234,5`.
   */
  private readonly numbers = new Intl.NumberFormat("en", { maximumFractionDigits: 6, useGrouping: false });
  private readonly days: Intl.DateTimeFormat;
  private readonly times: Intl.DateTimeFormat;

  constructor(context: SchemaContext, { locale = "en", unitSystem, separators }: ValueWritersOptions) {
    this.quantities = new QuantityTexts(context, unitSystem, separators);
    // With a point unless people want another one, as the formats of quantities have it.
    this.decimalSeparator = separators?.decimalSeparator ?? ".";
    // Days are written in UTC, where they are stored as midnight. In a time zone west of it they
    // would come out as the day before. Moments with a time are written in the local zone of the
    // process.
    this.days = new Intl.DateTimeFormat(locale, { dateStyle: "medium", timeZone: "UTC" });
    this.times = new Intl.DateTimeFormat(locale, { dateStyle: "medium", timeStyle: "short" });
  }

  /** `targets` have been read. */
  async createWriter(property: SchemaViewProperty, targets: NavigationTargets): Promise<ValueWriter> {
    if (property instanceof SchemaViewNavigationProperty) return createNavigationWriter(property, targets);
    if (property instanceof SchemaViewPrimitiveProperty) return this.createPrimitiveWriter(property);
    if (property instanceof SchemaViewPrimitiveArrayProperty)
      return createListWriter(await this.createPrimitiveWriter(property));
    if (property instanceof SchemaViewStructProperty) return this.createStructWriter(property, targets);
    if (property instanceof SchemaViewStructArrayProperty)
      return createListWriter(await this.createStructWriter(property, targets));
    return () => undefined;
  }

  private async createPrimitiveWriter(
    property: SchemaViewPrimitiveProperty | SchemaViewPrimitiveArrayProperty,
  ): Promise<ValueWriter> {
    const { primitiveType, enumeration, kindOfQuantity } = property;
    // Comes before quantities and types, so an enumeration decides alone how its values are
    // written. With an enumerator 2 labelled `Two`, a stored 2 reads `Two`, while a 7 without an
    // enumerator reads `7`.
    if (enumeration) {
      const labels = new Map(enumeration.enumerators.map(({ value, label }) => [value, label]));
      return (stored) =>
        typeof stored === "string" || typeof stored === "number"
          ? { value: stored, displayValue: labels.get(stored) ?? writeText(stored) }
          : undefined;
    }
    // Awaited once while the writer is made, so that the writer itself can run synchronously for
    // each row.
    const spec = kindOfQuantity && (await this.quantities.getSpec(kindOfQuantity));
    // A number without a kind of quantity, or without a format for it, is written plainly with at
    // most six decimals.
    const writeNumber = (value: number) =>
      spec?.applyFormatting(value) ?? this.numbers.format(value).replace(".", this.decimalSeparator);
    switch (primitiveType) {
      case PrimitiveType.DateTime:
        return (stored) =>
          typeof stored === "string" ? { value: stored, displayValue: this.writeDate(stored) } : undefined;
      case PrimitiveType.Point2d:
      case PrimitiveType.Point3d:
        // With a decimal comma, a comma between the coordinates would be ambiguous, so they are
        // parted by semicolons: `(1,5; 2)` instead of `(1.5, 2)`.
        return createPointWriter(writeNumber, this.decimalSeparator === "," ? "; " : ", ");
      default:
        // Goes by the type of the value that arrives and not by the declared one. Whatever is
        // neither number, boolean nor string has no value here.
        return (stored) => {
          if (typeof stored === "number") return { value: stored, displayValue: writeNumber(stored) };
          if (typeof stored === "boolean") return { value: stored, displayValue: stored ? trueText : falseText };
          if (typeof stored !== "string") return undefined;
          // The raw value loses its localization marks as well, so that stored text isn't taken
          // for a key to translate, as `trueText` is meant to be.
          const text = writeText(stored);
          return { value: text, displayValue: text };
        };
    }
  }

  private async createStructWriter(property: StructHolder, targets: NavigationTargets): Promise<ValueWriter> {
    // The writers of the members are made once and then used for all rows. A member that is itself
    // a struct comes back here through `createWriter`.
    const members = await Promise.all(
      getShownMembers(property).map(async (member) => [member.name, await this.createWriter(member, targets)] as const),
    );
    return (stored) => {
      if (!isRecord(stored)) return undefined;
      const value: Record<string, ValueProps> = {};
      const displayValue: Record<string, DisplayValueProps> = {};
      for (const [name, write] of members) {
        // In lists, the members have the names of records.
        const written = write(stored[name] ?? stored[EntoJsNames.toJsName(name)]);
        // A member without a value is missing from both records. If none has one, the struct is
        // still written, as two empty records.
        if (!written) continue;
        value[name] = written.value;
        displayValue[name] = written.displayValue;
      }
      return { value, displayValue };
    };
  }

  /** A day without a time is stored as its first moment in UTC. */
  private writeDate(stored: string): string {
    const date = new Date(stored);
    const time = date.getTime();
    // Text that isn't a date is shown as it is, since formatting an invalid date would throw.
    if (Number.isNaN(time)) return writeText(stored);
    // A day has 86,400,000 milliseconds. Midnight in UTC leaves no remainder and is written as a
    // day; half past ten leaves 37,800,000 and is written with its time.
    return (time % 86_400_000 === 0 ? this.days : this.times).format(date);
  }
}

const keptWriters = new WeakMap<SchemaView, Map<string, ValueWriters>>();

/** The writers for the language, unit system and separators of a request. They are kept as long as the schemas of the model. */
export function getValueWriters({ model, locale, unitSystem, separators }: RulesetContext): ValueWriters {
  const kept = keptWriters.get(model.schemas) ?? new Map<string, ValueWriters>();
  keptWriters.set(model.schemas, kept);
  // Names everything that the constructor takes besides the model. An option left out of it would
  // let requests share writers made for other settings.
  const key = JSON.stringify([locale, unitSystem, separators]);
  const writers = kept.get(key) ?? new ValueWriters(model.db.schemaContext, { locale, unitSystem, separators });
  kept.set(key, writers);
  return writers;
}

const trueText = markLocalizationKey("UiComponents:general.true");
const falseText = markLocalizationKey("UiComponents:general.false");

function writeText(stored: string | number): string {
  return dropLocalizationMarks(String(stored));
}

function createNavigationWriter(property: SchemaViewNavigationProperty, targets: NavigationTargets): ValueWriter {
  // Taken once, when the writer is made: before the targets are read the map is empty, and the
  // writer would find no value for any row.
  const labels = targets.getLabels(property);
  return (stored) => {
    const id = getTargetId(stored);
    const target = id === undefined ? undefined : labels.get(id);
    // An id without a label is treated like no value at all. Otherwise the key names the class
    // that was read for the target, and not the one that the property declares.
    if (id === undefined || !target) return undefined;
    return { value: { className: target.className, id }, displayValue: dropLocalizationMarks(target.label) };
  };
}

function createPointWriter(writeNumber: (value: number) => string, listSeparator: string): ValueWriter {
  return (stored) => {
    if (!isRecord(stored)) return undefined;
    const value: Record<string, number> = {};
    // The fixed order of the axes gives the order of the text. A two-dimensional point has no `z`,
    // which is then left out and not written as zero.
    for (const axis of ["x", "y", "z"]) {
      const coordinate = stored[axis];
      if (typeof coordinate === "number") value[axis] = coordinate;
    }
    return { value, displayValue: `(${Object.values(value).map(writeNumber).join(listSeparator)})` };
  };
}

function createListWriter(writeItem: ValueWriter): ValueWriter {
  return (stored) => {
    if (!Array.isArray(stored)) return undefined;
    // Items without a value are dropped before the list is split, so both arrays stay in step: 1,
    // null and 3 give two entries each. Positions can therefore differ from the stored ones.
    const items = stored.map(writeItem).filter((item) => item !== undefined);
    return { value: items.map(({ value }) => value), displayValue: items.map(({ displayValue }) => displayValue) };
  };
}

function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === "object" && value !== null;
}
