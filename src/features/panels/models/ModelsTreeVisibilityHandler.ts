/*
 * Tells how far the nodes of a tree are visible in a viewport and shows or hides them. Both ways
 * first turn nodes into targets (models, categories by model, elements and assemblies), then load
 * the counts and places these need, and only then read or change the viewed content. If nothing
 * has to be loaded, a status is returned at once instead of as a promise. Changes that had to wait
 * are checked again afterwards, so that a later click on the same node wins.
 */
import type { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import { ViewedContent } from "#features/panels/visibility/ViewedContent.ts";
import { ViewedContentChanges } from "#features/panels/visibility/ViewedContentChanges.ts";
import type { VisibilityHandler } from "#features/panels/visibility/VisibilityHandler.ts";
import {
  createDisabledVisibilityStatus,
  createVisibilityStatus,
  mergeVisibilities,
  type Visibility,
  type VisibilityStatus,
} from "#features/panels/visibility/VisibilityStatus.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import type { ModelsTreeIdsCache } from "./ModelsTreeIdsCache.ts";
import { getVisibilityTargets, type VisibilityTargets } from "./visibilityTargets.ts";

export interface ModelsTreeVisibilityHandlerProps {
  readonly viewport: Viewport;
  readonly idsCache: ModelsTreeIdsCache;
}

/**
 * The keys are the three results that getVisibility can give. "empty" needs no text here because
 * it has become "visible" by then.
 */
const subjectTooltips = {
  visible: "visibilityTooltips.modelsTree.subject.allModelsVisible",
  hidden: "visibilityTooltips.modelsTree.subject.allModelsHidden",
  partial: "visibilityTooltips.modelsTree.subject.someModelsHidden",
} as const;

/** The eyes of the tree of models. */
export class ModelsTreeVisibilityHandler implements VisibilityHandler {
  readonly onVisibilityChange: QoEvent;
  /**
   * Created by the constructor and disposed with the handler, unlike the ids cache, which is
   * handed in and left alone.
   */
  private readonly content: ViewedContent;
  private readonly idsCache: ModelsTreeIdsCache;
  /** The latest change of each node. Earlier ones that still wait are dropped. */
  private readonly changes = new WeakMap<HierarchyNode, object>();

  constructor({ viewport, idsCache }: ModelsTreeVisibilityHandlerProps) {
    this.content = new ViewedContent(viewport, idsCache.counts);
    this.idsCache = idsCache;
    // This is the content's own event, so listeners are told by the content directly and the
    // handler raises nothing itself.
    this.onVisibilityChange = this.content.onChanged;
  }

  [Symbol.dispose](): void {
    this.content[Symbol.dispose]();
  }

  getVisibilityStatus(node: HierarchyNode): VisibilityStatus | Promise<VisibilityStatus> {
    if (!this.content.viewport.view.isSpatialView())
      return createDisabledVisibilityStatus("visibilityTooltips.modelsTree.subject.nonSpatialView");
    const targets = getVisibilityTargets([node], this.idsCache);
    const isSubject = !HierarchyNode.isGroupingNode(node) && node.extendedData?.isSubject;
    const getStatus = () => {
      const visibility = this.getVisibility(targets);
      return createVisibilityStatus(visibility, isSubject ? subjectTooltips[visibility] : undefined);
    };
    // prepare returns undefined when all is known, and then the right side of ?? computes the
    // status synchronously. Otherwise getStatus must wait, as it reads the counts that are being
    // loaded.
    return this.prepare(targets)?.then(getStatus) ?? getStatus();
  }

  async changeVisibility(nodes: readonly HierarchyNode[], isShown: boolean): Promise<void> {
    if (!this.content.viewport.view.isSpatialView()) return;
    // Only the identity of this object matters. Say hiding A and B has to wait and showing A is
    // asked for meanwhile: A then maps to the newer object, so the first call goes on with B
    // alone.
    const change = {};
    for (const node of nodes) this.changes.set(node, change);
    let targets = getVisibilityTargets(nodes, this.idsCache);
    const preparation = this.prepare(targets);
    // Without a preparation nothing can run between the registration above and the change below,
    // so no node can be outdated.
    if (preparation) {
      await preparation;
      const wanted = nodes.filter((node) => this.changes.get(node) === change);
      if (wanted.length < nodes.length) targets = getVisibilityTargets(wanted, this.idsCache);
    }
    await this.apply(targets, isShown);
  }

  private async apply(targets: VisibilityTargets, isShown: boolean): Promise<void> {
    const { categories, elements, assemblies } = targets;
    // Assemblies that are modeled bring along the models with their ids, so that the detailed
    // content is switched together with them.
    const models = new Set([...targets.models, ...this.getDetailsOf(assemblies)]);
    const changes = new ViewedContentChanges(this.content);
    // Showing models may have to load something, but this is awaited only after all changes are
    // applied. Categories and elements thus don't wait for it, while the caller's promise does.
    let loading: Promise<void> | undefined;
    if (!isShown) changes.hideModels(models);
    else if (models.size > 0) loading = changes.showModels(models);
    changes.changeCategoriesInModels(categories, isShown);
    changes.changeElements(elements, isShown);
    changes.changeElements(this.iterateAssemblies(assemblies), isShown);
    changes.apply();
    await loading;
  }

  /**
   * Starts all loading at once and returns undefined if there is none. Children are loaded just
   * for assemblies, since iterateAssemblies walks below these and not below plain elements.
   */
  private prepare({ elements, assemblies }: VisibilityTargets): Promise<unknown> | undefined {
    const { counts } = this.content;
    const pending = [
      this.content.prepare(),
      counts.loadPlaces([...elements, ...assemblies]),
      counts.loadChildren(assemblies),
    ].filter((promise) => promise !== undefined);
    return pending.length > 0 ? Promise.all(pending) : undefined;
  }

  private getVisibility(targets: VisibilityTargets): Visibility {
    const merged = mergeVisibilities(this.iterateVisibilities(targets));
    // Targets that yield no visibility at all, such as those of a node without content, count as
    // visible.
    return merged === "empty" ? "visible" : merged;
  }

  /**
   * Yields one visibility after another for merging. Detail models are gathered on the way and
   * come last. It reads counts synchronously, so prepare must have finished for the same targets.
   */
  private *iterateVisibilities({ models, categories, elements, assemblies }: VisibilityTargets): Generator<Visibility> {
    const { content } = this;
    const { counts } = content;
    const details: Id64String[] = [];
    for (const model of models) {
      yield content.getModelVisibility(model);
      details.push(...counts.getDetailModels(model));
    }
    for (const [model, ofModel] of categories) {
      for (const category of ofModel) yield content.getCategoryVisibility(model, category);
      details.push(...counts.getDetailModels(model, ofModel));
    }
    yield* content.iterateElements(elements);
    yield* content.iterateElements(this.iterateAssemblies(assemblies));
    for (const model of [...details, ...this.getDetailsOf(assemblies)]) yield content.getModelVisibility(model);
  }

  /** The models that show elements in more detail have their ids. */
  private getDetailsOf(elements: Iterable<Id64String>): Id64String[] {
    const { counts } = this.content;
    // The check of the flag spares a walk through all ids when no element is modeled.
    return counts.hasModeledElements ? [...elements].filter((id) => counts.isModeled(id)) : [];
  }

  /**
   * Yields each assembly before what is below it. The ids are produced as they are read, without a
   * list of the whole content.
   */
  private *iterateAssemblies(assemblies: Iterable<Id64String>): Generator<Id64String> {
    for (const id of assemblies) {
      yield id;
      yield* this.content.counts.iterateBelow(id);
    }
  }
}
