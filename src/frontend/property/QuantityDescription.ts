/*
 * Builds descriptions of numeric properties whose editor writes numbers as text and reads them
 * back. The classes find their specs by quantity type, while `createQuantityDescription` goes by
 * kind of quantity and persistence unit; both end in the same editor, which carries a format and a
 * parse function. These functions look for the specs when they are called, not when the
 * description is made. `AppServices` needs its quantity formatter and localization before
 * descriptions are created with default labels or through the function. Without a formatter spec a
 * number gets two decimals and no unit, and text that can't be parsed yields a message.
 */
import { AppServices } from "#frontend/AppServices.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import { standardQuantityTypes } from "#frontend/quantity/QuantityTypeDefinition.ts";
import {
  type ParseResults,
  type PropertyDescription,
  PropertyEditorParamTypes,
  StandardEditorNames,
  StandardTypeNames,
} from "./PropertyDescription.ts";

/** Describes a number that is measured in a kind of quantity. Subclasses say how it is written and read. */
export abstract class BaseQuantityDescription implements PropertyDescription {
  readonly name: string;
  readonly displayLabel: string;
  readonly kindOfQuantityName: string;
  readonly typename = StandardTypeNames.Number;
  readonly editor: NonNullable<PropertyDescription["editor"]>;

  constructor(name: string, displayLabel: string, iconSpec: string | undefined, kindOfQuantityName: string) {
    this.name = name;
    this.displayLabel = displayLabel;
    this.kindOfQuantityName = kindOfQuantityName;
    // The arrow functions only capture `this`. A subclass sets its own fields after this
    // constructor returns, so calling either method during construction would find them undefined.
    this.editor = createNumberEditor(
      (value) => this.formatValue(value),
      (text) => this.parseString(text),
      iconSpec,
    );
  }

  protected abstract formatValue(value: number): string;
  protected abstract parseString(text: string): ParseResults;
}

function createNumberEditor(
  formatFunction: (value: number) => string,
  parseFunction: (text: string) => ParseResults,
  iconSpec?: string,
): NonNullable<PropertyDescription["editor"]> {
  const number = { type: PropertyEditorParamTypes.CustomFormattedNumber, formatFunction, parseFunction } as const;
  // Without an icon spec this is falsy, and the list below holds the number entry alone. The
  // number entry stays first either way.
  const icon = iconSpec && ({ type: PropertyEditorParamTypes.Icon, definition: { iconSpec } } as const);
  return { name: StandardEditorNames.NumberCustom, params: icon ? [number, icon] : [number] };
}

/** Writes and reads by the formats that people have chosen for a type of quantity, as they are at the time. */
class FormattedQuantityDescription extends BaseQuantityDescription {
  /**
   * Alone decides the format and the parser. Another `kindOfQuantityName` changes what the
   * description reports, but not how its text is written or read.
   */
  readonly quantityType: QuantityType;
  /**
   * Kept as a key and translated when parsing fails, so the message follows the localization of
   * that moment.
   */
  private readonly parseErrorKey: string;

  constructor(
    name: string,
    displayLabel: string,
    iconSpec: string | undefined,
    kindOfQuantityName: string,
    quantityType: QuantityType,
    parseErrorKey: string,
  ) {
    super(name, displayLabel, iconSpec, kindOfQuantityName);
    this.quantityType = quantityType;
    this.parseErrorKey = parseErrorKey;
  }

  protected override formatValue(value: number): string {
    const spec = AppServices.quantityFormatter.findFormatterSpecByQuantityType(this.quantityType);
    // With no spec, 12.5 becomes "12.50".
    return spec?.applyFormatting(value) ?? value.toFixed(2);
  }

  protected override parseString(text: string): ParseResults {
    const parsed = AppServices.quantityFormatter
      .findParserSpecByQuantityType(this.quantityType)
      ?.parseToQuantityValue(text);
    // Tests `ok` rather than the value, so a parsed 0 counts as a result. A missing parser spec
    // leaves `parsed` undefined and ends in the error below.
    if (parsed?.ok) return { value: parsed.value };
    return { parseError: translate(this.parseErrorKey) };
  }
}

