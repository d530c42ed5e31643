/*
 * Shows the categories of a model as a searchable tree with eyes, for one viewport. The kind of
 * view, 2d or 3d, decides which classes are read, and a load gives the access, the ids cache and
 * the provider factory that the rest builds on. Until that content is there, the factories passed
 * to the tree are undefined. The search text becomes filtering paths; the tree reports the filter
 * it applied, and from this come the categories that the header buttons and `onCategoriesFiltered`
 * work with.
 */
import { useCallback, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { HierarchyFilteringPath } from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import type { HierarchyFilter } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { type CreateVarnixAccessProps, createVarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { FilterLimitExceededError } from "#features/panels/tree/findInstancesByLabel.ts";
import type { TreeHeaderButton } from "#features/panels/tree/TreeHeader.tsx";
import { useFiltering } from "#features/panels/tree/useFiltering.ts";
import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import {
  type CategoryInfo,
  enableCategoryDisplay,
  invertAllCategories,
  loadCategoriesFromViewport,
} from "#features/panels/visibility/displayCategories.ts";
import { getContentCounts } from "#features/panels/visibility/sharedCounts.ts";
import { createProviderFactory, useTreeContent } from "#features/panels/visibility/useTreeContent.ts";
import { VisibilityTree, type VisibilityTreeProps } from "#features/panels/visibility/VisibilityTree.tsx";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { SvgVisibilityHalf, SvgVisibilityHide, SvgVisibilityShow } from "#ui/kit/icons/icons.tsx";
import { createCategoriesTreeDefinition, findCategoriesTreePaths } from "./CategoriesTreeDefinition.ts";
import {
  type CategoriesTreeHierarchyConfig,
  CategoriesTreeIdsCache,
  defaultCategoriesTreeHierarchyConfig,
} from "./CategoriesTreeIdsCache.ts";
import { CategoriesVisibilityHandler } from "./CategoriesVisibilityHandler.ts";
import { type CategoriesViewType, getCategoryClasses } from "./categoryClasses.ts";

export interface CategoriesTreeProps
  extends CreateVarnixAccessProps,
    Pick<VisibilityTreeProps, "selectionStorage" | "selectionMode" | "onMenuWanted" | "menu" | "density"> {
  readonly activeView: Viewport;
  /**
   * Compared by identity in the dependencies of `load`, so pass the same object at each render; a
   * fresh literal makes a new `load` each time.
   */
  readonly hierarchyConfig?: CategoriesTreeHierarchyConfig;
  /** Called with the categories that the tree is filtered to, or nothing when it shows all. */
  readonly onCategoriesFiltered?: (categories: ReadonlySet<Id64String> | undefined) => void;
}

const sourceName = "Categories tree";

/** The categories of what a view can show. */
export function CategoriesTree(props: CategoriesTreeProps) {
  const { varnix, activeView, selectionStorage, hierarchyConfig = defaultCategoriesTreeHierarchyConfig } = props;
  const { getSchemaContext, hierarchyLevelSizeLimit, onCategoriesFiltered } = props;
  const { translate } = useTreeWidgetTranslation();
  const viewType = useViewType(activeView);
  // `counts` isn't awaited here: the cache waits for it together with its own queries, so they run
  // side by side. The definition needs the finished cache, as it reads ids from it synchronously.
  const load = useCallback(async () => {
    const varnixAccess = createVarnixAccess({ varnix, getSchemaContext, hierarchyLevelSizeLimit });
    const counts = getContentCounts(varnix, getCategoryClasses(viewType).element);
    const idsCache = await CategoriesTreeIdsCache.load({
      queryExecutor: varnixAccess,
      viewType,
      hierarchyConfig,
      counts,
    });
    const definition = createCategoriesTreeDefinition({ varnixAccess, idsCache });
    return { varnixAccess, idsCache, getHierarchyProvider: createProviderFactory(varnixAccess, definition) };
  }, [varnix, getSchemaContext, hierarchyLevelSizeLimit, viewType, hierarchyConfig]);
  const content = useTreeContent(varnix, load);
  const search = useFiltering(varnix, sourceName);
  const { filter } = search;
  // The memo holds a function that makes a handler, not a handler, because a handler has to be
  // disposed by whoever creates it. New content or another view gives a new function.
  const createVisibilityHandler = useMemo(
    () => content && (() => new CategoriesVisibilityHandler({ viewport: activeView, idsCache: content.idsCache })),
    [content, activeView],
  );
  // An empty search gives `undefined` instead of a function, which means no filter; a function
  // that returns no paths would mean that nothing matched.
  const getFilteredPaths = useMemo(
    () => (content && filter !== "" ? () => findCategoriesTreePaths(content, filter) : undefined),
    [content, filter],
  );
  const [filteredCategories, setFilteredCategories] = useState<ReadonlySet<Id64String>>();
  // Without content or without a filter the state becomes `undefined`, which stands for all
  // categories. An empty set is different: the filter leads to no category.
  const onFilterChanged = useCallback(
    (filtering: HierarchyFilter | undefined) =>
      setFilteredCategories(content && filtering && getFilteredCategories(filtering, content.idsCache)),
    [content],
  );
  // Runs after the first render too, then with `undefined`. It also runs again when the callback
  // itself changes, so a parent should keep that function stable.
  useEffect(() => onCategoriesFiltered?.(filteredCategories), [filteredCategories, onCategoriesFiltered]);
  return (
    <VisibilityTree
      onMenuWanted={props.onMenuWanted}
      label={translate("categoriesTree.label")}
      sourceName={sourceName}
      owner={varnix}
      searchLabel={translate("categoriesTree.searchBox")}
      getHierarchyProvider={content?.getHierarchyProvider}
      createVisibilityHandler={createVisibilityHandler}
      selectionStorage={selectionStorage}
      selectionMode={props.selectionMode}
      density={props.density}
      search={search}
      getFilteredPaths={getFilteredPaths}
      onFilterChanged={onFilterChanged}
      menu={[...useCategoriesTreeButtons(activeView, filteredCategories), ...(props.menu ?? [])]}
      getNoDataMessage={(error) => {
        // Checked before the general case, since this error would also pass the test for any error
        // below.
        if (error instanceof FilterLimitExceededError)
          return translate("categoriesTree.filtering.tooManyFilterMatches");
        if (error !== undefined) return translate("categoriesTree.filtering.unknownFilterError");
        // Without an error, an empty tree under a search text means no match; without a text the
        // model has nothing to list.
        return filter !== ""
          ? translate("categoriesTree.filtering.noMatches", { filter })
          : translate("selectableTree.noTrees");
      }}
    />
  );
}

/** Returns the buttons that show and hide all categories of a view, or only the filtered ones. */
function useCategoriesTreeButtons(
  viewport: Viewport,
  filteredCategories: ReadonlySet<Id64String> | undefined,
): TreeHeaderButton[] {
  const { translate } = useTreeWidgetTranslation();
  // Categories are read from the viewport at each click, so the buttons act on what the view has
  // then and not on what it had when the tree was rendered.
  const run = async (act: (categories: readonly CategoryInfo[]) => Promise<void>) => {
    const categories = await loadCategoriesFromViewport(viewport);
    // `?? true` applies when there is no filter, so all categories pass. With an empty set `has`
    // gives false, which `??` keeps, and the buttons change nothing.
    await act(categories.filter(({ categoryId }) => filteredCategories?.has(categoryId) ?? true));
  };
  // The id also forms the translation key and, in lower case, the feature id: "showAll" is
  // reported as "showall". Renaming an id changes all three.
  const button = (
    id: "showAll" | "hideAll" | "invert",
    icon: React.ReactNode,
    act: (categories: readonly CategoryInfo[]) => Promise<void>,
  ): TreeHeaderButton => ({
    id,
    label: translate(`categoriesTree.buttons.${id}.tooltip`),
    icon,
    featureId: id.toLowerCase(),
    // `onClick` doesn't wait for the work, so a failure has to be caught here or it would be an
    // unhandled rejection.
    onClick: () => run(act).catch(UnexpectedErrors.handle),
  });
  const enable = (isEnabled: boolean) => (categories: readonly CategoryInfo[]) =>
    enableCategoryDisplay(
      viewport,
      categories.map(({ categoryId }) => categoryId),
      isEnabled,
    );
  return [
    button("showAll", <SvgVisibilityShow />, enable(true)),
    button("hideAll", <SvgVisibilityHide />, enable(false)),
    button("invert", <SvgVisibilityHalf />, (categories) => invertAllCategories(categories, viewport)),
  ];
}

function useViewType(viewport: Viewport): CategoriesViewType {
  // Kept stable per viewport, because React subscribes anew whenever it gets another function. The
  // result of `addListener` serves as the unsubscribe function.
  const follow = useCallback((onChange: () => void) => viewport.onChangeView.addListener(onChange), [viewport]);
  // The snapshot is a plain string, so changing from one 3d view to another doesn't render the
  // tree again; going from 3d to 2d does, and loads other categories.
  return useSyncExternalStore(follow, () => (viewport.view.is2d() ? "2d" : "3d"));
}

/** The categories that a filtered tree leads to, or that are in containers it leads to. */
function getFilteredCategories({ paths }: HierarchyFilter, idsCache: CategoriesTreeIdsCache): Set<Id64String> {
  // Takes each id along the paths, so a match on a sub-category brings in the category above it.
  // Ids of containers and sub-categories are in the set too; the buttons look up ids of categories
  // in it, so these match nothing there.
  const ids = paths.flatMap((path) => HierarchyFilteringPath.normalize(path).path.map(({ id }) => id));
  // Only the end of a path counts as a target. If a container is merely on the way to one
  // category, its other categories must stay out; if the container itself matched, all categories
  // in it belong to the result. An empty path adds nothing.
  const targets = paths.flatMap((path) => HierarchyFilteringPath.normalize(path).path.at(-1)?.id ?? []);
  return new Set([...ids, ...idsCache.getAllContainedCategories(targets)]);
}
