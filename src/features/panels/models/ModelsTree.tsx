import { Focus, ListTree } from "lucide-react";
import { useCallback, useMemo, useRef, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { HierarchyFilter } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { FilterLimitExceededError } from "#features/panels/tree/findInstancesByLabel.ts";
import { useFocusedKeys, useForeignSelectionChange } from "#features/panels/tree/select/useForeignSelection.ts";
import type { TreeHeaderButton } from "#features/panels/tree/TreeHeader.tsx";
import { useFiltering } from "#features/panels/tree/useFiltering.ts";
import type { TreeDensity } from "#features/panels/tree/widget/TreeDefinition.ts";
import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import { VisibilityTree, type VisibilityTreeHandle } from "#features/panels/visibility/VisibilityTree.tsx";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { Selectables } from "#features/presentation/selection/Selectables.ts";
import type { SelectionStorage } from "#features/presentation/selection/SelectionStorage.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { createLineIcon } from "#ui/kit/icons/createIcon.tsx";
import { createChildrenRuleset } from "./createChildrenRuleset.ts";
import { createSelectionPaths, findModelsTreePaths, toFilteringPaths } from "./createModelsTreePaths.ts";
import { getFilteredModels } from "./getFilteredModels.ts";
import { defaultModelsTreeHierarchyConfig, type ModelsTreeHierarchyConfig } from "./ModelsTreeHierarchyConfig.ts";
import { ModelsTreeVisibilityHandler } from "./ModelsTreeVisibilityHandler.ts";
import { useModelsTree } from "./useModelsTree.ts";
import { useModelsTreeButtons } from "./useModelsTreeButtons.tsx";

const SvgFocus = createLineIcon(Focus);
const SvgShowInTree = createLineIcon(ListTree);

export interface ModelsTreeProps {
  readonly varnix: VarnixConnection;
  /** The view that the eyes are about; without it there are none. */
  readonly activeView?: Viewport;
  readonly selectionStorage: SelectionStorage;
  readonly hierarchyConfig?: ModelsTreeHierarchyConfig;
  readonly density?: TreeDensity;
}

const sourceName = "Models tree";

/** The models of a connection with their categories and elements. */
export function ModelsTree(props: ModelsTreeProps) {
  const { varnix, activeView, selectionStorage, hierarchyConfig = defaultModelsTreeHierarchyConfig } = props;
  const { translate } = useTreeWidgetTranslation();
  const content = useModelsTree(varnix, hierarchyConfig);
  const search = useFiltering();
  const { filter } = search;
  const varnixKey = createVarnixKey(varnix);
  const foreignSelection = { selectionStorage, varnixKey, sourceName };
  const [isFocused, setFocused] = useState(false);
  const focusedKeys = useFocusedKeys(foreignSelection, isFocused);

  const getFilteredPaths = useMemo(() => {
    if (!content) return undefined;
    if (focusedKeys) return async () => toFilteringPaths(await createSelectionPaths(content, focusedKeys));
    return filter !== "" && !isFocused ? () => findModelsTreePaths(content, filter) : undefined;
  }, [content, filter, focusedKeys, isFocused]);
  const createVisibilityHandler = useMemo(() => {
    const idsCache = content?.idsCache;
    return idsCache && activeView && (() => new ModelsTreeVisibilityHandler({ viewport: activeView, idsCache }));
  }, [content, activeView]);

  const [filteredModels, setFilteredModels] = useState<readonly Id64String[]>();
  const onFilterChanged = useCallback(
    (filtering: HierarchyFilter | undefined) =>
      setFilteredModels(content && filtering && getFilteredModels(filtering.paths, content.idsCache)),
    [content],
  );
  const displayButtons = useModelsTreeButtons({ varnix, viewport: activeView, filteredModels });

  const levelFilterSource = useMemo(
    () => ({ varnix, getRuleset: (node: HierarchyNode) => createChildrenRuleset(hierarchyConfig, node) }),
    [varnix, hierarchyConfig],
  );
  const tree = useRef<VisibilityTreeHandle>(null);
  const reveal = async (keys: Iterable<InstanceKey>) => {
    const [path] = content ? await createSelectionPaths(content, keys) : [];
    if (path) await tree.current?.reveal(path.map(({ id }) => id));
  };
  const revealSelected = (selected: Selectables) => {
    const [[className, ids] = []] = selected.instanceKeys;
    const [id] = ids ?? [];
    if (className !== undefined && id !== undefined) reveal([{ className, id }]).catch(UnexpectedErrors.handle);
  };
  // The tree goes along with what people pick one by one.
  useForeignSelectionChange(foreignSelection, ({ changeType, selectables }) => {
    if (changeType !== "remove" && !isFocused && Selectables.size(selectables) === 1) revealSelected(selectables);
  });

  const buttons: TreeHeaderButton[] = [
    {
      id: "focus",
      label: translate(`modelsTree.buttons.toggleFocusMode.${isFocused ? "disable" : "enable"}.tooltip`),
      icon: <SvgFocus />,
      featureId: "instancesfocus",
      isPressed: isFocused,
      onClick: () => {
        search.clearFilter();
        setFocused(!isFocused);
      },
    },
  ];
  const menu: TreeHeaderButton[] = [
    {
      id: "showInTree",
      label: translate("modelsTree.buttons.showInTree.tooltip"),
      icon: <SvgShowInTree />,
      onClick: () => revealSelected(selectionStorage.getSelection({ varnixKey })),
    },
    ...displayButtons,
  ];
  return (
    <VisibilityTree
      ref={tree}
      label={translate("widget.label")}
      sourceName={sourceName}
      owner={varnix}
      searchLabel={translate("modelsTree.searchBox")}
      getHierarchyProvider={content?.getHierarchyProvider}
      createVisibilityHandler={createVisibilityHandler}
      selectionStorage={selectionStorage}
      density={props.density}
      levelFilterSource={levelFilterSource}
      search={search}
      isSearchDisabled={isFocused}
      getFilteredPaths={getFilteredPaths}
      onFilterChanged={onFilterChanged}
      buttons={buttons}
      menu={menu}
      getNoDataMessage={(error) => {
        const isTooMuch = error instanceof FilterLimitExceededError;
        if (isFocused) {
          if (isTooMuch) return translate("modelsTree.instanceFocus.tooManyInstancesFocused");
          if (error !== undefined) return translate("modelsTree.instanceFocus.unknownInstanceFocusError");
          return translate("modelsTree.instanceFocus.nothingFocused");
        }
        if (isTooMuch) return translate("modelsTree.filtering.tooManyFilterMatches");
        if (error !== undefined) return translate("modelsTree.filtering.unknownFilterError");
        return filter !== ""
          ? translate("modelsTree.filtering.noMatches", { filter })
          : translate("selectableTree.noTrees");
      }}
    />
  );
}
