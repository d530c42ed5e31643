/*
 * Computes and changes the visibility of nodes in the tree of categories. It works out which
 * categories or sub-categories a node stands for, from the flags in its `extendedData`, and leaves
 * the state of the viewport to `ViewedContent`. Both reading and changing wait for that content to
 * be prepared first. Changes are gathered for all nodes and then applied together. The handler
 * owns its content, so it must be disposed when the tree is done with it.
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
import type { CategoriesTreeIdsCache } from "./CategoriesTreeIdsCache.ts";

export interface CategoriesVisibilityHandlerProps {
  readonly viewport: Viewport;
  readonly idsCache: CategoriesTreeIdsCache;
}

/** The eyes of the tree of categories. */
export class CategoriesVisibilityHandler implements VisibilityHandler {
  readonly onVisibilityChange: QoEvent;
  private readonly content: ViewedContent;
  private readonly idsCache: CategoriesTreeIdsCache;

  constructor({ viewport, idsCache }: CategoriesVisibilityHandlerProps) {
    this.content = new ViewedContent(viewport, idsCache.counts);
    this.idsCache = idsCache;
    // The event of the content itself, so listeners hear of its changes without anything being
    // passed on here.
    this.onVisibilityChange = this.content.onChanged;
  }

  [Symbol.dispose](): void {
    this.content[Symbol.dispose]();
  }

  getVisibilityStatus(node: HierarchyNode): VisibilityStatus | Promise<VisibilityStatus> {
    const getStatus = () => this.computeStatus(node);
    // Answers at once when there is nothing to prepare, and with a promise otherwise. The status
    // is computed after the wait, so it reflects the viewport at that time.
    return this.content.prepare()?.then(getStatus) ?? getStatus();
  }

  async changeVisibility(nodes: readonly HierarchyNode[], isShown: boolean): Promise<void> {
    const preparation = this.content.prepare();
    if (preparation) await preparation;
    const changes = new ViewedContentChanges(this.content);
    // A set, because a category can come in twice: by its own node and by a container that is
    // changed with it.
    const categories = new Set<Id64String>();
    for (const node of nodes) {
      if (!HierarchyNode.isInstancesNode(node)) continue;
      const ids = node.key.instanceKeys.map(({ id }) => id);
      const { categoryId, isCategory } = node.extendedData ?? {};
      // A sub-category node is known by having the id of its category as a string. Otherwise the
      // ids are categories, or containers that stand for all categories within them.
      if (typeof categoryId === "string") changes.changeSubCategories(categoryId, ids, isShown);
      else for (const id of isCategory ? ids : this.idsCache.getAllContainedCategories(ids)) categories.add(id);
    }
    if (categories.size > 0) changes.changeCategories([...categories], isShown);
    // Nodes that aren't instances were skipped above, so this can also run with nothing gathered.
    changes.apply();
  }

  private computeStatus(node: HierarchyNode): VisibilityStatus {
    if (!HierarchyNode.isInstancesNode(node)) return createDisabledVisibilityStatus();
    const ids = node.key.instanceKeys.map(({ id }) => id);
    const { categoryId, isCategory, isDefinitionContainer } = node.extendedData ?? {};
    if (typeof categoryId === "string")
      return createVisibilityStatus(this.merge(ids.map((id) => this.getSubCategoryVisibility(categoryId, id))));
    // Nodes of other kinds have nothing to show or hide, so their eye is disabled.
    if (!isCategory && !isDefinitionContainer) return createDisabledVisibilityStatus();
    const categories = isCategory ? ids : this.idsCache.getAllContainedCategories(ids);
    return createVisibilityStatus(this.merge(categories.map((id) => this.content.getVisibilityInAllModels(id))));
  }

  private getSubCategoryVisibility(category: Id64String, subCategory: Id64String): Visibility {
    // A sub-category needs both: its own switch on, and its category shown in some model. A
    // category that is partly visible is enough for "visible".
    if (!this.content.viewport.isSubCategoryVisible(subCategory)) return "hidden";
    return this.content.getVisibilityInAllModels(category) === "hidden" ? "hidden" : "visible";
  }

  private merge(states: Iterable<Visibility>): Visibility {
    const merged = mergeVisibilities(states);
    // "empty" counts as hidden, so a listed category without elements gets an eye that is off.
    return merged === "empty" ? "hidden" : merged;
  }
}
