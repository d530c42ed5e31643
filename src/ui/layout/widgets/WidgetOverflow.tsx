/*
 * Shows the tabs that `TabRow` left out, as items of a menu behind a button. Each item gets its id
 * through `TabIdContext`, so it can use the same hooks as a tab in the row. The menu's open state
 * is kept here, because a drag has to close it from outside.
 */
import { useEffect, useState } from "react";
import { SvgChevronRight } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { useDraggedItem, useDragHandle } from "#ui/layout/drag/useDrag.ts";
import { useLayoutContext, useLayoutDispatch, useTabId, useTabRecord } from "#ui/layout/LayoutContext.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { TabIdContext } from "#ui/stage/widgets/TabIdContext.ts";

/** The menu of tabs for which the row has no room. They can be dragged out of it. */
export function WidgetOverflow({ tabs }: { readonly tabs: readonly string[] }) {
  const { translate } = useTranslation();
  const label = translate("widget.tooltips.moreWidgets");
  const [isOpen, setOpen] = useState(false);
  const isDragging = useDraggedItem() !== undefined;
  // The menu would cover the places that take the tab.
  useEffect(() => {
    // Runs when a drag starts or ends anywhere in the layout, not just for tabs of this menu.
    if (isDragging) setOpen(false);
  }, [isDragging]);
  return (
    <DropdownMenu
      visible={isOpen}
      onVisibleChange={setOpen}
      aria-label={label}
      menuItems={tabs.map((id) => (
        <TabIdContext key={id} value={id}>
          <WidgetMenuTab />
        </TabIdContext>
      ))}
    >
      <IconButton styleType="borderless" size="small" label={label} className="nz-overflow">
        <SvgChevronRight />
      </IconButton>
    </DropdownMenu>
  );
}

/**
 * Opens its tab by a click or drags it from a press. Once the tab is the active one, `TabRow`
 * shows it in the row and it leaves this menu.
 */
function WidgetMenuTab() {
  const { tabIcon, tabBadge } = useLayoutContext();
  const dispatch = useLayoutDispatch();
  const id = useTabId();
  const tab = useTabRecord();
  const startDragging = useDragHandle({ type: "tab", id });
  return (
    <MenuItem
      startIcon={tabIcon}
      badge={tabBadge}
      onPointerDown={startDragging}
      onClick={() => dispatch({ type: "WIDGET_TAB_OPEN", id })}
    >
      {tab?.label}
    </MenuItem>
  );
}
