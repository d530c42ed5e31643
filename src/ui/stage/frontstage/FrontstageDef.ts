/*
 * Holds a screen at run time and leads it through its life. The constructor turns the
 * configuration into definitions of panels and widgets, `onActivated` settles the contents,
 * `waitUntilReady` waits for the controls, and `onFrontstageReady` opens windows and starts the
 * tool. `onDeactivated` closes the windows and puts the former default tool back. The layout
 * itself lives in `FrontstageLayout`, which reads the closing and ready flags kept here to decide
 * whether a change is announced, and writes new panel states into the definitions.
 */
import type { ReactNode } from "react";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { RectangleProps, SizeProps } from "#ui/kit/foundation/Rectangle.ts";
import { UiError } from "#ui/kit/foundation/UiError.ts";
import type { ContentControl } from "#ui/stage/content/ContentControl.ts";
import type { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import { ContentGroupProvider } from "#ui/stage/content/ContentGroupProvider.ts";
import type { ContentLayoutDef } from "#ui/stage/content/ContentLayoutDef.ts";
import { InternalContentViewManager } from "#ui/stage/content/InternalContentViewManager.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import { StageUsage } from "#ui/stage/items/UiItemsProvider.ts";
import type { LayoutAction } from "#ui/stage/nineZone/LayoutAction.ts";
import {
  getTabLocation,
  getWidget,
  getWidgetLocation,
  isFloatingWidgetLocation,
  isPanelTabLocation,
  isPopoutWidgetLocation,
} from "#ui/stage/nineZone/locations.ts";
import type { NineZoneState, PositionProps } from "#ui/stage/nineZone/NineZoneState.ts";
import { StagePanelLocation } from "#ui/stage/StagePanelLocation.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import type { WidgetConfig } from "#ui/stage/WidgetConfig.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";
import type { ConfigurableUiControl, WidgetControl } from "#ui/stage/widgets/ConfigurableUiControl.ts";
import { WidgetDef, WidgetType } from "#ui/stage/widgets/WidgetDef.ts";
import { frontstageEvents } from "./activeFrontstage.ts";
import { deleteSavedLayout } from "./deleteSavedLayout.ts";
import { type FrontstageConfig, type FrontstageProvider, getStagePanel } from "./FrontstageConfig.ts";
import { FrontstageLayout } from "./FrontstageLayout.ts";
import { StagePanelDef } from "./StagePanelDef.ts";
import { TimeTracker } from "./TimeTracker.ts";

const category = getLoggerCategory("FrontstageDef");
const { Top, Left, Right, Bottom } = StagePanelLocation;

/**
 * A screen while the application runs: its panels with their widgets, its contents and its layout.
 * `InternalFrontstageManager` makes it, shows it and leaves it.
 */
export class FrontstageDef {
  readonly id: string;
  readonly initialConfig: FrontstageConfig;
  readonly frontstageProvider: FrontstageProvider | undefined;
  readonly contentGroupProvider: ContentGroupProvider | undefined;
  readonly usage: string;
  readonly version: number;
  readonly toolSettings: WidgetDef | undefined;
  /** Shown while the active tool has no settings. */
  readonly activeToolEmptyNode: ReactNode;
  readonly statusBar: WidgetDef | undefined;
  readonly contentManipulation: WidgetDef | undefined;
  readonly viewNavigation: WidgetDef | undefined;
  readonly topPanel: StagePanelDef | undefined;
  readonly leftPanel: StagePanelDef | undefined;
  readonly rightPanel: StagePanelDef | undefined;
  readonly bottomPanel: StagePanelDef | undefined;
  /** How long the screen has been shown. */
  readonly timeTracker = new TimeTracker();
  /**
   * Known at once if the configuration holds a group. With a provider it is usually undefined
   * until the first activation, and a later activation keeps the old group until the new one has
   * arrived.
   */
  contentGroup: ContentGroup | undefined;
  /** Set when the screen is activated. */
  contentLayoutDef: ContentLayoutDef | undefined;
  /**
   * Undefined until a content floats, and again once the screen is left. The list is replaced
   * rather than changed in place, so one that was read earlier stays as it was.
   */
  floatingContentControls: readonly ContentControl[] | undefined;
  /** Whether its widgets and contents are ready. */
  isReady = false;
  /** Whether it is being left. */
  isStageClosing = false;
  /** Whether the page is going away. */
  isApplicationClosing = false;
  /**
   * Made before the body of the constructor runs, when the id and the panels are still unset. That
   * works because `FrontstageLayout` only stores the reference at first.
   */
  private readonly layout = new FrontstageLayout(this);
  private isActivated = false;
  /** What the tool administrator had before `defaultTool` took its place. */
  private defaultToolBefore: string | undefined;

  constructor(config: FrontstageConfig, frontstageProvider?: FrontstageProvider) {
    this.id = config.id;
    this.initialConfig = config;
    this.frontstageProvider = frontstageProvider;
    // Only instances of the class count as providers. A plain object with the same methods would
    // be taken for a finished group.
    if (config.contentGroup instanceof ContentGroupProvider) this.contentGroupProvider = config.contentGroup;
    else this.contentGroup = config.contentGroup;
    this.usage = config.usage ?? StageUsage.General;
    this.version = config.version;
    const createWidgetDef = (widget: WidgetConfig | undefined, type: WidgetType) =>
      widget && new WidgetDef(widget, type);
    this.toolSettings = createWidgetDef(config.toolSettings, WidgetType.ToolSettings);
    this.activeToolEmptyNode = config.toolSettings?.activeToolEmptyNode;
    this.statusBar = createWidgetDef(config.statusBar, WidgetType.StatusBar);
    this.contentManipulation = createWidgetDef(config.contentManipulation, WidgetType.Tool);
    this.viewNavigation = createWidgetDef(config.viewNavigation, WidgetType.Navigation);
    // A panel that the configuration leaves out stays undefined here, and `panelDefs` filters it
    // out later.
    const createPanelDef = (location: StagePanelLocation) => {
      const panel = getStagePanel(location, config);
      return panel && new StagePanelDef(location, panel);
    };
    this.topPanel = createPanelDef(Top);
    this.leftPanel = createPanelDef(Left);
    this.rightPanel = createPanelDef(Right);
    this.bottomPanel = createPanelDef(Bottom);
  }

  static async create(providerOrConfig: FrontstageProvider | FrontstageConfig): Promise<FrontstageDef> {
    // `in` looks along the prototype chain too, so a provider written as a class with a
    // `frontstageConfig` method is recognised as well as a plain object.
    if ("frontstageConfig" in providerOrConfig)
      return new FrontstageDef(providerOrConfig.frontstageConfig(), providerOrConfig);
    return new FrontstageDef(providerOrConfig);
  }

  // Its life

  /** Called when the screen is about to be shown. */
  async onActivated(): Promise<void> {
    // Set before the wait below, so that `onDeactivated` can clear it while the provider is still
    // at work.
    this.isActivated = true;
    this.updateWidgetDefs();
    if (this.contentGroupProvider) {
      const contentGroup = await this.contentGroupProvider.contentGroup(this.initialConfig);
      // People have gone on to another screen meanwhile.
      if (!this.isActivated) return;
      this.contentGroup = contentGroup;
    }
    const { contentGroup } = this;
    if (!contentGroup) throw new UiError(category, "onActivated: Content Group not defined");
    this.setContentLayoutAndGroup(InternalContentViewManager.layouts.getForGroup(contentGroup), contentGroup);
    this.timeTracker.startTiming();
    await this._onActivated();
  }

  /** Called before another screen is shown. The layout stays as it is. */
  async onDeactivated(): Promise<void> {
    // Cleared before anything is awaited, so that an `onActivated` still waiting for its provider
    // finds it and gives up.
    this.isActivated = false;
    this.forEachControl((control) => control.onFrontstageDeactivated());
    this.contentGroup?.onFrontstageDeactivated();
    await this.contentGroupProvider?.onFrontstageDeactivated();
    this.timeTracker.stopTiming();
    // Until this is cleared, a layout change in a screen that isn't ready emits no
    // `onFrontstageNineZoneStateChangedEvent`. Changed states of panels and widgets are still
    // announced.
    this.isStageClosing = true;
    try {
      // Closes the windows without docking their widgets. They stay in the layout as popouts, from
      // which `openWindows` brings them back when the screen is ready again.
      this.layout.closeWindows();
      if (this.floatingContentControls) {
        this.floatingContentControls = undefined;
        frontstageEvents.onCloseFloatingContentsEvent.emit();
      }
      // Only a screen that has put its own tool in place has something to give back. Clearing the
      // note lets the next `startTool` take down a fresh value.
      if (this.defaultToolBefore !== undefined && VarnixApp.initialized) {
        VarnixApp.toolAdmin.defaultToolId = this.defaultToolBefore;
        this.defaultToolBefore = undefined;
      }
      await this._onDeactivated();
    } finally {
      // Also reached when `_onDeactivated` fails. Otherwise the screen would count as closing from
      // then on and could hold back later layout events.
      this.isStageClosing = false;
    }
  }

  /** Resolves when its widgets and the contents that its layout shows are ready. */
  async waitUntilReady(): Promise<void> {
    this.isReady = false;
    const { contentGroup, contentLayoutDef } = this;
    const indexes = contentLayoutDef?.getUsedContentIndexes() ?? [];
    // An index without a content, or a content without a control, yields an empty list, which
    // `flatMap` drops. With indexes 0 and 2 and only two contents, index 2 finds nothing and just
    // the control of index 0 is awaited.
    const contentControls = indexes.flatMap((index) => {
      const content = contentGroup?.contentPropsList[index];
      return (content && contentGroup?.getContentControl(content, index)) ?? [];
    });
    const controls = [...this.widgetControls, ...contentControls];
    // Each rejection is handled by itself, so one control that fails doesn't end the wait for the
    // others. A control whose promise never settles does hold up the screen.
    await Promise.all(controls.map(({ isReady }) => isReady.catch(UnexpectedErrors.handle)));
    this.isReady = true;
  }

  /** Called once the screen is ready. */
  onFrontstageReady(): void {
    UiShowHideManager.handleFrontstageReady();
    // From here on each change of the layout opens and closes windows as well. Until this call, a
    // popout in the layout has no effect on them.
    this.layout.openWindows();
    this.forEachControl((control) => control.onFrontstageReady());
    this.contentGroup?.onFrontstageReady();
    // Not awaited, so `_onFrontstageReady` may run before the tool has started.
    if (VarnixApp.initialized) this.startTool().catch(UnexpectedErrors.handle);
    this._onFrontstageReady();
  }

  /** Calls a function for each control. A control that fails harms only itself. */
  private forEachControl(call: (control: ConfigurableUiControl) => void): void {
    // The two lists are copied first, so a control that causes others to be added or removed
    // doesn't disturb the loop. Floating contents aren't among them.
    for (const control of [...this.widgetControls, ...this.contentControls]) {
      try {
        call(control);
      } catch (error) {
        UnexpectedErrors.handle(error);
      }
    }
  }

  private async startTool(): Promise<void> {
    const { toolAdmin, tools } = VarnixApp;
    const { defaultTool } = this.initialConfig;
    // Nothing is noted in this case, so leaving the screen doesn't touch the administrator's
    // default.
    if (!defaultTool) return toolAdmin.startDefaultTool();
    // Keeps the first value if this runs again before the screen is left. With "A" as the
    // administrator's tool and "B" as the screen's, the first run notes "A" and sets "B". A second
    // run finds "B" but still keeps "A", which is what leaving restores.
    this.defaultToolBefore ??= toolAdmin.defaultToolId;
    toolAdmin.defaultToolId = defaultTool;
    await tools.run(defaultTool);
  }

  /**
   * These three are for subclasses. The first runs once the contents are set, the second after the
   * windows are closed and the former tool is back. Both are awaited, so a failure in them rejects
   * the call that led here.
   */
  protected async _onActivated(): Promise<void> {}
  protected async _onDeactivated(): Promise<void> {}
  protected _onFrontstageReady(): void {}

  setIsApplicationClosing(isApplicationClosing: boolean): void {
    this.isApplicationClosing = isApplicationClosing;
  }

  // Its contents

  /** The controls that have been made. */
  get contentControls(): readonly ContentControl[] {
    return this.contentGroup?.contentControls ?? [];
  }

  setContentLayoutAndGroup(contentLayout: ContentLayoutDef, contentGroup: ContentGroup): void {
    // Both fields are set before the event, since listeners such as `useActiveContents` read them
    // from the screen and not from the event.
    this.contentLayoutDef = contentLayout;
    this.contentGroup = contentGroup;
    frontstageEvents.onContentLayoutActivatedEvent.emit({ contentLayout, contentGroup });
  }

  /** Makes the first content the active one. Returns whether there is one. */
  async setActiveContent(): Promise<boolean> {
    const first = this.contentGroup?.contentPropsList[0];
    if (!first) return false;
    const control = this.contentGroup?.getContentControl(first, 0);
    // A node that the content brings along wins over the one of its control.
    const node = first.content ?? control?.reactNode;
    if (!node) return false;
    InternalContentViewManager.setActive(node, true);
    // Without a viewport it is enough that the node is active. With one, the result depends on
    // whether the view manager accepts it.
    if (!control?.viewport || !VarnixApp.initialized) return true;
    return (await VarnixApp.viewManager.setSelectedView(control.viewport)) === CorvaneStatus.SUCCESS;
  }

  /** Makes the content that consists of this viewport the active one. */
  setActiveViewFromViewport(viewport: ScreenViewport): void {
    // Floating contents come first, so they win if both lists hold a control with this viewport.
    const controls = [...(this.floatingContentControls ?? []), ...this.contentControls];
    const control = controls.find((other) => other.viewport === viewport);
    if (!control) return;
    InternalContentViewManager.setActive(control.reactNode, true);
    VarnixApp.viewManager.setSelectedView(viewport).catch(UnexpectedErrors.handle);
  }

  addFloatingContentControl(contentControl?: ContentControl): void {
    if (!contentControl) return;
    this.floatingContentControls = [...(this.floatingContentControls ?? []), contentControl];
    InternalContentViewManager.onAvailableContentChangedEvent.emit({ contentId: contentControl.uniqueId });
  }

  dropFloatingContentControl(contentControl?: ContentControl): void {
    // A control that isn't in the list is neither dropped nor announced, so a second call does
    // nothing. Adding doesn't look for duplicates, but one drop removes them all.
    if (!contentControl || !this.floatingContentControls?.includes(contentControl)) return;
    this.floatingContentControls = this.floatingContentControls.filter((other) => other !== contentControl);
    InternalContentViewManager.onAvailableContentChangedEvent.emit({ contentId: contentControl.uniqueId });
  }

  // Its panels and widgets

  get panelDefs(): readonly StagePanelDef[] {
    // The order matters to `findWidgetDef`: if two widgets share an id, the one in the earlier
    // panel is found, and the four fixed ones come last.
    const panelDefs = [this.leftPanel, this.rightPanel, this.topPanel, this.bottomPanel];
    return panelDefs.filter((panelDef) => panelDef !== undefined);
  }

  getStagePanelDef(location: StagePanelLocation): StagePanelDef | undefined {
    return this.panelDefs.find((panelDef) => panelDef.location === location);
  }

  /** The widgets of the panels, and the four with a place of their own. */
  get widgetDefs(): readonly WidgetDef[] {
    const fixed = [this.toolSettings, this.statusBar, this.contentManipulation, this.viewNavigation];
    return [
      ...this.panelDefs.flatMap(({ widgetDefs }) => widgetDefs),
      ...fixed.filter((widgetDef) => widgetDef !== undefined),
    ];
  }

  findWidgetDef(id: string): WidgetDef | undefined {
    return this.widgetDefs.find((widgetDef) => widgetDef.id === id);
  }

  private get widgetControls(): readonly WidgetControl[] {
    // Covers the widgets of panels only. The tool settings, the status bar and the toolbars are
    // neither waited for nor told when the screen becomes ready or is left.
    const controls = this.panelDefs.flatMap(({ widgetDefs }) => widgetDefs.map(({ widgetControl }) => widgetControl));
    return controls.filter((control) => control !== undefined);
  }

  /** Takes over the widgets that items providers have now. */
  updateWidgetDefs(): void {
    // Gathered from all panels before the first is updated, since each panel is handed the own
    // widgets of the others too.
    const taken = this.panelDefs.flatMap(({ ownWidgetDefs }) => ownWidgetDefs);
    for (const panelDef of this.panelDefs)
      panelDef.updateDynamicWidgetDefs(this.id, this.usage, panelDef.location, undefined, taken);
    frontstageEvents.onFrontstageWidgetsChangedEvent.emit({ frontstageDef: this });
  }

  // Its layout

  get nineZoneState(): NineZoneState | undefined {
    return this.layout.state;
  }

  /**
   * Assigning the layout that is already there does nothing. While the screen's windows are shown,
   * a new layout can be taken back because a window fails to open, so read the property again
   * rather than rely on the assigned value.
   */
  set nineZoneState(state: NineZoneState | undefined) {
    this.layout.state = state;
  }

  /** Changes nothing while there is no layout. */
  dispatch(action: LayoutAction): void {
    this.layout.dispatch(action);
  }

  /** Makes several changes of the layout count as one. */
  batch(change: () => void): void {
    this.layout.batch(change);
  }

  /** Goes back to the layout that the screen began with, and forgets the saved one. */
  restoreLayout(): void {
    // The definitions go back first, so that they have their defaults when listeners hear of the
    // empty layout and then of the restore. While the layout is undefined, `dispatch` changes
    // nothing.
    for (const panelDef of this.panelDefs) panelDef.restoreDefaults();
    deleteSavedLayout(this.id).catch(UnexpectedErrors.handle);
    this.nineZoneState = undefined;
    frontstageEvents.onFrontstageRestoreLayoutEvent.emit({ frontstageDef: this });
  }

  /** Whether people see a widget, or could if it weren't behind others. */
  isWidgetDisplayed(widgetId: string): boolean {
    const state = this.nineZoneState;
    const location = state && getTabLocation(state, widgetId);
    if (!location) return false;
    if (!isPanelTabLocation(location)) return true;
    // In a panel both conditions must hold. An open widget on the left side gives `false` while
    // the left panel is collapsed.
    return this.findWidgetDef(widgetId)?.state === WidgetState.Open && !state.panels[location.side].collapsed;
  }

  floatWidget(widgetId: string, position?: PositionProps, size?: SizeProps): void {
    // An id that none of the screen's definitions has is ignored and never reaches the layout.
    if (this.findWidgetDef(widgetId)) this.dispatch({ type: "WIDGET_TAB_FLOAT", id: widgetId, position, size });
  }

  /** Gives a widget a window of its own. */
  popoutWidget(widgetId: string, position?: PositionProps, size?: SizeProps): void {
    if (this.findWidgetDef(widgetId)) this.dispatch({ type: "WIDGET_TAB_POPOUT", id: widgetId, position, size });
  }

  /** Puts what floats or has a window back into its panel. */
  dockWidgetContainerByContainerId(widgetContainerId: string): void {
    const location = this.nineZoneState && getWidgetLocation(this.nineZoneState, widgetContainerId);
    // A container that stands in a panel already matches neither case, so nothing is dispatched.
    if (isFloatingWidgetLocation(location))
      this.dispatch({ type: "FLOATING_WIDGET_SEND_BACK", id: location.floatingWidgetId });
    else if (isPopoutWidgetLocation(location))
      this.dispatch({ type: "POPOUT_WIDGET_SEND_BACK", id: location.popoutWidgetId });
  }

  /** Returns whether there is such a floating widget. */
  setFloatingWidgetContainerBounds(floatingWidgetId: string, bounds: RectangleProps): boolean {
    if (!this.nineZoneState?.floatingWidgets.byId[floatingWidgetId]) return false;
    // Batched so that followers get one change, and never see the new bounds without the mark that
    // the size was set by hand.
    this.batch(() => {
      this.dispatch({ type: "FLOATING_WIDGET_SET_BOUNDS", id: floatingWidgetId, bounds });
      this.dispatch({ type: "FLOATING_WIDGET_SET_USER_SIZED", id: floatingWidgetId, userSized: true });
    });
    return true;
  }

  /** Returns where a floating widget is on the page, or would be if it were drawn. */
  getFloatingWidgetContainerBounds(floatingWidgetId?: string): RectangleProps | undefined {
    const stored = floatingWidgetId && this.nineZoneState?.floatingWidgets.byId[floatingWidgetId]?.bounds;
    if (!stored) return undefined;
    // Escaping keeps a quote or a backslash in the id from breaking the selector.
    const selector = `.nz-widget-floatingWidget[data-widget-id="${CSS.escape(floatingWidgetId)}"]`;
    const drawn = document.querySelector(selector)?.getBoundingClientRect();
    // The measured rectangle wins over the stored one. Only the four sides are copied, so callers
    // get a plain object and not a `DOMRect`.
    const { left, top, right, bottom } = drawn ?? stored;
    return { left, top, right, bottom };
  }

  /** Notes the window of a widget for the next time. */
  saveChildWindowSizeAndPosition(childWindowId: string, childWindow: Window): void {
    const state = this.nineZoneState;
    // Ignores a window whose widget is no longer a popout in the layout, for instance because it
    // has been docked meanwhile.
    if (!state || !isPopoutWidgetLocation(getWidgetLocation(state, childWindowId))) return;
    // The first tab stands for the whole window: the bounds are noted under its id, even if the
    // window holds several tabs.
    const [id] = getWidget(state, childWindowId).tabs;
    if (!this.findWidgetDef(id)) return;
    // The outer size includes the frame and bars of the window, the inner one only the page. A
    // page of 600 by 400 in a window that adds 16 and 39 is noted as 616 by 439 with a content
    // size of 600 by 400.
    const { screenLeft, screenTop, outerWidth, outerHeight, innerWidth, innerHeight } = childWindow;
    this.dispatch({
      type: "WIDGET_TAB_SET_POPOUT_BOUNDS",
      id,
      position: { x: screenLeft, y: screenTop },
      size: { width: outerWidth, height: outerHeight },
      contentSize: { width: innerWidth, height: innerHeight },
    });
  }
}
