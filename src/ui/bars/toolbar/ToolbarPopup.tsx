/*
 * Shows a popup beside a toolbar button for as long as it is mounted, so its owner has to unmount
 * it when onClose is called. Meanwhile it keeps the toolbar's shared isPopoverOpen true, and it
 * takes its side from the same context.
 */
import { type ReactNode, useEffect } from "react";
import { Popup } from "#ui/kit/overlay/Popup.tsx";
import { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
import { Direction, ToolbarPanelAlignment } from "./Direction.ts";
import { popupOffset, useToolbar } from "./ToolbarContext.ts";

export interface ToolbarPopupProps {
  readonly target: HTMLElement | null;
  readonly onClose: () => void;
  readonly children: ReactNode;
}

/** A box beside a button of a toolbar that isn't opened by a click on it. */
export function ToolbarPopup({ target, onClose, children }: ToolbarPopupProps) {
  const { expandsTo, panelAlignment, setPopoverOpen } = useToolbar();
  // The cleanup resets the flag however the popup goes away; without it, button names would stay
  // off. The setter comes from useState and stays the same, so renders don't toggle the flag.
  useEffect(() => {
    setPopoverOpen(true);
    return () => setPopoverOpen(false);
  }, [setPopoverOpen]);
  return (
    <Popup
      isOpen
      moveFocus
      autoflip
      edgeLimit
      offset={popupOffset}
      target={target}
      position={toToolbarPopupRelativePosition(expandsTo, panelAlignment)}
      onClose={onClose}
    >
      {children}
    </Popup>
  );
}

/** Returns where a panel stands beside its button. */
export function toToolbarPopupRelativePosition(
  expandsTo: Direction,
  alignment: ToolbarPanelAlignment,
): RelativePosition {
  // The alignment counts only below the button: Bottom with End gives BottomRight, while Left
  // gives LeftTop with either alignment.
  switch (expandsTo) {
    case Direction.Left:
      return RelativePosition.LeftTop;
    case Direction.Right:
      return RelativePosition.RightTop;
    case Direction.Top:
      return RelativePosition.Top;
    default:
      return alignment === ToolbarPanelAlignment.End ? RelativePosition.BottomRight : RelativePosition.BottomLeft;
  }
}
