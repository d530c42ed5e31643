import { defaultFloatingSize } from "./floatingWidgets.ts";
import { getTab } from "./locations.ts";
import type { NineZoneState, PanelSide, PositionProps } from "./NineZoneState.ts";
import { removeTabFromWidget } from "./tabs.ts";

/** What a folded panel takes of the content, in pixels. */
const stripSize = 40;
const margin = 10;
/** The tools that move a view stand at its right edge. */
const toolsSize = 46;

/** Returns where a tab floats beside the middle of the content: in the lower corner next to the panel that it comes from. */
export function findFloatingPosition(state: NineZoneState, tabId: string, from: PanelSide | undefined): PositionProps {
  const { width, height } = getTab(state, tabId).preferredFloatingWidgetSize ?? defaultFloatingSize;
  // A panel goes with its last tab, and the content takes its room.
  const { panels, size } = removeTabFromWidget(state, tabId);
  const getRoom = (side: PanelSide) => {
    const panel = panels[side];
    if (panel.widgets.length === 0) return 0;
    return panel.collapsed || !panel.pinned ? stripSize : (panel.size ?? 0);
  };
  return {
    x: from === "right" ? size.width - getRoom("right") - toolsSize - margin - width : getRoom("left") + margin,
    y: size.height - getRoom("bottom") - margin - height,
  };
}
