import { type KeyboardEvent, type ReactNode, useEffect, useRef } from "react";
import { findFirstFocusableDescendant } from "#ui/kit/overlay/focus.ts";
import { useCommitOnFocusOut } from "./useCommitOnFocusOut.ts";
import "./editors.css";

export interface EditorFrameProps {
  readonly commit: () => void;
  /** Returns whether there was anything to end. If not, Escape is left to the dialog around. */
  readonly cancel: () => boolean;
  /** Called before an edit can end again: when the focus comes or moves, and when Enter is pressed once more. */
  readonly onBegin?: () => void;
  readonly onClick?: () => void;
  /** Gives the editor the focus when it appears. */
  readonly setFocus?: boolean;
  readonly title?: string;
  /** Keys that the editor has other uses for, and the loss of the focus ("Blur"), which then ends nothing. */
  readonly ignoredKeys?: readonly ("Enter" | "Escape" | "Tab" | "Blur")[];
  /** Passes on the keys that are pressed in the editor to the components around it. */
  readonly letsKeysThrough?: boolean;
  readonly children: ReactNode;
}

/** Ends an edit when people press Enter or Escape in it, or go elsewhere. */
export function EditorFrame({
  commit,
  cancel,
  onBegin,
  onClick,
  setFocus = false,
  title,
  ignoredKeys = [],
  letsKeysThrough = false,
  children,
}: EditorFrameProps) {
  const element = useRef<HTMLDivElement>(null);
  const focusHandlers = useCommitOnFocusOut(() => !ignoredKeys.includes("Blur") && commit());
  useEffect(() => {
    if (!setFocus || !element.current) return;
    // No check of its class: elements of other windows are of other classes.
    const control = findFirstFocusableDescendant(element.current) as HTMLElement | undefined;
    if (!control) return;
    control.focus();
    // People have asked for the list or the calendar already.
    if (control.ariaHasPopup) control.click();
  }, [setFocus]);

  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    const { key, currentTarget } = event;
    const target = event.target as HTMLElement;
    // Keys of boxes that the editor has opened are theirs.
    if (!currentTarget.contains(target) || currentTarget.querySelector('[aria-expanded="true"]')) return;
    // Enter also ends a word that is being composed.
    const isComposed = event.defaultPrevented || event.nativeEvent.isComposing;
    const isOurs = !isComposed && !ignoredKeys.some((ignored) => ignored === key);
    if (isOurs && key === "Escape" && !cancel()) return;
    // Tab leads on, and function keys mean the same everywhere.
    if (!letsKeysThrough && !/^(?:Tab|F\d+)$/.test(key)) event.stopPropagation();
    if (!isOurs) return;
    if (key === "Tab") return commit();
    // On other controls Enter opens something, or begins a line.
    if (key === "Enter" && target.matches("input")) {
      onBegin?.();
      commit();
    } else if (key !== "Escape") return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only gets what the editor in it leaves
    <div
      ref={element}
      role="presentation"
      title={title}
      className="components-editor-frame"
      onKeyDown={pressKey}
      onFocus={() => {
        focusHandlers.onFocus();
        onBegin?.();
      }}
      onBlur={focusHandlers.onBlur}
      onClick={onClick}
    >
      {children}
    </div>
  );
}
