/*
 * Holds the controls that `WidgetActions` shows for a widget. Each reads its widget, tab or panel
 * side from the contexts around it, and on a click dispatches an action to the layout; maximizing
 * goes to a store of its own instead. They draw themselves through `WidgetAction` or
 * `WidgetMenuAction`, so none needs to know whether it stands in a menu. Those that act on a tab
 * take the active one, and do nothing when there is none.
 */
import { Guid } from "#core/ids/Guid.ts";
import {
  SvgAdd,
  SvgCloseSmall,
  SvgDockTop,
  SvgMinimize,
  SvgPin,
  SvgPinHollow,
  SvgViewLayouts,
  SvgWindowArea,
  SvgWindowMaximize,
  SvgWindowPopout,
} from "#ui/kit/icons/icons.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { getDockIcon } from "#ui/layout/floating/getDockIcon.tsx";
import {
  useLayout,
  useLayoutContext,
  useLayoutDispatch,
  usePanelSide,
  useWidgetId,
  useWidgetRecord,
} from "#ui/layout/LayoutContext.ts";
import { useMaximizedWidgetStore } from "#ui/layout/maximizedWidget.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { getActiveFrontstageDef } from "#ui/stage/frontstage/activeFrontstage.ts";
import { findFloatingPosition } from "#ui/stage/nineZone/findFloatingPosition.ts";
import { panelSides } from "#ui/stage/nineZone/NineZoneState.ts";
import { focusTab } from "./focusTab.ts";
import { useUserControlledHiddenTabs } from "./useWidgetActions.ts";
import { WidgetAction, WidgetMenuAction } from "./WidgetAction.tsx";

/** Brings a hidden tab into this widget. */
export function AddWidgetButton() {
  const dispatch = useLayoutDispatch();
  const widgetId = useWidgetId();
  const { translate } = useTranslation();
  const menuItems = useUserControlledHiddenTabs().map(({ id, label }) => (
    <MenuItem
      key={id}
      onClick={() => {
        // The order matters: the tab first joins this widget, then opens in it.
        dispatch({ type: "WIDGET_TAB_ADD_TO_WIDGET", id, widgetId });
        dispatch({ type: "WIDGET_TAB_OPEN", id });
      }}
    >
      {label}
    </MenuItem>
  ));
  return <WidgetMenuAction label={translate("widget.actions.addWidget")} icon={<SvgAdd />} menuItems={menuItems} />;
}

/** Hides the active tab. */
export function CloseWidgetButton() {
  const dispatch = useLayoutDispatch();
  // Read at render, so the click hides the tab that was active when the button was last drawn.
  const id = useWidgetRecord()?.activeTabId;
  const { translate } = useTranslation();
  return (
    <WidgetAction
      label={translate("widget.actions.closeWidget")}
      icon={<SvgCloseSmall />}
      onClick={() => id && dispatch({ type: "WIDGET_TAB_HIDE", id })}
    />
  );
}

/** Gives the active tab a window of its own. */
export function PopoutToggle() {
  const dispatch = useLayoutDispatch();
  const id = useWidgetRecord()?.activeTabId;
  const { translate } = useTranslation();
  return (
    <WidgetAction
      label={translate("widget.tooltips.popoutActiveTab")}
      icon={<SvgWindowPopout />}
      onClick={() => id && dispatch({ type: "WIDGET_TAB_POPOUT", id })}
    />
  );
}

/** Makes the active tab float over the content. */
export function FloatButton() {
  // Takes the `layout` store itself, to read the state at the click without rendering again at
  // each change.
  const { dispatch, layout } = useLayoutContext();
  const side = usePanelSide();
  const id = useWidgetRecord()?.activeTabId;
  const { translate } = useTranslation();
  return (
    <WidgetAction
      label={translate("widget.actions.float")}
      icon={<SvgWindowArea />}
      onClick={() => {
        if (!id) return;
        // The default position of the widget's definition in the active frontstage comes first.
        // Without a frontstage, a definition or a default, a position is worked out from the
        // current layout and the panel's side.
        const position =
          getActiveFrontstageDef()?.findWidgetDef(id)?.defaultFloatingPosition ??
          findFloatingPosition(layout.getState(), id, side);
        dispatch({ type: "WIDGET_TAB_FLOAT", id, position });
        // The tab has left the widget whose button was pressed, so the focus follows it.
        focusTab(id);
      }}
    />
  );
}

/** Moves the active tab to another panel, for those who don't drag. */
export function MoveToButton() {
  const dispatch = useLayoutDispatch();
  const ownSide = usePanelSide();
  const id = useWidgetRecord()?.activeTabId;
  // A tab without a list of its own may go to any side. The panel it is in drops out below: from
  // the left panel, a tab that allows left and right is offered only right.
  const allowed = useLayout(({ tabs }) => tabs[id ?? ""]?.allowedPanelTargets) ?? panelSides;
  const { translate } = useTranslation();
  const menuItems = panelSides
    .filter((side) => side !== ownSide && allowed.includes(side))
    .map((side) => (
      <MenuItem
        key={side}
        startIcon={getDockIcon(side)}
        onClick={() => {
          // The id is made at the click, so each move brings a fresh one for a widget that the
          // target may need.
          const target = { type: "panel", side, newWidgetId: Guid.createValue() } as const;
          if (!id) return;
          dispatch({ type: "WIDGET_TAB_MOVE", id, target });
          focusTab(id);
        }}
      >
        {translate(`widget.panels.${side}`)}
      </MenuItem>
    ));
  return (
    <WidgetMenuAction label={translate("widget.actions.moveTo")} icon={<SvgViewLayouts />} menuItems={menuItems} />
  );
}

/** Gives the widget the room of the whole layout, and takes it back. */
export function MaximizeToggle() {
  const id = useWidgetId();
  const { translate } = useTranslation();
  // The store holds a single id, so maximizing one widget ends the maximizing of another.
  // Comparing inside the selector renders this button again only when its own answer changes.
  const isMaximized = useMaximizedWidgetStore((state) => state.id === id);
  const setId = useMaximizedWidgetStore((state) => state.setId);
  return (
    <WidgetAction
      label={translate(isMaximized ? "widget.actions.restore" : "widget.actions.maximize")}
      icon={isMaximized ? <SvgMinimize /> : <SvgWindowMaximize />}
      onClick={() => setId(isMaximized ? undefined : id)}
    />
  );
}

/** Docks the tool settings above the content. */
export function Dock() {
  // Needs no id or side, as the action concerns the tool settings as a whole.
  const dispatch = useLayoutDispatch();
  const { translate } = useTranslation();
  return (
    <WidgetAction
      label={translate("widget.tooltips.dockToolSettings")}
      icon={<SvgDockTop />}
      onClick={() => dispatch({ type: "TOOL_SETTINGS_DOCK" })}
    />
  );
}

/** Pins the panel beside the content, or lets it lie over it. */
export function PinToggle() {
  const dispatch = useLayoutDispatch();
  const side = usePanelSide();
  // Without a panel around, the side is undefined: the button shows as unpinned and a click
  // dispatches nothing.
  const isPinned = useLayout(({ panels }) => side !== undefined && panels[side].pinned);
  const { translate } = useTranslation();
  return (
    <WidgetAction
      label={translate(isPinned ? "widget.tooltips.unpinPanel" : "widget.tooltips.pinPanel")}
      icon={isPinned ? <SvgPin /> : <SvgPinHollow />}
      onClick={() => side && dispatch({ type: "PANEL_TOGGLE_PINNED", side })}
    />
  );
}
