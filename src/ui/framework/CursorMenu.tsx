/*
 * Draws the menu that the shared state holds as `cursorMenuPayload`, and nothing while there is
 * none. Items are grouped, sorted and turned into entries, and a submenu passes through the same
 * steps, however deep it lies. Choosing an entry or pressing Escape clears the payload, and with
 * it the menu.
 */
import { Fragment, type ReactNode } from "react";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { ContextMenuItem, ContextSubMenu, GlobalContextMenu } from "#ui/kit/overlay/ContextMenu.tsx";
import { MenuDivider } from "#ui/kit/overlay/Menu.tsx";
import { PortalProvider } from "#ui/kit/theme/PortalProvider.tsx";
import { childWindows } from "#ui/layout/windows/ChildWindowManager.ts";
import { usePopoutsStore } from "#ui/layout/windows/popouts.ts";
import type { CursorMenuItem } from "#ui/stage/items/CursorMenuItem.ts";
import { useFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { useConditionalProp } from "#ui/stage/sync/useConditionalValue.ts";
import { UiFramework } from "./UiFramework.ts";

/** Shows the menu that was opened at the pointer, in the window that it belongs to. */
export function CursorMenu() {
  const menu = useFrameworkState(({ sessionState }) => sessionState.cursorMenuPayload);
  const popouts = usePopoutsStore((state) => state.popouts);
  if (!menu) return null;
  const { position, items, childWindowId } = menu;
  // Stays empty for a menu of the main window, and also if the child window is no longer found;
  // the menu is then drawn in place.
  const tabId = childWindowId && childWindows.find(childWindowId)?.tabId;
  const opened = (
    <GlobalContextMenu
      opened
      x={position.x}
      y={position.y}
      onSelect={UiFramework.closeCursorMenu}
      onEsc={UiFramework.closeCursorMenu}
    >
      <Items items={items} />
    </GlobalContextMenu>
  );
  return tabId ? <PortalProvider container={popouts.get(tabId)}>{opened}</PortalProvider> : opened;
}

function Items({ items }: { readonly items: readonly CursorMenuItem[] }): ReactNode {
  // Items without a group priority count as 0, so priorities of 20, none and 10 give the groups 0,
  // 10 and 20, with two dividers between them. Sorting makes copies, which leaves the caller's
  // items as they were, and items of equal priority keep their order.
  const groups = Map.groupBy(items, (item) => item.groupPriority ?? 0);
  return [...groups.keys()]
    .toSorted((first, second) => first - second)
    .map((priority, index) => (
      <Fragment key={priority}>
        {index > 0 && <MenuDivider />}
        {groups
          .get(priority)
          ?.toSorted((first, second) => first.itemPriority - second.itemPriority)
          .map((item) => (
            <Item key={item.id} item={item} />
          ))}
      </Fragment>
    ));
}

function Item({ item }: { readonly item: CursorMenuItem }) {
  // The hooks below run before the choice between entry and submenu, because React needs them in
  // the same order at each drawing.
  const { iconNode, execute, submenu } = item;
  const icon = useConditionalProp(item.icon);
  const label = useConditionalProp(item.label);
  const entry = {
    icon: iconNode ?? (icon && <SpecIcon iconSpec={icon} />),
    disabled: useConditionalProp(item.isDisabled) ?? false,
    hidden: useConditionalProp(item.isHidden) ?? false,
  };
  // An item with a submenu only opens that: its own `execute` isn't used.
  if (!submenu)
    return (
      <ContextMenuItem {...entry} onSelect={execute}>
        {label}
      </ContextMenuItem>
    );
  return (
    <ContextSubMenu {...entry} label={label}>
      <Items items={submenu} />
    </ContextSubMenu>
  );
}
