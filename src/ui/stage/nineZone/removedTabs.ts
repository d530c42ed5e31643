import { getTab, getTabLocation, getWidget, isPopoutTabLocation } from "./locations.ts";
import { popoutTab } from "./moveTabs.ts";
import type { NineZoneState } from "./NineZoneState.ts";
import { saveTabHome } from "./showTabs.ts";
import { addRemovedTab, removeTab, setWidgetActiveTabId, updateSavedTabState, updateTabState } from "./tabs.ts";

/**
 * Removes a tab whose definition isn't there, such as that of an app that didn't start. What people made of it is kept:
 * `restoreRemovedTab` gives it back.
 */
export function removeTabForNow(state: NineZoneState, id: string): NineZoneState {
  const { popoutBounds, preferredFloatingWidgetSize, userSized } = getTab(state, id);
  const location = getTabLocation(state, id);
  const removed = {
    place: location ? (isPopoutTabLocation(location) ? "popout" : "shown") : "hidden",
    isActive: location !== undefined && getWidget(state, location.widgetId).activeTabId === id,
    tab: { popoutBounds, preferredFloatingWidgetSize, userSized },
  } as const;
  const saved = updateSavedTabState(saveTabHome(state, id), id, (savedTab) => {
    savedTab.removed = removed;
  });
  return removeTab(saved, id);
}

/** Puts a tab that is in no widget to where it was when it was removed. */
export function restoreRemovedTab(state: NineZoneState, id: string): NineZoneState {
  const removed = state.savedTabs.byId[id]?.removed;
  if (!removed) return state;
  const { place, isActive, tab } = removed;
  const known = updateSavedTabState(updateTabState(state, id, tab), id, (savedTab) => {
    delete savedTab.removed;
  });
  if (place === "hidden") return known;
  if (place === "popout") return popoutTab(known, id);
  const shown = addRemovedTab(known, id);
  const widgetId = getTabLocation(shown, id)?.widgetId;
  return isActive && widgetId ? setWidgetActiveTabId(shown, widgetId, id) : shown;
}
