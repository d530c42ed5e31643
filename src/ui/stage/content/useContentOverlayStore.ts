/*
 * Keeps one shared count of the contents that are visible. Each tracking component follows the
 * layout of the active screen, adds one while its widget isn't hidden and takes it back
 * afterwards.
 */
import { useCallback, useContext, useEffect, useSyncExternalStore } from "react";
import { create } from "zustand";
import { frontstageEvents, getActiveFrontstageDef } from "#ui/stage/frontstage/activeFrontstage.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";
import { getWidgetState } from "#ui/stage/widgets/getWidgetState.ts";
import { TabIdContext } from "#ui/stage/widgets/TabIdContext.ts";

/** How many contents people see. */
export const useContentOverlayStore = create(() => 0);

/** Counts the component as a content, unless it is in a hidden widget. */
export function useTrackContentOverlay(): void {
  const tabId = useContext(TabIdContext);
  const isVisible = useSyncExternalStore(
    subscribe,
    useCallback(() => {
      const layout = getActiveFrontstageDef()?.nineZoneState;
      // Without a layout, or outside a tab, nothing can hide the component, so it counts as
      // visible.
      return !layout || tabId === undefined || getWidgetState(tabId, layout) !== WidgetState.Hidden;
    }, [tabId]),
  );
  useEffect(() => {
    if (!isVisible) return;
    useContentOverlayStore.setState((count) => count + 1, true);
    // Runs when the widget is hidden and when the component goes away, so each addition is taken
    // back once.
    return () => useContentOverlayStore.setState((count) => count - 1, true);
  }, [isVisible]);
}

function subscribe(onChange: () => void): () => void {
  return frontstageEvents.onFrontstageNineZoneStateChangedEvent.addListener(onChange);
}
