/*
 * Wires the tree of models to its data, search, selection and view, and leaves the drawing to
 * VisibilityTree. useModelsTree supplies the content; until that is there, no paths, visibility
 * handler or reveal are possible. Two things can narrow the tree: the selected keys in focus mode,
 * otherwise the search text. The resulting filter comes back through onFilterChanged, which works
 * out the models in it for the display buttons and for onModelsFiltered. In the other direction, a
 * single instance picked elsewhere is revealed in the tree, unless focus mode is on.
 */
import { Focus, ListTree } from "lucide-react";
import { useCallback, useEffect, useMemo, useRef, useState, useSyncExternalStore } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { HierarchyFilteringPath } from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { HierarchyFilter } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { FilterLimitExceededError } from "#features/panels/tree/findInstancesByLabel.ts";
import { useFocusedKeys, useForeignSelectionChange } from "#features/panels/tree/select/useForeignSelection.ts";
import type { TreeHeaderButton } from "#features/panels/tree/TreeHeader.tsx";
import { useFiltering } from "#features/panels/tree/useFiltering.ts";
import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import { joinFilters } from "#features/panels/visibility/useTreeContent.ts";
import type { VisibilityHandler } from "#features/panels/visibility/VisibilityHandler.ts";
import {
  VisibilityTree,
  type VisibilityTreeHandle,
  type VisibilityTreeProps,
} from "#features/panels/visibility/VisibilityTree.tsx";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { Selectables } from "#features/presentation/selection/Selectables.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { createLineIcon } from "#ui/kit/icons/createIcon.tsx";
import { createChildrenRuleset } from "./createChildrenRuleset.ts";
import { createSelectionPaths, findModelsTreePaths, toFilteringPaths } from "./createModelsTreePaths.ts";
import { getFilteredModels } from "./getFilteredModels.ts";
import { defaultModelsTreeHierarchyConfig, type ModelsTreeHierarchyConfig } from "./ModelsTreeHierarchyConfig.ts";
import { ModelsTreeVisibilityHandler } from "./ModelsTreeVisibilityHandler.ts";
import type { RevealRequest } from "./RevealRequest.ts";
import { type CreateInstanceKeyPaths, type UseModelsTreeProps, useModelsTree } from "./useModelsTree.ts";
import { useModelsTreeButtons } from "./useModelsTreeButtons.tsx";

const SvgFocus = createLineIcon(Focus);
const SvgShowInTree = createLineIcon(ListTree);

export interface ModelsTreeProps
  extends Omit<UseModelsTreeProps, "hierarchyConfig">,
    Pick<
      VisibilityTreeProps,
      | "selectionStorage"
      | "selectionMode"
      | "selectionPredicate"
      | "onNodeDoubleClick"
      | "onMenuWanted"
      | "menu"
      | "density"
    > {
  /** Makes the tree show what is selected. */
  readonly revealRequest?: RevealRequest;
  /** The view that the eyes are about; without it there are none. */
  readonly activeView?: Viewport;
  readonly hierarchyConfig?: ModelsTreeHierarchyConfig;
  /** Finds what people look for. The tree looks at labels without it. */
  readonly getFilteredPaths?: (props: {
    /**
     * Turns keys of instances into paths of this tree, so that a custom search only has to find
     * instances.
     */
    readonly createInstanceKeyPaths: CreateInstanceKeyPaths;
    readonly filter: string;
    readonly signal: AbortSignal;
  }) => Promise<readonly HierarchyFilteringPath[]>;
  /** Called with the models that the tree is filtered to, or nothing when it shows all. */
  readonly onModelsFiltered?: (models: readonly Id64String[] | undefined) => void;
  /** Changes what the eyes say and do. Keep this and the other functions the same between renders. */
  readonly wrapVisibilityHandler?: (handler: VisibilityHandler) => VisibilityHandler;
}

/**
 * VisibilityTree and the hooks for foreign selection must get this same name, as it marks a
 * selection change as the tree's own.
 */
const sourceName = "Models tree";

