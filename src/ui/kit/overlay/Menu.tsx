import {
  type ComponentPropsWithRef,
  createContext,
  type KeyboardEvent,
  type ReactNode,
  useContext,
  useEffect,
  useId,
  useMemo,
  useRef,
  useState,
} from "react";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { SvgCheckmark } from "#ui/kit/icons/icons.tsx";
import { DropdownMenuItemShortcuts } from "./DropdownMenuItemShortcuts.tsx";
import { TildeFinder } from "./TildeFinder.tsx";
import "./Menu.css";

interface MenuState {
  /** The item that the next key goes to. */
  readonly selected: string | undefined;
  readonly select: (id: string) => void;
  /** Called when an item was chosen, here or in a menu below. */
  readonly onChosen: () => void;
}
export const MenuContext = createContext<MenuState | undefined>(undefined);
/** The name of what has opened a menu, for one without a name of its own. */
export const MenuNameContext = createContext<string | undefined>(undefined);

export interface MenuProps extends Omit<ComponentPropsWithRef<"div">, "onSelect"> {
  /** The item that has the focus at first, counted without those that can't be chosen. Without it the menu itself has. */
  readonly selectedIndex?: number;
  /** Whether the key of an item chooses it at once, and not only selects it. */
  readonly hotkeySelect?: boolean;
  readonly onChosen?: () => void;
}

/** A list of commands. Arrows move in it, Home and End jump, letters find. */
export function Menu({
  selectedIndex = -1,
  hotkeySelect = true,
  onChosen,
  className,
  ref,
  onKeyDown,
  children,
  ...attributes
}: MenuProps) {
  const menu = useRef<HTMLDivElement>(null);
  const [selected, select] = useState<string>();
  const outer = useContext(MenuContext);
  const openerName = useContext(MenuNameContext);
  const latestOnChosen = useRef(onChosen);
  latestOnChosen.current = onChosen;
  const outerOnChosen = outer?.onChosen;
  const context = useMemo<MenuState>(
    () => ({
      selected,
      select,
      onChosen: () => {
        latestOnChosen.current?.();
        outerOnChosen?.();
      },
    }),
    [selected, outerOnChosen],
  );

  useEffect(() => {
    const element = menu.current;
    if (!element) return;
    select(undefined);
    // Wait until the box is placed: a focused element is scrolled to.
    const view = getWindow(element);
    const frame = view.requestAnimationFrame(() =>
      (getMenuItems(element)[selectedIndex] ?? element).focus({ preventScroll: true }),
    );
    return () => view.cancelAnimationFrame(frame);
  }, [selectedIndex]);

  const hearKey = (event: KeyboardEvent<HTMLDivElement>) => {
    onKeyDown?.(event);
    const { currentTarget, target, key } = event;
    // Keys of a menu that an item has opened come by here too.
    if (event.defaultPrevented || !currentTarget.contains(target as Node)) return;
    // Such keys are shortcuts, which no item has.
    if (event.ctrlKey || event.altKey || event.metaKey) return;
    const items = getMenuItems(currentTarget);
    const current = items.indexOf(target as HTMLElement);
    const found = findByKey(items, current, key);
    if (found) {
      event.preventDefault();
      event.stopPropagation();
      found.item.focus();
      if (found.isHotKey && hotkeySelect) found.item.click();
    } else if (key === "Tab") event.preventDefault();
  };
  return (
    <MenuContext value={context}>
      <div
        role="menu"
        tabIndex={-1}
        {...attributes}
        aria-label={attributes["aria-label"] ?? openerName}
        ref={useRefs(menu, ref)}
        className={joinClasses("dxu-menu", className)}
        onKeyDown={hearKey}
      >
        {children}
      </div>
    </MenuContext>
  );
}

/** Returns the items of a menu that can be chosen, without those of menus inside it. */
function getMenuItems(menu: HTMLElement): HTMLElement[] {
  return Array.from(menu.querySelectorAll<HTMLElement>('[role^="menuitem"]:not([aria-disabled="true"])')).filter(
    (item) => item.closest('[role="menu"]') === menu,
  );
}

interface FoundItem {
  readonly item: HTMLElement;
  readonly isHotKey?: boolean;
}

