/*
 * Renders the navigation tools it is given and, when needed, a menu of the closed widgets.
 * Choosing one dispatches WIDGET_TAB_SHOW to the layout, whose state decides in turn whether the
 * button is still there.
 */
import type { PropsWithChildren } from "react";
import { SvgAdd } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { useLayout, useLayoutDispatch } from "#ui/layout/LayoutContext.ts";
import { useUserControlledHiddenTabs } from "#ui/layout/widgets/useWidgetActions.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import "./ToolbarAreas.css";

/** What moves the view. When people have closed all widgets, it has a button that brings them back. */
export function NavigationWidget({ children }: PropsWithChildren) {
  const { translate } = useTranslation();
  const dispatch = useLayoutDispatch();
  const hiddenTabs = useUserControlledHiddenTabs();
  // A single widget left in the layout is enough to leave the button out. With no widgets and no
  // hidden tabs it is left out, too, as its menu would be empty.
  const hasWidgets = useLayout(({ widgets }) => Object.keys(widgets).length > 0);
  return (
    <>
      {children}
      {hiddenTabs.length > 0 && !hasWidgets && (
        <div className="uifw-add-widget">
          <DropdownMenu
            menuItems={hiddenTabs.map(({ id, label }) => (
              <MenuItem key={id} onClick={() => dispatch({ type: "WIDGET_TAB_SHOW", id })}>
                {label}
              </MenuItem>
            ))}
          >
            <IconButton label={translate("widget.actions.addWidget")}>
              <SvgAdd />
            </IconButton>
          </DropdownMenu>
        </div>
      )}
    </>
  );
}
