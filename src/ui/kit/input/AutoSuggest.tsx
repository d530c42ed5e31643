/*
 * Keeps a text field and its list of suggestions in step. Each change of the text goes through
 * `suggest` to findSuggestions, whose answer fills the list and opens it unless it is empty.
 * useOptionList supplies the marked option and the key handling, and `choose` puts the label in
 * the field and tells the owner. A shared counter numbers the requests, so an answer that arrives
 * late can't replace a newer one.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { Logger } from "#core/logging/Logger.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { UiCore } from "#ui/kit/foundation/UiCore.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { TextInput } from "./Input.tsx";
import { OptionList, useOptionList } from "./OptionList.tsx";

export interface AutoSuggestData {
  readonly value: string;
  readonly label: string;
}

export interface AutoSuggestProps {
  readonly value?: string;
  /** A list to search, or a function that makes the suggestions for a text. */
  readonly options?: readonly AutoSuggestData[] | ((text: string) => readonly AutoSuggestData[]);
  /**
   * Ignored when `options` is a function, but goes before a list, which then only serves to find
   * labels. A rejected promise is logged and gives no suggestions.
   */
  readonly getSuggestions?: (text: string) => Promise<readonly AutoSuggestData[]>;
  /**
   * Needed when `options` is a function, as there is no list to find the label in. It is also
   * called with `undefined` when there is no value.
   */
  readonly getLabel?: (value: string | undefined) => string;
  readonly onSuggestionSelected: (selected: AutoSuggestData) => void;
  readonly onPressEnter?: (event: KeyboardEvent) => void;
  readonly onPressEscape?: (event: KeyboardEvent) => void;
  readonly onPressTab?: (event: KeyboardEvent) => void;
  readonly onInputFocus?: () => void;
  readonly placeholder?: string;
  readonly setFocus?: boolean;
  readonly disabled?: boolean;
  readonly className?: string;
  readonly style?: React.CSSProperties;
  readonly "aria-label"?: string;
}

const classPrefix = "uicore-autosuggest__";

/** A text field that suggests what to type. */
export function AutoSuggest(props: AutoSuggestProps) {
  const { value, onSuggestionSelected, placeholder, setFocus, disabled, className, style } = props;
  const { translate } = useTranslation();
  const [text, setText] = useState(() => getLabel(props, value));
  const [suggestions, setSuggestions] = useState<readonly AutoSuggestData[]>([]);
  const [isOpen, setOpen] = useState(false);
  const [isFocused, setFocused] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  // Lets the effect and `suggest` read the newest props without depending on them.
  const latest = useRef(props);
  latest.current = props;
  // Only a new `value` resets the text. If new options did so too, a render could wipe out what is
  // being typed.
  useEffect(() => setText(getLabel(latest.current, value)), [value]);
  useEffect(() => {
    if (setFocus) input.current?.focus();
  }, [setFocus]);

  const request = useRef(0);
  const suggest = async (typed: string) => {
    // Typing "a" and then "ab" makes requests 1 and 2. If the answer to 1 comes last, 1 is no
    // longer the current number and the answer is dropped.
    const number = ++request.current;
    // What was marked for an earlier text isn't meant now.
    setActiveIndex(-1);
    const found = await findSuggestions(latest.current, typed);
    // A later text has its own suggestions.
    if (number !== request.current) return;
    setSuggestions(found);
    setActiveIndex(-1);
    setOpen(found.length > 0);
  };
  const closeSuggestions = () => {
    // An answer still under way no longer matches the number, so it can't open the list again.
    request.current++;
    setOpen(false);
  };
  const choose = (option: AutoSuggestData) => {
    closeSuggestions();
    // Set here as well, since choosing the option that is already the `value` wouldn't run the
    // effect above.
    setText(option.label);
    onSuggestionSelected(option);
  };
  // `suggest` uses `setActiveIndex` from here although it stands higher up; that works because it
  // is first called after the render.
  const { id, activeIndex, setActiveIndex, onKeyDown, controlProps } = useOptionList({
    options: suggestions,
    isOpen: isOpen && suggestions.length > 0,
    setOpen,
    selectedIndex: -1,
    onChoose: choose,
    isField: true,
  });
  return (
    <div className={joinClasses(`${classPrefix}container`, className)} style={style}>
      <TextInput
        autoComplete="off"
        {...controlProps}
        aria-autocomplete="list"
        aria-label={props["aria-label"]}
        ref={input}
        className={joinClasses(
          `${classPrefix}input`,
          isFocused && `${classPrefix}input--focused`,
          isOpen && `${classPrefix}input--open`,
        )}
        placeholder={placeholder}
        disabled={disabled}
        value={text}
        onChange={({ target }) => {
          setText(target.value);
          void suggest(target.value);
        }}
        onFocus={() => {
          setFocused(true);
          props.onInputFocus?.();
        }}
        onBlur={() => {
          setFocused(false);
          setOpen(false);
        }}
        onKeyDown={(event) => {
          // The owner's callbacks come before the list's own handling, so `onPressEnter` runs
          // ahead of a choice made with Enter.
          if (event.key === "Enter") props.onPressEnter?.(event);
          if (event.key === "Escape") props.onPressEscape?.(event);
          if (event.key === "Tab") props.onPressTab?.(event);
          onKeyDown(event);
          // After Enter, no more suggestions are needed.
          if (event.key === "Enter") closeSuggestions();
        }}
      />
      {isOpen && (
        <OptionList
          id={id}
          anchor={input.current}
          label={props["aria-label"] ?? translate("general.options")}
          options={suggestions}
          activeIndex={activeIndex}
          isSelected={() => false}
          onActivate={setActiveIndex}
          onChoose={choose}
          onClose={() => setOpen(false)}
          classPrefix={classPrefix}
        />
      )}
    </div>
  );
}

async function findSuggestions(
  { options, getSuggestions }: AutoSuggestProps,
  typed: string,
): Promise<readonly AutoSuggestData[]> {
  if (typeof options === "function") return options(typed);
  if (getSuggestions) {
    try {
      return await getSuggestions(typed);
    } catch (error) {
      Logger.logError(UiCore.loggerCategory("AutoSuggest"), error);
      return [];
    }
  }
  if (!options) {
    Logger.logError(UiCore.loggerCategory("AutoSuggest"), "props.options or props.getSuggestions should be provided");
    return [];
  }
  const wanted = typed.trim().toLowerCase();
  // Every string includes the empty one, so a blank field would otherwise offer the whole list.
  if (wanted === "") return [];
  // " AB " is searched as "ab" and finds the label "Cable". A match in the value counts too, even
  // if the label doesn't show why.
  return options.filter(({ label, value }) => [label, value].some((text) => text.toLowerCase().includes(wanted)));
}

function getLabel(props: AutoSuggestProps, value: string | undefined): string {
  if (props.getLabel) return props.getLabel(value);
  // An empty field has no label.
  if (value === undefined) return "";
  if (typeof props.options === "function") {
    const message = "props.getLabel should be provided when props.options is a function";
    Logger.logError(UiCore.loggerCategory("AutoSuggest"), message);
    return "";
  }
  return props.options?.find((option) => option.value === value)?.label ?? "";
}
