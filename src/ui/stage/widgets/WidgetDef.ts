/*
 * Ties the configuration of one widget to the layout of the active screen. No state is stored
 * here: `state` derives it from the layout, and changes leave as actions dispatched to the active
 * frontstage, which is looked up anew on each call. Content comes from the configuration or from a
 * control that is taken out of the registry of classes when something first needs it. That control
 * is then kept, so reading a getter can run its constructor and its `initialize`.
 */
import type { ReactNode } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { SizeProps } from "#ui/kit/foundation/Rectangle.ts";
import type { BadgeKind, BadgeType } from "#ui/kit/icons/Badge.tsx";
import { getActiveFrontstageDef } from "#ui/stage/frontstage/activeFrontstage.ts";
import type { FrontstageDef } from "#ui/stage/frontstage/FrontstageDef.ts";
import { getStageWindows } from "#ui/stage/frontstage/stageWindows.ts";
import { getTabLocation, isPopoutTabLocation } from "#ui/stage/nineZone/locations.ts";
import type { PositionProps, PreferredPanelSize } from "#ui/stage/nineZone/NineZoneState.ts";
import type { StagePanelLocation } from "#ui/stage/StagePanelLocation.ts";
import type { CanFloatWidgetOptions, WidgetConfig } from "#ui/stage/WidgetConfig.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";
import { type ConfigurableUiControl, type ConfigurableUiControlType, WidgetControl } from "./ConfigurableUiControl.ts";
import { getWidgetState } from "./getWidgetState.ts";
import { InternalConfigurableUiManager } from "./InternalConfigurableUiManager.ts";

/** What a widget is for: most stand in panels, four have a place of their own. */
export const WidgetType = { Panel: 0, Tool: 1, Navigation: 2, ToolSettings: 3, StatusBar: 4 } as const;
export type WidgetType = (typeof WidgetType)[keyof typeof WidgetType];

/**
 * Floating has no entry, because its action also carries a position. `setWidgetState` deals with
 * it first, and the states that remain can index this table.
 */
const stateActions = {
  [WidgetState.Open]: "WIDGET_TAB_OPEN",
  [WidgetState.Closed]: "WIDGET_TAB_CLOSE",
  [WidgetState.Hidden]: "WIDGET_TAB_HIDE",
  [WidgetState.Unloaded]: "WIDGET_TAB_UNLOAD",
} as const;

/** A widget of a screen: what it shows, and the handle to open, close and move it. The layout knows where it is. */
export class WidgetDef {
  readonly id: string;
  readonly initialConfig: WidgetConfig;
  readonly type: WidgetType;
  label: string | (() => string);
  /** Called before the content leaves the page, and after it is back. */
  onSaveTransientState: (() => void) | undefined;
  onRestoreTransientState: (() => void) | undefined;
  private control: ConfigurableUiControl | undefined;
  /**
   * Set once making the control has thrown, so that later reads neither try again nor report the
   * same error at each drawing.
   */
  private hasFailed = false;
  private readonly floating: CanFloatWidgetOptions;

  constructor(config: WidgetConfig, type: WidgetType = WidgetType.Panel) {
    this.id = config.id;
    this.initialConfig = config;
    this.type = type;
    this.label = config.label ?? "";
    // When `canFloat` is a boolean or missing, the options are empty and the getters below fall
    // back on their own defaults, such as a resizable window.
    this.floating = typeof config.canFloat === "object" ? config.canFloat : {};
  }

  /** As it is in the active screen. */
  get state(): WidgetState {
    // The default counts only while there is no active layout. A widget that the layout has no
    // place for comes out as Hidden, whatever its default is.
    const layout = getActiveFrontstageDef()?.nineZoneState;
    return layout ? getWidgetState(this.id, layout) : this.defaultState;
  }

  get defaultState(): WidgetState {
    return this.initialConfig.defaultState ?? WidgetState.Closed;
  }

  /** A widget that no panel takes can only float. */
  get isFloatingStateSupported(): boolean {
    // An empty list of panels outweighs `canFloat: false`, so `[]` with `false` gives true. A
    // missing list leaves the decision to `canFloat`, and a missing `canFloat` permits floating.
    const { allowedPanels, canFloat } = this.initialConfig;
    return allowedPanels?.length === 0 || canFloat !== false;
  }

  get floatingContainerId(): string | undefined {
    return this.floating.containerId;
  }

  get defaultFloatingPosition(): PositionProps | undefined {
    return this.floating.defaultPosition;
  }

