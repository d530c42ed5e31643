import { ListTree } from "lucide-react";
import { RevealRequest } from "#features/panels/models/RevealRequest.ts";
import { TreeWidget } from "#features/panels/treeWidgetTexts.ts";
import { holdSelectionHandler } from "#features/presentation/selection/unifiedSelection.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { CoreTools } from "#ui/bars/tools/CoreTools.tsx";
import { constructToolbarItemArray } from "#ui/bars/tools/toToolbarItems.ts";
import { createSelectionCommands } from "#ui/framework/emphasize/EmphasizeToolsProvider.tsx";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { createLineIcon } from "#ui/kit/icons/createIcon.tsx";
import type { CursorMenuItem } from "#ui/stage/items/CursorMenuItem.ts";
import { isToolbarActionItem, isToolbarGroupItem, type ToolbarItem } from "#ui/stage/items/ToolbarItem.ts";
import { activeModel } from "#ui/stage/state/activeModel.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";
import { createZoomToSelected } from "./zoomToSelected.tsx";

const SvgShowInTree = createLineIcon(ListTree);

/** The panel with the tree of the model. */
export const modelPanelId = "lumaro:model";
/** Makes the tree of the model show what is selected. */
export const revealInTree = new RevealRequest();

/** Opens the menu of what people can do with what is selected, at a place of an element. */
export async function openSelectionMenu(place: XAndY, element: HTMLElement, isInTree = false): Promise<void> {
  const varnix = activeModel.getVarnixConnection();
  if (!varnix) return;
  if (isInTree) {
    // Trees tell views a moment later what is selected in them.
    using held = holdSelectionHandler(varnix);
    await held.handler.settle();
  }
  const showInTree: CursorMenuItem = {
    id: "lumaro:showInTree",
    itemPriority: 20,
    groupPriority: 10,
    iconNode: <SvgShowInTree />,
    label: TreeWidget.translate("modelsTree.buttons.showInTree.tooltip"),
    execute: () => {
      UiFramework.frontstages.setWidgetState(modelPanelId, WidgetState.Open);
      revealInTree.make();
    },
  };
  const items = [
    ...createItems([createZoomToSelected()], 10),
    ...(isInTree ? [] : [showInTree]),
    ...createItems(createSelectionCommands(), 20),
    ...createItems([CoreTools.clearSelectionItemDef], 30),
  ];
  UiFramework.openContextMenu(items, place, element);
}

function createItems(commands: Parameters<typeof constructToolbarItemArray>[0], groupPriority: number) {
  return constructToolbarItemArray(commands, false, groupPriority, { groupPriority }).map(toMenuItem);
}

/** Returns the entry of a menu that does the same as a button. */
function toMenuItem(item: ToolbarItem): CursorMenuItem {
  return {
    ...item,
    label: item.label ?? item.id,
    execute: isToolbarActionItem(item) ? item.execute : undefined,
    submenu: isToolbarGroupItem(item) ? item.items.map(toMenuItem) : undefined,
  };
}
