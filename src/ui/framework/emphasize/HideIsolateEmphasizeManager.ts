import type { ElementProps } from "#common/element/ElementProps.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { ViewCreator3d } from "#frontend/sheets/ViewCreator3d.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { EmphasizeElements } from "#frontend/viewport/EmphasizeElements.ts";
import { PerModelCategoryVisibility } from "#frontend/viewport/PerModelCategoryVisibility.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { FeatureOverrideProvider } from "#frontend/viewport/ViewportFeatures.ts";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { uiEventDispatcher } from "#ui/stage/sync/UiEventDispatcher.ts";
import { showOnPaper } from "#ui/view/showOnPaper.ts";
import { HideIsolateEmphasizeAction, HideIsolateEmphasizeActionHandler } from "./HideIsolateEmphasizeActionHandler.ts";
import { ModelOverrideProvider, SubCategoryOverrideProvider } from "./overrideProviders.ts";

/** What commands have switched off in each view, to switch it on again. */
const hiddenModels = new WeakMap<ViewState, Set<Id64String>>();
const hiddenCategories = new WeakMap<ViewState, Set<Id64String>>();

/**
 * Hides, isolates and emphasizes what is selected in the selected view. Where whole categories or models are selected, they
 * are meant; otherwise elements.
 */
export class HideIsolateEmphasizeManager extends HideIsolateEmphasizeActionHandler {
  // What is selected

  static categorySelected(viewport: ScreenViewport): boolean {
    return !viewport.varnix.hilited.subcategories.isEmpty;
  }

  static modelSelected(viewport: ScreenViewport): boolean {
    return !viewport.varnix.hilited.models.isEmpty;
  }

  /** Returns the records of the selected elements. Things that only the page has, such as decorations, have none. */
  static async getSelectionSetElementProps({ selectionSet, elements }: VarnixConnection): Promise<ElementProps[]> {
    return elements.getProps(new Set([...selectionSet.elements].filter((id) => !Id64.isTransient(id))));
  }

  static getSelectionSetElementModels({ selectionSet, elements }: VarnixConnection): Promise<Id64String[]> {
    return elements.findModels(selectionSet.elements);
  }

  static getSelectionSetElementCategories({ selectionSet, elements }: VarnixConnection): Promise<Id64String[]> {
    return elements.findCategories(selectionSet.elements);
  }

  static async _getSubCategories(varnix: VarnixConnection, categoryIds: readonly Id64String[]): Promise<Id64String[]> {
    await varnix.subcategories.load(categoryIds)?.promise;
    return categoryIds.flatMap((id) => [...(varnix.subcategories.getSubCategories(id) ?? [])]);
  }

  /** Returns the categories whose sub-categories stand out. */
  private static async getHilitedCategories({ varnix, view }: ScreenViewport): Promise<Id64String[]> {
    await varnix.subcategories.load(view.categorySelector.categories)?.promise;
    return varnix.subcategories.findCategoriesOf(varnix.hilited.subcategories.toId64Set());
  }

  // Emphasizing

  static async emphasizeSelected(viewport: ScreenViewport, emphasisSilhouette = true): Promise<void> {
    if (HideIsolateEmphasizeManager.categorySelected(viewport))
      return HideIsolateEmphasizeManager.emphasizeSelectedCategory(viewport);
    if (HideIsolateEmphasizeManager.modelSelected(viewport))
      return HideIsolateEmphasizeManager.emphasizeSelectedModel(viewport);
    dropOverrideProviders(viewport);
    const emphasizer = EmphasizeElements.getOrCreate(viewport);
    emphasizer.wantEmphasis = emphasisSilhouette;
    emphasizer.emphasizeSelectedElements(viewport, undefined, true, false);
    viewport.isFadeOutActive = true;
  }

  static async emphasizeSelectedCategory(viewport: ScreenViewport): Promise<void> {
    const { varnix } = viewport;
    if (varnix.hilited.subcategories.isEmpty) return;
    const categoryIds = await HideIsolateEmphasizeManager.getHilitedCategories(viewport);
    const subCategoryIds = await HideIsolateEmphasizeManager._getSubCategories(varnix, categoryIds);
    if (!viewport.isDisposed)
      replaceEmphasis(
        viewport,
        new SubCategoryOverrideProvider(subCategoryIds, EmphasizeElements.createDefaultAppearance()),
      );
  }