/** The models of a connection with their categories and elements. */
export function ModelsTree(props: ModelsTreeProps) {
  const { varnix, activeView, selectionStorage, hierarchyConfig = defaultModelsTreeHierarchyConfig } = props;
  const { getFilteredPaths: findPaths, onModelsFiltered, wrapVisibilityHandler } = props;
  const { translate } = useTreeWidgetTranslation();
  const content = useModelsTree({ ...props, hierarchyConfig });
  const search = useFiltering(varnix, sourceName);
  const { filter } = search;
  const varnixKey = createVarnixKey(varnix);
  const foreignSelection = { selectionStorage, varnixKey, sourceName };
  const [isFocused, setFocused] = useState(false);
  // The snapshot is a boolean, so this hook causes a render only when the selection turns empty or
  // stops being so, not at each change of it.
  const hasSelection = useSyncExternalStore(
    useCallback((onChange) => selectionStorage.selectionChangeEvent.addListener(onChange), [selectionStorage]),
    () => !Selectables.isEmpty(selectionStorage.getSelection({ varnixKey })),
  );
  const focusedKeys = useFocusedKeys(foreignSelection, isFocused);

  const getFilteredPaths = useMemo(() => {
    if (!content) return undefined;
    const createInstanceKeyPaths: CreateInstanceKeyPaths = async (keys) =>
      toFilteringPaths(await createSelectionPaths(content, keys));
    // Focused keys win over the search text. While focus mode is on without any keys to go by, the
    // next line leaves the tree unfiltered.
    if (focusedKeys) return () => createInstanceKeyPaths(focusedKeys);
    if (filter === "" || isFocused) return undefined;
    // The caller's search wins even if it finds nothing, since its promise is never nullish;
    // findModelsTreePaths runs only when getFilteredPaths wasn't given.
    return (signal: AbortSignal) =>
      findPaths?.({ createInstanceKeyPaths, filter, signal }) ?? findModelsTreePaths(content, filter);
  }, [content, filter, focusedKeys, isFocused, findPaths]);
  // Gives a factory, so that VisibilityTree decides when a handler is made. It is undefined
  // without a view or a loaded cache, since the handler needs both.
  const createVisibilityHandler = useMemo(() => {
    const idsCache = content?.idsCache;
    if (!idsCache || !activeView) return undefined;
    return () => {
      const handler = new ModelsTreeVisibilityHandler({ viewport: activeView, idsCache });
      return wrapVisibilityHandler?.(handler) ?? handler;
    };
  }, [content, activeView, wrapVisibilityHandler]);

  const [filteredModels, setFilteredModels] = useState<readonly Id64String[]>();
  const onFilterChanged = useCallback(
    (filtering: HierarchyFilter | undefined) => {
      // Two filters can apply at once: the part that the content is limited to, and the one from
      // search or focus. The models come from their join; without one, filteredModels is
      // undefined.
      const filter = joinFilters(content?.part, filtering);
      setFilteredModels(content && filter && getFilteredModels(filter.paths, content.idsCache));
    },
    [content],
  );
  // Also runs after the first render, so the callback hears undefined before any filter is set,
  // and again whenever the callback itself is a new function.
  useEffect(() => onModelsFiltered?.(filteredModels), [filteredModels, onModelsFiltered]);
  const displayButtons = useModelsTreeButtons({ varnix, viewport: activeView, filteredModels });

  const levelFilterSource = useMemo(
    () => ({ varnix, getRuleset: (node: HierarchyNode) => createChildrenRuleset(hierarchyConfig, node) }),
    [varnix, hierarchyConfig],
  );
  const tree = useRef<VisibilityTreeHandle>(null);
  // Goes to the first path only, though an instance can stand in several places. Does nothing
  // before the content has loaded or when the keys have no path.
  const reveal = async (keys: Iterable<InstanceKey>) => {
    const [path] = content ? await createSelectionPaths(content, keys) : [];
    if (path) await tree.current?.reveal(path.map(({ id }) => id));
  };
  const revealSelected = (selected: Selectables) => {
    // Takes the first id of the first class. With 1 and 2 of class A and 3 of class B, that is A's
    // 1. The default keeps the destructuring from failing on an empty selection, where className
    // stays undefined and nothing happens.
    const [[className, ids] = []] = selected.instanceKeys;
    const [id] = ids ?? [];
    if (className !== undefined && id !== undefined) reveal([{ className, id }]).catch(UnexpectedErrors.handle);
  };
  const revealCurrent = () => revealSelected(selectionStorage.getSelection({ varnixKey }));
  // The effect below hands out a function that reads this ref, so a request uses the latest
  // selection without the effect running at each render.
  const latestReveal = useLatestRef(revealCurrent);
  const { revealRequest } = props;
  // Answers only once the content is there, since a reveal before that would find no path. What
  // answerWith returns serves as the effect's cleanup.
  useEffect(
    () => (content ? revealRequest?.answerWith(() => latestReveal.current()) : undefined),
    [content, revealRequest, latestReveal],
  );
  // The tree goes along with what people pick one by one.
  useForeignSelectionChange(foreignSelection, ({ changeType, selectables }) => {
    // Removals are ignored, and so are changes of several items: one with 1 item is revealed, one
    // with 2 is not. In focus mode the tree is already cut down to what was selected.
    if (changeType !== "remove" && !isFocused && Selectables.size(selectables) === 1) revealSelected(selectables);
  });

  const buttons: TreeHeaderButton[] = [
    {
      id: "focus",
      label: translate(`modelsTree.buttons.toggleFocusMode.${isFocused ? "disable" : "enable"}.tooltip`),
      icon: <SvgFocus />,
      featureId: "instancesfocus",
      isPressed: isFocused,
      // The search text is cleared in both directions, so that leaving focus mode doesn't bring
      // back an old search.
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
      isDisabled: !hasSelection,
      onClick: revealCurrent,
    },
    ...displayButtons,
    ...(props.menu ?? []),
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
      selectionMode={props.selectionMode}
      selectionPredicate={props.selectionPredicate}
      onNodeDoubleClick={props.onNodeDoubleClick}
      onMenuWanted={props.onMenuWanted}
      density={props.density}
      levelFilterSource={levelFilterSource}
      search={search}
      isSearchDisabled={isFocused}
      getFilteredPaths={getFilteredPaths}
      onFilterChanged={onFilterChanged}
      buttons={buttons}
      menu={menu}
      getNoDataMessage={(error) => {
        // The order of the checks matters in both modes: a FilterLimitExceededError is a defined
        // error too, so it must be tested before the general case.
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
