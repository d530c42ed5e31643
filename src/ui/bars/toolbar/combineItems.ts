import { Logger } from "#core/logging/Logger.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import {
  isToolbarCustomItem,
  isToolbarGroupItem,
  type ToolbarActionItem,
  type ToolbarGroupItem,
  type ToolbarItem,
} from "#ui/stage/items/ToolbarItem.ts";

type ChildItem = ToolbarActionItem | ToolbarGroupItem;

const category = getLoggerCategory("ToolbarComposer");

/**
 * Returns the items of a toolbar in their order, each id once. Items that name a group stand in it; the screen's own
 * items win over those of providers.
 */
export function combineItems(
  frontstageItems: readonly ToolbarItem[],
  providedItems: readonly ToolbarItem[],
): readonly ToolbarItem[] {
  const accepted: ToolbarItem[] = [];
  const children: ChildItem[] = [];
  for (const item of [...frontstageItems, ...providedItems]) {
    if ([...accepted, ...children].some(({ id }) => id === item.id)) continue;
    if (!isToolbarCustomItem(item) && item.parentGroupItemId !== undefined) children.push(item);
    else accepted.push(item);
  }
  const items = children.length > 0 ? addToGroups(accepted, children) : accepted;
  for (const child of children)
    Logger.logWarning(
      category,
      `Requested Parent Group [${child.parentGroupItemId}] not found, so item [${child.id}] is added directly to toolbar.`,
    );
  return [...items, ...children].sort(
    (a, b) => (a.groupPriority ?? 0) - (b.groupPriority ?? 0) || a.itemPriority - b.itemPriority,
  );
}

/** Returns the items with the children in their groups, behind those that stand there. Children that found one are taken out of the list. */
function addToGroups<T extends ToolbarItem>(items: readonly T[], children: ChildItem[]): T[] {
  return items.map((item) => {
    if (!isToolbarGroupItem(item)) return item;
    const own = addToGroups(item.items, children);
    for (let i = children.length - 1; i >= 0; i--)
      if (children[i].parentGroupItemId === item.id) own.push(...children.splice(i, 1));
    return { ...item, items: own };
  });
}

/** Returns the items, marked as active if they or items in them are among the active ones. */
export function updateActiveItems<T extends ToolbarItem>(
  items: readonly T[],
  activeItemIds: readonly string[],
): readonly T[] {
  return items.map((item) => {
    const isOwn = activeItemIds.includes(item.id);
    if (!isToolbarGroupItem(item)) return { ...item, isActive: isOwn };
    const children = updateActiveItems(item.items, activeItemIds);
    return { ...item, items: children, isActive: isOwn || children.some(({ isActive }) => isActive) };
  });
}
