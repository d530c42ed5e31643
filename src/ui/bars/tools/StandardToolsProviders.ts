/*
 * Two providers turn a choice of tools into toolbar items, one for working on the content and one
 * for moving the view. Each keeps the choice from its constructor and passes it to `provide` with
 * a place and a priority, once for each group of buttons. `provide` drops what isn't chosen and
 * has `constructToolbarItemArray` make items of the rest.
 */
import { type ToolbarItem, ToolbarOrientation, type ToolbarPlace, ToolbarUsage } from "#ui/stage/items/ToolbarItem.ts";
import type { UiItemsProvider } from "#ui/stage/items/UiItemsProvider.ts";
import { CoreTools } from "./CoreTools.tsx";
import type { ItemDef } from "./ItemDef.ts";
import { constructToolbarItemArray } from "./toToolbarItems.ts";

const { Vertical, Horizontal } = ToolbarOrientation;

/** Which tools of a toolbar a screen has: those that are `true`. Without a choice it has all. */
type Choice<Name extends string> = { readonly [name in Name]?: boolean };

export interface DefaultContentTools {
  readonly vertical?: Choice<"selectElement" | "measureGroup" | "sectionGroup">;
  readonly horizontal?: Choice<"undoRedo" | "clearSelection">;
}

/** Adds the tools that select, measure and cut. */
export class StandardContentToolsUiItemsProvider implements UiItemsProvider {
  readonly id = "uifw:StandardContentTools";
  private readonly tools: DefaultContentTools;

  constructor(tools: DefaultContentTools = {}) {
    this.tools = tools;
  }

  /**
   * Each call reads the getters of `CoreTools` and so makes new definitions, even for tools that
   * the choice then leaves out.
   */
  getToolbarItems(): readonly ToolbarItem[] {
    const { vertical, horizontal } = this.tools;
    const usage = ToolbarUsage.ContentManipulation;
    // The two horizontal calls share one choice but have priorities of their own, 10 and 20, which
    // keeps `clearSelection` in a group apart from `undoRedo`.
    return [
      ...provide({ usage, orientation: Vertical }, 10, vertical, {
        selectElement: [CoreTools.selectElementCommand],
        measureGroup: [CoreTools.measureToolGroup],
        sectionGroup: [CoreTools.sectionToolGroup],
      }),
      ...provide({ usage, orientation: Horizontal }, 10, horizontal, {
        undoRedo: [CoreTools.undoCommand, CoreTools.redoCommand],
      }),
      ...provide({ usage, orientation: Horizontal }, 20, horizontal, {
        clearSelection: [CoreTools.clearSelectionItemDef],
      }),
    ];
  }
}

export interface DefaultNavigationTools {
  readonly vertical?: Choice<
    "fitView" | "windowArea" | "rotateView" | "panView" | "walk" | "standardViews" | "viewUndoRedo"
  >;
  readonly horizontal?: Choice<"toggleCamera">;
}

/** Adds the tools that turn and move the view. */
export class StandardNavigationToolsUiItemsProvider implements UiItemsProvider {
  readonly id = "uifw:StandardNavigationTools";
  private readonly tools: DefaultNavigationTools;

  constructor(tools: DefaultNavigationTools = {}) {
    this.tools = tools;
  }

  getToolbarItems(): readonly ToolbarItem[] {
    const { vertical, horizontal } = this.tools;
    const usage = ToolbarUsage.ViewNavigation;
    // `vertical` serves two groups here. With `{ fitView: true }` the first keeps one button and
    // the second none, as `viewUndoRedo` isn't true.
    return [
      ...provide({ usage, orientation: Vertical }, 10, vertical, {
        fitView: [CoreTools.fitViewCommand],
        windowArea: [CoreTools.windowAreaCommand],
        rotateView: [CoreTools.rotateViewCommand],
        panView: [CoreTools.panViewCommand],
        walk: [CoreTools.lookAndMoveCommand],
        standardViews: [CoreTools.standardViewsGroup],
      }),
      ...provide({ usage, orientation: Vertical }, 20, vertical, {
        viewUndoRedo: [CoreTools.viewUndoCommand, CoreTools.viewRedoCommand],
      }),
      ...provide({ usage, orientation: Horizontal }, 10, horizontal, {
        toggleCamera: [CoreTools.toggleCameraViewCommand],
      }),
    ];
  }
}

/** Returns the chosen tools of one group of buttons. */
function provide<Name extends string>(
  place: ToolbarPlace,
  groupPriority: number,
  choice: Choice<NoInfer<Name>> | undefined,
  tools: Readonly<Record<Name, readonly ItemDef[]>>,
): ToolbarItem[] {
  // The order in which the names are written in `tools` is the order in which their buttons are
  // handed on.
  const names = Object.keys(tools) as Name[];
  // A missing choice keeps each name, but an empty object keeps none, since each name then gives
  // undefined. One name may stand for several buttons, which `flatMap` puts in a row: `undoRedo`
  // gives two.
  const chosen = names.filter((name) => !choice || choice[name]).flatMap((name) => tools[name]);
  return constructToolbarItemArray(chosen, true, 10, { groupPriority, layouts: { standard: place } });
}
