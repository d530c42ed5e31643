import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  type RefCallback,
  useCallback,
  useEffect,
  useId,
  useMemo,
  useRef,
  useState,
} from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useVirtualScroll } from "#ui/kit/foundation/useVirtualScroll.ts";
import { SvgCheckmark } from "#ui/kit/icons/icons.tsx";
import { useAnchored } from "#ui/kit/overlay/useAnchored.ts";
import { OverlayPortal, useOverlay, useZIndex } from "#ui/kit/overlay/useOverlay.tsx";
import { processKeyboardNavigation } from "./processKeyboardNavigation.ts";
import "./OptionList.css";

export interface SelectOption<T> {
  readonly value: T;
  readonly label: string;
  readonly sublabel?: ReactNode;
  readonly startIcon?: ReactNode;
  /** An older name of `startIcon`. */
  readonly icon?: ReactNode;
  readonly disabled?: boolean;
}

export interface OptionListOptions<T> {
  readonly options: readonly SelectOption<T>[];
  readonly isOpen: boolean;
  readonly setOpen: (isOpen: boolean) => void;
  /** Where the keys begin when the list opens. */
  readonly selectedIndex: number;
  readonly onChoose: (option: SelectOption<T>) => void;
  /** Whether the control is a field: then Space, Home, End and letters belong to its text. */
  readonly isField?: boolean;
}

/**
 * What a control needs that opens a list of options and keeps the focus meanwhile.
 * Put `controlProps` on it, call `onKeyDown` with its keys, and draw an `OptionList` with the rest.
 */
export function useOptionList<T>({ options, isOpen, setOpen, selectedIndex, onChoose, isField }: OptionListOptions<T>) {
  const id = useId();
  const [activeIndex, setActiveIndex] = useState(selectedIndex);
  useEffect(() => {
    if (isOpen) setActiveIndex(selectedIndex);
  }, [isOpen, selectedIndex]);
  const typed = useRef({ text: "", time: 0 });

  const findByLetter = (key: string): number => {
    const { text, time } = typed.current;
    const now = performance.now();
    const search = (now - time < typingPause ? text : "") + key.toLowerCase();
    typed.current = { text: search, time: now };
    // The same letter again goes on to the next one.
    const start = search.length > 1 ? activeIndex : activeIndex + 1;
    const order = options.map((_, i) => (start + i + options.length) % options.length);
    return order.find((i) => !options[i].disabled && options[i].label.toLowerCase().startsWith(search)) ?? -1;
  };

  const onKeyDown = (event: KeyboardEvent): void => {
    if (event.defaultPrevented || event.ctrlKey || event.metaKey) return;
    const { key } = event;
    const isOpening = key === "ArrowDown" || key === "ArrowUp" || (!isField && (key === "Enter" || key === " "));
    if (!isOpen) {
      if (isOpening) {
        event.preventDefault();
        setOpen(true);
      }
      return;
    }
    const active = options[activeIndex];
    if (key === "Enter" || (key === " " && !isField)) {
      // A form isn't sent with a text that means nothing.
      if (active || isField) event.preventDefault();
      if (!active || active.disabled) return;
      onChoose(active);
      return;
    }
    if (key === "Tab") {
      setOpen(false);
      return;
    }
    if (isField && (key === "Home" || key === "End")) return;
    const [next, isHandled] = processKeyboardNavigation(options, activeIndex, key);
    const found = isHandled ? next : !isField && key.length === 1 ? findByLetter(key) : -1;
    if (found < 0) return;
    event.preventDefault();
    setActiveIndex(found);
  };
  const controlProps = {
    role: "combobox",
    "aria-haspopup": "listbox",
    "aria-expanded": isOpen,
    "aria-controls": isOpen ? id : undefined,
    "aria-activedescendant": isOpen && options[activeIndex] ? `${id}-${activeIndex}` : undefined,
  } as const;
  return { id, activeIndex, setActiveIndex, onKeyDown, controlProps };
}

export interface OptionListProps<T> {
  readonly id: string;
  readonly anchor: HTMLElement | null;
  readonly options: readonly SelectOption<T>[];
  readonly activeIndex: number;
  readonly isSelected: (option: SelectOption<T>) => boolean;
  readonly isMultiple?: boolean;
  readonly onActivate: (index: number) => void;
  readonly onChoose: (option: SelectOption<T>) => void;
  readonly onClose: () => void;
  readonly label: string;
  /** The element whose text names the list instead. */
  readonly labelledBy?: string;
  /** Shown when there are no options. */
  readonly emptyMessage?: ReactNode;
  readonly renderOption?: (option: SelectOption<T>) => ReactNode;
  readonly classPrefix?: string;
}

