/*
 * Tests the commands that hide, isolate and emphasize on one shared viewport with two boxes. The
 * lookups of models, categories and properties are replaced by answers from a small table, so the
 * tests know which category and model an element is in. Before a test runs, beforeEach clears the
 * overrides, shows all categories and models again and checks that it did; what it doesn't clear,
 * a test has to undo itself. The tests then compare the ids left in the selectors, or the sets of
 * drawn elements.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { ElementProps } from "#common/element/ElementProps.ts";
import type { ViewDefinition2dProps } from "#common/element/ViewStateProps.ts";
import { SubCategoryAppearance } from "#common/symbology/SubCategoryAppearance.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { DrawingViewState } from "#frontend/sheets/DrawingViewState.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import type { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { EmphasizeElements } from "#frontend/viewport/EmphasizeElements.ts";
import { PerModelCategoryVisibility } from "#frontend/viewport/PerModelCategoryVisibility.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { HideIsolateEmphasizeAction, HideIsolateEmphasizeActionHandler } from "./HideIsolateEmphasizeActionHandler.ts";
import { HideIsolateEmphasizeManager } from "./HideIsolateEmphasizeManager.ts";
import { SubCategoryOverrideProvider } from "./overrideProviders.ts";

/**
 * Each box is in a category and a model of its own; the doors category has no element, so it shows
 * what happens to those not selected.
 */
const [wall, pipe] = ["0x21", "0x22"];
const [walls, pipes, doors] = ["0x10", "0x30", "0x40"];
const [structure, services] = ["0x1c", "0x1d"];
/**
 * The one source for the replaced lookups below: an id missing here makes findModels and
 * findCategories fail.
 */
const places: Readonly<Record<string, { readonly category: string; readonly model: string }>> = {
  [wall]: { category: walls, model: structure },
  [pipe]: { category: pipes, model: services },
};
const manager = new HideIsolateEmphasizeManager();
let viewport: ScreenViewport;
let close: () => Promise<void>;

/** Two elements in two models, and three categories whose sub-categories have the next ids. */
beforeAll(async () => {
  ({ viewport, close } = await showBoxes({ [wall]: [0, 0, 0], [pipe]: [20, 0, 0] }));
  const { varnix } = viewport;
  for (const [category, subCategory] of [
    [pipes, "0x31"],
    [doors, "0x41"],
  ])
    varnix.subcategories.add(category, subCategory, new SubCategoryAppearance(), true);
  // The model has to be loaded under the id that places gives the pipe.
  const modelProps = { classFullName: "FundoCore:PhysicalModel", id: services, modeledElement: { id: services } };
  await varnix.models.updateLoadedWithModelProps([modelProps]);
  // The Set drops duplicates, so two elements of one model give its id once.
  vi.spyOn(varnix.elements, "findModels").mockImplementation(async (ids) => [
    ...new Set(Array.from(ids, (id) => places[id].model)),
  ]);
  vi.spyOn(varnix.elements, "findCategories").mockImplementation(async (ids) => [
    ...new Set(Array.from(ids, (id) => places[id].category)),
  ]);
  vi.spyOn(varnix.elements, "getProps").mockImplementation(async (ids) =>
    Array.from(ids as Iterable<string>, (id) => ({ id, ...places[id] }) as Partial<ElementProps> as ElementProps),
  );
});
afterAll(() => close());

const getView = () => viewport.view as SpatialViewState;
/**
 * Lists ids in the order of the sets, so a comparison is strict about order, as in "0x10 0x30 0x40
 * | 0x1c 0x1d".
 */
const getShown = () => {
  const { categorySelector, modelSelector } = getView();
  return [...categorySelector.categories, "|", ...modelSelector.models].join(" ");
};
const everything = `${walls} ${pipes} ${doors} | ${structure} ${services}`;

beforeEach(async () => {
  HideIsolateEmphasizeManager.clearEmphasize(viewport);
  HideIsolateEmphasizeManager.clearOverrideCategories(viewport);
  await HideIsolateEmphasizeManager.clearOverrideModels(viewport);
  // Taking all three out before adding them restores their order, which the comparison with
  // everything relies on.
  getView().categorySelector.changeCategoryDisplay([walls, pipes, doors], false);
  getView().categorySelector.changeCategoryDisplay([walls, pipes, doors], true);
  await viewport.replaceViewedModels([]);
  await viewport.addViewedModels([structure, services]);
  viewport.varnix.hilited.clear();
  viewport.varnix.selectionSet.emptyAll();
  // Fails here, before the next test runs, when a test has left something behind.
  expect([getShown(), manager.areFeatureOverridesActive(viewport)]).toEqual([everything, false]);
});

