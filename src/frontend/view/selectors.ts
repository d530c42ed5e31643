/*
 * Keeps the sets of ids that decide what a view shows, with a shared base that compares them. Each
 * set is created once in the constructor and then changed in place, so whoever listens to it keeps
 * hearing of changes. Serializing copies the ids into a new array, and cloning goes through that,
 * so later changes to a clone don't reach the original.
 */
import type { CategorySelectorProps, ModelSelectorProps } from "#common/element/ViewStateProps.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { ElementState } from "#frontend/connection/EntityState.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { ObservableIdSet } from "./ObservableIdSet.ts";

/** An element that names others: what a view shows. */
abstract class SelectorState extends ElementState {
  /** Whether both select the same. */
  equalState(other: this): boolean {
    // Sets hold no duplicates, so equal sizes and containment one way prove equality: {0x1, 0x2}
    // and {0x1, 0x3} have the same size but fail the subset test. Order doesn't matter.
    const [ids, others] = [this.selectedIds, other.selectedIds];
    return ids.size === others.size && ids.isSubsetOf(others);
  }

  protected abstract get selectedIds(): ObservableIdSet;
}

/** The categories whose elements a view shows. */
export class CategorySelectorState extends SelectorState {
  static override readonly className = "CategorySelector";

  /** Views follow its changes. */
  readonly categories: ObservableIdSet;

  constructor(props: CategorySelectorProps, varnix: VarnixConnection) {
    super(props, varnix);
    // Props without categories give an empty set, which means that no category is viewed, not that
    // all are.
    this.categories = new ObservableIdSet(props.categories ?? []);
  }

  override toJSON(): CategorySelectorProps {
    return { ...super.toJSON(), categories: [...this.categories] };
  }

  /**
   * Another connection can be given for the copy; the ids are carried over as they are.
   */
  clone(varnix = this.varnix): CategorySelectorState {
    return new CategorySelectorState(this.toJSON(), varnix);
  }

  isCategoryViewed(categoryId: Id64String): boolean {
    return this.categories.has(categoryId);
  }

  addCategories(ids: Id64Arg): void {
    this.categories.addAll(Id64.iterable(ids));
  }

  dropCategories(ids: Id64Arg): void {
    this.categories.deleteAll(Id64.iterable(ids));
  }

  changeCategoryDisplay(ids: Id64Arg, add: boolean): void {
    if (add) this.addCategories(ids);
    else this.dropCategories(ids);
  }

  protected override get selectedIds(): ObservableIdSet {
    return this.categories;
  }
}

/** The models that a view of what is in space shows. */
export class ModelSelectorState extends SelectorState {
  static override readonly className = "ModelSelector";

  /** Views follow its changes. */
  readonly models: ObservableIdSet;

  constructor(props: ModelSelectorProps, varnix: VarnixConnection) {
    super(props, varnix);
    this.models = new ObservableIdSet(props.models ?? []);
  }

  override toJSON(): ModelSelectorProps {
    return { ...super.toJSON(), models: [...this.models] };
  }

  clone(varnix = this.varnix): ModelSelectorState {
    return new ModelSelectorState(this.toJSON(), varnix);
  }

  containsModel(modelId: Id64String): boolean {
    return this.models.has(modelId);
  }

  addModels(ids: Id64Arg): void {
    this.models.addAll(Id64.iterable(ids));
  }

  dropModels(ids: Id64Arg): void {
    this.models.deleteAll(Id64.iterable(ids));
  }

  /** Loads the records of the models. */
  async load(): Promise<void> {
    // Passes the live set itself, not a copy of its ids.
    await this.varnix.models.load(this.models);
  }

  protected override get selectedIds(): ObservableIdSet {
    return this.models;
  }
}
