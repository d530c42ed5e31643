/*
 * Turns an app's own definition of nodes into the props of a `VisibilityTree`, with telemetry
 * around it. The outer component splits off the telemetry listeners; the inner one creates the
 * access to the model and a provider factory from it, and keeps the search text. Loaded content
 * and search text then meet in `getFilteredPaths`, which needs both. Until the content is there,
 * the tree gets neither a provider nor paths.
 */
import { useCallback, useMemo } from "react";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import type { HierarchyDefinition } from "#features/panels/hierarchy/definition/HierarchyDefinition.ts";
import type { HierarchyFilteringPath } from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import {
  type CreateVarnixAccessProps,
  createVarnixAccess,
  type VarnixAccess,
} from "#features/panels/hierarchy/VarnixAccess.ts";
import { FilterLimitExceededError } from "#features/panels/tree/findInstancesByLabel.ts";
import { useFiltering } from "#features/panels/tree/useFiltering.ts";
import { TelemetryContextProvider, type TelemetryListener } from "#features/panels/tree/widget/TelemetryContext.tsx";
import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import { createProviderFactory, useTreeContent } from "./useTreeContent.ts";
import { VisibilityTree, type VisibilityTreeProps } from "./VisibilityTree.tsx";

export interface HierarchyTreeProps
  extends CreateVarnixAccessProps,
    TelemetryListener,
    Pick<
      VisibilityTreeProps,
      | "label"
      | "selectionStorage"
      | "selectionMode"
      | "selectionPredicate"
      | "createSelectableForGenericNode"
      | "getIcon"
      | "buttons"
      | "menu"
      | "density"
    > {
  /** Names the tree in reports, and as the source of what people select in it. */
  readonly id: string;
  /** Says which nodes the tree has. Keep this and the other functions the same between renders. */
  readonly getHierarchyDefinition: (varnixAccess: VarnixAccess) => HierarchyDefinition;
  /** Finds the ways to the nodes that people look for. There is no search without it. */
  readonly findPaths?: (
    varnixAccess: VarnixAccess,
    text: string,
    signal: AbortSignal,
  ) => Promise<readonly HierarchyFilteringPath[]>;
  /** Makes what is behind the eyes. There are none without it. */
  readonly createVisibilityHandler?: VisibilityTreeProps["createVisibilityHandler"];
  /** Returns rules that give the instances below a node that supports filtering. */
  readonly getLevelRuleset?: (node: HierarchyNode) => Ruleset | undefined;
}

/** A tree of a model with whatever nodes an app wants. */
export function HierarchyTree({ onPerformanceMeasured, onFeatureUsed, ...tree }: HierarchyTreeProps) {
  // The key makes React mount a new `Tree` when `varnix.key` changes, so no component state of one
  // model carries over to the next.
  return (
    <TelemetryContextProvider
      componentIdentifier={tree.id}
      onPerformanceMeasured={onPerformanceMeasured}
      onFeatureUsed={onFeatureUsed}
    >
      <Tree key={tree.varnix.key} {...tree} />
    </TelemetryContextProvider>
  );
}

/**
 * What isn't taken out here goes on to `VisibilityTree` as it is. The props set after the spread
 * win over any of the same name.
 */
function Tree({
  id,
  varnix,
  getSchemaContext,
  hierarchyLevelSizeLimit,
  getHierarchyDefinition,
  findPaths,
  getLevelRuleset,
  ...tree
}: Omit<HierarchyTreeProps, keyof TelemetryListener>) {
  const { translate } = useTreeWidgetTranslation();
  // A new `load` results from a change of any dependency, so a `getHierarchyDefinition` written
  // inline would give `useTreeContent` another one with each render.
  const load = useCallback(async () => {
    const varnixAccess = createVarnixAccess({ varnix, getSchemaContext, hierarchyLevelSizeLimit });
    const definition = getHierarchyDefinition(varnixAccess);
    // The access is returned beside the factory so that `findPaths` later works with the same one
    // as the definition and the providers.
    return { varnixAccess, getHierarchyProvider: createProviderFactory(varnixAccess, definition) };
  }, [varnix, getSchemaContext, hierarchyLevelSizeLimit, getHierarchyDefinition]);
  const content = useTreeContent(varnix, load);
  const search = useFiltering(varnix, id);
  const { filter } = search;
  // Each new text gives a new function: going from "La" to "Lam" replaces it, with the text bound
  // inside. It is `undefined` for an empty text, without `findPaths` and before the content is
  // there, which all mean that nothing is filtered.
  const getFilteredPaths = useMemo(
    () =>
      content && findPaths && filter !== ""
        ? (signal: AbortSignal) => findPaths(content.varnixAccess, filter, signal)
        : undefined,
    [content, findPaths, filter],
  );
  // Memoized because an object literal would be a new source in each render. Without
  // `getLevelRuleset` the result is `undefined`.
  const levelFilterSource = useMemo(
    () => getLevelRuleset && { varnix, getRuleset: getLevelRuleset },
    [varnix, getLevelRuleset],
  );
  return (
    <VisibilityTree
      {...tree}
      sourceName={id}
      owner={varnix}
      searchLabel={findPaths && translate("modelsTree.searchBox")}
      getHierarchyProvider={content?.getHierarchyProvider}
      search={search}
      getFilteredPaths={getFilteredPaths}
      levelFilterSource={levelFilterSource}
      getNoDataMessage={(error) => {
        // This must come before the general check, which would match this error too and hide that
        // the text merely has too many matches.
        if (error instanceof FilterLimitExceededError) return translate("modelsTree.filtering.tooManyFilterMatches");
        if (error !== undefined) return translate("modelsTree.filtering.unknownFilterError");
        // Without an error the level is just empty: either there is nothing to show at all, or
        // nothing matches the text.
        return filter === ""
          ? translate("selectableTree.noTrees")
          : translate("modelsTree.filtering.noMatches", { filter });
      }}
    />
  );
}
