import { BaseFormat } from "#quantity/format/BaseFormat.ts";
import type { FormatCompositeProps, FormatProps } from "#quantity/format/FormatProps.ts";
import { SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { FormatItemProps } from "#schema/json/SchemaProps.ts";
import { type DelayedPromiseWithProps, referTo } from "#schema/model/DelayedPromiseWithProps.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createXmlTypedReference } from "#schema/xml/XmlSerializationUtils.ts";
import { createUnitReference } from "./createUnitReference.ts";
import type { InvertedUnit } from "./InvertedUnit.ts";
import type { Unit } from "./Unit.ts";

export type UnitReference = DelayedPromiseWithProps<Unit | InvertedUnit>;

/** A unit of a format, and the label that stands in for the unit's own. */
export type UnitAndLabel = readonly [unit: UnitReference, label: string | undefined];

/** The settings of a format whose values are names of units; XML names them relative to the schema. */
export const formatUnitSettings = ["azimuthBaseUnit", "revolutionUnit"] as const;

/** How quantities are written: the settings of a quantity format, and the units that its values are split into. */
export class Format extends SchemaItem {
  static override get schemaItemType(): typeof SchemaItemType.Format {
    return SchemaItemType.Format;
  }

  readonly schemaItemType = SchemaItemType.Format;
  /** What stands between the parts of a value that is split into several units. */
  spacer = " ";
  /** Whether parts that are zero are written. */
  includeZero = true;
  /** As the schema writes them. */
  private settings: Readonly<Omit<FormatProps, "composite">> = { type: "" };
  private _units?: UnitAndLabel[];

  static isFormat(item: unknown): item is Format {
    return SchemaItem.isSchemaItem(item) && item.schemaItemType === SchemaItemType.Format;
  }

  /** "Decimal", "Fractional" and so on, as the schema writes it. */
  get type(): string {
    return this.settings.type;
  }

  get precision(): number | undefined {
    return this.settings.precision;
  }

  /** `undefined` for a format that takes on the unit of the value. */
  get units(): readonly UnitAndLabel[] | undefined {
    return this._units;
  }

  private get isRatio(): boolean {
    return this.type.toLowerCase() === "ratio";
  }

  /** Appends a unit. Only a ratio may have the same one twice. */
  addUnit(unit: Unit | InvertedUnit | UnitReference, label?: string): void {
    const { fullName } = unit;
    const isDuplicate = this._units?.some(([present]) => present.fullName.toLowerCase() === fullName.toLowerCase());
    if (isDuplicate && !this.isRatio)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `The Format ${this.fullName} has duplicate units, '${fullName}'.`,
      );
    this._units ??= [];
    this._units.push([SchemaItem.isSchemaItem(unit) ? referTo(unit) : unit, label]);
  }

  /** Takes over the settings of a quantity format, without its units. */
  typecheck(props: FormatItemProps): void {
    new BaseFormat(this.fullName).loadFormatProperties(props);
    this.settings = settingsOf(props);
    if (props.composite !== undefined) this.readComposite(props.composite);
    if (this.isRatio && !props.composite?.units?.length)
      throw this.invalid("is 'Ratio' type and must have 'composite' units.");
  }

  private readComposite(composite: FormatCompositeProps): void {
    if (composite.includeZero !== undefined) this.includeZero = composite.includeZero;
    if (composite.spacer !== undefined) {
      if (composite.spacer.length > 1)
        throw this.invalid(
          "has a composite with an invalid 'spacer' attribute. It should be an empty or one character string.",
        );
      this.spacer = composite.spacer;
    }
    const count = composite.units?.length ?? 0;
    if (count < 1 || count > 4) throw this.invalid("has an invalid 'Composite' attribute. It should have 1-4 units.");
  }

  private invalid(fault: string): EntoSchemaError {
    return new EntoSchemaError(EntoSchemaStatus.InvalidEntoJson, `The Format ${this.fullName} ${fault}`);
  }

  /** Takes over what the props say. The units have to be loaded already. */
  override fromJSONSync(props: FormatItemProps): void {
    super.fromJSONSync(props);
    this.typecheck(props);
    for (const { name, label } of props.composite?.units ?? [])
      this.addUnit(createUnitReference(this.schema, name), label ?? undefined);
  }

  override toJSON(standalone = false, includeSchemaVersion = false): FormatItemProps {
    const props: FormatItemProps = {
      ...super.toJSON(standalone, includeSchemaVersion),
      ...this.settings,
    };
    if (this._units !== undefined)
      props.composite = {
        spacer: this.spacer,
        includeZero: this.includeZero,
        units: this._units.map(([{ fullName }, label]) =>
          label === undefined ? { name: fullName } : { name: fullName, label },
        ),
      };
    return props;
  }

  /** The settings are attributes of the element, traits with bars between them; the units are in a "Composite" child. */
  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    for (const [name, value] of Object.entries(this.settings)) {
      if (value === undefined || value === null) continue;
      const isUnit = (formatUnitSettings as readonly string[]).includes(name) && typeof value === "string";
      element.setAttribute(
        name,
        isUnit
          ? await createXmlTypedReference(this.schema, createUnitReference(this.schema, value))
          : Array.isArray(value)
            ? value.join("|")
            : String(value),
      );
    }
    if (this._units !== undefined) {
      const composite = element.appendChild(document.createElement("Composite"));
      composite.setAttribute("spacer", this.spacer);
      composite.setAttribute("includeZero", String(this.includeZero));
      for (const [unit, label] of this._units) {
        const child = composite.appendChild(document.createElement("Unit"));
        if (label !== undefined) child.setAttribute("label", label);
        child.textContent = await createXmlTypedReference(this.schema, unit);
      }
    }
    return element;
  }
}

/** The props without what every item has and without the units. */
function settingsOf(props: FormatItemProps): Omit<FormatProps, "composite"> {
  const { $schema, schema, name, schemaVersion, schemaItemType, label, description, composite, ...settings } = props;
  return settings;
}
