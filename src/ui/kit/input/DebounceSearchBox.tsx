import { type ComponentPropsWithRef, type ReactNode, type Ref, useEffect, useState } from "react";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useDebounced } from "#ui/kit/foundation/useDebounced.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { SvgCloseSmall } from "#ui/kit/icons/icons.tsx";
import { SearchBox } from "./SearchBox.tsx";

export interface DebounceSearchInputProps extends Omit<ComponentPropsWithRef<"input">, "value"> {
  /** Shown as text. Another value takes the place of what was typed. */
  readonly value?: unknown;
  /** How long people have to pause until the text counts, in milliseconds. */
  readonly delayValue?: number;
  /** Called with the first text, too. */
  readonly onDebounceValueChanged: (text: string) => void;
  readonly dataTestId?: string;
}

/** For apps: a search field that tells its text as soon as somebody pauses. The host's screens use `DebouncedSearchBox`. */
export function DebounceSearchInput({
  value,
  delayValue = 500,
  onDebounceValueChanged,
  onChange,
  dataTestId,
  ...attributes
}: DebounceSearchInputProps) {
  const given = String(value ?? "");
  const [text, setText] = useState(given);
  const [lastGiven, setLastGiven] = useState(given);
  if (given !== lastGiven) {
    setLastGiven(given);
    setText(given);
  }
  const settled = useDebounced(text, delayValue);
  const latest = useLatestRef(onDebounceValueChanged);
  useEffect(() => latest.current(settled), [settled, latest]);
  return (
    <SearchBox.Input
      {...attributes}
      data-testid={dataTestId}
      value={text}
      onChange={(event) => {
        setText(event.target.value);
        onChange?.(event);
      }}
    />
  );
}

export interface DebounceSearchBoxProps extends ComponentPropsWithRef<"div"> {
  readonly delayValue?: number;
  /** Its `value` is the text that the owner of the field keeps. */
  readonly inputProps?: Partial<DebounceSearchInputProps>;
  readonly inputRef?: Ref<HTMLInputElement>;
  readonly inputDatasetId?: string;
  readonly clearDatasetId?: string;
  readonly onValueChanged: (text: string) => void;
  readonly startIcon?: ReactNode;
  /** Leaves out the button that clears the field. */
  readonly hideSearchIcon?: boolean;
  /** After all else in the box. */
  readonly actions?: ReactNode;
  readonly translatedLabels?: { readonly clear?: string };
}

/** For apps: the same with a text that its owner keeps, and a button that clears it. */
export function DebounceSearchBox({
  delayValue,
  inputProps,
  inputRef,
  inputDatasetId,
  clearDatasetId,
  onValueChanged,
  startIcon,
  hideSearchIcon = false,
  actions,
  translatedLabels,
  children,
  ...attributes
}: DebounceSearchBoxProps) {
  const { translate } = useTranslation();
  const text = String(inputProps?.value ?? "");
  return (
    <SearchBox {...attributes}>
      <SearchBox.Icon>{startIcon}</SearchBox.Icon>
      <DebounceSearchInput
        ref={inputRef}
        title={text}
        delayValue={delayValue}
        onDebounceValueChanged={onValueChanged}
        dataTestId={inputDatasetId}
        {...inputProps}
      />
      {!hideSearchIcon && text !== "" && (
        <SearchBox.Button
          title={translatedLabels?.clear ?? translate("general.clear")}
          data-testid={clearDatasetId}
          onClick={() => onValueChanged("")}
        >
          <SvgCloseSmall />
        </SearchBox.Button>
      )}
      {children}
      {actions}
    </SearchBox>
  );
}
