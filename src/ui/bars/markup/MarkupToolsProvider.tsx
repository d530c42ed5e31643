/*
 * Supplies a toolbar button that starts markup on the active view and then runs the rectangle
 * tool. The view is looked up when the button is pressed, not when the toolbar is built.
 */
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { MarkupApp } from "#frontend/markup/MarkupApp.ts";
import { RectangleTool } from "#frontend/markup/tools/shapeTools.ts";
import { CommandItemDef } from "#ui/bars/tools/ItemDef.ts";
import { constructToolbarItemArray } from "#ui/bars/tools/toToolbarItems.ts";
import { SvgMarkup } from "#ui/kit/icons/icons.tsx";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { type ToolbarItem, ToolbarOrientation, ToolbarUsage } from "#ui/stage/items/ToolbarItem.ts";
import type { UiItemsProvider } from "#ui/stage/items/UiItemsProvider.ts";
import { getActiveViewport } from "#ui/stage/state/activeViewport.ts";

/** Adds the pencil, with which people begin to draw over the view. */
export class MarkupToolsUiItemsProvider implements UiItemsProvider {
  readonly id = "uifw:MarkupTools";

  getToolbarItems(): readonly ToolbarItem[] {
    const place = { usage: ToolbarUsage.ContentManipulation, orientation: ToolbarOrientation.Vertical };
    const pencil = new CommandItemDef({
      commandId: "UiFramework.Markup",
      icon: <SvgMarkup />,
      label: frameworkTexts.translate("buttons.markup"),
      execute: async () => {
        const viewport = getActiveViewport();
        // Without a view there is nothing to draw on. While a markup is going on, another press
        // does nothing, so the drawing isn't started over.
        if (!viewport || MarkupApp.markup) return;
        // The tool below waits for this. If the start fails, the tool isn't run and the error
        // reaches the caller of execute.
        await MarkupApp.start(viewport);
        // There is nothing to select yet.
        await VarnixApp.tools.run(RectangleTool.toolId);
      },
    });
    return constructToolbarItemArray([pencil], true, 10, { groupPriority: 20, layouts: { standard: place } });
  }
}