// The pipe is selected in each row, so shown names what is left when its model or category is
// isolated or hidden.
test.each<[name: string, run: () => Promise<void>, shown: string]>([
  ["isolate models", () => manager.processIsolateSelectedElementsModel(), `${walls} ${pipes} ${doors} | ${services}`],
  ["hide models", () => manager.processHideSelectedElementsModel(), `${walls} ${pipes} ${doors} | ${structure}`],
  ["isolate categories", () => manager.processIsolateSelectedElementsCategory(), `${pipes} | ${structure} ${services}`],
  [
    "hide categories",
    () => manager.processHideSelectedElementsCategory(),
    `${walls} ${doors} | ${structure} ${services}`,
  ],
])("commands %s of the selected elements, and bring the others back", async (_, run, shown) => {
  await run();
  expect(getShown(), "with nothing selected, everything stays").toBe(everything);
  viewport.varnix.selectionSet.replace(pipe);
  await run();
  expect([getShown(), manager.areFeatureOverridesActive(viewport)]).toEqual([shown, true]);
  await manager.processClearOverrideModels();
  await manager.processClearOverrideCategories();
  // Ids that come back may be at the end of their set, such as the pipes after the doors, so the
  // order is left out of this comparison.
  expect(getShown().split(" ").toSorted()).toEqual(everything.split(" ").toSorted());
  expect(manager.areFeatureOverridesActive(viewport)).toBe(false);
});

test("what people hid in a list comes back with the rest", async () => {
  const { Override } = PerModelCategoryVisibility;
  // Hides the model without a command of the manager; updateModelOverride then tells the manager
  // about it.
  viewport.changeModelDisplay(structure, false);
  HideIsolateEmphasizeManager.updateModelOverride(viewport, [structure]);
  viewport.perModelCategoryVisibility.setOverride(services, [pipes], Override.Hide);
  viewport.perModelCategoryVisibility.setOverride(services, [doors], Override.Show);
  await manager.processClearOverrideModels();
  // The pipes hidden in the services model still count as an override.
  expect(manager.areFeatureOverridesActive(viewport)).toBe(true);
  await manager.processClearOverrideCategories();
  expect(manager.areFeatureOverridesActive(viewport)).toBe(false);
  // Clearing takes away the override that hides and leaves the one that shows.
  expect([...viewport.perModelCategoryVisibility]).toEqual([{ modelId: services, categoryId: doors, visible: true }]);
  // The clearing in beforeEach leaves overrides that show, so this one would reach the next test.
  viewport.perModelCategoryVisibility.clearOverrides();
});

test("a selected category is isolated by its sub-categories, and emphasized in place of what was before", async () => {
  // The sub-category 0x31 belongs to pipes, so isolating it leaves that category.
  viewport.varnix.hilited.add({ subcategories: "0x31" });
  await HideIsolateEmphasizeManager.isolateCommand(viewport);
  expect(getShown()).toBe(`${pipes} | ${structure} ${services}`);
  await manager.processEmphasizeSelected();
  viewport.varnix.hilited.replace({ subcategories: "0x11" });
  await manager.processEmphasizeSelected();
  const provider = viewport.findFeatureOverrideProviderOfType(SubCategoryOverrideProvider);
  // The 0x11 has replaced 0x31 instead of joining it.
  expect(provider?.subCategoryIds).toEqual(["0x11"]);
  await manager.processClearEmphasize();
  expect(viewport.findFeatureOverrideProviderOfType(SubCategoryOverrideProvider)).toBeUndefined();
});

test("commands for what is selected hide and isolate a category where no elements are selected", async () => {
  const { hilited, selectionSet } = viewport.varnix;
  // Fills both sets: hilited names the category, as in the test before, and selectionSet lets this
  // one see whether a command ended the selection.
  const select = () => {
    selectionSet.add({ subcategories: "0x31" });
    hilited.replace({ subcategories: "0x31" });
  };
  select();
  await manager.processHideSelected();
  expect([getShown(), selectionSet.isActive]).toEqual([`${walls} ${doors} | ${structure} ${services}`, false]);
  select();
  await manager.processIsolateSelected(false);
  // Isolating brings the pipes back though they were hidden a moment ago, and false keeps the
  // selection.
  expect([getShown(), selectionSet.isActive]).toEqual([`${pipes} | ${structure} ${services}`, true]);
});