function findByKey(items: readonly HTMLElement[], current: number, key: string): FoundItem | undefined {
  const last = items.length - 1;
  const targets: Readonly<Record<string, number>> = {
    ArrowDown: current === last ? 0 : current + 1,
    ArrowUp: current <= 0 ? last : current - 1,
    Home: 0,
    End: last,
  };
  const target = targets[key];
  if (target !== undefined) return items[target] && { item: items[target] };
  if (key.length !== 1 || key === " ") return undefined;
  const letter = key.toUpperCase();
  const hot = items.find((item) => item.dataset.hotkey === letter);
  if (hot) return { item: hot, isHotKey: true };
  const next = [...items.slice(current + 1), ...items.slice(0, current + 1)];
  const item = next.find(({ textContent }) => textContent.trim().toUpperCase().startsWith(letter));
  return item && { item };
}

export interface PlainMenuItemProps extends Omit<ComponentPropsWithRef<"div">, "onClick" | "onSelect"> {
  readonly startIcon?: ReactNode;
  readonly endIcon?: ReactNode;
  /** Draws something in the corner, such as a `Badge`. */
  readonly badge?: ReactNode;
  readonly sublabel?: ReactNode;
  /** As in "Ctrl + K". */
  readonly shortcuts?: string;
  readonly disabled?: boolean;
  /** Makes the item a switch, or with `role` "menuitemradio" a choice. */
  readonly isSelected?: boolean;
  /** Called by pointer and keys. */
  readonly onClick?: () => void;
  readonly onHotKeyParsed?: (character: string) => void;
}

/** One command of a menu. A tilde in its text marks the key that chooses it. */
export function PlainMenuItem({
  startIcon,
  endIcon,
  badge,
  sublabel,
  shortcuts,
  disabled,
  isSelected,
  onClick,
  onHotKeyParsed,
  role,
  className,
  children,
  ...attributes
}: PlainMenuItemProps) {
  const id = useId();
  const menu = useContext(MenuContext);
  const isCurrent = menu?.selected === id;
  const { character, node } = TildeFinder.findAfterTilde(children);
  const hotKey = disabled ? undefined : character;
  const latestOnHotKeyParsed = useRef(onHotKeyParsed);
  latestOnHotKeyParsed.current = onHotKeyParsed;
  useEffect(() => {
    if (hotKey !== undefined) latestOnHotKeyParsed.current?.(hotKey);
  }, [hotKey]);

  const choose = () => {
    if (disabled) return;
    onClick?.();
    if (!attributes["aria-haspopup"]) menu?.onChosen();
  };
  const isSwitch = isSelected !== undefined;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useAriaPropsSupportedByRole: it always has a role
    <div
      role={role ?? (isSwitch ? "menuitemcheckbox" : "menuitem")}
      tabIndex={-1}
      aria-disabled={disabled || undefined}
      aria-checked={isSwitch ? isSelected : undefined}
      data-hotkey={hotKey}
      {...attributes}
      className={joinClasses(
        "dxu-menu-item core-context-menu-item",
        isCurrent && "core-context-menu-is-selected",
        disabled && "core-context-menu-disabled",
        className,
      )}
      onFocus={() => menu?.select(id)}
      onPointerMove={(event) => {
        attributes.onPointerMove?.(event);
        if (!disabled && event.pointerType !== "touch") event.currentTarget.focus({ preventScroll: true });
      }}
      onClick={choose}
      onKeyDown={(event) => {
        attributes.onKeyDown?.(event);
        if (event.defaultPrevented || (event.key !== "Enter" && event.key !== " ")) return;
        event.preventDefault();
        choose();
      }}
    >
      {badge && <span className="core-context-menu-badge">{badge}</span>}
      <span className="core-context-menu-icon">{isSwitch ? isSelected && <SvgCheckmark /> : startIcon}</span>
      <span className="core-context-menu-content dxu-content">
        <span className="dxu-menu-label">{node}</span>
        {sublabel && <span className="dxu-menu-description">{sublabel}</span>}
      </span>
      {shortcuts && <DropdownMenuItemShortcuts shortcuts={shortcuts} />}
      {endIcon && <span className="core-context-menu-icon core-context-menu-icon-right">{endIcon}</span>}
    </div>
  );
}

export function MenuDivider() {
  return <hr className="dxu-menu-divider core-context-menu-divider" />;
}