  static emphasizeSelectedModel(viewport: ScreenViewport): void {
    const modelIds = viewport.varnix.hilited.models.toId64Array();
    if (modelIds.length === 0) return;
    replaceEmphasis(viewport, new ModelOverrideProvider(modelIds, EmphasizeElements.createDefaultAppearance()));
  }

  static clearEmphasize(viewport: ScreenViewport): void {
    EmphasizeElements.clear(viewport);
    dropOverrideProviders(viewport);
    viewport.clearNeverDrawn();
    viewport.clearAlwaysDrawn();
    viewport.isFadeOutActive = false;
  }

  // Isolating

  /** Shows only the selected categories or models. Selected elements are isolated by `isolateSelected`. */
  static async isolateCommand(viewport: ScreenViewport): Promise<void> {
    if (HideIsolateEmphasizeManager.categorySelected(viewport))
      await HideIsolateEmphasizeManager.isolateSelectedCategory(viewport);
    else if (HideIsolateEmphasizeManager.modelSelected(viewport))
      await HideIsolateEmphasizeManager.isolateSelectedModel(viewport);
  }

  static async isolateSelectedCategory(viewport: ScreenViewport): Promise<void> {
    isolateCategories(viewport, await HideIsolateEmphasizeManager.getHilitedCategories(viewport));
  }

  static async isolateSelectedModel(viewport: ScreenViewport): Promise<void> {
    await isolateModels(viewport, viewport.varnix.hilited.models.toId64Array());
  }

  static isolateSelected(viewport: ScreenViewport): void {
    EmphasizeElements.getOrCreate(viewport).isolateSelectedElements(viewport, true, false);
  }

  static async isolateSelectedElementsModel(viewport: ScreenViewport): Promise<void> {
    await isolateModels(viewport, await HideIsolateEmphasizeManager.getSelectionSetElementModels(viewport.varnix));
  }

  static async isolateSelectedElementsCategory(viewport: ScreenViewport): Promise<void> {
    isolateCategories(viewport, await HideIsolateEmphasizeManager.getSelectionSetElementCategories(viewport.varnix));
  }

  // Hiding

  static async hideCommand(viewport: ScreenViewport): Promise<void> {
    if (HideIsolateEmphasizeManager.categorySelected(viewport))
      await HideIsolateEmphasizeManager.hideSelectedCategory(viewport);
    else if (HideIsolateEmphasizeManager.modelSelected(viewport))
      HideIsolateEmphasizeManager.hideSelectedModel(viewport);
    else HideIsolateEmphasizeManager.hideSelected(viewport);
  }

  static async hideSelectedCategory(viewport: ScreenViewport): Promise<void> {
    hideCategories(viewport, await HideIsolateEmphasizeManager.getHilitedCategories(viewport));
  }

  static hideSelectedModel(viewport: ScreenViewport): void {
    hideModels(viewport, viewport.varnix.hilited.models.toId64Array());
  }

  static hideSelected(viewport: ScreenViewport): void {
    EmphasizeElements.getOrCreate(viewport).hideSelectedElements(viewport, false, false);
  }

  static async hideSelectedElementsModel(viewport: ScreenViewport): Promise<void> {
    hideModels(viewport, await HideIsolateEmphasizeManager.getSelectionSetElementModels(viewport.varnix));
  }

  static async hideSelectedElementsCategory(viewport: ScreenViewport): Promise<void> {
    hideCategories(viewport, await HideIsolateEmphasizeManager.getSelectionSetElementCategories(viewport.varnix));
  }

  // What was switched off

  static updateModelOverride({ view }: Pick<ScreenViewport, "view">, modelIds: Iterable<Id64String>): void {
    note(hiddenModels, view, modelIds);
  }

  static updateCategoryOverride({ view }: Pick<ScreenViewport, "view">, categoryIds: Iterable<Id64String>): void {
    note(hiddenCategories, view, categoryIds);
  }

  static isOverrideModels(viewport: Pick<ScreenViewport, "view">): boolean {
    return HideIsolateEmphasizeManager.getHiddenModels(viewport).length > 0;
  }

  static isOverrideCategories(viewport: Pick<ScreenViewport, "view" | "perModelCategoryVisibility">): boolean {
    return HideIsolateEmphasizeManager.getHiddenCategories(viewport).length > 0;
  }

  /** Returns the models that commands have switched off, and that are still off. */
  static getHiddenModels({ view }: Pick<ScreenViewport, "view">): Id64String[] {
    return [...(hiddenModels.get(view) ?? [])].filter((id) => !view.viewsModel(id));
  }

