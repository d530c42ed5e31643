/*
 * Ties a stored number to its persistence unit and to an ordered list of formats for display.
 * `fromJSONSync` parses each format string: a bare name becomes a reference to a `Format`, while
 * one with a precision or units becomes an `OverrideFormat` built on its parent. `toJSON` and
 * `toXml` go the other way and have to tell the two kinds apart for each entry. The order of the
 * list carries meaning, since its first entry is the default, so reading and writing both keep it.
 */
import { parseFormatString } from "#quantity/format/parseFormatString.ts";
import { SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { KindOfQuantityProps } from "#schema/json/SchemaProps.ts";
import { createItemReference } from "#schema/model/createItemReference.ts";
import type { DelayedPromiseWithProps } from "#schema/model/DelayedPromiseWithProps.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createXmlTypedReference } from "#schema/xml/XmlSerializationUtils.ts";
import { createUnitReference } from "./createUnitReference.ts";
import { Format, type UnitAndLabel, type UnitReference } from "./Format.ts";
import { OverrideFormat } from "./OverrideFormat.ts";

/** A format as it is, or as the kind of quantity changes it. */
export type PresentationFormatReference = DelayedPromiseWithProps<Format> | OverrideFormat;

/** What a number in a property means: the unit in which it is stored, and the formats in which people read it. */
export class KindOfQuantity extends SchemaItem {
  static override get schemaItemType(): typeof SchemaItemType.KindOfQuantity {
    return SchemaItemType.KindOfQuantity;
  }

  readonly schemaItemType = SchemaItemType.KindOfQuantity;
  /** How far a stored value may be off, as a part of the value. */
  relativeError = 0;
  persistenceUnit?: UnitReference;
  /**
   * Appended to only, by `addPresentationFormat` and `fromJSONSync`. The public getter returns
   * this same array under a readonly type, so later additions show up in a list that was fetched
   * before.
   */
  private readonly _presentationFormats: PresentationFormatReference[] = [];

  static isKindOfQuantity(item: unknown): item is KindOfQuantity {
    return SchemaItem.isSchemaItem(item) && item.schemaItemType === SchemaItemType.KindOfQuantity;
  }

  get presentationFormats(): readonly PresentationFormatReference[] {
    return this._presentationFormats;
  }

  /** The first of the presentation formats. */
  get defaultPresentationFormat(): PresentationFormatReference | undefined {
    return this._presentationFormats[0];
  }

  addPresentationFormat(format: PresentationFormatReference): void {
    this._presentationFormats.push(format);
  }

  /** A format with other units or another precision, for `addPresentationFormat`. */
  createFormatOverride(
    parent: Format,
    precision?: number,
    unitLabelOverrides?: readonly UnitAndLabel[],
  ): OverrideFormat {
    // The counts are compared only when both sides have units. Two overrides for a parent with one
    // unit throw, whereas a parent without units takes any number of them.
    if (unitLabelOverrides !== undefined && parent.units && parent.units.length !== unitLabelOverrides.length)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `Cannot add presentation format to KindOfQuantity '${this.name}' because the number of unit overrides is inconsistent with the number in the Format '${parent.name}'.`,
      );
    return new OverrideFormat(parent, precision, unitLabelOverrides);
  }

  /** Takes over what the props say. The formats that are overridden have to be loaded already. */
  override fromJSONSync(props: KindOfQuantityProps): void {
    super.fromJSONSync(props);
    this.relativeError = props.relativeError;
    // Only a reference is made here, so a unit that doesn't exist goes unnoticed until the
    // reference is awaited.
    if (props.persistenceUnit) this.persistenceUnit = createUnitReference(this.schema, props.persistenceUnit);
    // All texts are read before the first is added, so a faulty one leaves the list as it was,
    // though `relativeError` and `persistenceUnit` have been set by then.
    const formats = (props.presentationUnits ?? []).map((text) => this.readPresentationFormat(text));
    this._presentationFormats.push(...formats);
  }

  private readPresentationFormat(text: string): PresentationFormatReference {
    const { name, precision, unitAndLabels } = parseFormatString(text);
    const missing = () => `The KindOfQuantity ${this.fullName} has a format ("${name}") that cannot be found.`;
    const reference = createItemReference(this.schema, name, Format, missing);
    // A format that changes nothing stays a reference, and its parent needn't be loaded yet. The
    // test is against `undefined` because a precision of 0 is an override too.
    if (precision === undefined && unitAndLabels === undefined) return reference;
    // An override needs the parent itself, not a reference: its units are counted and its full
    // name becomes the start of the override's name.
    const parent = this.schema.lookupItemSync(reference.key, Format);
    if (parent === undefined) throw new EntoSchemaError(EntoSchemaStatus.InvalidEntoJson, missing());
    const units = unitAndLabels?.map<UnitAndLabel>(([unit, label]) => [createUnitReference(this.schema, unit), label]);
    return this.createFormatOverride(parent, precision, units);
  }

  override toJSON(standalone = false, includeSchemaVersion = false): KindOfQuantityProps {
    const props: KindOfQuantityProps = {
      ...super.toJSON(standalone, includeSchemaVersion),
      relativeError: this.relativeError,
      persistenceUnit: this.persistenceUnit?.fullName ?? "",
    };
    // `formatString` is used instead of `fullName` because the full name drops a precision of 0.
    // An override of "Formats.DefaultRealU" with precision 0 is written as
    // "Formats.DefaultRealU(0)"; without the "(0)" it would read back as the plain format.
    if (this._presentationFormats.length > 0)
      props.presentationUnits = this._presentationFormats.map((format) =>
        OverrideFormat.isOverrideFormat(format) ? format.formatString : format.fullName,
      );
    return props;
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    // Empty without a unit, since readers require the attribute.
    element.setAttribute("persistenceUnit", await createXmlTypedReference(this.schema, this.persistenceUnit));
    // Awaiting the references one after another keeps the formats in order. `fullNameXml` needs no
    // await, but it throws when the schema of an override's unit isn't in the context.
    const formats: string[] = [];
    for (const format of this._presentationFormats)
      formats.push(
        OverrideFormat.isOverrideFormat(format)
          ? format.fullNameXml(this.schema)
          : await createXmlTypedReference(this.schema, format),
      );
    // The attribute is set even when there are no formats, whereas `toJSON` leaves the key out.
    element.setAttribute("presentationUnits", formats.join(";"));
    element.setAttribute("relativeError", String(this.relativeError));
    return element;
  }
}
