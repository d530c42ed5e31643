import type { RectangleProps, SizeProps } from "#ui/kit/foundation/Rectangle.ts";

/** The edges of the screen that have a panel, in the order in which panels are listed. */
export const panelSides = ["left", "right", "top", "bottom"] as const;
export type PanelSide = (typeof panelSides)[number];

/**
 * The layout of one screen: its panels, the boxes in them with their tabs, and what floats or has a window of its own.
 * An action replaces the records that it changes, and no others: compare records to see what changed.
 */
export interface NineZoneState {
  /** The tab that the pointer drags. It stays in its widget until it is dropped. */
  readonly draggedTab?: DraggedTabState;
  readonly floatingWidgets: WidgetList<FloatingWidgetState>;
  readonly popoutWidgets: WidgetList<PopoutWidgetState>;
  readonly panels: PanelsState;
  /** All widgets by id, wherever they lie. Each lies in one panel, floats, or has a window. */
  readonly widgets: RecordsById<WidgetRecord>;
  /** All tabs by id, in the order in which they were added. A tab that is in no widget is hidden. */
  readonly tabs: RecordsById<TabState>;
  /** Where hidden tabs go when they are opened again. */
  readonly savedTabs: WidgetList<SavedTabState>;
  readonly toolSettings?: ToolSettingsState;
  /** The size of the layout's area, in pixels. */
  readonly size: SizeProps;
}

export type RecordsById<T> = Readonly<Partial<Record<string, T>>>;

/** Records by id. `allIds` orders them; of widgets that float, the last is on top. */
export interface WidgetList<T> {
  readonly byId: RecordsById<T>;
  readonly allIds: readonly string[];
}

export type PanelsState = Readonly<Record<PanelSide, PanelState>>;

export interface PanelState {
  readonly side: PanelSide;
  /** The ids of its widgets: the start section first, then the end section. */
  readonly widgets: readonly string[];
  readonly maxWidgetCount: number;
  /** A collapsed panel shows none of its widgets. */
  readonly collapsed: boolean;
  /** A panel that isn't pinned lies over the content, and collapses when people go on with the content. */
  readonly pinned: boolean;
  readonly resizable: boolean;
  /** In pixels. A panel without a size doesn't show. */
  readonly size?: number;
  /** In pixels; a panel without them has the limits of the screen. */
  readonly minSize?: number;
  readonly maxSize?: number;
  /** The length of the start section in percent of the panel's; 50 when absent. */
  readonly splitterPercent?: number;
  /** Whether a top or bottom panel runs across the whole width. */
  readonly span?: boolean;
}

/** A box that holds tabs, and shows the content of the active one. */
export interface WidgetRecord {
  readonly id: string;
  /** Never empty: a widget goes with its last tab. */
  readonly tabs: readonly string[];
  readonly activeTabId: string;
  /** A minimized widget shows its tab bar only. */
  readonly minimized: boolean;
}

export interface TabState {
  /** The id of the widget definition whose content it shows. */
  readonly id: string;
  readonly label: string;
  /** The panels that take it; absent: all. */
  readonly allowedPanelTargets?: readonly PanelSide[];
  readonly hideWithUiWhenFloating: boolean;
  /** Whether people may have it float; absent: yes. */
  readonly canFloat?: boolean;
  /** Whether it may have a window of its own; absent: yes. */
  readonly canPopout?: boolean;
  readonly isFloatingWidgetResizable: boolean;
  readonly preferredFloatingWidgetSize?: SizeProps;
  /** When present, its section in a panel is as long as its content. */
  readonly preferredPanelWidgetSize?: PreferredPanelSize;
  /** Whether people or the app set its floating size. */
  readonly userSized: boolean;
  /** Whether its content waits to be made until it is opened again. */
  readonly unloaded: boolean;
  /** The window it had last. */
  readonly popoutBounds?: PopoutBounds;
}

export type PreferredPanelSize = "fit-content";

/** The length of a panel across the screen's edge: pixels, or a part of the layout's area. */
export type PanelSizeSpec = number | { readonly percentage: number };

/** In pixels of the screen; `contentSize` without the window's frame. */
export interface PopoutBounds {
  readonly position: PositionProps;
  readonly size: SizeProps;
  readonly contentSize?: SizeProps;
}

export interface PositionProps {
  readonly x: number;
  readonly y: number;
}

/** A widget that lies over the content. Its `id` is that of its `WidgetRecord`. */
export interface FloatingWidgetState {
  readonly id: string;
  /** In pixels of the layout's area. */
  readonly bounds: RectangleProps;
  readonly home: PanelHomeState;
  /** Whether people or the app set its size. Otherwise it is as large as its content. */
  readonly userSized: boolean;
  readonly resizable: boolean;
}

/** The place in a panel that a floating widget or a window goes back to. */
export interface PanelHomeState {
  readonly side: PanelSide;
  readonly widgetId?: string;
  /** The index of a section. */
  readonly widgetIndex: number;
}

/** A widget with a window of its own, which holds one tab. Its `id` is that of its `WidgetRecord`. */
export interface PopoutWidgetState {
  readonly id: string;
  /** The window that it was given, in pixels of the screen. Without a position it stands where it fits. */
  readonly position?: PositionProps;
  readonly size: SizeProps;
}

export interface SavedTabState {
  readonly id: string;
  /** Where it was when it was last hidden. */
  readonly home?: TabHomeState;
  readonly removed?: RemovedTabState;
}

/** What people made of a tab whose definition isn't there for now. */
export interface RemovedTabState {
  readonly place: "shown" | "hidden" | "popout";
  /** Whether it was the active tab of its widget. */
  readonly isActive: boolean;
  readonly tab: Pick<TabState, "popoutBounds" | "preferredFloatingWidgetSize" | "userSized">;
}

export type TabHomeState = PanelTabHomeState | FloatingTabHomeState;

/** The place of a tab in a panel. */
export interface PanelTabHomeState extends PanelHomeState {
  readonly widgetId: string;
  readonly tabIndex: number;
}

/** The place of a tab in a floating widget, with the widget as it was. */
export interface FloatingTabHomeState {
  readonly widgetId: string;
  readonly tabIndex: number;
  readonly floatingWidget: FloatingWidgetState;
}

/** The settings of the active tool: docked above the content, or a tab in a widget. */
export type ToolSettingsState =
  | { readonly tabId: string; readonly type: "docked"; readonly hidden: boolean }
  | { readonly tabId: string; readonly type: "widget" };

export interface DraggedTabState {
  readonly tabId: string;
}
