import { type ComponentPropsWithRef, type ReactNode, useEffect, useRef, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { SvgCaretDownSmall, SvgCaretUpSmall, SvgCloseSmall, SvgSearch } from "#ui/kit/icons/icons.tsx";
import { type ButtonSize, IconButton, type IconButtonProps } from "./Button.tsx";
import "./SearchBox.css";

/** A field to look for something, made of its parts. */
export function SearchBox({ className, children, ...attributes }: ComponentPropsWithRef<"div">) {
  return (
    <div {...attributes} className={joinClasses("dxu-searchbox", className)}>
      {children}
    </div>
  );
}

SearchBox.Icon = function SearchBoxIcon({ children }: { readonly children?: ReactNode }) {
  return children ?? <SvgSearch />;
};

SearchBox.Input = function SearchBoxInput(attributes: ComponentPropsWithRef<"input">) {
  return <input type="search" {...attributes} />;
};

SearchBox.Button = function SearchBoxButton({ children, title, ...button }: IconButtonProps) {
  return (
    <IconButton styleType="borderless" size="small" label={title} {...button}>
      {children}
    </IconButton>
  );
};

export interface DebouncedSearchBoxProps {
  /** Says what is looked for. It is the field's name and its placeholder. */
  readonly label: string;
  /** Called some time after the last key. */
  readonly onSearch: (text: string) => void;
  /** What is looked for already, such as when people come back to a list. */
  readonly initialText?: string;
  /** How long people have to pause in typing until it searches, in milliseconds. */
  readonly delay?: number;
  readonly setFocus?: boolean;
  readonly disabled?: boolean;
  readonly size?: ButtonSize;
  /** `false` shows only a button, which asks to open the field. Without it the field is always there. */
  readonly isOpened?: boolean;
  readonly onOpen?: () => void;
  readonly onClose?: () => void;
  /** How many results there are, and which of them is shown, counted from 1. */
  readonly resultCount?: number;
  readonly resultIndex?: number;
  /** Whether the results are still those of an earlier text. */
  readonly isSearching?: boolean;
  readonly onResultIndexChange?: (index: number) => void;
  /** Gives the keyboard to the result that is shown, for arrow down, and for Enter where there is no other one. */
  readonly onGoToResult?: () => void;
  /** Leaves it to others to show the results. Enter still goes from one to the next. */
  readonly hidesResults?: boolean;
  readonly className?: string;
}

/** A field that looks for what was typed as soon as somebody pauses, and steps through the results. */
export function DebouncedSearchBox({
  label,
  onSearch,
  initialText = "",
  delay = 300,
  setFocus,
  disabled,
  size,
  isOpened,
  onOpen,
  onClose,
  resultCount,
  resultIndex = 1,
  isSearching = false,
  onResultIndexChange,
  onGoToResult,
  hidesResults,
  className,
}: DebouncedSearchBoxProps) {
  const { translate } = useTranslation();
  const [value, setValue] = useState(initialText);
  const input = useRef<HTMLInputElement>(null);
  /** Runs while what was typed isn't looked for yet. */
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  useEffect(() => {
    if (setFocus) input.current?.focus();
  }, [setFocus]);
  const opener = useRef<HTMLButtonElement>(null);
  const wasOpened = useRef(isOpened);
  useEffect(() => {
    // The focus goes into the field, and back to the button.
    if (isOpened !== wasOpened.current) (isOpened ? input.current : opener.current)?.focus();
    wasOpened.current = isOpened;
  }, [isOpened]);

  /** Whether Enter was pressed before there were results of the typed text. */
  const isResultAwaited = useRef(false);
  useEffect(() => {
    if (!isResultAwaited.current || isSearching || timer.current || !resultCount) return;
    isResultAwaited.current = false;
    // Of several, the first one is shown already.
    if (resultCount === 1) onGoToResult?.();
  }, [resultCount, isSearching, onGoToResult]);

  const search = (next: string, wait: number) => {
    clearTimeout(timer.current);
    isResultAwaited.current = false;
    timer.current = undefined;
    setValue(next);
    const start = () => {
      timer.current = undefined;
      onSearch(next);
    };
    if (wait > 0) timer.current = setTimeout(start, wait);
    else start();
  };
  const shownCount = hidesResults || value === "" ? undefined : resultCount;
  const step = (by: number) => {
    if (resultCount) onResultIndexChange?.(((resultIndex - 1 + by + resultCount) % resultCount) + 1);
  };
  const close = () => {
    if (value !== "") search("", 0);
    onClose?.();
  };
  if (isOpened === false)
    return (
      <IconButton
        ref={opener}
        styleType="borderless"
        size={size}
        label={label}
        disabled={disabled}
        className={className}
        onClick={onOpen}
      >
        <SvgSearch />
      </IconButton>
    );
  return (
    <SearchBox className={className} data-dxu-size={size}>
      <SearchBox.Icon />
      <SearchBox.Input
        ref={input}
        aria-label={label}
        placeholder={label}
        disabled={disabled}
        value={value}
        onChange={({ target }) => search(target.value, delay)}
        onBlur={() => {
          isResultAwaited.current = false;
        }}
        onKeyDown={(event) => {
          if (event.key === "Enter" && (timer.current || isSearching)) {
            if (timer.current) search(value, 0);
            isResultAwaited.current = value !== "";
            return;
          }
          const isOnlyResult = resultCount === 1 && event.key === "Enter";
          if (onGoToResult && (event.key === "ArrowDown" || isOnlyResult)) {
            event.preventDefault();
            onGoToResult();
          } else if (event.key === "Enter") {
            isResultAwaited.current = !resultCount && value !== "";
            step(event.shiftKey ? -1 : 1);
          }
          if (event.key !== "Escape" || (value === "" && !isOpened)) return;
          event.preventDefault();
          if (value === "") onClose?.();
          else search("", 0);
        }}
      />
      {shownCount !== undefined && (
        <span role="status" className="dxu-searchbox-count">
          {shownCount > 0 ? resultIndex : 0}/{shownCount}
        </span>
      )}
      {shownCount !== undefined && shownCount > 1 && (
        <>
          <SearchBox.Button title={translate("search.previous")} onClick={() => step(-1)}>
            <SvgCaretUpSmall />
          </SearchBox.Button>
          <SearchBox.Button title={translate("search.next")} onClick={() => step(1)}>
            <SvgCaretDownSmall />
          </SearchBox.Button>
        </>
      )}
      {(value || isOpened) && (
        <SearchBox.Button
          title={translate(isOpened ? "general.close" : "general.clear")}
          onClick={() => {
            if (isOpened) return close();
            search("", 0);
            input.current?.focus();
          }}
        >
          <SvgCloseSmall />
        </SearchBox.Button>
      )}
    </SearchBox>
  );
}
