import { useMemo } from "react";
import { useFiltering } from "#features/panels/tree/useFiltering.ts";
import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import { VisibilityTree } from "#features/panels/visibility/VisibilityTree.tsx";
import type { SelectionStorage } from "#features/presentation/selection/SelectionStorage.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { FilterLimitExceededError, findModelsTreePaths } from "./createModelsTreePaths.ts";
import { defaultModelsTreeHierarchyConfig, type ModelsTreeHierarchyConfig } from "./ModelsTreeHierarchyConfig.ts";
import { ModelsTreeVisibilityHandler } from "./ModelsTreeVisibilityHandler.ts";
import { useModelsTree } from "./useModelsTree.ts";

export interface ModelsTreeProps {
  readonly varnix: VarnixConnection;
  /** The view that the eyes are about; without it there are none. */
  readonly activeView?: Viewport;
  readonly selectionStorage: SelectionStorage;
  readonly hierarchyConfig?: ModelsTreeHierarchyConfig;
}

/** The models of a connection with their categories and elements. */
export function ModelsTree(props: ModelsTreeProps) {
  const { varnix, activeView, selectionStorage, hierarchyConfig = defaultModelsTreeHierarchyConfig } = props;
  const { translate } = useTreeWidgetTranslation();
  const content = useModelsTree(varnix, hierarchyConfig);
  const search = useFiltering();
  const { filter } = search;

  const createVisibilityHandler = useMemo(() => {
    const idsCache = content?.idsCache;
    return idsCache && activeView && (() => new ModelsTreeVisibilityHandler({ viewport: activeView, idsCache }));
  }, [content, activeView]);
  const getFilteredPaths = useMemo(
    () => (content && filter !== "" ? () => findModelsTreePaths(content, filter) : undefined),
    [content, filter],
  );
  return (
    <VisibilityTree
      label={translate("widget.label")}
      searchLabel={translate("modelsTree.searchBox")}
      getHierarchyProvider={content?.getHierarchyProvider}
      createVisibilityHandler={createVisibilityHandler}
      selectionStorage={selectionStorage}
      search={search}
      getFilteredPaths={getFilteredPaths}
      getNoDataMessage={(error) => {
        if (error instanceof FilterLimitExceededError) return translate("modelsTree.filtering.tooManyFilterMatches");
        if (error !== undefined) return translate("modelsTree.filtering.unknownFilterError");
        return filter !== ""
          ? translate("modelsTree.filtering.noMatches", { filter })
          : translate("selectableTree.noTrees");
      }}
    />
  );
}
