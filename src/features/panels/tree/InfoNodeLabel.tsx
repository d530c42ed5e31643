import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import { formatNumber } from "./formatNumber.ts";
import { LinkedMessage } from "./LinkedMessage.tsx";
import type { TreeActions } from "./state/TreeActions.ts";
import type { TreeModelInfoNode } from "./state/TreeModel.ts";

/** People can have this many nodes in a level at most. With more they find nothing in it. */
export const MAX_LIMIT_OVERRIDE = 10_000;

export interface InfoNodeLabelProps {
  readonly node: TreeModelInfoNode;
  readonly actions: TreeActions;
  /** Asks for a filter of the level; offered when it is too large. */
  readonly onFilterClick?: () => void;
}

/** Says why a level has no nodes to show, and what can be done about it. */
export function InfoNodeLabel({ node, actions, onFilterClick }: InfoNodeLabelProps) {
  const { translate } = useTreeWidgetTranslation();
  if (node.type === "NoFilterMatches")
    return <div className="tw-info">{translate("presentation-hierarchies.noFilteredChildren")}</div>;
  if (node.type !== "ResultSetTooLarge") {
    const retry = () => void actions.reloadTree({ parentNodeId: node.parentId, state: "reset" });
    return (
      <div className="tw-info" title={node.message}>
        {node.message}{" "}
        <button type="button" className="tw-link" onClick={retry}>
          {translate("presentation-hierarchies.retry")}
        </button>
      </div>
    );
  }
  const { parentId, resultSetSizeLimit } = node;
  const canIncrease = resultSetSizeLimit < MAX_LIMIT_OVERRIDE;
  const increase = () => void actions.setHierarchyLimit(parentId, MAX_LIMIT_OVERRIDE);
  const ending = onFilterClick ? "WithFiltering" : "";
  const exceeded = translate(`presentation-hierarchies.resultLimitExceeded${ending}`, {
    limit: formatNumber(resultSetSizeLimit),
  });
  const offer = canIncrease
    ? translate(`presentation-hierarchies.increaseHierarchyLimit${ending}`, { limit: formatNumber(MAX_LIMIT_OVERRIDE) })
    : "";
  return (
    <div className="tw-info" title={`${exceeded} ${offer}`.replaceAll(/<\/?link>/g, "").trim()}>
      <LinkedMessage message={exceeded} onClick={onFilterClick} /> <LinkedMessage message={offer} onClick={increase} />
    </div>
  );
}
