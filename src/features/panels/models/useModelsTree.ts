/*
 * Loads what a tree of models needs for one connection and hands it out as a single object: access
 * to the data, the ids cache, a factory for providers and, on request, the part that the tree is
 * limited to. The hook only describes the loading, in a memoised function, and `useTreeContent`
 * turns that into the content it returns. Within a load the order matters, since the paths that
 * limit the tree are made with the ids cache.
 */
import { useCallback } from "react";
import type { HierarchyFilteringPath } from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import type { HierarchyFilter } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { type CreateVarnixAccessProps, createVarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { getContentCounts } from "#features/panels/visibility/sharedCounts.ts";
import {
  createProviderFactory,
  type GetHierarchyProvider,
  useTreeContent,
} from "#features/panels/visibility/useTreeContent.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { createSelectionPaths, type ModelsTreePathsProps } from "./createModelsTreePaths.ts";
import { ModelsTreeDefinition } from "./ModelsTreeDefinition.ts";
import type { ModelsTreeHierarchyConfig } from "./ModelsTreeHierarchyConfig.ts";
import { ModelsTreeIdsCache } from "./ModelsTreeIdsCache.ts";

export interface ModelsTreeContent extends ModelsTreePathsProps {
  readonly getHierarchyProvider: GetHierarchyProvider;
  /** What the tree is limited to. */
  readonly part?: HierarchyFilter;
}

/** Returns the ways to some instances, as far as they are in the tree. */
export type CreateInstanceKeyPaths = (keys: Iterable<InstanceKey>) => Promise<readonly HierarchyFilteringPath[]>;

export interface UseModelsTreeProps extends CreateVarnixAccessProps {
  readonly hierarchyConfig: ModelsTreeHierarchyConfig;
  /** Limits the tree to some nodes and what lies below them. */
  readonly getSubTreePaths?: (props: {
    /**
     * Handed in by the hook, because instance keys can be turned into paths only after the ids
     * cache has been loaded.
     */
    readonly createInstanceKeyPaths: CreateInstanceKeyPaths;
  }) => Promise<readonly HierarchyFilteringPath[]>;
}

/** Returns what the tree of models is about; `undefined` until it is known. */
export function useModelsTree(props: UseModelsTreeProps): ModelsTreeContent | undefined {
  const { varnix, getSchemaContext, hierarchyLevelSizeLimit, hierarchyConfig, getSubTreePaths } = props;
  // A new identity of any dependency makes a new function. Callers should therefore keep
  // `hierarchyConfig` and `getSubTreePaths` stable instead of making them on each render.
  const load = useCallback(async (): Promise<ModelsTreeContent> => {
    const varnixAccess = createVarnixAccess({ varnix, getSchemaContext, hierarchyLevelSizeLimit });
    const counts = getContentCounts(varnix, hierarchyConfig.elementClassSpecification);
    const idsCache = await ModelsTreeIdsCache.load({ queryExecutor: varnixAccess, hierarchyConfig, counts });
    const definition = new ModelsTreeDefinition({ varnixAccess, idsCache, hierarchyConfig });
    const content = { varnixAccess, idsCache, hierarchyConfig };
    const createInstanceKeyPaths = (keys: Iterable<InstanceKey>) => createSelectionPaths(content, keys);
    // Without `getSubTreePaths` the part stays `undefined`, which means no limit. A callback that
    // finds nothing gives a part with an empty list of paths, which is not the same.
    const part = getSubTreePaths && { paths: await getSubTreePaths({ createInstanceKeyPaths }) };
    return { ...content, part, getHierarchyProvider: createProviderFactory(varnixAccess, definition, part) };
  }, [varnix, getSchemaContext, hierarchyLevelSizeLimit, hierarchyConfig, getSubTreePaths]);
  return useTreeContent(varnix, load);
}
