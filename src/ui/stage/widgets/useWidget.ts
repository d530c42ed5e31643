import { useContext, useSyncExternalStore } from "react";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { frontstageEvents, getActiveFrontstageDef } from "#ui/stage/frontstage/activeFrontstage.ts";
import type { FrontstageDef } from "#ui/stage/frontstage/FrontstageDef.ts";
import { getTabLocation, isFloatingTabLocation, isPanelTabLocation } from "#ui/stage/nineZone/locations.ts";
import { isHorizontalPanelSide } from "#ui/stage/nineZone/panels.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";
import { TabIdContext } from "./TabIdContext.ts";

export type WidgetLocation = "docked" | "floating" | "popout";

const subscribe = (onChange: () => void) =>
  frontstageEvents.onFrontstageNineZoneStateChangedEvent.addListener(onChange);

/** Tells the content of a widget how it is shown and where, and lets it change that. */
export function useWidget(): {
  readonly state: WidgetState;
  readonly widgetLocation: WidgetLocation;
  readonly setState: (widgetState: WidgetState) => void;
} {
  const tabId = useSafeContext(TabIdContext);
  const getWidgetDef = () => getActiveFrontstageDef()?.findWidgetDef(tabId);
  const state = useSyncExternalStore(subscribe, () => getWidgetDef()?.state ?? WidgetState.Hidden);
  const widgetLocation = useSyncExternalStore(subscribe, () => findLocation(tabId, getActiveFrontstageDef()));
  return { state, widgetLocation, setState: (widgetState) => getWidgetDef()?.setWidgetState(widgetState) };
}

/** Returns in which direction the content of a widget has more room. */
export function useWidgetDirection(): "horizontal" | "vertical" {
  const tabId = useContext(TabIdContext);
  return useSyncExternalStore(subscribe, () => {
    const layout = getActiveFrontstageDef()?.nineZoneState;
    const location = layout && tabId !== undefined ? getTabLocation(layout, tabId) : undefined;
    return isPanelTabLocation(location) && isHorizontalPanelSide(location.side) ? "horizontal" : "vertical";
  });
}

/** Returns where a tab is. One that is in no place begins to float when it is opened. */
export function findLocation(tabId: string, frontstageDef: FrontstageDef | undefined): WidgetLocation {
  const layout = frontstageDef?.nineZoneState;
  const location = layout && getTabLocation(layout, tabId);
  if (!location || isFloatingTabLocation(location)) return "floating";
  return isPanelTabLocation(location) ? "docked" : "popout";
}
