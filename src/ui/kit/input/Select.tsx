/*
 * Shows a choice from a list of options, either as the browser's own select or as a combobox with
 * a pop-up list that can also take several values. Both forms work from values: the props give
 * them, or local state does while `value` is undefined, and they are matched against `options` to
 * find what to show. In the combobox, a pick by keyboard or in the list runs through one function,
 * which updates the local state and then tells the owner. The chosen options then go to a button
 * part, which draws one label or a row of tags that shrinks to the room there is.
 */
import { type ComponentPropsWithRef, type ReactNode, useRef, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { OverflowContainer } from "#ui/kit/frame/OverflowContainer.tsx";
import { SvgCaretDownSmall } from "#ui/kit/icons/icons.tsx";
import type { InputStatus } from "./Input.tsx";
import { OptionList, type SelectOption, useOptionList } from "./OptionList.tsx";
import "./Input.css";
import "./Select.css";

interface SelectCommonProps<T> {
  /**
   * Labels serve as React keys for native options and for tags, so they have to be unique within
   * one list.
   */
  readonly options: readonly SelectOption<T>[];
  readonly placeholder?: ReactNode;
  readonly disabled?: boolean;
  readonly required?: boolean;
  readonly size?: "small" | "large";
  readonly status?: InputStatus;
  readonly styleType?: "default" | "borderless";
  /**
   * Used for the rows of the pop-up list only; the native form shows plain labels.
   */
  readonly itemRenderer?: (option: SelectOption<T>) => ReactNode;
  /** Attributes of the element that opens the list. */
  readonly triggerProps?: ComponentPropsWithRef<"div">;
  readonly className?: string;
  readonly style?: React.CSSProperties;
  readonly "aria-label"?: string;
}

interface SingleSelectProps<T> extends SelectCommonProps<T> {
  readonly multiple?: false;
  /**
   * `null` means that the owner has chosen nothing, while undefined leaves the choice to local
   * state.
   */
  readonly value?: T | null;
  readonly defaultValue?: T;
  readonly onChange?: (value: T) => void;
  readonly selectedItemRenderer?: (option: SelectOption<T>) => ReactNode;
  /** Leaves the list to the browser, which then also asks for a required choice. */
  readonly native?: boolean;
}

interface MultipleSelectProps<T> extends SelectCommonProps<T> {
  readonly multiple: true;
  readonly value?: readonly T[];
  readonly defaultValue?: readonly T[];
  /** Called with the value that was added or removed. */
  readonly onChange?: (value: T, event: "added" | "removed") => void;
  readonly selectedItemsRenderer?: (options: readonly SelectOption<T>[]) => ReactNode;
}

/**
 * `multiple` tells the two apart, so checking it also settles the types of `value` and `onChange`.
 */
export type SelectProps<T> = SingleSelectProps<T> | MultipleSelectProps<T>;

/** Offers options in a list; one of them is chosen, or several. */
export function Select<T>(props: SelectProps<T>) {
  // `multiple` is checked first because only the single form has `native`.
  return !props.multiple && props.native ? <NativeSelect {...props} /> : <KitSelect {...props} />;
}

function NativeSelect<T>(props: SingleSelectProps<T>) {
  const { options, value, defaultValue, onChange, placeholder, disabled, required, size, status, triggerProps } = props;
  const [own, setOwn] = useState(defaultValue);
  // Options are known to the browser by their index, since a `T` need not be a string. With no
  // match this is -1, which selects the empty placeholder option below.
  const chosen = options.findIndex((option) => option.value === (value === undefined ? own : value));
  return (
    <select
      aria-label={props["aria-label"]}
      {...(triggerProps as unknown as ComponentPropsWithRef<"select">)}
      disabled={disabled}
      required={required}
      className={joinClasses("dxu-input", props.className)}
      style={props.style}
      data-dxu-size={size}
      data-dxu-status={status}
      value={chosen < 0 ? "" : chosen}
      onChange={({ target }) => {
        // The placeholder is disabled, so people can only pick a numbered option: "2" leads to
        // `options[2]`.
        const option = options[Number(target.value)];
        // Wrapped in a function because React would call a value that is itself a function as an
        // updater.
        setOwn(() => option.value);
        onChange?.(option.value);
      }}
    >
      {/* The browser takes an empty value for no choice. */}
      <option value="" disabled hidden>
        {placeholder}
      </option>
      {options.map((option, index) => (
        <option key={option.label} value={index} disabled={option.disabled}>
          {option.label}
        </option>
      ))}
    </select>
  );
}

function KitSelect<T>(props: SelectProps<T>) {
  const { options, placeholder, disabled, required, size, status, styleType, triggerProps, className, style } = props;
  const [isOpen, setOpen] = useState(false);
  const trigger = useRef<HTMLDivElement>(null);
  const { translate } = useTranslation();
  const [own, setOwn] = useControlledState<readonly T[]>(toList(props.defaultValue, props.multiple), undefined);
  // A single value becomes a list of one, so the rest handles both forms alike: "b" gives ["b"],
  // and `null` gives an empty list instead of falling back to `own`.
  const values = props.value === undefined ? own : toList(props.value, props.multiple);
  const chosen = new Set(values);
  // Follows the order of `options`, not that of choosing: values ["c", "a"] show as a, c. A value
  // without an option isn't shown, but stays in `values`.
  const selected = options.filter(({ value }) => chosen.has(value));

  // Shared by the keyboard handling and the list. A multiple choice returns early and so leaves
  // the list open, while a single one closes it and reports even an option that was chosen
  // already.
  const choose = ({ value }: SelectOption<T>) => {
    if (props.multiple) {
      const isAdded = !chosen.has(value);
      // Builds a new array, as `values` may be the owner's own. With [1, 2], choosing 2 gives [1]
      // and reports 2 as "removed"; choosing 3 gives [1, 2, 3] and reports "added".
      setOwn(isAdded ? [...values, value] : values.filter((other) => other !== value));
      props.onChange?.(value, isAdded ? "added" : "removed");
      return;
    }
    setOpen(false);
    setOwn([value]);
    props.onChange?.(value);
  };
  const { id, activeIndex, setActiveIndex, onKeyDown, controlProps } = useOptionList({
    options,
    isOpen,
    setOpen,
    selectedIndex: options.findIndex(({ value }) => chosen.has(value)),
    onChoose: choose,
  });
  // Attributes in `triggerProps` win over those spread before them, such as `aria-label`, but the
  // ones written after them win in turn, including both event handlers. The ref and the class name
  // are merged instead.
  return (
    <div className={joinClasses("dxu-select", className)} style={style}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useAriaPropsSupportedByRole: it is a combobox */}
      <div
        {...controlProps}
        aria-label={props["aria-label"]}
        {...triggerProps}
        ref={useRefs(trigger, triggerProps?.ref)}
        tabIndex={disabled ? -1 : 0}
        aria-disabled={disabled || undefined}
        aria-required={required || undefined}
        className={joinClasses("dxu-select-button dxu-input", triggerProps?.className)}
        data-dxu-size={size}
        data-dxu-status={status}
        data-dxu-variant={styleType}
        // The second click of a double click would take back what the first one did.
        onClick={({ detail }) => !disabled && detail < 2 && setOpen(!isOpen)}
        onKeyDown={(event) => !disabled && onKeyDown(event)}
      >
        {selected.length === 0 && <span className="dxu-content dxu-placeholder">{placeholder}</span>}
        {props.multiple ? (
          <MultipleSelectButton
            selectedItems={selected}
            selectedItemsRenderer={props.selectedItemsRenderer}
            tagRenderer={({ label }) => <SelectTag key={label} label={label} />}
            size={size}
          />
        ) : (
          <SingleSelectButton selectedItem={selected[0]} selectedItemRenderer={props.selectedItemRenderer} />
        )}
        <SvgCaretDownSmall className="dxu-select-caret" />
      </div>
      {isOpen && (
        <OptionList
          id={id}
          anchor={trigger.current}
          label={props["aria-label"] ?? translate("general.options")}
          labelledBy={triggerProps?.["aria-labelledby"]}
          options={options}
          activeIndex={activeIndex}
          isSelected={({ value }) => chosen.has(value)}
          isMultiple={props.multiple}
          onActivate={setActiveIndex}
          onChoose={choose}
          onClose={() => setOpen(false)}
          renderOption={props.itemRenderer}
        />
      )}
    </div>
  );
}

