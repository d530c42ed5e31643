import type { UnitProps } from "#quantity/units/UnitProps.ts";
import type { UnitsProvider } from "#quantity/units/UnitsProvider.ts";
import { BaseFormat } from "./BaseFormat.ts";
import type { FormatProps, ResolvedFormatProps } from "./FormatProps.ts";
import { type FormatTraits, getTraitString, getTraitStrings, splitFormatTraits } from "./FormatTraits.ts";
import type { FormatType } from "./FormatType.ts";
import { fitsPrecision, type Precision } from "./Precision.ts";
import { resolveFormatProps } from "./resolveFormatProps.ts";

/** What a copy of a format has of its own. */
export interface CloneOptions {
  type?: FormatType;
  precision?: Precision;
  /** A set of `FormatTraits`, in place of the format's. */
  traits?: number;
  /** Writes values in the largest unit alone. */
  showOnlyPrimaryUnit?: boolean;
}

/** How quantities are written and read: settings, and the units that a value is split into. */
export class Format extends BaseFormat {
  private readonly props: ResolvedFormatProps;
  /** The largest first, each with the label that stands in for its own; `undefined` for a format that takes any unit. */
  readonly units: readonly (readonly [unit: UnitProps, label: string | undefined])[] | undefined;
  readonly azimuthBaseUnit: UnitProps | undefined;
  readonly revolutionUnit: UnitProps | undefined;

  /** Most callers have format JSON with names of units, and begin with `createFromJSON`. */
  constructor(name: string, props: ResolvedFormatProps) {
    super(name);
    this.loadFormatProperties(props);
    const { composite } = props;
    // Files have labels that are null or numbers.
    this.units = composite?.units?.map(({ unit, label }) => [unit, typeof label === "string" ? label : undefined]);
    this.spacer = composite?.spacer ?? this.spacer;
    this.includeZero = composite?.includeZero ?? this.includeZero;
    this.azimuthBaseUnit = props.azimuthBaseUnit;
    this.revolutionUnit = props.revolutionUnit;
    this.props = props;
  }

  static async createFromJSON(name: string, unitsProvider: UnitsProvider, formatProps: FormatProps): Promise<Format> {
    return new Format(name, await resolveFormatProps(name, unitsProvider, formatProps));
  }

  /** Whether format JSON names a trait, in the very spelling of `getTraitString`. */
  static isFormatTraitSetInProps(formatProps: FormatProps, trait: FormatTraits): boolean {
    return splitFormatTraits(formatProps.formatTraits ?? []).includes(getTraitString(trait));
  }

  /** A precision that the new type can't have gives way to that type's usual one. */
  clone(options: CloneOptions = {}): Format {
    const { composite, ...props } = this.props;
    if (options.type !== undefined) props.type = options.type;
    props.precision = options.precision ?? this.precision;
    if (!fitsPrecision(props.precision, options.type ?? this.type)) delete props.precision;
    if (options.traits !== undefined) props.formatTraits = getTraitStrings(options.traits);
    if (composite === undefined) return new Format(this.name, props);
    const units = options.showOnlyPrimaryUnit ? composite.units.slice(0, 1) : composite.units;
    return new Format(this.name, { ...props, composite: { ...composite, units } });
  }

  toJSON(): FormatProps {
    const { azimuthBaseUnit, revolutionUnit, composite, ...props } = this.props;
    const json: FormatProps = props;
    if (azimuthBaseUnit !== undefined) json.azimuthBaseUnit = azimuthBaseUnit.name;
    if (revolutionUnit !== undefined) json.revolutionUnit = revolutionUnit.name;
    if (composite !== undefined)
      json.composite = {
        ...composite,
        units: composite.units.map(({ unit, label }) =>
          label == null ? { name: unit.name } : { name: unit.name, label },
        ),
      };
    return json;
  }

  /** The format's JSON with units in place of their names. */
  toFullyResolvedJSON(): ResolvedFormatProps {
    return this.props;
  }
}
