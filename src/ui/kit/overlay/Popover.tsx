/*
 * Draws a control and, while it is open, a box placed beside it. `Popover` holds whether the box
 * is visible, adds the click and the ARIA state to its child, and decides whether the box is
 * mounted. `PopoverBox` places the box, moves the focus into it and asks to be closed through
 * `onClose` on an outside press, Escape, or Tab from a box without tab stops.
 */
import type { Placement } from "@floating-ui/react";
import { type CSSProperties, type ReactNode, useId, useRef, useState } from "react";
import { cloneElementWithRef } from "#ui/kit/foundation/cloneElementWithRef.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
import { MenuNameContext } from "./Menu.tsx";
import { noteClosingPress } from "./overlays.ts";
import { useFocusInside } from "./Popup.tsx";
import { getTabStops, leaveToOpener } from "./tabStops.ts";
import { useAnchored } from "./useAnchored.ts";
import { OverlayPortal, useOverlay, useZIndex } from "./useOverlay.tsx";
import "./Popover.css";

export interface PopoverProps {
  readonly content: ReactNode;
  readonly visible?: boolean;
  readonly onVisibleChange?: (isVisible: boolean) => void;
  readonly placement?: Placement;
  /** Draws the box with a background, a shadow and room at its edges. */
  readonly applyBackground?: boolean;
  readonly closeOnOutsideClick?: boolean;
  readonly middleware?: { readonly offset?: number };
  /** `false` keeps the content in the page while it is hidden, with what people have typed and scrolled in it. */
  readonly unmountOnHide?: boolean;
  readonly role?: "dialog" | "listbox" | "menu";
  readonly "aria-label"?: string;
  readonly className?: string;
  readonly style?: CSSProperties;
  /** The control that opens it. */
  readonly children: ReactNode;
}

/** A box that opens beside its control. */
export function Popover({
  visible,
  onVisibleChange,
  unmountOnHide = true,
  children,
  role = "dialog",
  ...box
}: PopoverProps) {
  const [isVisible, setVisible] = useControlledState(false, visible, onVisibleChange);
  // State instead of a ref, so that the box is drawn again with its anchor once the control's
  // element is there.
  const [trigger, setTrigger] = useState<HTMLElement | null>(null);
  const id = useId();
  const wasVisible = useRef(false);
  wasVisible.current ||= isVisible;
  // With `unmountOnHide` false nothing is mounted before the first opening; from then on
  // `wasVisible` stays true and the box remains, merely hidden.
  const isMounted = isVisible || (!unmountOnHide && wasVisible.current);
  return (
    <>
      {cloneElementWithRef(children, ({ props }) => ({
        ref: setTrigger,
        "aria-haspopup": role,
        "aria-expanded": isVisible,
        "aria-controls": isVisible ? id : undefined,
        // The child's own handler runs first. `detail` counts the clicks in a row: 1 toggles, 2 is
        // ignored, and 0, as from a key press, toggles, as does a call without an event.
        onClick: (event?: Partial<MouseEvent>) => {
          (props.onClick as ((event: unknown) => void) | undefined)?.(event);
          // The second click of a double click would take back what the first one did.
          if (!event?.detail || event.detail < 2) setVisible(!isVisible);
        },
      }))}
      {isMounted && (
        <PopoverBox
          {...box}
          id={id}
          role={role}
          trigger={trigger}
          isVisible={isVisible}
          onClose={() => setVisible(false)}
        />
      )}
    </>
  );
}

interface PopoverBoxProps extends Omit<PopoverProps, "visible" | "onVisibleChange" | "unmountOnHide" | "children"> {
  readonly id: string;
  readonly trigger: HTMLElement | null;
  readonly isVisible: boolean;
  readonly onClose: () => void;
}

function PopoverBox({
  id,
  trigger,
  isVisible,
  onClose,
  content,
  placement = "bottom-start",
  applyBackground = true,
  closeOnOutsideClick = true,
  middleware,
  className,
  style,
  role,
  "aria-label": label,
}: PopoverBoxProps) {
  const zIndex = useZIndex("dialog-popup");
  // Without an offset a menu stands 4 pixels from its control and other boxes 8. An offset of 0 is
  // kept, since only null and undefined fall back.
  const { refs, elements, floatingStyles } = useAnchored({
    isOpen: isVisible,
    anchor: trigger,
    placement,
    distance: middleware?.offset ?? (role === "menu" ? 4 : 8),
  });
  // Turns null as soon as the box is hidden, even if it stays mounted. That runs the cleanup in
  // `useFocusInside`, which gives the focus back.
  const shownBox = isVisible ? elements.floating : null;
  useFocusInside(shownBox);
  useOverlay(shownBox, {
    zIndex,
    // A press on the control is left to its click handler. Closing here as well would let the
    // click that follows open the box again.
    onPressOutside: (event) => {
      if (!closeOnOutsideClick || trigger?.contains(event.target as Node)) return;
      noteClosingPress(event);
      onClose();
    },
    onKeyDown: (event) => {
      // The Escape key with Alt must not reach the browser: it would ask the box to close.
      if (event.altKey) return event.key === "Escape";
      if (event.key === "Escape") {
        onClose();
        return true;
      }
      const isInside = shownBox?.contains(event.target as Node) === true;
      // Worked out before `leaveToOpener` runs and `onClose` changes anything. In a box without
      // tab stops, Tab has nowhere to go inside, so the box closes.
      const isLeft = event.key === "Tab" && isInside && getTabStops(shownBox).length === 0;
      const isHeard = leaveToOpener(shownBox, trigger, event);
      if (isLeft) onClose();
      return isHeard;
    },
  });
  // A menu in the box has the role and the name itself.
  const name = label ?? trigger?.getAttribute("aria-label") ?? trigger?.textContent ?? undefined;
  return (
    <OverlayPortal zIndex={zIndex} target={trigger}>
      <div
        {...(role !== "menu" && { role, "aria-label": name })}
        ref={refs.setFloating}
        id={id}
        tabIndex={-1}
        hidden={!isVisible}
        className={joinClasses("dxu-popover ✨Popover", applyBackground && "dxu-popover-background", className)}
        style={{ ...floatingStyles, zIndex, ...style }}
      >
        <MenuNameContext value={role === "menu" ? name : undefined}>{content}</MenuNameContext>
      </div>
    </OverlayPortal>
  );
}