  /** Returns the categories that are switched off in some model, or by commands in all of them. */
  static getHiddenCategories({
    view,
    perModelCategoryVisibility,
  }: Pick<ScreenViewport, "view" | "perModelCategoryVisibility">): Id64String[] {
    const hidden = new Set([...(hiddenCategories.get(view) ?? [])].filter((id) => !view.viewsCategory(id)));
    for (const { categoryId, visible } of perModelCategoryVisibility) if (!visible) hidden.add(categoryId);
    return [...hidden];
  }

  static async clearOverrideModels(viewport: ScreenViewport): Promise<void> {
    const modelIds = hiddenModels.get(viewport.view);
    hiddenModels.delete(viewport.view);
    if (modelIds) await viewport.addViewedModels(modelIds);
  }

  static clearOverrideCategories(viewport: ScreenViewport): void {
    const categoryIds = hiddenCategories.get(viewport.view);
    hiddenCategories.delete(viewport.view);
    if (categoryIds) viewport.changeCategoryDisplay(categoryIds, true);
    const { perModelCategoryVisibility } = viewport;
    for (const { modelId, categoryId, visible } of [...perModelCategoryVisibility])
      if (!visible)
        perModelCategoryVisibility.setOverride(modelId, categoryId, PerModelCategoryVisibility.Override.None);
  }

  // The commands

  override areFeatureOverridesActive(viewport: ScreenViewport): boolean {
    return (
      EmphasizeElements.get(viewport)?.isActive(viewport) === true ||
      (viewport.neverDrawn?.size ?? 0) > 0 ||
      (viewport.findFeatureOverrideProviderOfType(ModelOverrideProvider)?.modelIds.length ?? 0) > 0 ||
      (viewport.findFeatureOverrideProviderOfType(SubCategoryOverrideProvider)?.subCategoryIds.length ?? 0) > 0 ||
      HideIsolateEmphasizeManager.isOverrideCategories(viewport) ||
      HideIsolateEmphasizeManager.isOverrideModels(viewport)
    );
  }

  override processIsolateSelectedElementsModel(): Promise<void> {
    return runOnVisible("IsolateSelectedModels", HideIsolateEmphasizeManager.isolateSelectedElementsModel);
  }

  override processIsolateSelectedElementsCategory(): Promise<void> {
    return runOnVisible("IsolateSelectedCategories", HideIsolateEmphasizeManager.isolateSelectedElementsCategory);
  }

  override processIsolateSelected(clearSelection = true): Promise<void> {
    return runOnVisible(
      "IsolateSelectedElements",
      (viewport) =>
        viewport.varnix.selectionSet.elements.size > 0
          ? HideIsolateEmphasizeManager.isolateSelected(viewport)
          : HideIsolateEmphasizeManager.isolateCommand(viewport),
      clearSelection,
    );
  }

  override processHideSelectedElementsModel(): Promise<void> {
    return run("HideSelectedModels", HideIsolateEmphasizeManager.hideSelectedElementsModel);
  }

  override processHideSelectedElementsCategory(): Promise<void> {
    return run("HideSelectedCategories", HideIsolateEmphasizeManager.hideSelectedElementsCategory);
  }

  override processHideSelected(): Promise<void> {
    return run(
      "HideSelectedElements",
      (viewport) =>
        viewport.varnix.selectionSet.elements.size > 0
          ? HideIsolateEmphasizeManager.hideSelected(viewport)
          : HideIsolateEmphasizeManager.hideCommand(viewport),
      true,
    );
  }

  override processEmphasizeSelected(): Promise<void> {
    return runOnVisible(
      "EmphasizeSelectedElements",
      (viewport) => HideIsolateEmphasizeManager.emphasizeSelected(viewport),
      true,
    );
  }

  override processClearEmphasize(): Promise<void> {
    return run("ClearHiddenIsolatedEmphasized", HideIsolateEmphasizeManager.clearEmphasize);
  }

  override processClearOverrideModels(): Promise<void> {
    return run("ClearOverrideModels", HideIsolateEmphasizeManager.clearOverrideModels);
  }

  override processClearOverrideCategories(): Promise<void> {
    return run("ClearOverrideCategories", HideIsolateEmphasizeManager.clearOverrideCategories);
  }
}

