import type { ReactNode } from "react";
import type { Conditional } from "#ui/kit/foundation/Conditional.ts";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import type { BarItem } from "./UiItem.ts";

/** Which of the two areas over the view a toolbar stands in. */
export const ToolbarUsage = {
  /** Tools that work on what the view shows: top left. */
  ContentManipulation: "contentManipulation",
  /** Tools that turn and move the view: top right. */
  ViewNavigation: "viewNavigation",
} as const;
export type ToolbarUsage = (typeof ToolbarUsage)[keyof typeof ToolbarUsage];

export const ToolbarOrientation = { Horizontal: "horizontal", Vertical: "vertical" } as const;
export type ToolbarOrientation = (typeof ToolbarOrientation)[keyof typeof ToolbarOrientation];

/** One of the four toolbars of a screen. */
export interface ToolbarPlace {
  readonly usage: ToolbarUsage;
  readonly orientation: ToolbarOrientation;
}

interface CommonToolbarItem extends BarItem {
  /** The id is shown when this is missing. */
  readonly label?: Conditional<string>;
  /** A separator stands between neighbours whose group priorities differ. */
  readonly groupPriority?: number;
  /** Whether the item's tool is the active one. The toolbar sets it. */
  readonly isActive?: boolean;
  /** Decides in place of `isActive` whether the button looks pressed. */
  readonly isActiveCondition?: Conditional<boolean>;
  /** Where the item stands; among the content tools unless given. */
  readonly layouts?: { readonly standard?: ToolbarPlace };
}

/** Runs something. */
export interface ToolbarActionItem extends CommonToolbarItem {
  readonly label: Conditional<string>;
  readonly execute: () => void;
  /** The group that the item is moved into. */
  readonly parentGroupItemId?: string;
}

/** Opens a menu of further items. */
export interface ToolbarGroupItem extends CommonToolbarItem {
  readonly label: Conditional<string>;
  readonly items: readonly (ToolbarActionItem | ToolbarGroupItem)[];
  /** The group that the item is moved into. */
  readonly parentGroupItemId?: string;
}

/** Opens a panel of its own. */
export interface ToolbarCustomItem extends CommonToolbarItem {
  readonly panelContent: ReactNode;
  /** Keeps what people have typed and scrolled in the panel while it is closed. */
  readonly keepContentsLoaded?: boolean;
}

export type ToolbarItem = ToolbarActionItem | ToolbarGroupItem | ToolbarCustomItem;

export function isToolbarActionItem(item: ToolbarItem): item is ToolbarActionItem {
  return "execute" in item;
}

export function isToolbarGroupItem(item: ToolbarItem): item is ToolbarGroupItem {
  return "items" in item;
}

export function isToolbarCustomItem(item: ToolbarItem): item is ToolbarCustomItem {
  return "panelContent" in item;
}

/** Returns the toolbar that an item belongs to. */
export function getToolbarPlace(item: ToolbarItem): ToolbarPlace {
  return (
    item.layouts?.standard ?? { usage: ToolbarUsage.ContentManipulation, orientation: ToolbarOrientation.Vertical }
  );
}

/** Makes items, and tells them apart. The overrides win. */
export const ToolbarItemUtilities = {
  createActionButton(
    id: string,
    itemPriority: number,
    icon: IconSpec,
    label: Conditional<string>,
    execute: () => void,
    overrides?: Partial<ToolbarActionItem>,
  ): ToolbarActionItem {
    return { id, itemPriority, icon, label, execute, ...overrides };
  },

  createGroupButton(
    id: string,
    itemPriority: number,
    icon: IconSpec,
    label: Conditional<string>,
    items: ToolbarGroupItem["items"],
    overrides?: Partial<ToolbarGroupItem>,
  ): ToolbarGroupItem {
    return { id, itemPriority, icon, label, items, ...overrides };
  },

  isActionButton: isToolbarActionItem,
  isGroupButton: isToolbarGroupItem,
  isCustomDefinition,
};

/** Also tells custom items in the older form, which `fromAbstractToolbarItem` converts. */
function isCustomDefinition(item: ToolbarItem): item is ToolbarCustomItem;
function isCustomDefinition(item: { readonly isCustom?: boolean }): boolean;
function isCustomDefinition(item: ToolbarItem | { readonly isCustom?: boolean }): boolean {
  return "isCustom" in item ? item.isCustom === true : "panelContent" in item;
}
