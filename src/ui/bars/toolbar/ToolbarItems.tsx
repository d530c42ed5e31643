/*
 * Turns toolbar items into buttons that fit their kind: an action runs when clicked, a group opens
 * a menu and a custom item opens a panel. ItemRenderer picks the component, and the components
 * share the state in ToolbarContext. Running an action reports it through onItemExecuted. Opening
 * a menu or panel sets the toolbar's isPopoverOpen, either through onVisibleChange or, for held
 * groups, through the effect in ToolbarPopup.
 */
import { type MouseEvent, useState } from "react";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { Menu } from "#ui/kit/overlay/Menu.tsx";
import { Popover } from "#ui/kit/overlay/Popover.tsx";
import {
  isToolbarActionItem,
  isToolbarCustomItem,
  isToolbarGroupItem,
  type ToolbarActionItem,
  type ToolbarCustomItem,
  type ToolbarGroupItem,
  type ToolbarItem,
} from "#ui/stage/items/ToolbarItem.ts";
import { getFirstAvailableChildActionItem, tryFindActiveAction } from "./activeAction.ts";
import { Item } from "./Item.tsx";
import { getPopupPlace, useToolbar } from "./ToolbarContext.ts";
import { ToolbarMenuItems } from "./ToolbarMenuItems.tsx";
import { ToolbarPopup } from "./ToolbarPopup.tsx";
import { useHolding } from "./useHolding.ts";

interface ItemProps<T extends ToolbarItem> {
  readonly item: T;
  /** Whether the next item begins another group. */
  readonly renderSeparator: boolean;
}

/** Draws an item by its kind. One that is of two kinds counts as the last of them. */
export function ItemRenderer({ item, renderSeparator }: ItemProps<ToolbarItem>) {
  const { useDragInteraction } = useToolbar();
  if (isToolbarCustomItem(item)) return <CustomItem item={item} renderSeparator={renderSeparator} />;
  if (isToolbarGroupItem(item)) {
    // These are two component types, so a change of useDragInteraction mounts the group's button
    // anew and drops its open state.
    const Group = useDragInteraction ? HeldGroupItem : GroupItem;
    return <Group item={item} renderSeparator={renderSeparator} />;
  }
  return isToolbarActionItem(item) && <ActionItem item={item} renderSeparator={renderSeparator} />;
}

function ActionItem({ item, renderSeparator }: ItemProps<ToolbarActionItem>) {
  const { onItemExecuted } = useToolbar();
  // The report comes second, so an action that throws isn't reported as executed.
  const run = () => {
    item.execute();
    onItemExecuted(item);
  };
  return <Item item={item} renderSeparator={renderSeparator} onClick={run} />;
}

function GroupItem({ item, renderSeparator }: ItemProps<ToolbarGroupItem>) {
  const toolbar = useToolbar();
  return (
    <DropdownMenu
      {...getPopupPlace(toolbar)}
      onVisibleChange={toolbar.setPopoverOpen}
      menuItems={<ToolbarMenuItems items={item.items} />}
    >
      <Item item={item} renderSeparator={renderSeparator} opensPanel />
    </DropdownMenu>
  );
}

/** Runs the group's active tool, or else its first one. Held or dragged, the button opens the menu. */
function HeldGroupItem({ item, renderSeparator }: ItemProps<ToolbarGroupItem>) {
  const { onItemExecuted } = useToolbar();
  // State rather than a ref: setting it renders again, so ToolbarPopup gets the element as its
  // target.
  const [button, setButton] = useState<HTMLElement | null>(null);
  const [isOpen, setOpen] = useState(false);
  const { endsHolding, ...holding } = useHolding(() => setOpen(true));
  // Relies on the isActive marks of the items. In a group with a and an active b, the button takes
  // the icon of b and a click runs b; with none active, it keeps the group's icon and a click runs
  // a.
  const active = tryFindActiveAction(item);
  const run = (event: MouseEvent) => {
    const action = active ?? getFirstAvailableChildActionItem(item);
    // endsHolding comes first so that it gets each click, even in a group without actions. Where
    // it returns true, the click runs nothing.
    if (endsHolding(event) || !action) return;
    action.execute();
    // Reports the action that ran, not the group whose button was clicked.
    onItemExecuted(action);
  };
  return (
    <>
      <Item
        {...holding}
        item={active ? { ...item, icon: active.icon, iconNode: active.iconNode } : item}
        renderSeparator={renderSeparator}
        ref={setButton}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={run}
      />
      {isOpen && (
        <ToolbarPopup target={button} onClose={() => setOpen(false)}>
          <Menu selectedIndex={0} onChosen={() => setOpen(false)}>
            <ToolbarMenuItems items={item.items} />
          </Menu>
        </ToolbarPopup>
      )}
    </>
  );
}

/**
 * The guard sits inside the popover, so contents that throw leave the button in place. With
 * keepContentsLoaded, the popover is told not to unmount the contents when it hides.
 */
function CustomItem({ item, renderSeparator }: ItemProps<ToolbarCustomItem>) {
  const toolbar = useToolbar();
  return (
    <Popover
      {...getPopupPlace(toolbar)}
      onVisibleChange={toolbar.setPopoverOpen}
      unmountOnHide={!item.keepContentsLoaded}
      content={<FailureGuard fallback={null}>{item.panelContent}</FailureGuard>}
    >
      <Item item={item} renderSeparator={renderSeparator} opensPanel />
    </Popover>
  );
}
