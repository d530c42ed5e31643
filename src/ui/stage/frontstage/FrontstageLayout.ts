import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import type { LayoutAction } from "#ui/stage/nineZone/LayoutAction.ts";
import type { NineZoneState } from "#ui/stage/nineZone/NineZoneState.ts";
import { NineZoneStateReducer } from "#ui/stage/nineZone/NineZoneStateReducer.ts";
import { getPanelSide } from "#ui/stage/StagePanelLocation.ts";
import { getWidgetState } from "#ui/stage/widgets/getWidgetState.ts";
import { frontstageEvents } from "./activeFrontstage.ts";
import { StagePanelState } from "./FrontstageConfig.ts";
import type { FrontstageDef } from "./FrontstageDef.ts";
import { getStageWindows } from "./stageWindows.ts";

/** The layout of one screen. Each change opens and closes the windows of panels, and tells all that follow it. */
export class FrontstageLayout {
  private readonly frontstageDef: FrontstageDef;
  private current: NineZoneState | undefined;
  /** The layout whose states others know. It outlasts a reset, which has no layout for a moment. */
  private announced: NineZoneState | undefined;
  private isBatching = false;
  /** Whether the screen is shown, and its windows with it. */
  private hasWindows = false;
  private cancelOpening: (() => void) | undefined;

  constructor(frontstageDef: FrontstageDef) {
    this.frontstageDef = frontstageDef;
  }

  get state(): NineZoneState | undefined {
    return this.current;
  }

  set state(state: NineZoneState | undefined) {
    const before = this.current;
    if (state === before) return;
    this.current = state;
    if (!this.isBatching) this.applyChange(before);
  }

  /** Changes nothing while there is no layout. */
  dispatch(action: LayoutAction): void {
    if (this.current) this.state = NineZoneStateReducer(this.current, action);
  }

  /** Makes several changes count as one. If they fail half way, none of them does. */
  batch(change: () => void): void {
    if (this.isBatching) {
      change();
      return;
    }
    const before = this.current;
    this.isBatching = true;
    try {
      change();
    } catch (error) {
      this.current = before;
      throw error;
    } finally {
      this.isBatching = false;
    }
    if (this.current !== before) this.applyChange(before);
  }

  /**
   * Opens the windows that panels had when the screen was left. A panel whose window can't open is docked again.
   * People who go from screen to screen come first: a window may open where they are about to click.
   */
  openWindows(): void {
    this.hasWindows = true;
    const windows = getStageWindows();
    const open = () => {
      const ids = this.current?.popoutWidgets.allIds.filter((id) => !windows?.find(id));
      const { failed } = openWindows(this.current, ids ?? []);
      this.batch(() => {
        for (const id of failed) this.dispatch({ type: "POPOUT_WIDGET_SEND_BACK", id });
      });
    };
    this.cancelOpening?.();
    if (windows) this.cancelOpening = windows.afterPause(open);
    else open();
  }

  /** The layout remembers them. */
  closeWindows(): void {
    this.hasWindows = false;
    this.cancelOpening?.();
    getStageWindows()?.closeAll();
  }

  private applyChange(before: NineZoneState | undefined): void {
    if (this.hasWindows && !this.updateWindows(before)) return;
    this.announceStates();
    const { frontstageDef, current: state } = this;
    const isClosing = frontstageDef.isStageClosing || frontstageDef.isApplicationClosing;
    if (isClosing && !frontstageDef.isReady) return;
    frontstageEvents.onFrontstageNineZoneStateChangedEvent.emit({ frontstageDef, state });
  }

  /** Returns `false` if the change was taken back, since a window couldn't open. */
  private updateWindows(before: NineZoneState | undefined): boolean {
    const idsBefore = before?.popoutWidgets.allIds ?? [];
    const ids = this.current?.popoutWidgets.allIds ?? [];
    const { opened, failed } = openWindows(
      this.current,
      ids.filter((id) => !idsBefore.includes(id)),
    );
    if (failed.length > 0 && before) {
      for (const id of opened) getStageWindows()?.close(id);
      this.current = before;
      return false;
    }
    // A layout that comes from the last time has no state to go back to.
    for (const id of failed)
      if (this.current) this.current = NineZoneStateReducer(this.current, { type: "POPOUT_WIDGET_SEND_BACK", id });
    for (const id of idsBefore) if (!ids.includes(id)) getStageWindows()?.close(id);
    return true;
  }

  private announceStates(): void {
    const { announced: before, current, frontstageDef } = this;
    if (!current) return;
    this.announced = current;
    if (!before) return;
    for (const panelDef of frontstageDef.panelDefs) {
      const side = getPanelSide(panelDef.location);
      if (current.panels[side].collapsed === before.panels[side].collapsed) continue;
      panelDef.panelState = current.panels[side].collapsed ? StagePanelState.Minimized : StagePanelState.Open;
      frontstageEvents.onPanelStateChangedEvent.emit({ panelDef, panelState: panelDef.panelState });
    }
    for (const widgetDef of frontstageDef.widgetDefs) {
      const widgetState = getWidgetState(widgetDef.id, current);
      if (widgetState === getWidgetState(widgetDef.id, before)) continue;
      widgetDef.widgetControl?.onWidgetStateChanged();
      frontstageEvents.onWidgetStateChangedEvent.emit({ widgetDef, widgetState });
    }
  }
}

/** Opens windows until one fails, and shows people why. Those after it aren't tried. */
function openWindows(
  state: NineZoneState | undefined,
  ids: readonly string[],
): { readonly opened: readonly string[]; readonly failed: readonly string[] } {
  const failedIndex = ids.findIndex((id) => {
    const popout = state?.popoutWidgets.byId[id];
    const tabId = state?.widgets[id]?.activeTabId;
    return !popout || tabId === undefined || !getStageWindows()?.open(popout, tabId);
  });
  if (failedIndex < 0) return { opened: ids, failed: [] };
  const message = frameworkTexts.translate("widget.errorMessage.widgetPopoutFail");
  if (VarnixApp.initialized)
    VarnixApp.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Error, message));
  return { opened: ids.slice(0, failedIndex), failed: ids.slice(failedIndex) };
}
