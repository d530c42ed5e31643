/*
 * Searches a tree by label and supplies a loader for what was found, along with the count and
 * highlighting of matches. `useFilteredProvider` runs the delayed search and wraps its paths in a
 * provider; `useFilteredNodeLoader` picks a loader by the state of that search. The two filtering
 * hooks at the end join this with the highlighting: one works from a data provider, the other from
 * a loader that it falls back to.
 */
import { useMemo } from "react";
import { NEVER, type Observable } from "rxjs";
import type { PresentationTreeDataProvider } from "#features/presentation/tree/PresentationTreeDataProvider.ts";
import { type AsyncValue, useDebouncedAsyncValue } from "#ui/property/convert/useDebouncedAsyncValue.ts";
import type { HighlightableTreeProps } from "#ui/tree/HighlightingEngine.tsx";
import type { TreeNodeLoader, TreeNodeLoadResult } from "#ui/tree/load/AbstractTreeNodeLoader.ts";
import { PagedTreeNodeLoader } from "#ui/tree/load/PagedTreeNodeLoader.ts";
import { TreeModelSource } from "#ui/tree/model/TreeModelSource.ts";
import { FilteredPresentationTreeDataProvider } from "./FilteredPresentationTreeDataProvider.ts";

/** All found nodes are at hand: they only have to be put into the tree. */
const FILTERED_DATA_PAGE_SIZE = 100;

interface FilteredProvider {
  readonly filteredProvider: FilteredPresentationTreeDataProvider;
  readonly matchesCount: number;
}

/** Delays the tree until the search has found its nodes. */
export class FilteringInProgressNodeLoader implements TreeNodeLoader {
  readonly dataProvider: PresentationTreeDataProvider;
  /**
   * A model source of its own that stays empty, so the full tree's nodes are not shown as results
   * during the search.
   */
  readonly modelSource = new TreeModelSource();

  constructor(dataProvider: PresentationTreeDataProvider) {
    this.dataProvider = dataProvider;
  }

  /**
   * Neither emits nor completes, so whoever asks for nodes goes on waiting until another loader
   * replaces this one.
   */
  loadNode(): Observable<TreeNodeLoadResult> {
    return NEVER;
  }
}

/**
 * The provider and the count are there only once a search has given a value.
 */
export interface FilteredNodeLoader extends Partial<FilteredProvider> {
  readonly isFiltering: boolean;
  readonly filteredNodeLoader?:
    | PagedTreeNodeLoader<FilteredPresentationTreeDataProvider>
    | FilteringInProgressNodeLoader
    | undefined;
}

/** Returns what loads only the nodes whose labels contain a text. There is none without a text. */
export function useFilteredNodeLoader({
  dataProvider,
  filter,
}: {
  readonly dataProvider: PresentationTreeDataProvider | undefined;
  readonly filter: string | undefined;
}): FilteredNodeLoader {
  const { value, inProgress } = useFilteredProvider(dataProvider, filter);
  // Each loader has a new model source, so making one on each render would throw away the loaded
  // and opened nodes.
  const filteredNodeLoader = useMemo(() => {
    if (!dataProvider) return undefined;
    // Checked before `value`, so that while a search runs no loader is made from a result.
    if (inProgress) return new FilteringInProgressNodeLoader(dataProvider);
    return value && new PagedTreeNodeLoader(value.filteredProvider, new TreeModelSource(), FILTERED_DATA_PAGE_SIZE);
  }, [dataProvider, inProgress, value]);
  // Spreading a missing `value` adds nothing, which leaves the provider and the count out.
  return { isFiltering: inProgress, filteredNodeLoader, ...value };
}

/** Looks for the nodes. A failure is thrown when the component is drawn next. */
export function useFilteredProvider(
  dataProvider: PresentationTreeDataProvider | undefined,
  filter: string | undefined,
): AsyncValue<FilteredProvider> {
  // The function stands for one search: it stays the same until the provider or the text changes,
  // and a new one asks for a new search.
  const find = useMemo(() => {
    // An empty text counts as no text, so nothing is searched.
    if (!dataProvider || !filter) return undefined;
    return async (): Promise<FilteredProvider> => {
      const paths = await dataProvider.getFilteredNodePaths(filter);
      const filteredProvider = new FilteredPresentationTreeDataProvider({
        parentDataProvider: dataProvider,
        filter,
        paths,
      });
      // Counts over the same paths that built the provider, so the count fits the indexes that
      // `getActiveMatch` takes.
      return { filteredProvider, matchesCount: filteredProvider.countFilteringResults(paths) };
    };
  }, [dataProvider, filter]);
  return useDebouncedAsyncValue(find);
}

export function useNodeHighlightingProps(
  filter: string | undefined,
  filteredProvider: FilteredPresentationTreeDataProvider | undefined,
  activeMatchIndex: number | undefined,
): HighlightableTreeProps | undefined {
  return useMemo(() => {
    if (!filter || !filteredProvider) return undefined;
    // Compared with `undefined` because 0 is a valid index, that of the first match.
    const activeMatch = activeMatchIndex === undefined ? undefined : filteredProvider.getActiveMatch(activeMatchIndex);
    // Leaves `activeMatch` out altogether when there is none; the text is still highlighted
    // everywhere.
    return { searchText: filter, ...(activeMatch && { activeMatch }) };
  }, [filter, filteredProvider, activeMatchIndex]);
}

export interface PresentationTreeFilteringResult extends FilteredNodeLoader {
  readonly highlightProps: HighlightableTreeProps | undefined;
}

/** Searches a tree by labels. Returns nothing without a text to look for. */
export function usePresentationTreeFiltering({
  dataProvider,
  filter,
  activeMatchIndex,
}: {
  readonly dataProvider: PresentationTreeDataProvider | undefined;
  readonly filter: string | undefined;
  readonly activeMatchIndex?: number | undefined;
}): PresentationTreeFilteringResult | undefined {
  const loader = useFilteredNodeLoader({ dataProvider, filter });
  const highlightProps = useNodeHighlightingProps(filter, loader.filteredProvider, activeMatchIndex);
  // The hooks above run in any case, as React requires; only the result depends on the text and
  // the provider.
  return filter && dataProvider ? { ...loader, highlightProps } : undefined;
}

/** Like `usePresentationTreeFiltering`, for owners of a loader. Without a text they get their own loader back. */
export function useControlledPresentationTreeFiltering({
  nodeLoader,
  filter,
  activeMatchIndex,
}: {
  readonly nodeLoader: PagedTreeNodeLoader<PresentationTreeDataProvider>;
  readonly filter?: string;
  readonly activeMatchIndex?: number;
}) {
  const { dataProvider } = nodeLoader;
  const loader = useFilteredNodeLoader({ dataProvider, filter });
  // During a search this is the waiting loader, afterwards the one for the results. The owner's
  // loader returns when there is neither.
  const filteredNodeLoader: TreeNodeLoader = loader.filteredNodeLoader ?? nodeLoader;
  // The model source is taken from the chosen loader, since nodes loaded by one would not show up
  // in the model of another.
  return {
    nodeHighlightingProps: useNodeHighlightingProps(filter, loader.filteredProvider, activeMatchIndex),
    filteredNodeLoader,
    filteredModelSource: filteredNodeLoader.modelSource,
    isFiltering: loader.isFiltering,
    matchesCount: loader.matchesCount,
  };
}
