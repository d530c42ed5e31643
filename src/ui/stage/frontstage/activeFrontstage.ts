import type { ReactNode } from "react";
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import type { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import type { ContentLayoutDef } from "#ui/stage/content/ContentLayoutDef.ts";
import type { NineZoneState } from "#ui/stage/nineZone/NineZoneState.ts";
import type { WidgetState } from "#ui/stage/WidgetState.ts";
import type { WidgetDef } from "#ui/stage/widgets/WidgetDef.ts";
import type { StagePanelState } from "./FrontstageConfig.ts";
import type { FrontstageDef } from "./FrontstageDef.ts";
import type { ModalFrontstageInfo } from "./ModalFrontstageInfo.ts";
import type { StagePanelDef } from "./StagePanelDef.ts";

/** What happens to screens. `InternalFrontstageManager` has these events too. */
export const frontstageEvents = {
  /** Another screen is shown; `undefined` when there is none any more. */
  onFrontstageActivatedEvent: new QoUiEvent<{ readonly activatedFrontstageDef: FrontstageDef | undefined }>(),
  onContentLayoutActivatedEvent: new QoUiEvent<{
    readonly contentLayout: ContentLayoutDef;
    readonly contentGroup: ContentGroup;
  }>(),
  /** Another tool is active. */
  onToolActivatedEvent: new QoUiEvent<{ readonly toolId: string }>(),
  onToolIconChangedEvent: new QoUiEvent<{ readonly iconSpec: IconSpec; readonly iconElement?: ReactNode }>(),
  /** The settings of the active tool must be drawn again. */
  onToolSettingsReloadEvent: new QoUiEvent(),
  /** Asks the application to close a modal screen, by calling `stageCloseFunc` when it may. */
  onCloseModalFrontstageRequestedEvent: new QoUiEvent<{
    readonly modalFrontstage: ModalFrontstageInfo;
    readonly stageCloseFunc: () => void;
  }>(),
  /** The times are in seconds. */
  onModalFrontstageClosedEvent: new QoUiEvent<{
    readonly modalFrontstage: ModalFrontstageInfo;
    readonly totalTime: number;
    readonly engagementTime: number;
    readonly idleTime: number;
  }>(),
  onModalFrontstageChangedEvent: new QoUiEvent(),
  /** The contents that float over a screen go with it. */
  onCloseFloatingContentsEvent: new QoUiEvent(),
  onWidgetStateChangedEvent: new QoUiEvent<{ readonly widgetDef: WidgetDef; readonly widgetState: WidgetState }>(),
  onPanelStateChangedEvent: new QoUiEvent<{ readonly panelDef: StagePanelDef; readonly panelState: StagePanelState }>(),

  /** A screen has another layout, or none. */
  onFrontstageNineZoneStateChangedEvent: new QoUiEvent<{
    readonly frontstageDef: FrontstageDef;
    readonly state: NineZoneState | undefined;
  }>(),
  /** A screen wants its first layout back. */
  onFrontstageRestoreLayoutEvent: new QoUiEvent<{ readonly frontstageDef: FrontstageDef }>(),
  /** Widgets of a screen have come or gone. */
  onFrontstageWidgetsChangedEvent: new QoUiEvent<{ readonly frontstageDef: FrontstageDef }>(),
};

let active: FrontstageDef | undefined;

/** Returns the screen that is shown. */
export function getActiveFrontstageDef(): FrontstageDef | undefined {
  return active;
}

/** Only `InternalFrontstageManager` calls this. */
export function replaceActiveFrontstageDef(frontstageDef: FrontstageDef | undefined): void {
  active = frontstageDef;
}
