/*
 * Draws menus at a point, beside an item of another menu, or inside a popup. A menu at a point
 * exists only while it is open: its box is measured in layout effects, turned to the side with
 * room, then pushed inside the window by margins. The direction that results is handed down by
 * context, so a nested menu continues to the same side unless told otherwise. A nested menu is
 * another menu at a point, whose point is worked out from the rectangle of its item. Timers decide
 * when pointing opens it and when moving the focus elsewhere closes it.
 */
import {
  type CSSProperties,
  createContext,
  type ReactNode,
  type Ref,
  type RefObject,
  useContext,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { type Conditional, getConditionalValue } from "#ui/kit/foundation/Conditional.ts";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { SvgChevronRightSmall } from "#ui/kit/icons/icons.tsx";
import { autoFlip, ContextMenuDirection, getCSSClassNameFromDirection } from "./ContextMenuDirection.ts";
import { Menu, PlainMenuItem, type PlainMenuItemProps } from "./Menu.tsx";
import { Popup, type PopupProps, useFocusInside } from "./Popup.tsx";
import { RelativePosition } from "./RelativePosition.ts";
import { OverlayPortal, useOverlay, useZIndex } from "./useOverlay.tsx";
import "./ContextMenu.css";

export interface ContextMenuHandle {
  focus(): void;
  /** Returns where the box stands in its window. */
  getRect(): DOMRect;
  getWindow(): Window;
}

/**
 * Everything is optional: without `opened` nothing is drawn, while `autoflip` and `edgeLimit` are
 * on unless set to `false`.
 */
export interface ContextMenuProps {
  readonly opened?: boolean;
  readonly direction?: ContextMenuDirection;
  /** Opens to the other side where it would leave the window. */
  readonly autoflip?: boolean;
  /** Keeps the box inside the window where turning it doesn't help. */
  readonly edgeLimit?: boolean;
  readonly selectedIndex?: number;
  readonly hotkeySelect?: boolean;
  /** Pixels between the anchor point and the box. */
  readonly offset?: number;
  /** Called when an item was chosen. */
  readonly onSelect?: () => void;
  /** Called when the menu asks to be closed without a choice. */
  readonly onEsc?: () => void;
  readonly label?: string;
  readonly className?: string;
  /** Says where the anchor point is. */
  readonly style?: CSSProperties;
  readonly ref?: Ref<ContextMenuHandle>;
  readonly children?: ReactNode;
}

/**
 * The default serves a submenu with no menu around it that provides a direction.
 */
const DirectionContext = createContext<ContextMenuDirection>(ContextMenuDirection.BottomRight);

/** A menu at a point. */
export function ContextMenu({ opened, ...props }: ContextMenuProps) {
  // Closing unmounts the inner component, so each opening starts with the requested direction and
  // a fresh measurement.
  return opened && <OpenContextMenu {...props} />;
}
ContextMenu.autoFlip = autoFlip;
ContextMenu.getCSSClassNameFromDirection = getCSSClassNameFromDirection;

function OpenContextMenu({
  direction = ContextMenuDirection.BottomRight,
  autoflip = true,
  edgeLimit = true,
  selectedIndex,
  hotkeySelect,
  offset = 0,
  onSelect,
  onEsc,
  label,
  className,
  style,
  ref,
  children,
}: Omit<ContextMenuProps, "opened">) {
  // Kept in state, not in a ref, so that the effects below run again once the element exists.
  const [box, setBox] = useState<HTMLDivElement | null>(null);
  const [shownDirection, setDirection] = useState(direction);
  // The window size and direction of the last check. The zeros differ from the size of a visible
  // window, so the first check does measure.
  const checked = useRef({ direction, width: 0, height: 0 });
  const zIndex = useZIndex("context-menu-z");
  useFocusInside(box);

  // A layout effect, so that the menu is turned before the browser paints it on the wrong side.
  useLayoutEffect(() => {
    const view = box?.ownerDocument.defaultView;
    if (!box || !view) return;
    const check = () => {
      const { innerWidth: width, innerHeight: height } = view;
      const last = checked.current;
      // The flip starts from the side shown at present, so repeating it for the same window could
      // turn the menu back again.
      if (last.width === width && last.height === height && last.direction === direction) return;
      checked.current = { direction, width, height };
      // The rectangle belongs to the current direction, hence the updater form. With "bottom
      // right", a box from 900 to 1100 in a window 1000 wide has room on the other side, from 700
      // on, and becomes "bottom left" if its height fits.
      if (autoflip) setDirection((current) => autoFlip(current, box.getBoundingClientRect(), width, height));
    };
    // Opening fires no resize event, so the first check is made by hand.
    check();
    view.addEventListener("resize", check);
    return () => view.removeEventListener("resize", check);
  }, [box, autoflip, direction]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the box stands elsewhere in each direction
  useLayoutEffect(() => {
    const view = box?.ownerDocument.defaultView;
    if (!box || !view || !edgeLimit) return;
    const keepInside = () => {
      // Takes back the earlier shift before measuring; otherwise the box would be judged by where
      // it was pushed, and the new margin would be wrong.
      box.style.margin = "0";
      const { left, top, right, bottom } = box.getBoundingClientRect();
      // Shifts back by what sticks out at the far edge, but never past the near one. With a limit
      // of 800, a box from 700 to 900 gets -100, and one from -30 to 170 gets 30. One from 100 to
      // 1000 is too large and gets -100, not -200: its start stays visible and its end is cut off.
      const moveInside = (low: number, high: number, limit: number) => Math.max(Math.min(limit - high, 0), -low);
      box.style.margin = `${moveInside(top, bottom, view.innerHeight)}px 0 0 ${moveInside(left, right, view.innerWidth)}px`;
    };
    keepInside();
    view.addEventListener("resize", keepInside);
    return () => view.removeEventListener("resize", keepInside);
  }, [box, edgeLimit, shownDirection]);

  // Only Escape is reported as handled, even when there is no `onEsc`. A press outside and Escape
  // end in the same callback, so the owner can't tell them apart.
  useOverlay(box, {
    zIndex,
    onPressOutside: () => onEsc?.(),
    onKeyDown: ({ key }) => {
      if (key !== "Escape") return false;
      onEsc?.();
      return true;
    },
  });
  // Until the box is mounted, `focus` does nothing and `getRect` returns a rectangle of zeros.
  useImperativeHandle(
    ref,
    () => ({
      focus: () => box?.focus(),
      getRect: () => box?.getBoundingClientRect() ?? new DOMRect(),
      getWindow: () => getWindow(box),
    }),
    [box],
  );
  // Provides the direction after flipping, so submenus open away from the edge that turned this
  // menu. The caller's `style` is spread last and may replace the z-index and the offset. The
  // browser's own menu is suppressed on a right click inside.
  return (
    <DirectionContext value={shownDirection}>
      <div
        className={joinClasses("core-context-menu", className)}
        style={{ "--_core-context-menu-offset": `${offset}px`, zIndex, ...style } as CSSProperties}
      >
        <Menu
          ref={setBox}
          aria-label={label}
          className={joinClasses(
            "core-context-menu-container core-context-menu-opened",
            getCSSClassNameFromDirection(shownDirection),
          )}
          selectedIndex={selectedIndex}
          hotkeySelect={hotkeySelect}
          onChosen={onSelect}
          onContextMenu={(event) => event.preventDefault()}
        >
          {children}
        </Menu>
      </div>
    </DirectionContext>
  );
}

export interface GlobalContextMenuProps extends ContextMenuProps {
  /** Pixels from the left and the top of the window. */
  readonly x: number;
  readonly y: number;
}

/** A menu anywhere in the window, as at the pointer after a right click. */
export function GlobalContextMenu({ x, y, style, ...props }: GlobalContextMenuProps) {
  const zIndex = useZIndex("context-menu-z");
  // With `position: fixed` the coordinates count from the viewport, as those of a pointer event
  // do, so scrolling the page doesn't shift them. A `left` or `top` in `style` wins over `x` and
  // `y`.
  return (
    props.opened && (
      <OverlayPortal zIndex={zIndex}>
        <ContextMenu {...props} style={{ position: "fixed", left: x, top: y, ...style }} />
      </OverlayPortal>
    )
  );
}

/**
 * `disabled` and `hidden` are replaced by conditional forms, which are resolved whenever the item
 * renders.
 */
export interface ContextMenuItemProps
  extends Omit<PlainMenuItemProps, "disabled" | "hidden" | "startIcon" | "endIcon"> {
  readonly icon?: ReactNode;
  readonly iconRight?: ReactNode;
  readonly disabled?: Conditional<boolean>;
  readonly hidden?: Conditional<boolean>;
  /** Called when the item is chosen. */
  readonly onSelect?: () => void;
}

export function ContextMenuItem({
  icon,
  iconRight,
  disabled = false,
  hidden = false,
  onSelect,
  onClick,
  ...props
}: ContextMenuItemProps) {
  // A hidden item leaves no element behind, whereas a disabled one is still drawn.
  if (getConditionalValue(hidden)) return null;
  // Runs `onClick` before `onSelect`, both without an event. If the first throws, the second isn't
  // called.
  const choose = () => {
    onClick?.();
    onSelect?.();
  };
  return (
    <PlainMenuItem
      {...props}
      startIcon={icon}
      endIcon={iconRight}
      disabled={getConditionalValue(disabled)}
      onClick={choose}
    />
  );
}

/**
 * `iconRight` is left out because the arrow takes its place.
 */
export interface ContextSubMenuProps extends Omit<ContextMenuItemProps, "iconRight"> {
  readonly label: ReactNode;
  /** The direction of the menu around it when absent. */
  readonly direction?: ContextMenuDirection;
  readonly autoflip?: boolean;
}

/** How long the pointer rests on an item before its menu opens. */
const openDelay = 150;

/** An item that opens a menu beside it. */
export function ContextSubMenu({ label, direction, autoflip = true, children, ...props }: ContextSubMenuProps) {
  const outerDirection = useContext(DirectionContext);
  const item = useRef<HTMLDivElement>(null);
  // A ref, because the handlers of later renders must find the same timer and changing it needn't
  // draw anything.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [isOpen, setOpen] = useState(false);
  // Drops a pending opening when the item is unmounted.
  useLayoutEffect(() => () => clearTimeout(timer.current), []);

  // The pending timer has to go too: if the pointer entered at 0 ms and the menu was closed at 100
  // ms, it would open again at 150 ms.
  const close = () => {
    clearTimeout(timer.current);
    setOpen(false);
  };
  // The handlers after the spread replace the caller's own of the same name, but an `onSelect`
  // still runs after a click has opened the menu. The submenu is a sibling of the item, so its
  // React events don't pass through the item's handlers.
  return (
    <>
      <ContextMenuItem
        {...props}
        ref={item}
        className={joinClasses("core-context-submenu", props.className)}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        iconRight={<SvgChevronRightSmall className="core-context-submenu-arrow" />}
        onClick={() => setOpen(true)}
        onPointerEnter={() => {
          // Leaving the item within the delay cancels this, so a pointer that merely crosses it
          // opens nothing.
          timer.current = setTimeout(() => setOpen(true), openDelay);
        }}
        onPointerLeave={() => clearTimeout(timer.current)}
        onKeyDown={(event) => {
          if (event.key !== "ArrowRight") return;
          event.preventDefault();
          setOpen(true);
        }}
      >
        {label}
      </ContextMenuItem>
      {isOpen && (
        <SubMenu item={item} direction={direction ?? outerDirection} autoflip={autoflip} onClose={close}>
          {children}
        </SubMenu>
      )}
    </>
  );
}

interface SubMenuProps {
  readonly item: RefObject<HTMLDivElement | null>;
  readonly direction: ContextMenuDirection;
  readonly autoflip: boolean;
  readonly onClose: () => void;
  readonly children: ReactNode;
}

/**
 * Chooses the side and the anchor point from the item's rectangle, then leaves the drawing to
 * `ContextMenu`. It is mounted only while open, when the item's element already exists.
 */
function SubMenu({ item, direction, autoflip, onClose, children }: SubMenuProps) {
  const zIndex = useZIndex("context-menu-z");
  const box = useRef<HTMLDivElement>(null);
  // Directions that name no side, such as "top" or "center", count as right.
  const side = direction.includes("left") ? "left" : "right";
  // Measured once per opening; later renders keep the same anchor even if the item has moved.
  const place = useMemo(() => item.current?.getBoundingClientRect(), [item]);
  const view = item.current?.ownerDocument.defaultView;
  // The box flips about the item, not about one of its sides.
  const hasRoom = !autoflip || !place || !view || side === "left" || place.right + place.width <= view.innerWidth;
  // The item's width stands in for that of the submenu, which isn't drawn yet. An item from 700 to
  // 900 in a window 1000 wide would need 1100, so the menu is anchored at 700 and extends to the
  // left.
  const isLeft = side === "left" || !hasRoom;
  // From the upper edge of the item down, or from its lower edge up, with the first text beside that of the item.
  const isUpward = direction.includes("top");
  // For an item from 100 to 124, a menu going down starts at 96 and one going up ends at 128.
  const top = place && (isUpward ? place.bottom + 4 : place.top - 4);
  const { TopLeft, TopRight, BottomLeft, BottomRight } = ContextMenuDirection;

  // The menu closes when another item of the menu around it is pointed at.
  useLayoutEffect(() => {
    const element = item.current;
    const menu = element?.closest<HTMLElement>('[role="menu"]');
    if (!menu) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Any focus in the outer menu cancels the pending close, and focus on the item itself starts
    // no new one. Elsewhere the menu gets 300 ms, and then stays if the focus has arrived inside
    // it.
    const onFocus = ({ target }: FocusEvent) => {
      clearTimeout(timer);
      // On its way into the menu the pointer may cross a neighbour.
      if (target !== element)
        timer = setTimeout(() => box.current?.contains(menu.ownerDocument.activeElement) || onClose(), 2 * openDelay);
    };
    menu.addEventListener("focusin", onFocus);
    return () => {
      clearTimeout(timer);
      menu.removeEventListener("focusin", onFocus);
    };
  }, [item, onClose]);

  // The anchor is the item's left edge for a menu going left and its right edge otherwise, so the
  // box lies beside the item. The rectangle is relative to the viewport, which is why the position
  // is fixed.
  return (
    <OverlayPortal zIndex={zIndex}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: hears a key on its way up from the menu inside */}
      <div
        ref={box}
        role="presentation"
        onKeyDown={(event) => {
          // A key that something inside has already used is left alone.
          if (event.key !== "ArrowLeft" || event.defaultPrevented) return;
          event.preventDefault();
          // React passes events up the component tree, so the submenu around this one could hear
          // the same key. One press closes one level.
          event.stopPropagation();
          onClose();
        }}
      >
        <ContextMenu
          opened
          selectedIndex={0}
          direction={isUpward ? (isLeft ? TopLeft : TopRight) : isLeft ? BottomLeft : BottomRight}
          autoflip={autoflip}
          onEsc={onClose}
          label={item.current?.textContent ?? undefined}
          className="core-context-submenu-popup"
          style={{ position: "fixed", left: isLeft ? place?.left : place?.right, top }}
        >
          {children}
        </ContextMenu>
      </div>
    </OverlayPortal>
  );
}

/** Returns the direction of a menu in a popup. A popup at the left edge of its target extends to the right. */
export function getContextMenuDirectionFromRelativePosition(position?: RelativePosition): ContextMenuDirection {
  switch (position) {
    case RelativePosition.Top:
      return ContextMenuDirection.Top;
    case RelativePosition.TopLeft:
      return ContextMenuDirection.TopRight;
    case RelativePosition.TopRight:
      return ContextMenuDirection.TopLeft;
    case RelativePosition.Left:
      return ContextMenuDirection.Left;
    case RelativePosition.Right:
      return ContextMenuDirection.Right;
    case RelativePosition.BottomLeft:
      return ContextMenuDirection.BottomRight;
    case RelativePosition.BottomRight:
      return ContextMenuDirection.BottomLeft;
    // Also covers a missing position. "bottom" names no side, so submenus in such a popup open to
    // the right.
    default:
      return ContextMenuDirection.Bottom;
  }
}

export interface PopupContextMenuProps
  extends PopupProps,
    Pick<ContextMenuProps, "onSelect" | "onEsc" | "selectedIndex" | "hotkeySelect"> {}

/** A menu beside a target element. */
export function PopupContextMenu({
  onSelect,
  onEsc,
  selectedIndex = 0,
  hotkeySelect,
  style,
  children,
  "aria-label": label,
  ...popup
}: PopupContextMenuProps) {
  // Taken from the requested position, not from a measurement, and provided below for the
  // submenus.
  const direction = getContextMenuDirectionFromRelativePosition(popup.position);
  // `border` comes last, so one given by the caller is dropped.
  const contextStyle = { ...style, border: "none" };
  // The settings after the spread can't be changed by the caller. Escape is reported to `onEsc`
  // without being stopped or marked as handled, so it travels on to the handlers further up.
  return (
    <Popup
      {...popup}
      closeOnNestedPopupOutsideClick
      closeOnEnter={false}
      showArrow={false}
      moveFocus
      style={contextStyle}
    >
      <DirectionContext value={direction}>
        <Menu
          aria-label={label}
          className="core-contextMenu-popupContextMenu_menu"
          selectedIndex={selectedIndex}
          hotkeySelect={hotkeySelect}
          onChosen={onSelect}
          onKeyDown={({ key }) => key === "Escape" && onEsc?.()}
        >
          {children}
        </Menu>
      </DirectionContext>
    </Popup>
  );
}