/**
 * Tests for null and undefined only, so 0, "" and false count as values: 0 gives [0]. A multiple
 * value is returned as the same array, not a copy.
 */
function toList<T>(value: T | readonly T[] | null | undefined, isMultiple = false): readonly T[] {
  if (value === null || value === undefined) return [];
  return isMultiple ? (value as readonly T[]) : [value as T];
}

interface SingleSelectButtonProps<T> {
  readonly selectedItem?: SelectOption<T>;
  readonly selectedItemRenderer?: (option: SelectOption<T>) => ReactNode;
}

/** What a select shows of its one chosen option. */
export function SingleSelectButton<T>({ selectedItem, selectedItemRenderer }: SingleSelectButtonProps<T>) {
  if (!selectedItem) return null;
  if (selectedItemRenderer) return selectedItemRenderer(selectedItem);
  // `startIcon` goes before `icon` when an option has both.
  const icon = selectedItem.startIcon ?? selectedItem.icon;
  return (
    <>
      {icon && (
        <span className="dxu-icon" aria-hidden>
          {icon}
        </span>
      )}
      <span className="dxu-content">{selectedItem.label}</span>
    </>
  );
}

interface MultipleSelectButtonProps<T> {
  readonly selectedItems?: readonly SelectOption<T>[];
  readonly selectedItemsRenderer?: (options: readonly SelectOption<T>[]) => ReactNode;
  /**
   * Its results are drawn as an array, so each needs a `key`.
   */
  readonly tagRenderer: (option: SelectOption<T>) => ReactNode;
  readonly size?: "small" | "large";
}

