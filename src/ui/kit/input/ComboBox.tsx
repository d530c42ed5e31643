import { type ComponentPropsWithRef, type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { SvgCaretDownSmall } from "#ui/kit/icons/icons.tsx";
import { type InputStatus, TextInput } from "./Input.tsx";
import { OptionList, type SelectOption, useOptionList } from "./OptionList.tsx";
import { StatusMessage } from "./StatusMessage.tsx";
import "./ComboBox.css";

export interface ComboBoxProps<T> extends Omit<ComponentPropsWithRef<"div">, "onChange" | "defaultValue"> {
  readonly options: readonly SelectOption<T>[];
  readonly value?: T | null;
  readonly defaultValue?: T;
  readonly onChange?: (value: T) => void;
  readonly inputProps?: Omit<ComponentPropsWithRef<"input">, "size">;
  readonly status?: InputStatus;
  /** Shown below the field. */
  readonly message?: ReactNode;
  readonly emptyStateMessage?: ReactNode;
  readonly itemRenderer?: (option: SelectOption<T>) => ReactNode;
  /** Chooses what is offered for a text: labels that contain it when absent. */
  readonly filterFunction?: (options: readonly SelectOption<T>[], text: string) => readonly SelectOption<T>[];
  /** Called with what is typed, for options that are looked up by it. The text is empty again when the list closes. */
  readonly onSearch?: (text: string) => void;
}

/** A list of options that is searched by typing. What isn't among them is never taken. */
export function ComboBox<T>({
  options,
  value,
  defaultValue,
  onChange,
  inputProps = {},
  status,
  message,
  emptyStateMessage,
  itemRenderer,
  filterFunction = filterByLabel,
  onSearch,
  className,
  ...attributes
}: ComboBoxProps<T>) {
  const { translate } = useTranslation();
  const [own, setOwn] = useState(defaultValue);
  const chosen = value === undefined ? own : value;
  const selected = options.find((option) => option.value === chosen);
  const [text, setText] = useState<string>();
  const [isOpen, setOpen] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  const shown = useMemo(
    () => (text === undefined ? options : filterFunction(options, text)),
    [options, text, filterFunction],
  );
  // What was typed is forgotten with the list.
  useEffect(() => {
    if (!isOpen) setText(undefined);
  }, [isOpen]);

  const latestSearch = useLatestRef(onSearch);
  useEffect(() => latestSearch.current?.(text ?? ""), [text, latestSearch]);

  const choose = (option: SelectOption<T>) => {
    setOpen(false);
    setOwn(() => option.value);
    if (option.value !== chosen) onChange?.(option.value);
  };
  const selectedIndex = text === undefined ? (selected ? shown.indexOf(selected) : -1) : findFirstEnabled(shown);
  const { id, activeIndex, setActiveIndex, onKeyDown, controlProps } = useOptionList({
    options: shown,
    isOpen,
    setOpen,
    selectedIndex,
    onChoose: choose,
    isField: true,
  });
  return (
    <div {...attributes} className={joinClasses("dxu-combobox", className)}>
      <div className="dxu-combobox-field">
        <TextInput
          autoComplete="off"
          {...controlProps}
          aria-autocomplete="list"
          {...inputProps}
          ref={useRefs(input, inputProps.ref)}
          status={status}
          value={text ?? selected?.label ?? ""}
          onChange={({ target }) => {
            setText(target.value);
            setOpen(true);
            setActiveIndex(findFirstEnabled(filterFunction(options, target.value)));
          }}
          onClick={(event) => {
            inputProps.onClick?.(event);
            setOpen(true);
          }}
          onBlur={(event) => {
            inputProps.onBlur?.(event);
            setOpen(false);
          }}
          onKeyDown={(event) => {
            inputProps.onKeyDown?.(event);
            onKeyDown(event);
          }}
        />
        <SvgCaretDownSmall />
      </div>
      {message && <StatusMessage status={status}>{message}</StatusMessage>}
      {isOpen && (
        <OptionList
          id={id}
          anchor={input.current}
          label={inputProps["aria-label"] ?? translate("general.options")}
          options={shown}
          activeIndex={activeIndex}
          isSelected={(option) => option === selected}
          onActivate={setActiveIndex}
          onChoose={choose}
          onClose={() => setOpen(false)}
          emptyMessage={emptyStateMessage ?? translate("general.noOptions")}
          renderOption={itemRenderer}
        />
      )}
    </div>
  );
}

function filterByLabel<T>(options: readonly SelectOption<T>[], text: string): readonly SelectOption<T>[] {
  const wanted = text.trim().toLowerCase();
  return options.filter(({ label }) => label.toLowerCase().includes(wanted));
}

function findFirstEnabled<T>(options: readonly SelectOption<T>[]): number {
  return options.findIndex(({ disabled }) => !disabled);
}
