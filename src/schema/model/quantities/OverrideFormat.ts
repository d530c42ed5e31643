import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { FormatItemProps } from "#schema/json/SchemaProps.ts";
import type { Schema } from "#schema/Schema.ts";
import { SchemaMatchType } from "#schema/SchemaKey.ts";
import { createXmlTypedName } from "#schema/xml/XmlSerializationUtils.ts";
import type { Format, UnitAndLabel } from "./Format.ts";

/** A format as one kind of quantity uses it: with another precision, or with other units. */
export class OverrideFormat {
  readonly parent: Format;
  /** The parent's full name, then what differs: "Formats.DefaultRealU(4)[Units.M|m]". A precision of 0 is left out. */
  readonly fullName: string;
  /** `undefined` when the parent's precision holds. */
  readonly precisionOverride?: number;
  /** `undefined` when the parent's units hold. */
  readonly unitOverrides?: readonly UnitAndLabel[];

  constructor(parent: Format, precision?: number, unitAndLabels?: readonly UnitAndLabel[]) {
    this.parent = parent;
    this.precisionOverride = precision;
    this.unitOverrides = unitAndLabels;
    this.fullName = OverrideFormat.createOverrideFormatFullName(parent, precision, unitAndLabels);
  }

  static isOverrideFormat(value: unknown): value is OverrideFormat {
    return value instanceof OverrideFormat;
  }

  get name(): string {
    return this.fullName;
  }

  /** The precision that applies. */
  get precision(): number | undefined {
    return this.precisionOverride ?? this.parent.precision;
  }

  /** The units that apply. */
  get units(): readonly UnitAndLabel[] | undefined {
    return this.unitOverrides ?? this.parent.units;
  }

  static createOverrideFormatFullName(
    parent: Format,
    precision?: number,
    unitAndLabels?: readonly UnitAndLabel[],
  ): string {
    const units = (unitAndLabels ?? []).map(([unit, label]) => unitText(unit.fullName, label));
    return `${parent.fullName}${precision ? precisionText(precision) : ""}${units.join("")}`;
  }

  /** The format string that reads back as this override: the full name, with a precision of 0 too. */
  get formatString(): string {
    const { parent, fullName, precisionOverride } = this;
    return precisionOverride === 0
      ? `${parent.fullName}${precisionText(0)}${fullName.slice(parent.fullName.length)}`
      : fullName;
  }

  /** The full name as the XML form of the kind of quantity's schema writes it. */
  fullNameXml(koqSchema: Schema): string {
    const parentName = createXmlTypedName(koqSchema, this.parent.schema, this.parent.name);
    const precision = this.precisionOverride === undefined ? "" : precisionText(this.precisionOverride);
    const units = (this.unitOverrides ?? []).map(([unit, label]) => {
      const unitSchema = koqSchema.context.getSchemaSync(unit.schemaKey, SchemaMatchType.Latest);
      if (unitSchema === undefined)
        throw new EntoSchemaError(
          EntoSchemaStatus.InvalidEntoJson,
          `The unit schema ${unit.schemaKey} is not found in the context.`,
        );
      return unitText(createXmlTypedName(koqSchema, unitSchema, unit.name), label);
    });
    return `${parentName}${precision}${units.join("")}`;
  }

  getFormatProps(): FormatItemProps {
    const props = this.parent.toJSON();
    if (this.fullName !== this.parent.fullName) {
      props.name = this.fullName;
      props.parent = this.parent.fullName;
    }
    if (this.precision !== undefined) props.precision = this.precision;
    if (this.units !== undefined)
      props.composite = {
        ...(this.parent.spacer !== " " && { spacer: this.parent.spacer }),
        ...(!this.parent.includeZero && { includeZero: false }),
        units: this.units.map(([unit, label]) => ({ name: unit.fullName, ...(label !== undefined && { label }) })),
      };
    return props;
  }
}

/** The definition of a format of a kind of quantity, for a quantity formatter. */
export function getFormatProps(format: Format | OverrideFormat): FormatItemProps {
  return OverrideFormat.isOverrideFormat(format) ? format.getFormatProps() : format.toJSON();
}

function precisionText(precision: number): string {
  return `(${precision})`;
}

function unitText(name: string, label: string | undefined): string {
  return label === undefined ? `[${name}]` : `[${name}|${label}]`;
}
