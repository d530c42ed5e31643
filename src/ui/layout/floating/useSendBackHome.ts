/*
 * Combines the id in the shared store with the layout to tell where a send-back would end.
 */
import { useMemo } from "react";
import { useLayout } from "#ui/layout/LayoutContext.ts";
import { getSendBackHomeState } from "#ui/stage/nineZone/getSendBackHomeState.ts";
import type { PanelSide } from "#ui/stage/nineZone/NineZoneState.ts";
import { useActiveSendBackWidgetIdStore } from "./activeSendBackWidgetId.ts";

export interface SendBackHome {
  readonly side: PanelSide;
  readonly widgetId?: string;
  readonly sectionIndex?: number;
}

/** Returns where the floating widget would go that people are about to send back. */
export function useSendBackHome(): SendBackHome | undefined {
  const id = useActiveSendBackWidgetIdStore((state) => state.id);
  // Kept as a string, equal homes compare as equal, so the returned object changes only when the
  // home does. An id that no longer floats gives undefined.
  const home = useLayout((state) =>
    id && state.floatingWidgets.byId[id] ? JSON.stringify(getSendBackHomeState(state, id)) : undefined,
  );
  return useMemo(() => (home === undefined ? undefined : JSON.parse(home)), [home]);
}