/** Letters that are typed within this time look for one word, in milliseconds. */
const typingPause = 700;
/** Only the options in view are drawn of a list that is longer than this. */
const longestWholeList = 100;

/** The options below their control, at least as wide as it. */
export function OptionList<T>({
  id,
  anchor,
  options,
  activeIndex,
  isSelected,
  isMultiple,
  onActivate,
  onChoose,
  onClose,
  label,
  labelledBy,
  emptyMessage,
  renderOption,
  classPrefix,
}: OptionListProps<T>) {
  const zIndex = useZIndex("dialog-popup");
  const { refs, elements, floatingStyles } = useAnchored({ isOpen: true, anchor, placement: "bottom-start" });
  useOverlay(elements.floating, {
    zIndex,
    onPressOutside: ({ target }) => {
      if (!anchor?.contains(target as Node)) onClose();
    },
    onKeyDown: ({ key }) => {
      if (key !== "Escape") return false;
      onClose();
      return true;
    },
  });
  const latest = useLatestRef({ onActivate, onChoose });
  const actions = useMemo<OptionActions<T>>(
    () => ({
      activate: (index) => latest.current.onActivate(index),
      choose: (option) => latest.current.onChoose(option),
    }),
    [latest],
  );
  const { floating } = elements;
  useEffect(() => {
    if (activeIndex >= 0) floating?.querySelector(".dxu-option.dxu-active")?.scrollIntoView({ block: "nearest" });
  }, [floating, activeIndex]);
  const drawRow = (index: number, place?: OptionPlace) => {
    const option = options[index];
    return (
      <OptionRow
        key={getKey(option)}
        id={`${id}-${index}`}
        option={option}
        index={index}
        isActive={index === activeIndex}
        isSelected={isSelected(option)}
        actions={actions}
        renderOption={renderOption}
        classPrefix={classPrefix}
        {...place}
      />
    );
  };
  return (
    <OverlayPortal zIndex={zIndex} target={anchor}>
      <div
        ref={refs.setFloating}
        id={id}
        role="listbox"
        tabIndex={-1}
        aria-label={labelledBy ? undefined : label}
        aria-labelledby={labelledBy}
        aria-multiselectable={isMultiple || undefined}
        className={joinClasses(
          "dxu-option-list",
          classPrefix && `${classPrefix}suggestions-container ${classPrefix}suggestions-container--open`,
        )}
        style={{ ...floatingStyles, zIndex, minWidth: anchor?.offsetWidth }}
        // The focus stays in the control.
        onPointerDown={(event) => event.preventDefault()}
        onMouseDown={(event) => event.preventDefault()}
      >
        {options.length > longestWholeList ? (
          <OptionsInView
            options={options}
            activeIndex={activeIndex}
            scroller={floating}
            isSelected={isSelected}
            renderOption={renderOption}
          >
            {drawRow}
          </OptionsInView>
        ) : (
          options.map((_, index) => drawRow(index))
        )}
        {options.length === 0 && emptyMessage && (
          <div role="option" aria-selected={false} aria-disabled tabIndex={-1} className="dxu-option">
            {emptyMessage}
          </div>
        )}
      </div>
    </OverlayPortal>
  );
}

function getKey<T>({ label, value }: SelectOption<T>): string {
  return `${label}-${String(value)}`;
}

/** Where an option of a long list is drawn. */
interface OptionPlace {
  /** Pixels below the first option. */
  readonly offset: number;
  /** How many options there are, drawn or not. */
  readonly count: number;
  /** A reference for the option's element, which tells how high it is. */
  readonly measure: RefCallback<HTMLDivElement>;
}

/** The padding of the list, in pixels. */
const padding = 4;

interface OptionsInViewProps<T>
  extends Pick<OptionListProps<T>, "options" | "activeIndex" | "isSelected" | "renderOption"> {
  readonly scroller: HTMLElement | null;
  readonly children: (index: number, place: OptionPlace) => ReactNode;
}

