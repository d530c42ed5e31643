import { Fragment, type ReactNode } from "react";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import { Checkbox } from "#ui/kit/input/Checkbox.tsx";
import { TextInput } from "#ui/kit/input/Input.tsx";
import type { SelectOption } from "#ui/kit/input/OptionList.tsx";
import { Select } from "#ui/kit/input/Select.tsx";

type FireFormatChange = (formatProps: FormatProps) => void;

/** Makes the editor of a text among an app's own settings of a format. */
export function createTextInputFormatPropEditor(
  key: string,
  label: string,
  formatProps: FormatProps,
  getString: (props: FormatProps) => string,
  setString: (props: FormatProps, value: string) => FormatProps,
  fireFormatChange: FireFormatChange,
): ReactNode {
  return createRow(
    key,
    label,
    <TextInput
      size="small"
      aria-label={label}
      value={getString(formatProps)}
      onChange={({ target }) => fireFormatChange(setString(formatProps, target.value))}
    />,
  );
}

/** Like `createTextInputFormatPropEditor`, for one of several texts. */
export function createSelectFormatPropEditor(
  key: string,
  label: string,
  options: readonly SelectOption<string>[],
  formatProps: FormatProps,
  getString: (props: FormatProps) => string,
  setString: (props: FormatProps, value: string) => FormatProps,
  fireFormatChange: FireFormatChange,
): ReactNode {
  return createRow(
    key,
    label,
    <Select
      size="small"
      aria-label={label}
      options={options}
      value={getString(formatProps)}
      onChange={(value) => fireFormatChange(setString(formatProps, value))}
    />,
  );
}

/** Like `createTextInputFormatPropEditor`, for something that is on or off. */
export function createCheckboxFormatPropEditor(
  key: string,
  label: string,
  formatProps: FormatProps,
  getBool: (props: FormatProps) => boolean,
  setBool: (props: FormatProps, value: boolean) => FormatProps,
  fireFormatChange: FireFormatChange,
): ReactNode {
  return createRow(
    key,
    label,
    <Checkbox
      aria-label={label}
      checked={getBool(formatProps)}
      onChange={({ target }) => fireFormatChange(setBool(formatProps, target.checked))}
    />,
  );
}

/** A row of a panel whose first column has the labels. */
function createRow(key: string, label: string, control: ReactNode): ReactNode {
  return (
    <Fragment key={key}>
      <span className="uicore-label">{label}</span>
      {control}
    </Fragment>
  );
}
