import type { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import { createHierarchyNodeId } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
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

/** The eyes of the tree of models. */
export class ModelsTreeVisibilityHandler implements VisibilityHandler {
  readonly onVisibilityChange: QoEvent;
  private readonly content: ViewedContent;
  private readonly idsCache: ModelsTreeIdsCache;
  /** The latest change of each node. Earlier ones that still wait are dropped. */
  private readonly changes = new Map<string, object>();

  constructor({ viewport, idsCache }: ModelsTreeVisibilityHandlerProps) {
    this.content = new ViewedContent(viewport, idsCache.counts);
    this.idsCache = idsCache;
    this.onVisibilityChange = this.content.onChanged;
  }

  [Symbol.dispose](): void {
    this.content[Symbol.dispose]();
  }

  getVisibilityStatus(node: HierarchyNode): VisibilityStatus | Promise<VisibilityStatus> {
    if (!this.content.viewport.view.isSpatialView())
      return createDisabledVisibilityStatus("visibilityTooltips.modelsTree.subject.nonSpatialView");
    const targets = getVisibilityTargets(node, this.idsCache);
    const getStatus = () => createVisibilityStatus(this.getVisibility(targets));
    return this.prepare(targets)?.then(getStatus) ?? getStatus();
  }

  async changeVisibility(node: HierarchyNode, isShown: boolean): Promise<void> {
    if (!this.content.viewport.view.isSpatialView()) return;
    const nodeId = createHierarchyNodeId(node);
    const change = {};
    this.changes.set(nodeId, change);
    const targets = getVisibilityTargets(node, this.idsCache);
    const preparation = this.prepare(targets);
    if (preparation) await preparation;
    if (this.changes.get(nodeId) !== change) return;
    this.changes.delete(nodeId);
    await this.apply(targets, isShown);
  }

  private async apply(
    { models, categories, elements, assemblies }: VisibilityTargets,
    isShown: boolean,
  ): Promise<void> {
    const changes = new ViewedContentChanges(this.content);
    let loading: Promise<void> | undefined;
    if (models.size > 0) {
      if (isShown) loading = changes.showModels([...models]);
      else changes.hideModels([...models]);
    }
    for (const [model, ofModel] of categories) changes.changeCategoriesInModel(model, [...ofModel], isShown);
    changes.changeElements([...elements, ...this.iterateAssemblies(assemblies)], isShown);
    changes.apply();
    await loading;
  }

  private prepare({ elements, assemblies }: VisibilityTargets): Promise<unknown> | undefined {
    const { counts } = this.content;
    const pending = [
      this.content.prepare(),
      counts.loadPlaces([...elements, ...assemblies]),
      counts.loadChildren(assemblies),
    ].filter((promise) => promise !== undefined);
    return pending.length > 0 ? Promise.all(pending) : undefined;
  }

  private getVisibility({ models, categories, elements, assemblies }: VisibilityTargets): Visibility {
    const merged = mergeVisibilities(this.iterateVisibilities({ models, categories, elements, assemblies }));
    return merged === "empty" ? "visible" : merged;
  }

  private *iterateVisibilities({ models, categories, elements, assemblies }: VisibilityTargets): Generator<Visibility> {
    const { content } = this;
    const { modeledElements } = content.counts;
    const ofDetails = (isMeant: (element: (typeof modeledElements)[number]) => boolean) =>
      modeledElements.filter(isMeant).map(({ id }) => content.getModelVisibility(id));
    for (const model of models) {
      yield content.getModelVisibility(model);
      yield* ofDetails((element) => element.model === model);
    }
    for (const [model, ofModel] of categories)
      for (const category of ofModel) {
        yield content.getCategoryVisibility(model, category);
        yield* ofDetails((element) => element.model === model && element.category === category);
      }
    yield* content.iterateElements(elements);
    yield* content.iterateElements(this.iterateAssemblies(assemblies));
    if (assemblies.size > 0) yield* ofDetails(({ id }) => assemblies.has(id));
  }

  private *iterateAssemblies(assemblies: Iterable<Id64String>): Generator<Id64String> {
    for (const id of assemblies) {
      yield id;
      yield* this.content.counts.iterateBelow(id);
    }
  }
}
