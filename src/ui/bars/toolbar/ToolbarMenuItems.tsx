/*
 * Draws toolbar items as entries of a menu. The code is recursive: a group hands its own items
 * back to ToolbarMenuItems as a submenu, together with the same onOpenPanel. Choosing an entry
 * either runs its action and reports it to the toolbar, or passes a custom item to onOpenPanel.
 */
import type { ReactNode } from "react";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { Badge } from "#ui/kit/icons/Badge.tsx";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import {
  isToolbarActionItem,
  isToolbarCustomItem,
  isToolbarGroupItem,
  type ToolbarCustomItem,
  type ToolbarItem,
} from "#ui/stage/items/ToolbarItem.ts";
import { useConditionalProp } from "#ui/stage/sync/useConditionalValue.ts";
import { useToolbar } from "./ToolbarContext.ts";

export interface ToolbarMenuItemsProps {
  readonly items: readonly ToolbarItem[];
  /** Called for an item with a panel of its own, which no menu can hold. */
  readonly onOpenPanel?: (item: ToolbarCustomItem) => void;
}

/** The items of a toolbar as those of a menu. Groups open menus of their own. */
export function ToolbarMenuItems({ items, onOpenPanel }: ToolbarMenuItemsProps): ReactNode {
  return items.map((item) => (
    <FailureGuard key={item.id} fallback={null} resetKey={item}>
      <ToolbarMenuItem item={item} onOpenPanel={onOpenPanel} />
    </FailureGuard>
  ));
}

/**
 * A component for each item, since hooks can't be called in a loop over a list whose length
 * changes. For the same reason they all stand before the return for hidden items.
 */
function ToolbarMenuItem({
  item,
  onOpenPanel,
}: Pick<ToolbarMenuItemsProps, "onOpenPanel"> & { readonly item: ToolbarItem }) {
  const { onItemExecuted } = useToolbar();
  // The id replaces only a label that is null or undefined; an empty label stays empty.
  const label = useConditionalProp(item.label) ?? item.id;
  const icon = useConditionalProp(item.icon);
  const isHidden = useConditionalProp(item.isHidden);
  const isDisabled = useConditionalProp(item.isDisabled);
  const condition = useConditionalProp(item.isActiveCondition);
  if (isHidden) return null;
  const choose = () => {
    // Tested first, so an item that is both custom and an action isn't executed here.
    if (isToolbarCustomItem(item)) onOpenPanel?.(item);
    else if (isToolbarActionItem(item)) {
      item.execute();
      onItemExecuted(item);
    }
  };
  // A result of the condition wins over isActive, even when it is false. The attribute is left
  // out, not set to false, for items that aren't active.
  return (
    <MenuItem
      data-item-id={item.id}
      aria-current={(condition ?? item.isActive) || undefined}
      startIcon={item.iconNode ?? <SpecIcon iconSpec={icon} />}
      badge={<Badge type={item.badgeKind ?? item.badge} />}
      disabled={isDisabled}
      subMenuItems={isToolbarGroupItem(item) && <ToolbarMenuItems items={item.items} onOpenPanel={onOpenPanel} />}
      onClick={choose}
    >
      {label}
    </MenuItem>
  );
}