/** What a select shows of several chosen options. */
export function MultipleSelectButton<T>({
  selectedItems = [],
  selectedItemsRenderer,
  tagRenderer,
  size,
}: MultipleSelectButtonProps<T>) {
  // `KitSelect` draws the placeholder in this case.
  if (selectedItems.length === 0) return null;
  // A renderer that returns null or undefined falls back to the tags.
  return (
    <span className="dxu-content" data-dxu-size={size}>
      {selectedItemsRenderer?.(selectedItems) ?? <SelectTagContainer tags={selectedItems.map(tagRenderer)} />}
    </span>
  );
}

export function SelectTag({ label }: { readonly label: string }) {
  return <span className="dxu-select-tag">{label}</span>;
}

/** As many tags as fit, and how many more there are. */
export function SelectTagContainer({ tags }: { readonly tags: readonly ReactNode[] }) {
  return (
    <OverflowContainer className="dxu-select-tag-container" itemsCount={tags.length}>
      <SelectTagContainerContent tags={tags} />
    </OverflowContainer>
  );
}

/**
 * A component of its own because the context can only be read below the `OverflowContainer` that
 * provides it.
 */
function SelectTagContainerContent({ tags }: { readonly tags: readonly ReactNode[] }) {
  const { translate } = useTranslation();
  const { visibleCount } = OverflowContainer.useContext();
  if (visibleCount >= tags.length) return tags;
  // The last visible place goes to the tag with the count. Of 10 tags with room for 4, the first 3
  // are shown and the count is 10 - 4 + 1 = 7.
  return (
    <>
      {tags.slice(0, visibleCount - 1)}
      <OverflowContainer.OverflowNode>
        <SelectTag label={translate("general.moreItems", { count: tags.length - visibleCount + 1 })} />
      </OverflowContainer.OverflowNode>
    </>
  );
}
