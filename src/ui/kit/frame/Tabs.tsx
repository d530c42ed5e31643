/*
 * Provides tabs and the panels they open, joined by a shared state and by ids made from the same
 * value. A tab becomes active by a click or, in the automatic mode, by keyboard focus; the panel
 * with the same value then draws its children. For types other than "default" the active tab also
 * measures itself and reports its place and size, which the wrapper writes as custom properties
 * for a moving stripe. The first enabled tab chooses itself when none is selected and no owner
 * controls the value.
 */
import {
  type ComponentPropsWithRef,
  type CSSProperties,
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { useContainerWidth } from "#ui/kit/foundation/elementHooks.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
import { useEventHandlers } from "#ui/kit/foundation/useEventHandlers.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { useOwnWindow } from "#ui/kit/theme/useOwnWindow.ts";
import "./Tabs.css";

export type TabsType = "default" | "borderless" | "pill";

interface TabsState {
  readonly orientation: "horizontal" | "vertical";
  readonly type: TabsType;
  readonly activeValue: string | undefined;
  /** Whether the owner of the tabs decides which one is open. */
  readonly isControlled: boolean;
  readonly setActiveValue: (value: string) => void;
  readonly setStripe: (style: CSSProperties) => void;
  /**
   * Keeps the ids of two sets of tabs on one page apart when they use the same values.
   */
  readonly idPrefix: string;
  readonly focusActivationMode: "auto" | "manual";
  /**
   * Turns true with the first `TabDescription` and stays so while the wrapper is mounted.
   */
  readonly hasSublabel: boolean;
  readonly setHasSublabel: (hasSublabel: boolean) => void;
  readonly color: "blue" | "green";
}
const TabsContext = createContext<TabsState | undefined>(undefined);
TabsContext.displayName = "Tabs.Wrapper";
/**
 * The width isn't drawn anywhere; a change of it makes the active tab measure the stripe again.
 */
const TabListContext = createContext<{ readonly width: number } | undefined>(undefined);

const useTabs = (): TabsState => useSafeContext(TabsContext);

export interface TabsWrapperProps extends Omit<ComponentPropsWithRef<"div">, "defaultValue"> {
  readonly orientation?: "horizontal" | "vertical";
  readonly type?: TabsType;
  /** Whether a tab opens as soon as it has the focus, or only when it is pressed. */
  readonly focusActivationMode?: "auto" | "manual";
  readonly color?: "blue" | "green";
  readonly defaultValue?: string;
  readonly value?: string;
  readonly onValueChange?: (value: string) => void;
}

/** Several panels of which one is shown, and the tabs that choose it. */
export function TabsWrapper({
  orientation = "horizontal",
  type = "default",
  focusActivationMode = "auto",
  color = "blue",
  defaultValue,
  value,
  onValueChange,
  className,
  style,
  ...attributes
}: TabsWrapperProps) {
  // The owner is told only of real values, never of `undefined`.
  const [activeValue, setActive] = useControlledState(
    defaultValue,
    value,
    (next) => next !== undefined && onValueChange?.(next),
  );
  // Kept out of the context value, so that a move of the stripe doesn't redraw each tab through
  // the context.
  const [stripe, setStripe] = useState<CSSProperties>({});
  const [hasSublabel, setHasSublabel] = useState(false);
  const idPrefix = useId();
  const isControlled = value !== undefined;
  // `setStripe` and `setHasSublabel` are missing from the dependencies because React keeps state
  // setters the same for the life of a component.
  const state = useMemo(
    () => ({
      orientation,
      type,
      activeValue,
      isControlled,
      setActiveValue: setActive,
      setStripe,
      idPrefix,
      focusActivationMode,
      hasSublabel,
      setHasSublabel,
      color,
    }),
    [orientation, type, activeValue, isControlled, setActive, idPrefix, focusActivationMode, hasSublabel, color],
  );
  return (
    <TabsContext value={state}>
      <div
        {...attributes}
        className={joinClasses("dxu-tabs-wrapper", className)}
        data-dxu-orientation={orientation}
        style={{ ...stripe, ...style }}
      />
    </TabsContext>
  );
}

export function TabList({ className, ref, onKeyDown, children, ...attributes }: ComponentPropsWithRef<"div">) {
  const { orientation, type, hasSublabel, color } = useTabs();
  const element = useRef<HTMLDivElement>(null);
  const [observe, width] = useContainerWidth<HTMLDivElement>(type !== "default");
  // Tabs are found by their role, so a tab that lost it would drop out of the movement by
  // keyboard.
  const moveFocus = useRovingFocus(element, { orientation, selector: '[role="tab"]' });
  const context = useMemo(() => ({ width }), [width]);
  return (
    <TabListContext value={context}>
      <div
        {...attributes}
        ref={useRefs(element, observe, ref)}
        role="tablist"
        aria-orientation={orientation}
        className={joinClasses(
          "dxu-tabs",
          `dxu-${type}`,
          type !== "default" && "dxu-animated",
          hasSublabel && "dxu-large",
          className,
        )}
        data-dxu-orientation={orientation}
        data-dxu-color={color}
        onKeyDown={useEventHandlers(onKeyDown, moveFocus)}
      >
        {children}
      </div>
    </TabListContext>
  );
}

export interface TabProps extends ComponentPropsWithRef<"button"> {
  readonly value: string;
  readonly label?: ReactNode;
}

export function Tab({ value, label, className, ref, children, ...attributes }: TabProps) {
  const tabs = useTabs();
  const { activeValue, isControlled, setActiveValue, setStripe, type, orientation, idPrefix } = tabs;
  const view = useOwnWindow();
  const listWidth = useContext(TabListContext)?.width;
  const element = useRef<HTMLButtonElement>(null);
  const isActive = activeValue === value;
  // Without any choice the first tab is open, and also when the chosen one is gone.
  useEffect(() => {
    // Takes the parent for the list, here and for the stripe below, so tabs have to be direct
    // children of the tab list.
    const list = element.current?.parentElement;
    // This effect has no dependencies and runs after each render of a tab. A selected tab in the
    // list, or an owner, ends it here.
    if (isControlled || !list || list.querySelector('[aria-selected="true"]')) return;
    // Each tab asks the same question, but only one can be the answer: with "a" disabled and "b"
    // and "c" enabled, only "b" chooses itself.
    if (list.querySelector('[role="tab"]:enabled') === element.current) setActiveValue(value);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the stripe moves when the width of the list changes
  useLayoutEffect(() => {
    const { current } = element;
    // Only the active tab may write the stripe, as there is a single one for the whole list.
    if (!isActive || type === "default" || !current) return;
    const measure = () => {
      const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = current;
      // Offsets count from the positioned ancestor, not from the window, so scrolling the page
      // doesn't change them. A horizontal tab at 80 with a width of 60 gives "80px" and "60px".
      const [place, size] = orientation === "horizontal" ? [offsetLeft, offsetWidth] : [offsetTop, offsetHeight];
      setStripe({ "--dxu-stripe-position": `${place}px`, "--dxu-stripe-size": `${size}px` } as CSSProperties);
    };
    // Measured once within the layout effect, so the stripe is in place before the browser paints
    // the new choice.
    measure();
    // Each tab moves those behind it when its text changes, or when the font has come.
    const observer = new view.ResizeObserver(measure);
    // Watching the active tab alone isn't enough: when one before it grows, it moves without a
    // change of its own size.
    for (const tab of current.parentElement?.children ?? []) observer.observe(tab);
    // Otherwise the tab that was active before would go on writing its place over that of the new
    // one.
    return () => observer.disconnect();
  }, [isActive, type, orientation, setStripe, listWidth, view]);
  // The role, the id and the ARIA states stand behind the spread, so a caller can't break the link
  // between tab and panel. `aria-controls` is set only on the active tab, since a user may draw
  // just the open panel, as the settings page does, and the other ids would then lead nowhere.
  return (
    <button
      type="button"
      {...attributes}
      ref={useRefs(element, ref)}
      role="tab"
      id={getId(idPrefix, "tab", value)}
      aria-selected={isActive}
      aria-controls={isActive ? getId(idPrefix, "panel", value) : undefined}
      className={joinClasses("dxu-tab", className)}
      onClick={(event) => {
        // The caller's handler comes first and can keep the tab from opening with
        // `preventDefault`.
        attributes.onClick?.(event);
        if (!event.defaultPrevented) setActiveValue(value);
      }}
      onFocus={(event) => {
        // In the manual mode the focus only moves; Enter or Space then opens the tab, because a
        // button turns them into a click.
        attributes.onFocus?.(event);
        // A press opens the tab by its click.
        if (tabs.focusActivationMode === "auto" && event.currentTarget.matches(":focus-visible")) setActiveValue(value);
      }}
    >
      {label ? <TabLabel>{label}</TabLabel> : children}
    </button>
  );
}

/**
 * ARIA attributes read a space as the end of an id, so "my tab" with the prefix "x" becomes
 * "x-tab-my-tab". Values in one set must therefore differ in more than a space against a hyphen.
 */
function getId(prefix: string, part: string, value: string): string {
  return `${prefix}-${part}-${value.replaceAll(" ", "-")}`;
}

/**
 * Always hidden from assistive technology, so the name of the tab has to come from its label.
 */
export function TabIcon({ className, ...attributes }: ComponentPropsWithRef<"span">) {
  return <span {...attributes} className={joinClasses("dxu-icon dxu-tab-icon", className)} aria-hidden />;
}

export function TabLabel({ className, ...attributes }: ComponentPropsWithRef<"span">) {
  return <span {...attributes} className={joinClasses("dxu-tab-label", className)} />;
}

/** A second line below the label of a tab. All tabs of the list are then taller. */
export function TabDescription({ className, ...attributes }: ComponentPropsWithRef<"span">) {
  const { hasSublabel, setHasSublabel } = useTabs();
  useLayoutEffect(() => {
    // The first description to be drawn sets this for the whole list, and the check spares the
    // others the call. Being a layout effect, it changes the height before the browser paints.
    if (!hasSublabel) setHasSublabel(true);
  }, [hasSublabel, setHasSublabel]);
  return <span {...attributes} className={joinClasses("dxu-tab-description", className)} />;
}

/** Buttons at the end of the tabs. */
export function TabsActions({ className, ...attributes }: ComponentPropsWithRef<"div">) {
  return <div {...attributes} className={joinClasses("dxu-tabs-actions", className)} />;
}

export interface TabsPanelProps extends ComponentPropsWithRef<"div"> {
  readonly value: string;
}

export function TabsPanel({ value, className, children, ...attributes }: TabsPanelProps) {
  const { activeValue, idPrefix } = useTabs();
  const isActive = activeValue === value;
  // The element of an inactive panel stays, hidden, but its children are unmounted and lose their
  // state.
  return (
    <div
      {...attributes}
      role="tabpanel"
      id={getId(idPrefix, "panel", value)}
      aria-labelledby={getId(idPrefix, "tab", value)}
      className={joinClasses("dxu-tabs-content", className)}
      hidden={!isActive}
    >
      {isActive && children}
    </div>
  );
}

/**
 * The same components under short names, for use as `Tabs.Wrapper` or `Tabs.Panel`.
 */
export const Tabs = {
  Wrapper: TabsWrapper,
  TabList,
  Tab,
  TabIcon,
  TabLabel,
  TabDescription,
  Actions: TabsActions,
  Panel: TabsPanel,
};
