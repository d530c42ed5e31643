import { useEffect, useState } from "react";
import type { HierarchyDefinition } from "#features/panels/hierarchy/definition/HierarchyDefinition.ts";
import { joinHierarchyFilteringPaths } from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import type { HierarchyFilter, HierarchyProvider } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { createVarnixHierarchyProvider } from "#features/panels/hierarchy/provider/VarnixHierarchyProviderImpl.ts";
import type { VarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { TreeWidget } from "#features/panels/treeWidgetTexts.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { useModelVersion } from "./sharedCounts.ts";

export type GetHierarchyProvider = (filtering?: HierarchyFilter) => HierarchyProvider;

/**
 * Returns what a tree has to know of a model before it shows anything; `undefined` until it is loaded. It is reloaded when
 * the model changes, or with another function. What keeps it from being loaded is thrown.
 */
export function useTreeContent<T>(varnix: VarnixConnection, load: () => Promise<T>): T | undefined {
  const [state, setState] = useState<{ readonly content?: T; readonly failure?: { readonly error: unknown } }>({});
  const version = useModelVersion(varnix);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the model has changed
  useEffect(() => {
    let isWanted = true;
    load().then(
      (content) => isWanted && setState({ content }),
      (error: unknown) => isWanted && setState({ failure: { error } }),
    );
    return () => {
      isWanted = false;
    };
  }, [load, version]);
  if (state.failure) throw state.failure.error;
  return state.content;
}

/**
 * Returns what makes the providers of a tree, whose groups speak the user's language. `part` leaves only some ways in the
 * tree, whatever people look for.
 */
export function createProviderFactory(
  varnixAccess: VarnixAccess,
  hierarchyDefinition: HierarchyDefinition,
  part?: HierarchyFilter,
): GetHierarchyProvider {
  const localizedStrings = {
    other: TreeWidget.translate("presentation-hierarchies.other"),
    unspecified: TreeWidget.translate("presentation-hierarchies.unspecified"),
  };
  return (filter) => {
    const filtering = joinFilters(part, filter);
    return createVarnixHierarchyProvider({ varnixAccess, hierarchyDefinition, localizedStrings, filtering });
  };
}

/** Returns what is left of a tree when both are applied. */
export function joinFilters(
  part: HierarchyFilter | undefined,
  filter: HierarchyFilter | undefined,
): HierarchyFilter | undefined {
  return part && filter ? { paths: joinHierarchyFilteringPaths(part.paths, filter.paths) } : (part ?? filter);
}
