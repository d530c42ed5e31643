/*
 * Checks how `UiItemsManager` gathers items from several providers: sorting into toolbars,
 * repeated ids, failures, and limits by screen and usage. The manager is shared by all tests here,
 * so each registers its own providers and the hook removes them afterwards.
 */
import { afterEach, expect, test } from "vitest";
import { StagePanelLocation, StagePanelSection } from "#ui/stage/StagePanelLocation.ts";
import { type ToolbarItem, ToolbarOrientation, ToolbarUsage } from "./ToolbarItem.ts";
import { UiItemsManager } from "./UiItemsManager.ts";
import type { UiItemsProviderOverrides } from "./UiItemsProvider.ts";

const { ContentManipulation, ViewNavigation } = ToolbarUsage;
const { Horizontal, Vertical } = ToolbarOrientation;

afterEach(() => {
  // The ids are a copied array, so removing entries doesn't disturb the loop.
  for (const id of UiItemsManager.registeredProviderIds) UiItemsManager.unregister(id);
});

function createTool(id: string, usage?: ToolbarUsage, orientation: ToolbarOrientation = Horizontal): ToolbarItem {
  const layouts = usage && { standard: { usage, orientation } };
  return { id, itemPriority: 10, label: id, execute: () => {}, layouts };
}

test("each item stands in one toolbar, and a failing provider harms only itself", () => {
  UiItemsManager.register({
    id: "broken",
    getToolbarItems: () => {
      throw new Error("no items today");
    },
    // Fails later than the toolbar items do: the call succeeds, and reading `id` of the entry
    // throws.
    getBackstageItems: () => [undefined] as never,
  });
  UiItemsManager.register({
    id: "tools",
    getToolbarItems: () => [createTool("fit", ViewNavigation), createTool("note"), createTool("fit", ViewNavigation)],
  });
  UiItemsManager.register({ id: "other", getToolbarItems: () => [createTool("note"), createTool("")] });
  const getItems = (usage: ToolbarUsage, orientation: ToolbarOrientation) =>
    UiItemsManager.getToolbarButtonItems("stage", "General", usage, orientation);
  const getIds = (...place: Parameters<typeof getItems>) => getItems(...place).map(({ id }) => id);
  expect(getIds(ViewNavigation, Horizontal)).toEqual(["fit"]);
  // `note` has no `layouts`, so `getToolbarPlace` puts it into the vertical content toolbar.
  expect(getIds(ContentManipulation, Vertical)).toEqual(["note"]);
  // `other` offers a `note` too, but was registered later.
  expect(getItems(ContentManipulation, Vertical)[0].providerId).toBe("tools");
  expect([...getIds(ViewNavigation, Vertical), ...getIds(ContentManipulation, Horizontal)]).toEqual([]);
  expect(UiItemsManager.getBackstageItems()).toEqual([]);
});

// A missing list admits all screens, an empty one none. `Printing` doesn't match the usage
// `General` asked for below.
test.each<[string, UiItemsProviderOverrides, readonly string[]]>([
  ["no limits", {}, ["review", "drawings"]],
  ["some screens", { stageIds: ["review"] }, ["review"]],
  ["an empty list of screens", { stageIds: [] }, []],
  ["another use", { stageUsages: ["Printing"] }, []],
])("a provider registered with %s", (_, overrides, expected) => {
  // This `providerId` must lose: `collect` sets the key of the registration after copying the
  // item.
  const widget = { id: "notes", providerId: "somebody else" };
  UiItemsManager.register({ id: "notes", getWidgets: () => [widget] }, { ...overrides, providerId: "notes:1" });
  const { Right } = StagePanelLocation;
  // The widget names no place, so it counts as standing on the right in the start section.
  const getWidgets = (stage: string) => UiItemsManager.getWidgets(stage, "General", Right, StagePanelSection.Start);
  expect(["review", "drawings"].filter((stage) => getWidgets(stage).length > 0)).toEqual(expected);
  expect(getWidgets("review").map(({ providerId }) => providerId)).toEqual(
    expected.includes("review") ? ["notes:1"] : [],
  );
});
