/*
 * Shows a button that toggles the menu's shared state, or runs `execute` instead if there is one.
 * It listens to the manager, so it also follows when the menu is closed from elsewhere.
 */
import { type ReactNode, useSyncExternalStore } from "react";
import { SvgChevronDown, SvgItem } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { BackstageManager } from "./BackstageManager.ts";
import "./Backstage.css";

export interface BackstageAppButtonProps {
  readonly label?: string;
  readonly iconNode?: ReactNode;
  /** Called in place of opening the application's menu. */
  readonly execute?: () => void;
}

/** The button in the corner of the window, which opens the application's menu. */
export function BackstageAppButton({ label, iconNode = <SvgItem />, execute }: BackstageAppButtonProps) {
  const { translate } = useTranslation();
  const isOpen = useSyncExternalStore(subscribe, () => BackstageManager.isOpen);
  // With `execute` there is no menu to announce, so the popup attributes and the chevron are left
  // out.
  return (
    <IconButton
      styleType="borderless"
      className="uifw-backstage-button"
      label={label ?? translate("buttons.openBackstageMenu")}
      aria-haspopup={execute ? undefined : "dialog"}
      aria-expanded={execute ? undefined : isOpen}
      onClick={execute ?? BackstageManager.toggle}
    >
      {iconNode}
      {!execute && <SvgChevronDown className="uifw-backstage-chevron" />}
    </IconButton>
  );
}

/**
 * Stands outside the component: a new function at each render would make React subscribe again
 * each time.
 */
const subscribe = (onChange: () => void) => BackstageManager.onToggled.addListener(onChange);
