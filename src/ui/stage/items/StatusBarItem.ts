import type { ReactNode } from "react";
import type { Conditional } from "#ui/kit/foundation/Conditional.ts";
import type { BarItem } from "./UiItem.ts";

/** Parts of the status bar, from left to right. */
export const StatusBarSection = { Left: "left", Center: "center", Context: "context", Right: "right" } as const;
export type StatusBarSection = (typeof StatusBarSection)[keyof typeof StatusBarSection];

interface CommonStatusBarItem extends BarItem {
  readonly section: StatusBarSection;
}

/** A button that runs something. */
export interface StatusBarActionItem extends CommonStatusBarItem {
  readonly label?: Conditional<string>;
  readonly tooltip?: Conditional<string>;
  readonly execute: () => void;
}

/** A text with an icon. */
export interface StatusBarLabelItem extends CommonStatusBarItem {
  readonly label: Conditional<string>;
  readonly labelSide?: "left" | "right";
}

/** A field of its own. */
export interface StatusBarCustomItem extends CommonStatusBarItem {
  readonly content: ReactNode;
}

export type StatusBarItem = StatusBarActionItem | StatusBarLabelItem | StatusBarCustomItem;

export function isStatusBarActionItem(item: StatusBarItem): item is StatusBarActionItem {
  return "execute" in item;
}

export function isStatusBarCustomItem(item: StatusBarItem): item is StatusBarCustomItem {
  return "content" in item;
}

export function isStatusBarLabelItem(item: StatusBarItem): item is StatusBarLabelItem {
  return !isStatusBarActionItem(item) && !isStatusBarCustomItem(item);
}

/** Makes items of the status bar. */
export const StatusBarItemUtilities = { createCustomItem };

/** Makes a field of its own, from a record or from single values. */
function createCustomItem(item: StatusBarCustomItem): StatusBarCustomItem;
function createCustomItem(
  id: string,
  section: StatusBarSection,
  itemPriority: number,
  content: ReactNode,
): StatusBarCustomItem;
function createCustomItem(
  item: StatusBarCustomItem | string,
  section: StatusBarSection = StatusBarSection.Left,
  itemPriority = 0,
  content?: ReactNode,
): StatusBarCustomItem {
  return typeof item === "string" ? { id: item, section, itemPriority, content } : item;
}
