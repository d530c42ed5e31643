import { type ReactNode, useState } from "react";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { TreeActions } from "#features/panels/tree/state/TreeActions.ts";
import type { TreeModelHierarchyNode } from "#features/panels/tree/state/TreeModel.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { LevelFilterButtons } from "./LevelFilterButtons.tsx";
import { LevelFilterDialog } from "./LevelFilterDialog.tsx";

/** What it takes to filter the levels of a tree. */
export interface LevelFilterSource {
  readonly varnix: VarnixConnection;
  /** Returns what gives the instances below a node that supports filtering, whatever the keys are. */
  readonly getRuleset: (node: HierarchyNode) => Ruleset | undefined;
}

interface OpenedFilter {
  readonly node: TreeModelHierarchyNode;
  readonly ruleset: Ruleset;
}

export interface LevelFilter {
  /** Draws the buttons of a row. */
  readonly renderButtons: (node: TreeModelHierarchyNode) => ReactNode;
  /** Returns what asks for a filter of the level below a node; nothing when it can't be filtered. */
  readonly getOpener: (nodeId: string | undefined) => (() => void) | undefined;
  /** The dialog, while it is open. */
  readonly dialog: ReactNode;
}

/** Lets people filter the levels of a tree one by one. Without a source there is nothing to see of it. */
export function useLevelFilter(
  source: LevelFilterSource | undefined,
  actions: TreeActions,
  onFeatureUsed: () => void,
): LevelFilter {
  const [opened, setOpened] = useState<OpenedFilter>();
  const createOpener = (node: TreeModelHierarchyNode | undefined) => {
    if (!source || !node?.children || !node.nodeData.supportsFiltering || HierarchyNode.isGroupingNode(node.nodeData))
      return undefined;
    return () => {
      const ruleset = source.getRuleset(node.nodeData);
      if (ruleset) setOpened({ node, ruleset });
    };
  };
  return {
    renderButtons(node) {
      const open = createOpener(node);
      return (
        open && (
          <LevelFilterButtons
            isFiltered={node.instanceFilter !== undefined}
            onFilterClick={open}
            onClearFilterClick={() => void actions.setInstanceFilter(node.id, undefined)}
          />
        )
      );
    },
    getOpener: (nodeId) => createOpener(actions.getLevelParent(nodeId)),
    dialog: opened && source && (
      <LevelFilterDialog
        varnix={source.varnix}
        label={opened.node.label}
        ruleset={opened.ruleset}
        filter={opened.node.instanceFilter}
        onApply={(filter) => {
          setOpened(undefined);
          if (filter) onFeatureUsed();
          void actions.setInstanceFilter(opened.node.id, filter);
        }}
        onClose={() => setOpened(undefined)}
      />
    ),
  };
}