test("elements are hidden, isolated or emphasized; who listens hears of it before the selection is empty", async () => {
  const heard: unknown[] = [];
  const { selectionSet } = viewport.varnix;
  // Notes the size at the moment of the event: 1 for hiding shows that listeners run before the
  // selection is emptied.
  const stop = HideIsolateEmphasizeActionHandler.emphasizeElementsChanged.addListener(({ action }) =>
    heard.push([action, selectionSet.size]),
  );
  selectionSet.replace(wall);
  await manager.processHideSelected();
  expect([...(viewport.neverDrawn ?? [])]).toEqual([wall]);
  selectionSet.replace(pipe);
  // The pipe stays selected, so the clear and the emphasis below are heard with a size of 1 as
  // well.
  await manager.processIsolateSelected(false);
  expect([viewport.isAlwaysDrawnExclusive, [...(viewport.alwaysDrawn ?? [])]]).toEqual([true, [pipe]]);
  await manager.processClearEmphasize();
  await manager.processEmphasizeSelected();
  expect([viewport.isFadeOutActive, EmphasizeElements.get(viewport)?.wantEmphasis]).toEqual([true, true]);
  // This static call raises no event, or heard would have a fifth entry.
  HideIsolateEmphasizeManager.clearEmphasize(viewport);
  expect(viewport.isFadeOutActive).toBe(false);
  // Without a selected view the command has no viewport to act on, and no event is heard.
  VarnixApp.viewManager.clearSelectedView();
  await manager.processClearEmphasize();
  await VarnixApp.viewManager.setSelectedView(viewport);
  stop();
  const { HideSelectedElements, IsolateSelectedElements, ClearHiddenIsolatedEmphasized, EmphasizeSelectedElements } =
    HideIsolateEmphasizeAction;
  expect(heard).toEqual([
    [HideSelectedElements, 1],
    [IsolateSelectedElements, 1],
    [ClearHiddenIsolatedEmphasized, 1],
    [EmphasizeSelectedElements, 1],
  ]);
  expect(selectionSet.isActive).toBe(false);
});

test("a drawing makes way for space when what is isolated lies there, and stays otherwise", async () => {
  const { varnix } = viewport;
  const space = viewport.view;
  const props = { classFullName: "", model: "0x1", code: { spec: "0x1", scope: "0x1" } };
  const extents = { origin: [0, 0], delta: [40, 20], angle: 0 } satisfies Partial<ViewDefinition2dProps>;
  const definition = { ...props, ...extents, categorySelectorId: "0x2", displayStyleId: "0x3", baseModelId: "0x50" };
  const drawing = DrawingViewState.createFromProps(
    { viewDefinitionProps: definition, categorySelectorProps: props, displayStyleProps: props },
    varnix,
  );
  const placement = { id: wall, origin: [0, 0, 0], angles: {}, bbox: { low: [0, 0, 0], high: [10, 10, 10] } };
  vi.spyOn(varnix.views, "queryDefaultViewId").mockResolvedValue("");
  vi.spyOn(varnix.views, "getViewList").mockResolvedValue([]);
  // No placement at first: nothing tells the manager that the wall lies in space, so the drawing
  // stays.
  const getPlacements = vi.spyOn(varnix.elements, "getPlacements").mockResolvedValue([]);
  viewport.changeView(drawing);
  varnix.selectionSet.replace(wall);
  await manager.processIsolateSelected();
  expect([viewport.view, manager.areFeatureOverridesActive(viewport)]).toEqual([drawing, false]);
  getPlacements.mockResolvedValue([placement as never]);
  // The selection has to outlive the first try, as nothing selects the wall again.
  await manager.processIsolateSelected();
  expect([viewport.view.is3d(), [...(viewport.alwaysDrawn ?? [])]]).toEqual([true, [wall]]);
  // The viewport is shared, and beforeEach needs a spatial view with a model selector.
  viewport.changeView(space);
});
