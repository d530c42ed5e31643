/*
 * Puts the command palette into an overlay and decides when it goes away. A press outside, Escape
 * and the palette itself all lead to the same `onCancel`, so the owner can't tell a finished
 * command from a cancelled one.
 */
import { useState } from "react";
import { useFocusInside } from "#ui/kit/overlay/Popup.tsx";
import { OverlayPortal, useOverlay, useZIndex } from "#ui/kit/overlay/useOverlay.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { KeyinPalette, type KeyinPaletteProps } from "./KeyinPalette.tsx";

export interface KeyinPalettePopupProps extends Omit<KeyinPaletteProps, "onClose"> {
  /** In whose window the palette opens; in that of the page unless given. */
  readonly el?: HTMLElement;
  readonly onCancel: () => void;
}

/** The command palette, over everything else. */
export function KeyinPalettePopup({ el, onCancel, ...palette }: KeyinPalettePopupProps) {
  const { translate } = useTranslation();
  // Kept as state so that the hooks below run again with the element once it is there; on the
  // first pass they get `null`.
  const [box, setBox] = useState<HTMLElement | null>(null);
  const zIndex = useZIndex("keyin-palette-overlay");
  useFocusInside(box);
  useOverlay(box, {
    zIndex,
    onPressOutside: onCancel,
    // Tells whether the key was dealt with: `true` for Escape alone, since the field handles
    // arrows and Enter itself.
    onKeyDown: ({ key }) => {
      if (key === "Escape") onCancel();
      return key === "Escape";
    },
  });
  return (
    <OverlayPortal zIndex={zIndex} target={el}>
      <div
        ref={setBox}
        role="dialog"
        aria-label={translate("keyinbrowser.label")}
        className="uifw-keyin-palette-popup"
        style={{ zIndex }}
      >
        <KeyinPalette {...palette} onClose={onCancel} />
      </div>
    </OverlayPortal>
  );
}
