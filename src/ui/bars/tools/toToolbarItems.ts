import {
  isToolbarCustomItem,
  type ToolbarActionItem,
  type ToolbarGroupItem,
  type ToolbarItem,
} from "#ui/stage/items/ToolbarItem.ts";
import { CustomItemDef, GroupItemDef, type ItemDef } from "./ItemDef.ts";

type ItemOverrides = Partial<Omit<ToolbarItem, "id" | "itemPriority">>;

/** Returns the button that a definition describes. */
function toToolbarItem(itemPriority: number, itemDef: ItemDef, overrides?: ItemOverrides): ToolbarItem {
  const { id, label, iconSpec, icon, isHidden, isDisabled } = itemDef;
  const common = { id, itemPriority, label, icon: iconSpec, iconNode: icon, isHidden, isDisabled, ...overrides };
  if (itemDef instanceof GroupItemDef) return { ...common, items: toGroupItems(itemDef.items) };
  if (itemDef instanceof CustomItemDef) return { ...common, panelContent: itemDef.popupPanelNode };
  return { ...common, execute: itemDef.execute };
}

/** A menu holds no panels. */
function toGroupItems(itemDefs: readonly ItemDef[]): (ToolbarActionItem | ToolbarGroupItem)[] {
  const isFit = (item: ToolbarItem): item is ToolbarActionItem | ToolbarGroupItem => !isToolbarCustomItem(item);
  return constructToolbarItemArray(itemDefs, false).filter(isFit);
}

/** Returns the buttons of several definitions in their order. Those with a panel are left out unless `allowCustom` is true. */
export function constructToolbarItemArray(
  itemDefs: readonly ItemDef[],
  allowCustom: boolean,
  startingItemPriority = 10,
  overrides?: ItemOverrides,
): ToolbarItem[] {
  return itemDefs
    .map((itemDef, index) => toToolbarItem(startingItemPriority + 10 * index, itemDef, overrides))
    .filter((item) => allowCustom || !isToolbarCustomItem(item));
}
