import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";

const Override = {
  /** As the view's category selector says. */
  None: 0,
  Show: 1,
  Hide: 2,
} as const;
type Override = (typeof Override)[keyof typeof Override];

export interface PerModelCategoryOverride {
  readonly modelId: Id64String;
  readonly categoryId: Id64String;
  readonly visible: boolean;
}

/** Shows categories in some models where a view hides them, and hides them there where it shows them. */
export class PerModelCategoryVisibility implements Iterable<PerModelCategoryOverride> {
  static readonly Override = Override;

  private readonly visibleByModel = new Map<Id64String, Map<Id64String, boolean>>();
  private readonly onChange: () => void;

  /** Calls back after each change. */
  constructor(onChange: () => void) {
    this.onChange = onChange;
  }

  getOverride(modelId: Id64String, categoryId: Id64String): Override {
    const isVisible = this.visibleByModel.get(modelId)?.get(categoryId);
    return isVisible === undefined ? Override.None : isVisible ? Override.Show : Override.Hide;
  }

  /** Sets the same for each of the categories in each of the models. */
  setOverride(modelIds: Id64Arg, categoryIds: Id64Arg, override: Override): void {
    let hasChanged = false;
    for (const modelId of Id64.iterable(modelIds))
      for (const categoryId of Id64.iterable(categoryIds)) {
        if (this.getOverride(modelId, categoryId) === override) continue;
        hasChanged = true;
        const categories = this.visibleByModel.get(modelId) ?? new Map<Id64String, boolean>();
        this.visibleByModel.set(modelId, categories);
        if (override === Override.None) categories.delete(categoryId);
        else categories.set(categoryId, override === Override.Show);
        if (categories.size === 0) this.visibleByModel.delete(modelId);
      }
    if (hasChanged) this.onChange();
  }

  /** Removes what was set for models; for all without an argument. */
  clearOverrides(modelIds?: Id64Arg): void {
    const before = this.visibleByModel.size;
    if (modelIds === undefined) this.visibleByModel.clear();
    else for (const modelId of Id64.iterable(modelIds)) this.visibleByModel.delete(modelId);
    if (this.visibleByModel.size !== before) this.onChange();
  }

  *[Symbol.iterator](): Iterator<PerModelCategoryOverride> {
    for (const [modelId, categories] of this.visibleByModel)
      for (const [categoryId, visible] of categories) yield { modelId, categoryId, visible };
  }
}
