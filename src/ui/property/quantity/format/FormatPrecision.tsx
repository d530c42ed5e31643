import { useId } from "react";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import { FormatType, parseFormatType } from "#quantity/format/FormatType.ts";
import { DecimalPrecision, FractionalPrecision } from "#quantity/format/Precision.ts";
import { getSeparators } from "#quantity/format/Separators.ts";
import { Select } from "#ui/kit/input/Select.tsx";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";

export interface FormatPrecisionProps {
  readonly formatProps: FormatProps;
  readonly onChange?: (formatProps: FormatProps) => void;
}

/** The precision of a format, with its label: one row of a panel of settings. */
export function FormatPrecision({ formatProps, onChange }: FormatPrecisionProps) {
  const { translate } = UiVarnixComponents.useTranslation();
  const labelId = useId();
  const isFractional = parseFormatType(formatProps.type, "") === FormatType.Fractional;
  return (
    <>
      <span id={labelId} className="uicore-label">
        {translate("QuantityFormat.labels.precision")}
      </span>
      <Select
        size="small"
        triggerProps={{ "aria-labelledby": labelId }}
        options={isFractional ? fractions : listDecimals(getSeparators(formatProps).decimalSeparator)}
        value={formatProps.precision ?? 0}
        onChange={(precision) => onChange?.({ ...formatProps, precision })}
      />
    </>
  );
}

/** "0.123" says how many decimals there are. */
const listDecimals = (separator: string) =>
  Object.values(DecimalPrecision).map((value) => ({
    value: value as number,
    label: value === 0 ? "0" : `0${separator}${"123456789012".slice(0, value)}`,
  }));
const fractions = Object.values(FractionalPrecision).map((value) => ({
  value: value as number,
  label: value === 1 ? "1" : `1/${value}`,
}));
