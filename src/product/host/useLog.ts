import { useState, useSyncExternalStore } from "react";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { frontstageEvents } from "#ui/stage/frontstage/activeFrontstage.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";

/** The panel with the log, in screens that have panels. */
export const logPanelId = "lumaro:logPanel";

const subscribe = (onChange: () => void) =>
  frontstageEvents.onFrontstageNineZoneStateChangedEvent.addListener(onChange);

/** Returns whether people see the log, and what opens and closes it: in a panel, if there are any. */
export function useLog(hasPanels: boolean): { readonly isLogOpen: boolean; readonly toggleLog: () => void } {
  const [isOpen, setOpen] = useState(false);
  const { frontstages } = UiFramework;
  const isPanelOpen = useSyncExternalStore(
    subscribe,
    () => frontstages.findWidget(logPanelId)?.state === WidgetState.Open,
  );
  if (!hasPanels) return { isLogOpen: isOpen, toggleLog: () => setOpen(!isOpen) };
  const next = isPanelOpen ? WidgetState.Hidden : WidgetState.Open;
  return { isLogOpen: isPanelOpen, toggleLog: () => frontstages.setWidgetState(logPanelId, next) };
}
