/*
 * Offers a toolbar button for the map information tool. Whether the button is hidden depends on
 * the layers of the active viewport, while its action depends on which tool is active at the
 * moment of the click.
 */
import { MapPinned } from "lucide-react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ToolItemDef } from "#ui/bars/tools/ItemDef.ts";
import { constructToolbarItemArray } from "#ui/bars/tools/toToolbarItems.ts";
import { createViewCondition } from "#ui/bars/tools/viewConditions.ts";
import { createLineIcon } from "#ui/kit/icons/createIcon.tsx";
import { type ToolbarItem, ToolbarOrientation, ToolbarUsage } from "#ui/stage/items/ToolbarItem.ts";
import type { UiItemsProvider } from "#ui/stage/items/UiItemsProvider.ts";
import { getActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { MapFeatureInfoTool } from "./MapFeatureInfoTool.ts";

const SvgMapInfo = createLineIcon(MapPinned);

/** Adds the tool that tells what map layers know of a place, in views that have such layers. */
export class MapToolsUiItemsProvider implements UiItemsProvider {
  readonly id = "lumaro:MapTools";

  getToolbarItems(): readonly ToolbarItem[] {
    const place = { usage: ToolbarUsage.ContentManipulation, orientation: ToolbarOrientation.Vertical };
    const info = ToolItemDef.createForTool(MapFeatureInfoTool, {
      icon: <SvgMapInfo />,
      isHidden: createViewCondition(() => !hasMapLayers()),
      // Works as a switch: a click while the tool is active starts the default tool, which ends
      // this one; otherwise it runs the tool. The state is read on each click, so it is right even
      // if the tool was ended in another way.
      execute: async () => {
        const isActive = VarnixApp.toolAdmin.activeTool instanceof MapFeatureInfoTool;
        await (isActive ? VarnixApp.toolAdmin.startDefaultTool() : VarnixApp.tools.run(MapFeatureInfoTool.toolId));
      },
    });
    return constructToolbarItemArray([info], true, 10, { groupPriority: 18, layouts: { standard: place } });
  }
}

/**
 * Background and overlay layers both count. Without an active viewport the answer is false, which
 * hides the button.
 */
function hasMapLayers(): boolean {
  const imagery = getActiveViewport()?.displayStyle.settings.mapImagery;
  return imagery !== undefined && imagery.backgroundLayers.length + imagery.overlayLayers.length > 0;
}
