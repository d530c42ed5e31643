import type { RectangleProps, SizeProps } from "#ui/kit/foundation/Rectangle.ts";
import type { PanelSide, PanelSizeSpec, PositionProps, TabState } from "./NineZoneState.ts";

/** Everything that can be done to a layout. `NineZoneStateReducer` does it. */
export type LayoutAction =
  { readonly type: "RESIZE"; readonly size: SizeProps } | PanelAction | TabAction | WidgetAction | ToolSettingsAction;

type PanelAction =
  | { readonly type: "PANEL_SET_COLLAPSED"; readonly side: PanelSide; readonly collapsed: boolean }
  | { readonly type: "PANEL_SET_PINNED"; readonly side: PanelSide; readonly pinned: boolean }
  | { readonly type: "PANEL_TOGGLE_PINNED"; readonly side: PanelSide }
  | { readonly type: "PANEL_SET_RESIZABLE"; readonly side: PanelSide; readonly resizable: boolean }
  | { readonly type: "PANEL_SET_SIZE"; readonly side: PanelSide; readonly size: PanelSizeSpec }
  | { readonly type: "PANEL_SET_MIN_SIZE"; readonly side: PanelSide; readonly minSize: PanelSizeSpec }
  | { readonly type: "PANEL_SET_MAX_SIZE"; readonly side: PanelSide; readonly maxSize: PanelSizeSpec }
  | { readonly type: "PANEL_SET_SPLITTER_PERCENT"; readonly side: PanelSide; readonly percent: number };

type TabAction =
  | {
      /** Adds the tab of a widget definition. */
      readonly type: "WIDGET_DEF_ADD";
      readonly id: string;
      readonly overrides: Partial<TabArgs>;
      readonly location: "floating" | "panel";
      readonly floatingWidget: { readonly id: string; readonly preferredPosition?: PositionProps };
      readonly panelSection: PanelSection;
    }
  | { readonly type: "WIDGET_TABS_REMOVE"; readonly ids: readonly string[] }
  | { readonly type: "WIDGET_TAB_ADD_TO_WIDGET"; readonly id: string; readonly widgetId: string }
  /** Opens the tab where it is, or where it was before it was hidden. */
  | { readonly type: "WIDGET_TAB_OPEN"; readonly id: string }
  /** Opens the tab, and brings it in front of what floats. */
  | { readonly type: "WIDGET_TAB_SHOW"; readonly id: string }
  /** Takes the tab out of its widget. */
  | { readonly type: "WIDGET_TAB_HIDE"; readonly id: string }
  /** Stops showing the tab, which stays in its widget. */
  | { readonly type: "WIDGET_TAB_CLOSE"; readonly id: string }
  | {
      readonly type: "WIDGET_TAB_FLOAT";
      readonly id: string;
      readonly position?: PositionProps;
      readonly size?: SizeProps;
    }
  | {
      /** Gives the tab a window of its own. */
      readonly type: "WIDGET_TAB_POPOUT";
      readonly id: string;
      readonly position?: PositionProps;
      readonly size?: SizeProps;
    }
  | { readonly type: "WIDGET_TAB_UNLOAD"; readonly id: string }
  | { readonly type: "WIDGET_TAB_SET_LABEL"; readonly id: string; readonly label: string }
  | {
      /** Records the window of a tab for the next time. */
      readonly type: "WIDGET_TAB_SET_POPOUT_BOUNDS";
      readonly id: string;
      readonly position: PositionProps;
      readonly size: SizeProps;
      readonly contentSize: SizeProps;
    }
  | { readonly type: "WIDGET_TAB_DRAG_START"; readonly id: string }
  /** Ends a drag that changes nothing. */
  | { readonly type: "WIDGET_TAB_DRAG_END" }
  /** Moves a tab, and ends its drag. */
  | { readonly type: "WIDGET_TAB_MOVE"; readonly id: string; readonly target: DropTarget };

type WidgetAction =
  | { readonly type: "WIDGET_SET_MINIMIZED"; readonly id: string; readonly minimized: boolean }
  /** Moves a widget with all its tabs. */
  | { readonly type: "WIDGET_MOVE"; readonly id: string; readonly target: DropTarget }
  | { readonly type: "FLOATING_WIDGET_SEND_BACK"; readonly id: string }
  | { readonly type: "FLOATING_WIDGET_BRING_TO_FRONT"; readonly id: string }
  | { readonly type: "FLOATING_WIDGET_SET_BOUNDS"; readonly id: string; readonly bounds: RectangleProps }
  | { readonly type: "FLOATING_WIDGET_SET_USER_SIZED"; readonly id: string; readonly userSized: boolean }
  | { readonly type: "POPOUT_WIDGET_SEND_BACK"; readonly id: string };

type ToolSettingsAction =
  | { readonly type: "TOOL_SETTINGS_ADD_DOCKED"; readonly id: string; readonly overrides: Partial<TabArgs> }
  /** The tab is in a widget already. */
  | { readonly type: "TOOL_SETTINGS_ADD_WIDGET"; readonly id: string }
  /** Makes the docked tool settings a floating widget, which the pointer then drags. */
  | { readonly type: "TOOL_SETTINGS_DRAG_START"; readonly newFloatingWidgetId: string }
  | { readonly type: "TOOL_SETTINGS_DOCK" };

/** What a new tab is given. */
export type TabArgs = Omit<TabState, "id" | "unloaded" | "popoutBounds">;

/** A section of a panel, with the id of the widget that forms it. */
export interface PanelSection {
  readonly id: string;
  readonly side: PanelSide;
  readonly index: number;
}

/** Where dragged tabs go. `newWidgetId` is the id of the widget that they form there. */
export type DropTarget =
  | { readonly type: "panel"; readonly side: PanelSide; readonly newWidgetId: string }
  | {
      readonly type: "section";
      readonly side: PanelSide;
      readonly sectionIndex: number;
      readonly newWidgetId: string;
    }
  | { readonly type: "widget"; readonly widgetId: string }
  | { readonly type: "tab"; readonly widgetId: string; readonly tabIndex: number }
  | {
      readonly type: "floating";
      readonly newWidgetId: string;
      readonly position: PositionProps;
      readonly size?: SizeProps;
    };