/** Draws the options of a long list that are in view, and the active one. Scrolling draws only this again. */
function OptionsInView<T>({
  options,
  activeIndex,
  scroller,
  isSelected,
  renderOption,
  children,
}: OptionsInViewProps<T>) {
  const count = options.length;
  const { virtualizer } = useVirtualScroll<HTMLElement, HTMLDivElement>({
    count,
    getScrollElement: () => scroller,
    // With one line of text.
    estimateSize: useCallback(() => 34, []),
    getItemKey: useCallback((index: number) => getKey(options[index]), [options]),
    // As high as a list can be: the first options are there at once.
    initialRect: { width: 0, height: 400 },
    keptIndex: activeIndex,
    // The list's padding.
    scrollMargin: padding,
    scrollPaddingStart: padding,
    scrollPaddingEnd: padding,
  });
  const measure = useMemo(() => (element: HTMLDivElement | null) => virtualizer.measureElement(element), [virtualizer]);
  // The options around the active one may be higher than was thought before they were drawn.
  useEffect(() => {
    if (scroller && activeIndex >= 0) virtualizer.scrollToIndex(activeIndex);
  }, [scroller, activeIndex, virtualizer]);
  // The list is as wide as its longest options need, wherever it is scrolled to.
  const longest = useMemo(
    () => options.toSorted((first, second) => second.label.length - first.label.length).slice(0, 10),
    [options],
  );
  return (
    <div role="presentation" className="dxu-option-rows" style={{ height: virtualizer.getTotalSize() }}>
      <div aria-hidden className="dxu-option-widths">
        {longest.map((option) => (
          <div key={getKey(option)} className="dxu-option">
            <OptionContent option={option} isSelected={isSelected(option)} renderOption={renderOption} />
          </div>
        ))}
      </div>
      {virtualizer
        .getVirtualItems()
        .map(({ index, start }) => children(index, { offset: start - padding, count, measure }))}
    </div>
  );
}

/** What options call. One object for all of them, which never changes. */
interface OptionActions<T> {
  readonly activate: (index: number) => void;
  readonly choose: (option: SelectOption<T>) => void;
}

interface OptionRowProps<T> extends Pick<OptionListProps<T>, "renderOption" | "classPrefix">, Partial<OptionPlace> {
  readonly id: string;
  readonly option: SelectOption<T>;
  readonly index: number;
  readonly isActive: boolean;
  readonly isSelected: boolean;
  readonly actions: OptionActions<T>;
}

function OptionRowInner<T>(props: OptionRowProps<T>) {
  const { id, option, index, isActive, isSelected, actions, renderOption, classPrefix, offset, count, measure } = props;
  return (
    // biome-ignore lint/a11y/useFocusableInteractive lint/a11y/useKeyWithClickEvents: the control has the focus and handles the keys
    <div
      ref={measure}
      id={id}
      role="option"
      aria-selected={isSelected}
      aria-setsize={count}
      aria-posinset={count && index + 1}
      data-dxu-index={index}
      style={offset === undefined ? undefined : { top: offset }}
      aria-disabled={option.disabled || undefined}
      className={joinClasses(
        "dxu-option",
        isActive && "dxu-active",
        classPrefix && `${classPrefix}suggestion`,
        classPrefix && isActive && `${classPrefix}suggestion--highlighted`,
      )}
      onPointerMove={() => !isActive && !option.disabled && actions.activate(index)}
      onClick={() => !option.disabled && actions.choose(option)}
    >
      <OptionContent option={option} isSelected={isSelected} renderOption={renderOption} />
    </div>
  );
}

interface OptionContentProps<T> extends Pick<OptionListProps<T>, "renderOption"> {
  readonly option: SelectOption<T>;
  readonly isSelected: boolean;
}

function OptionContent<T>({ option, isSelected, renderOption }: OptionContentProps<T>): ReactNode {
  return (
    renderOption?.(option) ?? (
      <>
        {option.startIcon ?? option.icon}
        <span className="dxu-content">
          {option.label}
          {option.sublabel && <span className="dxu-menu-description">{option.sublabel}</span>}
        </span>
        {isSelected && <SvgCheckmark />}
      </>
    )
  );
}

/** Drawn again only when something of the option itself has changed: lists may have thousands. */
const OptionRow = memo(OptionRowInner) as typeof OptionRowInner;
