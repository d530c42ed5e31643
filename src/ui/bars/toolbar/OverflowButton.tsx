/*
 * Shows a button with a menu of the overflown items and, for items with a panel, a popup at the
 * same button. The menu tells the toolbar when it opens, which hides the button's label meanwhile.
 */
import { useState } from "react";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { SvgMore } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import type { ToolbarCustomItem, ToolbarItem } from "#ui/stage/items/ToolbarItem.ts";
import { getPopupPlace, useToolbar } from "./ToolbarContext.ts";
import { ToolbarMenuItems } from "./ToolbarMenuItems.tsx";
import { ToolbarPopup } from "./ToolbarPopup.tsx";

/** Opens a menu of the items that don't fit into a toolbar. */
export function OverflowButton({ items }: { readonly items: readonly ToolbarItem[] }) {
  const toolbar = useToolbar();
  const { translate } = useTranslation();
  // State and not a ref, so that the popup is rendered with the element as its target once that
  // exists.
  const [button, setButton] = useState<HTMLElement | null>(null);
  // The item whose panel is open. It is kept here, outside the menu, so the panel can stay when
  // the menu has closed. Closing the popup resets it.
  const [opened, open] = useState<ToolbarCustomItem>();
  return (
    <>
      <DropdownMenu
        {...getPopupPlace(toolbar)}
        onVisibleChange={toolbar.setPopoverOpen}
        menuItems={<ToolbarMenuItems items={items} onOpenPanel={open} />}
      >
        <IconButton
          ref={setButton}
          styleType="borderless"
          label={translate("toolbar.more")}
          labelProps={{
            placement: toolbar.expandsTo,
            style: toolbar.isPopoverOpen ? { visibility: "hidden" } : undefined,
          }}
        >
          <SvgMore />
        </IconButton>
      </DropdownMenu>
      {opened && (
        <ToolbarPopup target={button} onClose={() => open(undefined)}>
          <FailureGuard fallback={null}>{opened.panelContent}</FailureGuard>
        </ToolbarPopup>
      )}
    </>
  );
}
