import type { QuantityTypeArg } from "#frontend/quantity/QuantityType.ts";

/**
 * The names of types, in lower case, that converters and editors are found by. Other names can be registered in addition to
 * them.
 */
export const StandardTypeNames = {
  Undefined: "undefined",
  Bool: "bool",
  Boolean: "boolean",
  Composite: "composite",
  DateTime: "datetime",
  Double: "double",
  Enum: "enum",
  Float: "float",
  Hex: "hex",
  Hexadecimal: "hexadecimal",
  Int: "int",
  Integer: "integer",
  Navigation: "navigation",
  Number: "number",
  Point2d: "point2d",
  Point3d: "point3d",
  ShortDate: "shortdate",
  String: "string",
  Text: "text",
  URL: "url",
} as const;
export type StandardTypeNames = (typeof StandardTypeNames)[keyof typeof StandardTypeNames];

/** The names of editors that a description can ask for. */
export const StandardEditorNames = {
  NumericInput: "numeric-input",
  NumberCustom: "number-custom",
  EnumButtonGroup: "enum-buttongroup",
  Toggle: "toggle",
  Slider: "slider",
  MultiLine: "multi-line",
  ColorPicker: "color-picker",
  LineWeightPicker: "weight-picker",
} as const;
export type StandardEditorNames = (typeof StandardEditorNames)[keyof typeof StandardEditorNames];

export const PropertyEditorParamTypes = {
  ButtonGroupData: "ButtonGroupData",
  ColorData: "ColorData",
  CustomFormattedNumber: "CustomFormattedNumber",
  Icon: "Icon",
  InputEditorSize: "InputEditorSize",
  Range: "Range",
  Slider: "Slider",
  SuppressEditorLabel: "SuppressEditorLabel",
} as const;
export type PropertyEditorParamTypes = (typeof PropertyEditorParamTypes)[keyof typeof PropertyEditorParamTypes];

export interface ButtonGroupEditorParams {
  readonly type: typeof PropertyEditorParamTypes.ButtonGroupData;
  /** One button for each choice, in their order. */
  readonly buttons: readonly { readonly iconSpec: string; readonly isEnabledFunction?: () => boolean }[];
}

export interface SuppressLabelEditorParams {
  readonly type: typeof PropertyEditorParamTypes.SuppressEditorLabel;
  /** Whether no room is kept for the label either. */
  readonly suppressLabelPlaceholder?: boolean;
}

/** What a text means, or what to tell people when it means nothing. */
export type ParseResults =
  | { readonly value: string | number; readonly parseError?: undefined }
  | { readonly value?: undefined; readonly parseError: string };

export interface CustomFormattedNumberParams {
  readonly type: typeof PropertyEditorParamTypes.CustomFormattedNumber;
  readonly formatFunction: (numberValue: number) => string;
  readonly parseFunction: (stringValue: string) => ParseResults;
}

export interface IconEditorParams {
  readonly type: typeof PropertyEditorParamTypes.Icon;
  readonly definition: { readonly iconSpec: string };
}

export interface InputEditorSizeParams {
  readonly type: typeof PropertyEditorParamTypes.InputEditorSize;
  /** In characters. */
  readonly size?: number;
  readonly maxLength?: number;
}

export interface RangeEditorParams {
  readonly type: typeof PropertyEditorParamTypes.Range;
  readonly minimum?: number;
  readonly maximum?: number;
  readonly step?: number;
  /** The number of decimals. */
  readonly precision?: number;
}

export interface ColorEditorParams {
  readonly type: typeof PropertyEditorParamTypes.ColorData;
  /** As `ColorDef` has them: transparency, blue, green and red. */
  readonly colorValues: readonly number[];
  readonly numColumns?: number;
}

export interface SliderEditorParams {
  readonly type: typeof PropertyEditorParamTypes.Slider;
  readonly minimum: number;
  readonly maximum: number;
  readonly step?: number;
  readonly showTicks?: boolean;
  readonly showTickLabels?: boolean;
  readonly getTickCount?: () => number;
  readonly getTickValues?: () => number[];
  readonly formatTick?: (tick: number) => string;
}

/** Editors take the first of each type that they know, and leave the others. */
export type PropertyEditorParams =
  | ButtonGroupEditorParams
  | SuppressLabelEditorParams
  | CustomFormattedNumberParams
  | IconEditorParams
  | InputEditorSizeParams
  | RangeEditorParams
  | ColorEditorParams
  | SliderEditorParams;

export interface EnumerationChoice {
  readonly label: string;
  /** Matches a property's value only when it is exactly that: 1 isn't "1". */
  readonly value: string | number;
}

export interface EnumerationChoicesInfo {
  readonly choices: readonly EnumerationChoice[] | Promise<readonly EnumerationChoice[]>;
  /** Whether the value must be one of them. */
  readonly isStrict?: boolean;
}

/** Limits that editors hold a value to. */
export interface PropertyConstraints {
  readonly minimumValue?: number;
  readonly maximumValue?: number;
  /** The shortest text that is allowed. */
  readonly minimumLength?: number;
  readonly maximumLength?: number;
}

/** Says what a property is, and how it is shown and edited. */
export interface PropertyDescription {
  /** Unique among the properties beside it. */
  readonly name: string;
  readonly displayLabel: string;
  /** One of `StandardTypeNames`, or another registered name. */
  readonly typename: string;
  readonly editor?: { readonly name?: string; readonly params?: readonly PropertyEditorParams[] };
  /** Names what draws the value, among the renderers that are registered. */
  readonly renderer?: { readonly name: string };
  readonly enum?: EnumerationChoicesInfo;
  /** The full name of the kind of quantity whose format shows and reads the value. */
  readonly kindOfQuantityName?: string;
  /** For consumers that look a format up by the type of quantity. */
  readonly quantityType?: QuantityTypeArg;
  readonly constraints?: PropertyConstraints;
}
