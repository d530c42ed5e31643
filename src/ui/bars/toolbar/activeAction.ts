import {
  isToolbarActionItem,
  isToolbarGroupItem,
  type ToolbarActionItem,
  type ToolbarGroupItem,
} from "#ui/stage/items/ToolbarItem.ts";

/** Returns the first action of a group, or of the groups in it, whose tool is active. */
export function tryFindActiveAction(group: ToolbarGroupItem): ToolbarActionItem | undefined {
  return findAction(group, ({ isActive }) => isActive === true);
}

/** Returns the first action of a group, or of the groups in it. */
export function getFirstAvailableChildActionItem(group: ToolbarGroupItem): ToolbarActionItem | undefined {
  return findAction(group, () => true);
}

function findAction(
  { items }: ToolbarGroupItem,
  isWanted: (action: ToolbarActionItem) => boolean,
): ToolbarActionItem | undefined {
  for (const item of items) {
    if (isToolbarActionItem(item) && isWanted(item)) return item;
    const found = isToolbarGroupItem(item) ? findAction(item, isWanted) : undefined;
    if (found) return found;
  }
  return undefined;
}
