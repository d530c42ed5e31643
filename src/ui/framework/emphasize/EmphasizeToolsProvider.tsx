/*
 * Defines the toolbar items that hide, isolate and emphasize, and decides when each is visible.
 * The items keep no viewport or handler: they look both up when a condition is tested or a command
 * runs. Conditions come with the ids of the sync events that can change their answer, so an event
 * missing from those lists could leave a button shown or hidden wrongly until another one comes.
 */
import { Focus, Highlighter, View } from "lucide-react";
import { CommandItemDef, GroupItemDef, type ItemDef } from "#ui/bars/tools/ItemDef.ts";
import { constructToolbarItemArray } from "#ui/bars/tools/toToolbarItems.ts";
import { createLineIcon } from "#ui/kit/icons/createIcon.tsx";
import { SvgVisibilityHide } from "#ui/kit/icons/icons.tsx";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { ConditionalBooleanValue } from "#ui/stage/items/ConditionalValue.ts";
import { type ToolbarItem, ToolbarOrientation, ToolbarUsage } from "#ui/stage/items/ToolbarItem.ts";
import type { UiItemsProvider } from "#ui/stage/items/UiItemsProvider.ts";
import { getActiveViewport, isNoSelectionActive } from "#ui/stage/state/activeViewport.ts";
import { SessionStateActionId } from "#ui/stage/state/frameworkReducer.ts";
import { SyncUiEventId } from "#ui/stage/sync/SyncUiEventId.ts";
import { getEmphasizeHandler, showAllInView } from "./emphasizeHandler.ts";
import { HideIsolateEmphasizeActionHandler } from "./HideIsolateEmphasizeActionHandler.ts";

const SvgIsolate = createLineIcon(Focus);
const SvgEmphasize = createLineIcon(Highlighter);
const SvgShowAll = createLineIcon(View);
const { translate } = frameworkTexts;

/**
 * What can change whether something is selected, and in which viewport; the handler's own event is
 * here since a command may empty the selection.
 */
const selectionEvents = [
  SyncUiEventId.SelectionSetChanged,
  SyncUiEventId.ActiveViewportChanged,
  SessionStateActionId.SetNumItemsSelected,
  HideIsolateEmphasizeActionHandler.hideIsolateEmphasizeUiSyncId,
];
/**
 * Showing all depends on the view and not on the selection, so selection events are left out.
 */
const viewEvents = [
  SyncUiEventId.ActiveViewportChanged,
  SyncUiEventId.ViewStateChanged,
  HideIsolateEmphasizeActionHandler.hideIsolateEmphasizeUiSyncId,
];

/** Adds the buttons that hide, isolate and emphasize what is selected, and the one that shows all again. */
export class EmphasizeToolsUiItemsProvider implements UiItemsProvider {
  readonly id = "uifw:EmphasizeTools";

  getToolbarItems(): readonly ToolbarItem[] {
    const place = { usage: ToolbarUsage.ContentManipulation, orientation: ToolbarOrientation.Horizontal };
    const overrides = { groupPriority: 15, layouts: { standard: place } };
    // The button that shows all is kept out of createSelectionCommands, as it has to work with
    // nothing selected.
    return constructToolbarItemArray([...createSelectionCommands(), showAll()], true, 10, overrides);
  }
}

/** Returns what hides, isolates and emphasizes what is selected. */
export function createSelectionCommands(): ItemDef[] {
  return [createHideGroup(), createIsolateGroup(), emphasize()];
}

/**
 * Makes a new condition on each call, so that no two items share one.
 */
const createSelectionCondition = () => new ConditionalBooleanValue(isNoSelectionActive, selectionEvents);

/** Whole categories and models have no others to hide with them. */
const createElementCondition = () =>
  new ConditionalBooleanValue(() => !getActiveViewport()?.varnix.selectionSet.elements.size, selectionEvents);

/**
 * The group hides when nothing is selected. Its elements item has no condition of its own, while
 * the other two also need selected elements: with just a category selected, the elements item is
 * the one left.
 */
function createHideGroup(): GroupItemDef {
  return new GroupItemDef({
    groupId: "UiFramework.HideGroup",
    icon: <SvgVisibilityHide />,
    label: translate("emphasize.hide"),
    isHidden: createSelectionCondition(),
    items: [
      createCommand("HideSelectedElements", "emphasize.elements", (handler) => handler.processHideSelected()),
      createCommand(
        "HideSelectedCategories",
        "emphasize.categories",
        (handler) => handler.processHideSelectedElementsCategory(),
        createElementCondition(),
      ),
      createCommand(
        "HideSelectedModels",
        "emphasize.models",
        (handler) => handler.processHideSelectedElementsModel(),
        createElementCondition(),
      ),
    ],
  });
}

/**
 * Goes by the same conditions as the hide group. The false it passes leaves the selection in
 * place, where hiding elements ends it.
 */
function createIsolateGroup(): GroupItemDef {
  return new GroupItemDef({
    groupId: "UiFramework.IsolateGroup",
    icon: <SvgIsolate />,
    label: translate("emphasize.isolate"),
    isHidden: createSelectionCondition(),
    items: [
      // What is left in view is what people go on with.
      createCommand("IsolateSelectedElements", "emphasize.elements", (handler) =>
        handler.processIsolateSelected(false),
      ),
      createCommand(
        "IsolateSelectedCategories",
        "emphasize.categories",
        (handler) => handler.processIsolateSelectedElementsCategory(),
        createElementCondition(),
      ),
      createCommand(
        "IsolateSelectedModels",
        "emphasize.models",
        (handler) => handler.processIsolateSelectedElementsModel(),
        createElementCondition(),
      ),
    ],
  });
}

/**
 * Without isHidden, the command has no condition beyond that of its group.
 */
function createCommand(
  name: string,
  textKey: Parameters<typeof translate>[0],
  execute: (handler: HideIsolateEmphasizeActionHandler) => Promise<void>,
  isHidden?: ConditionalBooleanValue,
): CommandItemDef {
  return new CommandItemDef({
    commandId: `UiFramework.${name}`,
    label: translate(textKey),
    isHidden,
    // The handler is looked up on each run, so a command doesn't hold on to the one that was there
    // when the toolbar was built.
    execute: () => execute(getEmphasizeHandler()),
  });
}

function emphasize(): CommandItemDef {
  return new CommandItemDef({
    commandId: "UiFramework.EmphasizeSelected",
    icon: <SvgEmphasize />,
    label: translate("emphasize.emphasize"),
    isHidden: createSelectionCondition(),
    execute: () => getEmphasizeHandler().processEmphasizeSelected(),
  });
}

function showAll(): CommandItemDef {
  // Without an active viewport there is nothing to bring back, so the button hides then too.
  const isAllShown = () => {
    const viewport = getActiveViewport();
    return !viewport || !getEmphasizeHandler().areFeatureOverridesActive(viewport);
  };
  return new CommandItemDef({
    commandId: "UiFramework.ShowAll",
    icon: <SvgShowAll />,
    label: translate("emphasize.showAll"),
    isHidden: new ConditionalBooleanValue(isAllShown, viewEvents),
    execute: showAllInView,
  });
}
