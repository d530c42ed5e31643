import type { Id64String } from "#core/ids/Id64.ts";
import { PerModelCategoryVisibility } from "#frontend/viewport/PerModelCategoryVisibility.ts";
import { HideIsolateEmphasizeManager } from "#ui/framework/emphasize/HideIsolateEmphasizeManager.ts";
import type { ElementPlace } from "./ContentCounts.ts";
import { enableCategoryDisplay } from "./displayCategories.ts";
import type { ViewedContent } from "./ViewedContent.ts";
import type { Visibility } from "./VisibilityStatus.ts";

const { Override } = PerModelCategoryVisibility;

/**
 * Shows and hides models, categories and elements in a viewport, so that each is seen as asked, whatever the categories of
 * the view say. `apply` sets what the viewport always and never draws; until then it keeps the sets as they were.
 * The places of the elements must be known.
 */
export class ViewedContentChanges {
  private readonly content: ViewedContent;
  private readonly alwaysDrawn: Set<Id64String>;
  private readonly neverDrawn: Set<Id64String>;
  private hasDrawnChanged = false;
  private isExclusive: boolean;

  constructor(content: ViewedContent) {
    const { viewport } = content;
    this.content = content;
    this.alwaysDrawn = new Set(viewport.alwaysDrawn);
    this.neverDrawn = new Set(viewport.neverDrawn);
    this.isExclusive = viewport.isAlwaysDrawnExclusive;
  }

  /** Resolves when models that weren't loaded are. */
  async showModels(models: Iterable<Id64String>): Promise<void> {
    const { viewport, counts } = this.content;
    const shown = new Set(models);
    this.removeAlwaysDrawnExclusive();
    viewport.perModelCategoryVisibility.clearOverrides(shown);
    const loading = viewport.addViewedModels(shown);
    this.changeCategoriesInModels(
      new Map(Array.from(shown, (model) => [model, new Set(counts.countsByCategory(model).keys())])),
      true,
    );
    await loading;
  }

  /** Hides models, with all that models their elements in more detail. */
  hideModels(models: Iterable<Id64String>): void {
    const hidden = new Set(models);
    if (hidden.size === 0) return;
    const { viewport } = this.content;
    viewport.changeModelDisplay(hidden, false);
    HideIsolateEmphasizeManager.updateModelOverride(viewport, hidden);
    this.hideModels(Array.from(hidden, (model) => this.content.counts.getDetailModels(model)).flat());
  }

  /** Changes categories wherever they are used. Models that weren't shown then show nothing else. */
  changeCategories(categories: readonly Id64String[], isShown: boolean): void {
    if (isShown) this.showModelsOf(categories);
    void enableCategoryDisplay(this.content.viewport, categories, isShown);
    const changed = new Set(categories);
    this.clearExceptions((_, category, root) => changed.has(category) || changed.has(root));
  }

  changeSubCategories(category: Id64String, subCategories: readonly Id64String[], isShown: boolean): void {
    const { viewport } = this.content;
    if (isShown) {
      this.showModelsOf([category]);
      void enableCategoryDisplay(viewport, [category], true, false);
    }
    for (const id of subCategories) viewport.changeSubCategoryDisplay(id, isShown);
  }

  /** Changes categories of single models, with all that the topmost elements in them consist of. */
  changeCategoriesInModels(
    categoriesByModel: ReadonlyMap<Id64String, ReadonlySet<Id64String>>,
    isShown: boolean,
  ): void {
    if (categoriesByModel.size === 0) return;
    const { viewport, counts } = this.content;
    if (isShown) this.removeAlwaysDrawnExclusive();
    const all = new Set<Id64String>();
    const details: Id64String[] = [];
    for (const [model, categories] of categoriesByModel) {
      if (isShown) this.showEmptyModel(model);
      this.setCategoryOverrides(model, categories, isShown);
      for (const id of categories) all.add(id);
      details.push(...counts.getDetailModels(model, categories));
    }
    if (isShown) viewport.updateSubCategories(all, true);
    this.clearExceptions((model, category, root) => {
      const changed = categoriesByModel.get(model);
      return changed !== undefined && (changed.has(category) || changed.has(root));
    });
    if (!isShown) this.hideModels(details);
    else if (details.length > 0) void this.showModels(details);
  }