/** Runs a command on the selected view, and tells of it. Without a view nothing happens. */
async function run(
  action: keyof typeof HideIsolateEmphasizeAction,
  command: (viewport: ScreenViewport) => unknown,
  clearsSelection = false,
): Promise<void> {
  const viewport = VarnixApp.viewManager.selectedView;
  if (!viewport) return;
  await command(viewport);
  const { emphasizeElementsChanged, hideIsolateEmphasizeUiSyncId } = HideIsolateEmphasizeActionHandler;
  emphasizeElementsChanged.raiseEvent({ viewport, action: HideIsolateEmphasizeAction[action] });
  uiEventDispatcher.dispatch(hideIsolateEmphasizeUiSyncId);
  const { selectionSet } = viewport.varnix;
  if (clearsSelection && selectionSet.isActive) selectionSet.emptyAll();
}

/** Like `run`, for commands after which only what is selected stands out: nothing would be left of a view without it. */
async function runOnVisible(...[action, command, clearsSelection]: Parameters<typeof run>): Promise<void> {
  const viewport = VarnixApp.viewManager.selectedView;
  if (viewport && (await showSelected(viewport))) await run(action, command, clearsSelection);
}

/** Leaves a drawing that has none of the selected elements for where they are. Returns false when people can't see them there either. */
async function showSelected(viewport: ScreenViewport): Promise<boolean> {
  const { varnix, view } = viewport;
  if (view.is3d()) return true;
  const records = await HideIsolateEmphasizeManager.getSelectionSetElementProps(varnix);
  if (records.length === 0 || records.some(({ model }) => view.viewsModel(model))) return true;
  const placements = await varnix.elements.getPlacements(new Set(records.map(({ id }) => id ?? "")), { type: "3d" });
  if (placements.length === 0) {
    const text = frameworkTexts.translate("emphasize.notInDrawing");
    VarnixApp.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Info, text));
    return false;
  }
  const space = await new ViewCreator3d(varnix).createDefaultView({ vpAspect: viewport.viewRect.aspect });
  if (viewport.isDisposed || viewport.view !== view) return false;
  showOnPaper(space);
  viewport.changeView(space);
  viewport.zoomToPlacementProps(placements);
  return true;
}

/** There is one emphasis at a time, of elements, categories or models. */
function replaceEmphasis(viewport: ScreenViewport, provider: FeatureOverrideProvider): void {
  EmphasizeElements.clear(viewport);
  dropOverrideProviders(viewport);
  viewport.addFeatureOverrideProvider(provider);
}

function dropOverrideProviders(viewport: ScreenViewport): void {
  for (const type of [ModelOverrideProvider, SubCategoryOverrideProvider]) {
    const provider = viewport.findFeatureOverrideProviderOfType<FeatureOverrideProvider>(type);
    if (provider) viewport.dropFeatureOverrideProvider(provider);
  }
}

/** Shows only these models. Without any, everything stays. */
async function isolateModels(viewport: ScreenViewport, modelIds: readonly Id64String[]): Promise<void> {
  if (viewport.isDisposed || modelIds.length === 0) return;
  if (viewport.view.isSpatialView()) {
    const { models } = viewport.view.modelSelector;
    HideIsolateEmphasizeManager.updateModelOverride(
      viewport,
      [...models].filter((id) => !modelIds.includes(id)),
    );
  }
  await viewport.replaceViewedModels(modelIds);
}

/** Shows only these categories. Without any, everything stays. */
function isolateCategories(viewport: ScreenViewport, categoryIds: readonly Id64String[]): void {
  if (viewport.isDisposed || categoryIds.length === 0) return;
  const others = [...viewport.view.categorySelector.categories].filter((id) => !categoryIds.includes(id));
  hideCategories(viewport, others);
  viewport.changeCategoryDisplay(categoryIds, true);
}

function hideModels(viewport: ScreenViewport, modelIds: readonly Id64String[]): void {
  if (viewport.isDisposed || !viewport.changeModelDisplay(modelIds, false)) return;
  HideIsolateEmphasizeManager.updateModelOverride(viewport, modelIds);
}

function hideCategories(viewport: ScreenViewport, categoryIds: readonly Id64String[]): void {
  if (viewport.isDisposed || categoryIds.length === 0) return;
  viewport.changeCategoryDisplay(categoryIds, false);
  HideIsolateEmphasizeManager.updateCategoryOverride(viewport, categoryIds);
}

function note(hidden: WeakMap<ViewState, Set<Id64String>>, view: ViewState, ids: Iterable<Id64String>): void {
  hidden.set(view, new Set([...(hidden.get(view) ?? []), ...ids]));
}
