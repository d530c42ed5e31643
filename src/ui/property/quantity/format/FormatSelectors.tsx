import { ScientificType } from "#quantity/format/ScientificType.ts";
import { ShowSignOption } from "#quantity/format/ShowSignOption.ts";
import { Select, type SelectProps } from "#ui/kit/input/Select.tsx";
import type { ModelComponentTextKey } from "#ui/property/UiVarnixComponents.ts";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";

/** Attributes of the list, such as its label. */
type SelectAttributes = Pick<SelectProps<never>, "aria-label" | "triggerProps" | "className" | "style" | "disabled">;

interface FormatSelectProps<T> extends SelectAttributes {
  readonly value: T;
  readonly onChange?: (value: T) => void;
  readonly choices: readonly (readonly [value: T, key: ModelComponentTextKey])[];
  /** Whether a value may be set that isn't among the choices. It then stands before them. */
  readonly takesAnyText?: boolean;
}

/** Offers the values that a setting of a format can have. */
function FormatSelect<T extends string | number>({
  value,
  onChange,
  choices,
  takesAnyText = false,
  ...attributes
}: FormatSelectProps<T>) {
  const { translate } = UiVarnixComponents.useTranslation();
  const options = choices.map(([choice, key]) => ({ value: choice, label: translate(key) }));
  const isKnown = !takesAnyText || options.some((option) => option.value === value);
  return (
    <Select
      {...attributes}
      size="small"
      options={isKnown ? options : [{ value, label: String(value) }, ...options]}
      value={value}
      onChange={(next) => onChange?.(next)}
    />
  );
}

export interface SeparatorSelectorProps extends SelectAttributes {
  readonly separator: string;
  readonly onChange?: (separator: string) => void;
}

/** Chooses what stands between a value and its unit. */
export function UomSeparatorSelector({ separator, ...props }: SeparatorSelectorProps) {
  return (
    <FormatSelect
      {...props}
      takesAnyText
      value={separator}
      choices={[
        ["", "QuantityFormat.none"],
        [" ", "QuantityFormat.space"],
        ["-", "QuantityFormat.dash"],
      ]}
    />
  );
}

/** Chooses what groups the digits of large numbers. */
export function ThousandsSelector({ separator, ...props }: SeparatorSelectorProps) {
  return (
    <FormatSelect
      {...props}
      takesAnyText
      value={separator}
      choices={[
        [",", "QuantityFormat.thousand_separator.comma"],
        [".", "QuantityFormat.thousand_separator.point"],
      ]}
    />
  );
}

export function DecimalSeparatorSelector({ separator, ...props }: SeparatorSelectorProps) {
  return (
    <FormatSelect
      {...props}
      value={separator}
      choices={[
        [".", "QuantityFormat.decimal_separator.point"],
        [",", "QuantityFormat.decimal_separator.comma"],
      ]}
    />
  );
}

export interface SignOptionSelectorProps extends SelectAttributes {
  readonly signOption: ShowSignOption;
  readonly onChange?: (signOption: ShowSignOption) => void;
}

export function SignOptionSelector({ signOption, ...props }: SignOptionSelectorProps) {
  return (
    <FormatSelect<ShowSignOption>
      {...props}
      value={signOption}
      choices={[
        [ShowSignOption.NoSign, "QuantityFormat.sign_option.noSign"],
        [ShowSignOption.OnlyNegative, "QuantityFormat.sign_option.onlyNegative"],
        [ShowSignOption.SignAlways, "QuantityFormat.sign_option.signAlways"],
        [ShowSignOption.NegativeParentheses, "QuantityFormat.sign_option.negativeParentheses"],
      ]}
    />
  );
}

export interface ScientificTypeSelectorProps extends SelectAttributes {
  readonly type: ScientificType;
  readonly onChange?: (type: ScientificType) => void;
}

export function ScientificTypeSelector({ type, ...props }: ScientificTypeSelectorProps) {
  return (
    <FormatSelect<ScientificType>
      {...props}
      value={type}
      choices={[
        [ScientificType.Normalized, "QuantityFormat.scientific-type.normalized"],
        [ScientificType.ZeroNormalized, "QuantityFormat.scientific-type.zero-normalized"],
      ]}
    />
  );
}

export interface StationSizeSelectorProps extends SelectAttributes {
  /** How many digits stand behind the sign of a station: 2 or 3. */
  readonly value: number;
  readonly onChange?: (value: number) => void;
}

export function StationSizeSelector(props: StationSizeSelectorProps) {
  return (
    <FormatSelect
      {...props}
      choices={[
        [2, "QuantityFormat.station_size.two"],
        [3, "QuantityFormat.station_size.three"],
      ]}
    />
  );
}