/**
 * The default label is translated at each construction that omits it, not when the module loads.
 */
export class AngleDescription extends FormattedQuantityDescription {
  constructor(
    name = "angle",
    displayLabel = translate("Angle"),
    iconSpec?: string,
    kindOfQuantityName = "DefaultToolsUnits.ANGLE",
  ) {
    super(name, displayLabel, iconSpec, kindOfQuantityName, QuantityType.Angle, "UnableToParseAngle");
  }
}

export class LengthDescription extends FormattedQuantityDescription {
  constructor(
    name = "length",
    displayLabel = translate("Length"),
    iconSpec?: string,
    kindOfQuantityName = "DefaultToolsUnits.LENGTH",
  ) {
    super(name, displayLabel, iconSpec, kindOfQuantityName, QuantityType.Length, "UnableToParseLength");
  }
}

/**
 * Shares its default label and parse message with `LengthDescription`; the name, kind and quantity
 * type set it apart.
 */
export class SurveyLengthDescription extends FormattedQuantityDescription {
  constructor(
    name = "surveyLength",
    displayLabel = translate("Length"),
    iconSpec?: string,
    kindOfQuantityName = "CivilUnits.LENGTH",
  ) {
    super(name, displayLabel, iconSpec, kindOfQuantityName, QuantityType.LengthSurvey, "UnableToParseLength");
  }
}

export class EngineeringLengthDescription extends FormattedQuantityDescription {
  constructor(
    name = "engineeringLength",
    displayLabel = translate("Length"),
    iconSpec?: string,
    kindOfQuantityName = "AecUnits.LENGTH",
  ) {
    super(name, displayLabel, iconSpec, kindOfQuantityName, QuantityType.LengthEngineering, "UnableToParseLength");
  }
}

export interface CreateQuantityDescriptionArgs {
  readonly name: string;
  readonly displayLabel: string;
  /**
   * Together with `persistenceUnitName` it selects the specs. Both must match a standard quantity
   * type for that type to stand in while the handle has no formatter spec.
   */
  readonly kindOfQuantityName: string;
  /** The unit that the number is kept in, such as "Units.M". */
  readonly persistenceUnitName: string;
  /** What people see when their text is no number. */
  readonly parseError?: string;
}

/** Describes a number by the format that models and apps have for its kind of quantity. */
export function createQuantityDescription(args: CreateQuantityDescriptionArgs): PropertyDescription {
  const { name, displayLabel, kindOfQuantityName, persistenceUnitName, parseError } = args;
  const { quantityFormatter } = AppServices;
  // Fetched once, but its specs are read anew in each call below, so they are used as soon as they
  // are there.
  const handle = quantityFormatter.getFormatSpecHandle(kindOfQuantityName, persistenceUnitName);
  // The handle has its specs a moment later. Fields that show a number at once would keep it without a unit.
  const [type] =
    standardQuantityTypes.find(([, kind, unit]) => kind === kindOfQuantityName && unit === persistenceUnitName) ?? [];
  // For "DefaultToolsUnits.LENGTH" in "Units.M", the standard type bridges the wait, and 520 reads
  // "520.0 m" in metric. A pair that matches no standard type gives "520.00" until the handle has
  // its spec.
  const format = (value: number) => {
    const spec = handle.formatterSpec ?? (type && quantityFormatter.findFormatterSpecByQuantityType(type));
    return spec?.applyFormatting(value) ?? value.toFixed(2);
  };
  const parse = (text: string): ParseResults => {
    const parsed = handle.parserSpec?.parseToQuantityValue(text);
    // The caller's message wins over the general one, which is translated only when it is needed.
    return parsed?.ok ? { value: parsed.value } : { parseError: parseError ?? translate("UnableToParseValue") };
  };
  const editor = createNumberEditor(format, parse);
  return { name, displayLabel, kindOfQuantityName, typename: StandardTypeNames.Number, editor };
}

/**
 * Adds the namespace and group, so "Angle" is looked up as "VarnixJs:Properties.Angle".
 */
function translate(key: string): string {
  return AppServices.localization.getLocalizedString(`VarnixJs:Properties.${key}`);
}