  get defaultFloatingSize(): SizeProps | undefined {
    return this.floating.defaultSize;
  }

  get hideWithUiWhenFloating(): boolean {
    return this.floating.hideWithUi ?? false;
  }

  get isFloatingStateWindowResizable(): boolean {
    return this.floating.isResizable ?? true;
  }

  get canPopout(): boolean | undefined {
    return this.initialConfig.canPopout;
  }

  get allowedPanelTargets(): readonly StagePanelLocation[] | undefined {
    return this.initialConfig.allowedPanels;
  }

  get preferredPanelSize(): PreferredPanelSize | undefined {
    return this.initialConfig.preferredPanelSize;
  }

  get badgeType(): BadgeType | undefined {
    return this.initialConfig.badge;
  }

  get badgeKind(): BadgeKind | undefined {
    return this.initialConfig.badgeKind;
  }

  get isStatusBar(): boolean {
    return this.type === WidgetType.StatusBar;
  }

  /** Supplies the content when the configuration names a class instead. */
  get widgetControl(): WidgetControl | undefined {
    const control = this.getControl();
    return control instanceof WidgetControl ? control : undefined;
  }

  get reactNode(): ReactNode {
    // Content from the configuration wins, and then the control is not even made. A content of
    // `null` counts as not given.
    return this.initialConfig.content ?? this.widgetControl?.reactNode;
  }

  getWidgetControl(type: ConfigurableUiControlType): ConfigurableUiControl | undefined {
    // Asks the control for its type instead of testing its class, so this also finds controls that
    // are no `WidgetControl`.
    const control = this.getControl();
    return control?.getType() === type ? control : undefined;
  }

  /** Changes the layout of the active screen, if the widget belongs to it. */
  setWidgetState(newState: WidgetState): void {
    const frontstage = this.getFrontstage();
    if (!frontstage || this.isStatusBar) return;
    const { id } = this;
    if (newState === WidgetState.Floating)
      frontstage.dispatch({ type: "WIDGET_TAB_FLOAT", id, position: this.defaultFloatingPosition });
    else frontstage.dispatch({ type: stateActions[newState], id });
  }

  /** Opens the widget and brings it in front of the user. */
  show(): void {
    const frontstage = this.getFrontstage();
    if (!frontstage?.nineZoneState) return;
    const location = getTabLocation(frontstage.nineZoneState, this.id);
    // A popout is in a window of its own, which is focused here besides the change of the layout.
    // If that window isn't found, only the action is dispatched.
    if (isPopoutTabLocation(location)) getStageWindows()?.find(location.popoutWidgetId)?.window.focus();
    frontstage.dispatch({ type: "WIDGET_TAB_SHOW", id: this.id });
  }

  setLabel(label: string | (() => string)): void {
    this.label = label;
    // The action carries plain text, so a function is called here once, even if no screen takes
    // the result. The field keeps the function itself.
    const text = typeof label === "function" ? label() : label;
    this.getFrontstage()?.dispatch({ type: "WIDGET_TAB_SET_LABEL", id: this.id, label: text });
  }

  saveTransientState(): void {
    this.widgetControl?.saveTransientState();
    this.onSaveTransientState?.();
  }

  restoreTransientState(): void {
    // Same order as when saving: first the control, then the callback. Whether the control
    // restored anything is not passed on.
    this.widgetControl?.restoreTransientState();
    this.onRestoreTransientState?.();
  }

  private getFrontstage(): FrontstageDef | undefined {
    const frontstage = getActiveFrontstageDef();
    // The match is by id. Without a layout, or in a screen that doesn't know the id, callers get
    // `undefined` and dispatch nothing.
    return frontstage?.nineZoneState && frontstage.findWidgetDef(this.id) ? frontstage : undefined;
  }

  private getControl(): ConfigurableUiControl | undefined {
    const { classId, id } = this.initialConfig;
    if (this.control || !classId || this.hasFailed) return this.control;
    try {
      this.control = InternalConfigurableUiManager.create(classId, id);
      // Both the field and this link are set before `initialize`, so `onInitialize` can already
      // change the state of the widget, and reading its content from there doesn't make a second
      // control.
      if (this.control instanceof WidgetControl) this.control.widgetDef = this;
      this.control.initialize();
    } catch (error) {
      // Its panel stays empty, and the screen works.
      this.hasFailed = true;
      UnexpectedErrors.handle(error);
    }
    return this.control;
  }
}
