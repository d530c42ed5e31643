/*
 * Merges a screen's own toolbar items with those that providers offer for the same usage and
 * orientation, marks the active tool and hands the result to Toolbar. The data passes two memoized
 * steps: combineItems settles ids, groups and order, then updateActiveItems sets isActive from the
 * tool id that the frontstage manager holds.
 */
import { useCallback, useMemo, useSyncExternalStore } from "react";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import type { FrontstageDef } from "#ui/stage/frontstage/FrontstageDef.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
import { type ToolbarItem, ToolbarOrientation, ToolbarUsage } from "#ui/stage/items/ToolbarItem.ts";
import { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";
import { useProvidedItems } from "#ui/stage/items/useProvidedItems.ts";
import { combineItems, updateActiveItems } from "./combineItems.ts";
import { Direction, ToolbarPanelAlignment } from "./Direction.ts";
import { Toolbar } from "./Toolbar.tsx";

export interface ToolbarComposerProps {
  /** The screen's own items. Those of providers join them. */
  readonly items: readonly ToolbarItem[];
  readonly usage: ToolbarUsage;
  readonly orientation: ToolbarOrientation;
}

/** One of the four toolbars of a screen. The button of the active tool looks pressed. */
export function ToolbarComposer({ items, usage, orientation }: ToolbarComposerProps) {
  const { translate } = useTranslation();
  const getItems = useCallback(
    ({ id, usage: stageUsage }: FrontstageDef) =>
      UiItemsManager.getToolbarButtonItems(id, stageUsage, usage, orientation),
    [usage, orientation],
  );
  const provided = useProvidedItems(getItems);
  const activeToolId = useSyncExternalStore(subscribe, () => InternalFrontstageManager.activeToolId);
  const combined = useMemo(() => combineItems(items, provided), [items, provided]);
  // Kept apart from the merge so that a change of tool only marks the items anew, without sorting
  // again or repeating the warnings of combineItems about groups that weren't found.
  const shown = useMemo(() => updateActiveItems(combined, [activeToolId]), [combined, activeToolId]);
  if (shown.length === 0) return null;
  const isNavigation = usage === ToolbarUsage.ViewNavigation;
  // Matters for vertical toolbars alone: the navigation tools stand at the right of the view, so
  // theirs open to the left.
  const sideways = isNavigation ? Direction.Left : Direction.Right;
  return (
    <Toolbar
      items={shown}
      aria-label={translate(`toolbar.${usage}.${orientation}`)}
      expandsTo={orientation === ToolbarOrientation.Horizontal ? Direction.Bottom : sideways}
      panelAlignment={
        isNavigation && orientation === ToolbarOrientation.Horizontal
          ? ToolbarPanelAlignment.End
          : ToolbarPanelAlignment.Start
      }
    />
  );
}

/**
 * Stands outside the component to stay the same function at each render; otherwise React would
 * subscribe anew each time. What addListener returns is what React calls to unsubscribe.
 */
const subscribe = (onChange: () => void) => InternalFrontstageManager.onToolActivatedEvent.addListener(onChange);
