import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import type { TreeNodeLoader } from "#ui/tree/load/AbstractTreeNodeLoader.ts";
import { PagedTreeNodeLoader } from "#ui/tree/load/PagedTreeNodeLoader.ts";
import { TreeModelSource } from "#ui/tree/model/TreeModelSource.ts";
import { TreeEventHandler, type TreeEventHandlerParams } from "#ui/tree/TreeEventHandler.ts";
import {
  PresentationTreeDataProvider,
  type PresentationTreeDataProviderProps,
} from "./PresentationTreeDataProvider.ts";
import type { RenderedItemsRange } from "./reload/reloadTree.ts";
import { type TreeReloadResult, useTreeReload } from "./reload/useTreeReload.ts";
import { type PresentationTreeFilteringResult, usePresentationTreeFiltering } from "./search/useFilteredNodeLoader.ts";

export type EventHandlerFactory = (params: TreeEventHandlerParams) => TreeEventHandler;

export interface UsePresentationTreeStateProps {
  /** The same object between renders; another one begins a new tree. */
  readonly dataProviderProps: PresentationTreeDataProviderProps;
  /** How many nodes are loaded at a time. */
  readonly pageSize: number;
  /** Shows only nodes whose labels contain the text. */
  readonly filteringParams?: { readonly filter: string; readonly activeMatchIndex?: number };
  /** Another one than `TreeEventHandler` decides what becomes of what people do. Keep it the same between renders. */
  readonly eventHandlerFactory?: EventHandlerFactory;
}

export interface PresentationTreeState {
  readonly nodeLoader: PagedTreeNodeLoader<PresentationTreeDataProvider>;
  /** Absent while the tree is drawn for the first time. */
  readonly eventHandler?: TreeEventHandler | undefined;
  readonly onItemsRendered: (range: RenderedItemsRange) => void;
  readonly filteringResult?: PresentationTreeFilteringResult | undefined;
}

/** Holds a tree of the rules engine, and loads it again after each change of what it shows. */
export function usePresentationTreeState({
  dataProviderProps,
  pageSize,
  filteringParams: { filter, activeMatchIndex } = { filter: "" },
  eventHandlerFactory,
}: UsePresentationTreeStateProps): PresentationTreeState {
  const initialLoader = useMemo(() => {
    const dataProvider = new PresentationTreeDataProvider(dataProviderProps);
    return createLoader({ dataProvider, modelSource: new TreeModelSource() }, pageSize);
  }, [dataProviderProps, pageSize]);
  const [reloaded, setReloaded] = useState<{
    readonly of: typeof initialLoader;
    readonly loader: typeof initialLoader;
  }>();
  const nodeLoader = reloaded?.of === initialLoader ? reloaded.loader : initialLoader;
  useEffect(() => () => nodeLoader.dataProvider[Symbol.dispose](), [nodeLoader]);

  const modelSource = useRef(nodeLoader.modelSource);
  modelSource.current = nodeLoader.modelSource;
  const renderedItems = useRef<RenderedItemsRange>(undefined);
  const onReload = useCallback(
    (result: TreeReloadResult) => setReloaded({ of: initialLoader, loader: createLoader(result, pageSize) }),
    [initialLoader, pageSize],
  );
  useTreeReload({ dataProviderProps, pageSize, modelSource, onReload, renderedItems });

  const { dataProvider } = nodeLoader;
  const filteringResult = usePresentationTreeFiltering({ dataProvider, filter, activeMatchIndex });
  return {
    nodeLoader,
    filteringResult,
    eventHandler: useEventHandler(eventHandlerFactory, filteringResult?.filteredNodeLoader ?? nodeLoader),
    onItemsRendered: useCallback((range) => {
      renderedItems.current = range;
    }, []),
  };
}

function createLoader({ dataProvider, modelSource }: TreeReloadResult, pageSize: number) {
  dataProvider.pagingSize = pageSize;
  return new PagedTreeNodeLoader(dataProvider, modelSource, pageSize);
}

/** Returns what decides on the events of a loader's tree. It is there with the second drawing. */
export function useEventHandler(
  factory: EventHandlerFactory | undefined,
  nodeLoader: TreeNodeLoader | undefined,
): TreeEventHandler | undefined {
  const [handler, setHandler] = useState<TreeEventHandler>();
  useEffect(() => {
    if (!nodeLoader) return setHandler(undefined);
    const params = { modelSource: nodeLoader.modelSource, nodeLoader };
    const created = factory ? factory(params) : new TreeEventHandler(params);
    setHandler(created);
    return () => created.dispose();
  }, [factory, nodeLoader]);
  return handler;
}
