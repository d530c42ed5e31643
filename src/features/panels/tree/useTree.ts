import { useEffect, useMemo, useState } from "react";
import type { HierarchyFilter, HierarchyProvider } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { keepTree, takeKeptTree } from "./state/keptTrees.ts";
import { listTreeRows, type TreeRow } from "./state/listTreeRows.ts";
import { TreeActions, type TreeLoadListener } from "./state/TreeActions.ts";

export interface UseTreeProps extends TreeLoadListener {
  /** Makes what reads the tree. Another function has the tree read again; what is open stays open. */
  readonly getHierarchyProvider: ((filtering?: HierarchyFilter) => HierarchyProvider) | undefined;
  /** Shows only the ways to some nodes. Without it, the tree is again as people have left it. */
  readonly filtering?: HierarchyFilter;
  /** What the tree is about. Another tree of the same name that comes later begins with what was open in this one. */
  readonly owner: object;
  readonly name: string;
}

export interface TreeState {
  readonly actions: TreeActions;
  /** The nodes that people see; `undefined` until the first ones are there. */
  readonly rows: readonly TreeRow[] | undefined;
  readonly isLoading: boolean;
}

export interface FilterableTreeState extends TreeState {
  /** Whether only some nodes are shown. */
  readonly isFiltered: boolean;
  /** Whether what is shown is still what was wanted before. */
  readonly isOutdated: boolean;
}

/** Holds the state of a tree. A search has a state of its own. */
export function useTree(props: UseTreeProps): FilterableTreeState {
  const { getHierarchyProvider, filtering, owner, name, ...listener } = props;
  const all = useTreeState(getHierarchyProvider, listener, "keep");
  const { actions } = all;
  useEffect(() => {
    const kept = takeKeptTree(owner, name);
    if (kept) actions.setModel(kept);
    return () => keepTree(owner, name, actions.model);
  }, [actions, owner, name]);
  const getFilteredProvider = useMemo(
    () => filtering && getHierarchyProvider && (() => getHierarchyProvider(filtering)),
    [filtering, getHierarchyProvider],
  );
  const found = useTreeState(getFilteredProvider, listener, "discard");
  // Until the hits are there, the tree stays as it was.
  const isFiltered = filtering !== undefined && found.rows !== undefined;
  const isOutdated = isFiltered && found.source !== getFilteredProvider;
  return { ...(isFiltered ? found : all), isFiltered, isOutdated };
}

function useTreeState(
  getProvider: (() => HierarchyProvider) | undefined,
  listener: TreeLoadListener,
  state: "keep" | "discard",
): TreeState & { readonly source: unknown } {
  const latest = useLatestRef(listener);
  const [actions] = useState(
    () =>
      new TreeActions((model) => setTree({ rows: listTreeRows(model), isLoading: model.rootNode.isLoading ?? false }), {
        onLoad: (...args) => latest.current.onLoad?.(...args),
        onHierarchyLimitExceeded: (args) => latest.current.onHierarchyLimitExceeded?.(args),
        onHierarchyLoadError: (args) => latest.current.onHierarchyLoadError?.(args),
      }),
  );
  const [tree, setTree] = useState<Omit<TreeState, "actions">>({ rows: undefined, isLoading: false });
  /** What made the provider of the rows. */
  const [source, setSource] = useState<unknown>();
  useEffect(() => {
    if (!getProvider) {
      actions.clear();
      return;
    }
    let isWanted = true;
    const provider = getProvider();
    const stopListening = provider.hierarchyChanged.addListener(() => void actions.reloadTree());
    actions.setHierarchyProvider(provider);
    void actions.reloadTree({ state }).then(() => isWanted && setSource(() => getProvider));
    return () => {
      isWanted = false;
      stopListening();
      actions.setHierarchyProvider(undefined);
      provider[Symbol.dispose]();
    };
  }, [actions, getProvider, state]);
  return useMemo(() => ({ ...tree, actions, source }), [tree, actions, source]);
}