  /** Changes single elements, without what they consist of. */
  changeElements(elements: Iterable<Id64String>, isShown: boolean): void {
    const { counts } = this.content;
    const displays = new Map<string, Visibility>();
    for (const id of elements) {
      const place = counts.getPlace(id);
      if (!place) continue;
      if (isShown) this.showEmptyModel(place.model);
      const key = `${place.model}/${place.category}`;
      const display = displays.get(key) ?? this.getDisplay(place);
      displays.set(key, display);
      const drawn = isShown ? this.alwaysDrawn : this.neverDrawn;
      (isShown ? this.neverDrawn : this.alwaysDrawn).delete(id);
      if (display !== (isShown ? "visible" : "hidden")) drawn.add(id);
      this.hasDrawnChanged = true;
    }
  }

  private getDisplay({ model, category }: ElementPlace): Visibility {
    return this.isExclusive ? "hidden" : this.content.getCategoryDisplay(model, category);
  }

  /** Sets what the viewport always and never draws. */
  apply(): void {
    const { viewport } = this.content;
    if (this.hasDrawnChanged) {
      viewport.setAlwaysDrawn(this.alwaysDrawn, this.isExclusive);
      viewport.setNeverDrawn(this.neverDrawn);
    }
    this.content.tellChange();
  }

  private showModelsOf(categories: readonly Id64String[]): void {
    const { viewport, counts } = this.content;
    this.removeAlwaysDrawnExclusive();
    if (!viewport.view.isSpatialView()) return;
    for (const category of categories) for (const model of counts.modelsWith(category)) this.showEmptyModel(model);
  }

  /** Shows a model that wasn't shown without any of its elements. */
  private showEmptyModel(model: Id64String): void {
    const { viewport, counts } = this.content;
    if (viewport.viewsModel(model)) return;
    this.setCategoryOverrides(model, counts.countsByCategory(model).keys(), false);
    for (const id of this.alwaysDrawn) if (counts.getPlace(id)?.model === model) this.alwaysDrawn.delete(id);
    this.hasDrawnChanged = true;
    void viewport.addViewedModels(model);
  }

  /** Leaves categories without an override that the view shows or hides as wanted by itself. */
  private setCategoryOverrides(model: Id64String, categories: Iterable<Id64String>, isShown: boolean): void {
    const { view, perModelCategoryVisibility } = this.content.viewport;
    const { same = [], other = [] } = Object.groupBy(categories, (category) =>
      view.viewsCategory(category) === isShown ? "same" : "other",
    );
    perModelCategoryVisibility.setOverride(model, same, Override.None);
    perModelCategoryVisibility.setOverride(model, other, isShown ? Override.Show : Override.Hide);
  }

  private clearExceptions(
    isMeant: (model: Id64String, category: Id64String, rootCategory: Id64String) => boolean,
  ): void {
    const { counts } = this.content;
    for (const drawn of [this.alwaysDrawn, this.neverDrawn])
      for (const id of drawn) {
        const place = counts.getPlace(id);
        if (!place || !isMeant(place.model, place.category, counts.getRootCategory(id) ?? place.category)) continue;
        drawn.delete(id);
        this.hasDrawnChanged = true;
      }
  }

  /** Keeps showing the same elements, but in a way that others can be shown in addition to them. */
  private removeAlwaysDrawnExclusive(): void {
    if (!this.isExclusive) return;
    const { viewport } = this.content;
    this.isExclusive = false;
    this.hasDrawnChanged = true;
    // These elements would come back otherwise.
    for (const id of this.neverDrawn) this.alwaysDrawn.delete(id);
    this.neverDrawn.clear();
    viewport.perModelCategoryVisibility.clearOverrides();
    const categories = [...viewport.view.categorySelector.categories];
    viewport.changeCategoryDisplay(categories, false);
    // The command that shows all again brings them back.
    HideIsolateEmphasizeManager.updateCategoryOverride(viewport, categories);
  }
}
