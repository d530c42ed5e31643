import { useEffect, useState } from "react";
import type { HierarchyFilter, HierarchyProvider } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { createVarnixHierarchyProvider } from "#features/panels/hierarchy/provider/VarnixHierarchyProviderImpl.ts";
import { createVarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { TreeWidget } from "#features/panels/treeWidgetTexts.ts";
import { getContentCounts, useModelVersion } from "#features/panels/visibility/sharedCounts.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ModelsTreePathsProps } from "./createModelsTreePaths.ts";
import { ModelsTreeDefinition } from "./ModelsTreeDefinition.ts";
import type { ModelsTreeHierarchyConfig } from "./ModelsTreeHierarchyConfig.ts";
import { ModelsTreeIdsCache } from "./ModelsTreeIdsCache.ts";

export interface ModelsTreeContent extends ModelsTreePathsProps {
  readonly getHierarchyProvider: (filtering?: HierarchyFilter) => HierarchyProvider;
}

/** Reads what the tree of models is about; `undefined` until it is known. After a change of the model it is read again. It throws why it can't be read. */
export function useModelsTree(
  varnix: VarnixConnection,
  hierarchyConfig: ModelsTreeHierarchyConfig,
): ModelsTreeContent | undefined {
  const [state, setState] = useState<{ readonly content?: ModelsTreeContent; readonly error?: unknown }>({});
  const version = useModelVersion(varnix);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the model has changed
  useEffect(() => {
    let isWanted = true;
    loadContent(varnix, hierarchyConfig).then(
      (content) => isWanted && setState({ content }),
      (error: unknown) => isWanted && setState({ error }),
    );
    return () => {
      isWanted = false;
    };
  }, [varnix, hierarchyConfig, version]);
  if (state.error !== undefined) throw state.error;
  return state.content;
}

async function loadContent(
  varnix: VarnixConnection,
  hierarchyConfig: ModelsTreeHierarchyConfig,
): Promise<ModelsTreeContent> {
  const varnixAccess = createVarnixAccess({ varnix });
  const counts = await getContentCounts(varnix, hierarchyConfig.elementClassSpecification);
  const idsCache = await ModelsTreeIdsCache.load({ queryExecutor: varnixAccess, hierarchyConfig, counts });
  const hierarchyDefinition = new ModelsTreeDefinition({ varnixAccess, idsCache, hierarchyConfig });
  const localizedStrings = {
    other: TreeWidget.translate("presentation-hierarchies.other"),
    unspecified: TreeWidget.translate("presentation-hierarchies.unspecified"),
  };
  return {
    varnixAccess,
    idsCache,
    hierarchyConfig,
    getHierarchyProvider: (filtering) =>
      createVarnixHierarchyProvider({ varnixAccess, hierarchyDefinition, localizedStrings, filtering }),
  };
}
