/*
 * Translates nodes of the tree into the models, categories and elements that a change of
 * visibility applies to. Instance nodes and grouping nodes are both reduced to paths or ids, and a
 * collector adds these to one shared set of targets. In a filtered tree the paths below a node
 * decide what is meant; otherwise the node stands for everything in it.
 */
import type { Id64String } from "#core/ids/Id64.ts";
import {
  HierarchyFilteringPath,
  type HierarchyNodeIdentifier,
} from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import { HierarchyNode, type ParentHierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import { modelsTreeClasses } from "./ModelsTreeHierarchyConfig.ts";
import type { ModelsTreeIdsCache } from "./ModelsTreeIdsCache.ts";

/** What the eyes in the tree of models show and hide. */
export interface VisibilityTargets {
  readonly models: Set<Id64String>;
  /** Categories, keyed by model. */
  readonly categories: Map<Id64String, Set<Id64String>>;
  /** Elements without what they consist of. */
  readonly elements: Set<Id64String>;
  /** Elements with all that they consist of. */
  readonly assemblies: Set<Id64String>;
}

/** In a search, the eye of a node applies only to what was found below it. Below what was found, it applies to all again. */
export function getVisibilityTargets(nodes: readonly HierarchyNode[], idsCache: ModelsTreeIdsCache): VisibilityTargets {
  const targets: VisibilityTargets = {
    models: new Set(),
    categories: new Map(),
    elements: new Set(),
    assemblies: new Set(),
  };
  // The collector writes into `targets` itself, so the nodes add to one result and duplicates fall
  // together.
  const collector = new TargetCollector(targets, idsCache);
  for (const node of nodes)
    if (HierarchyNode.isGroupingNode(node)) collector.addGroup(node.groupedInstanceKeys, node.nonGroupingAncestor);
    else collector.addNode(node);
  return targets;
}

class TargetCollector {
  private readonly targets: VisibilityTargets;
  private readonly idsCache: ModelsTreeIdsCache;

  constructor(targets: VisibilityTargets, idsCache: ModelsTreeIdsCache) {
    this.targets = targets;
    this.idsCache = idsCache;
  }

  addNode(node: HierarchyNode): void {
    if (!HierarchyNode.isInstancesNode(node)) return;
    const { extendedData = {}, filtering = {} } = node;
    const className = getNodeClass(extendedData);
    // No paths means that the node is meant as a whole: it was found, it lies below what was
    // found, or the tree isn't filtered.
    const paths =
      filtering.isFilterTarget || filtering.hasFilterTargetAncestor
        ? undefined
        : filtering.filteredChildrenIdentifierPaths;
    for (const { id } of node.key.instanceKeys) {
      const step = { className, id };
      // A category is stored by model, so its model is put in front as the step that `addPath`
      // looks back to.
      const above =
        className === modelsTreeClasses.category
          ? [{ className: modelsTreeClasses.model, id: String(extendedData.modelId) }]
          : [];
      if (!paths) this.addPath([...above, step], above.length);
      // The node is the first real step of each path. For a category with the path wall, window,
      // the steps are model, category, wall, window: the wall goes to `elements`, the window to
      // `assemblies`, and the category isn't added.
      for (const path of paths ?? [])
        this.addPath([...above, step, ...HierarchyFilteringPath.normalize(path).path], above.length);
    }
  }

  /**
   * A group takes its filter from the nearest ancestor that isn't a group. The paths there start
   * at the children of that ancestor, so their first step tells whether they lead into this group.
   */
  addGroup(keys: readonly { readonly id: Id64String }[], ancestor: ParentHierarchyNode | undefined): void {
    const { isFilterTarget, hasFilterTargetAncestor, filteredChildrenIdentifierPaths = [] } = ancestor?.filtering ?? {};
    // An ancestor without paths counts as unfiltered, so the whole group is meant.
    const isAllMeant = isFilterTarget || hasFilterTargetAncestor || filteredChildrenIdentifierPaths.length === 0;
    const ids = new Set(keys.map(({ id }) => id));
    if (isAllMeant) for (const id of ids) this.targets.assemblies.add(id);
    else
      for (const { path } of filteredChildrenIdentifierPaths.map(HierarchyFilteringPath.normalize))
        if (ids.has(path[0].id)) this.addPath(path, 0);
  }

  /** Adds the end of a path, and the elements on the way to it from `start` on. */
  private addPath(path: readonly HierarchyNodeIdentifier[], start: number): void {
    const { models, categories, elements, assemblies } = this.targets;
    for (const [index, step] of path.entries()) {
      const className = "className" in step ? step.className : undefined;
      const isEnd = index === path.length - 1;
      // The end of a path brings its parts along; an element on the way is meant alone, so that
      // its other parts stay as they are.
      if (className === modelsTreeClasses.element && index >= start) (isEnd ? assemblies : elements).add(step.id);
      // Subjects, models and categories on the way are passed over, since adding them would reach
      // beyond what was found.
      if (!isEnd) continue;
      // Subjects aren't targets themselves; the models that the cache gives for them are added
      // instead.
      if (className === modelsTreeClasses.subject)
        for (const model of this.idsCache.getSubjectModelIds([step.id])) models.add(model);
      if (className === modelsTreeClasses.model) models.add(step.id);
      if (className !== modelsTreeClasses.category) continue;
      // A category must never be the first step, as the step before it is taken for its model.
      const model = path[index - 1].id;
      const ofModel = categories.get(model) ?? new Set();
      categories.set(model, ofModel.add(step.id));
    }
  }
}

/**
 * A node with none of the three flags is taken for an element.
 */
function getNodeClass({ isSubject, isModel, isCategory }: Readonly<Record<string, unknown>>): string {
  if (isSubject) return modelsTreeClasses.subject;
  if (isModel) return modelsTreeClasses.model;
  return isCategory ? modelsTreeClasses.category : modelsTreeClasses.element;
}
