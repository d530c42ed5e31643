import { useCallback } from "react";
import { createVarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { getContentCounts } from "#features/panels/visibility/sharedCounts.ts";
import {
  createProviderFactory,
  type GetHierarchyProvider,
  useTreeContent,
} from "#features/panels/visibility/useTreeContent.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ModelsTreePathsProps } from "./createModelsTreePaths.ts";
import { ModelsTreeDefinition } from "./ModelsTreeDefinition.ts";
import type { ModelsTreeHierarchyConfig } from "./ModelsTreeHierarchyConfig.ts";
import { ModelsTreeIdsCache } from "./ModelsTreeIdsCache.ts";

export interface ModelsTreeContent extends ModelsTreePathsProps {
  readonly getHierarchyProvider: GetHierarchyProvider;
}

/** Returns what the tree of models is about; `undefined` until it is known. */
export function useModelsTree(
  varnix: VarnixConnection,
  hierarchyConfig: ModelsTreeHierarchyConfig,
): ModelsTreeContent | undefined {
  const load = useCallback(async (): Promise<ModelsTreeContent> => {
    const varnixAccess = createVarnixAccess({ varnix });
    const counts = getContentCounts(varnix, hierarchyConfig.elementClassSpecification);
    const idsCache = await ModelsTreeIdsCache.load({ queryExecutor: varnixAccess, hierarchyConfig, counts });
    const definition = new ModelsTreeDefinition({ varnixAccess, idsCache, hierarchyConfig });
    const getHierarchyProvider = createProviderFactory(varnixAccess, definition);
    return { varnixAccess, idsCache, hierarchyConfig, getHierarchyProvider };
  }, [varnix, hierarchyConfig]);
  return useTreeContent(varnix, load);
}
