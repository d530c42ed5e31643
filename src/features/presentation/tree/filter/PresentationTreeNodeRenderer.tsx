/*
 * Draws a tree row and adds the buttons that filter the level below it.
 * PresentationTreeNodeRenderer reads from the item whether its level can be filtered and is
 * filtered now, and ties the callbacks to the node's id. PresentationTreeNodeActions draws the
 * buttons from those two flags. Neither keeps state of its own: a press only calls back, and the
 * buttons change once the row gets an item with another filter.
 */
import { usePresentationTranslation } from "#features/presentation/presentationTexts.ts";
import {
  isFilterablePresentationTreeNodeItem,
  isPresentationTreeNodeItem,
} from "#features/presentation/tree/PresentationTreeNodeItem.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { SvgCloseSmall, SvgFilter, SvgFilterHollow } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { ButtonGroup } from "#ui/kit/input/ButtonGroup.tsx";
import { TreeNodeRenderer, type TreeNodeRendererProps } from "#ui/tree/TreeNodeRenderer.tsx";
import "./PresentationTreeNodeRenderer.css";

export interface PresentationTreeNodeRendererProps extends TreeNodeRendererProps {
  readonly onFilterClick: (nodeId: string) => void;
  readonly onClearFilterClick: (nodeId: string) => void;
}

/** A node with the buttons that filter what lies below it. */
export function PresentationTreeNodeRenderer({
  onFilterClick,
  onClearFilterClick,
  ...props
}: PresentationTreeNodeRendererProps) {
  const { id, item } = props.node;
  // Items without a key, such as the messages that stand in place of nodes, get a plain row.
  if (!isPresentationTreeNodeItem(item)) return <TreeNodeRenderer {...props} />;
  // A node with a key but no filtering still gets the actions component, which then draws nothing.
  const isFilterable = isFilterablePresentationTreeNodeItem(item);
  return (
    <TreeNodeRenderer {...props}>
      <PresentationTreeNodeActions
        filteringDisabled={!isFilterable}
        isFiltered={isFilterable && item.filtering.active !== undefined}
        onFilterClick={() => onFilterClick(id)}
        onClearFilterClick={() => onClearFilterClick(id)}
      />
    </TreeNodeRenderer>
  );
}

export interface PresentationTreeNodeActionsProps {
  readonly filteringDisabled?: boolean;
  readonly isFiltered?: boolean;
  readonly onFilterClick: () => void;
  readonly onClearFilterClick: () => void;
}

export function PresentationTreeNodeActions({
  filteringDisabled = false,
  isFiltered = false,
  onFilterClick,
  onClearFilterClick,
}: PresentationTreeNodeActionsProps) {
  // Has to stay above the early return: React needs the same hooks in the same order at each
  // render, even when filteringDisabled changes.
  const { translate } = usePresentationTranslation();
  if (filteringDisabled) return null;
  // Shared by both buttons. The const assertion keeps "small" and "borderless" as literal types
  // instead of widening them to string.
  const button = {
    size: "small",
    styleType: "borderless",
    className: "presentation-components-node-action-button",
    // The row is the stop for the Tab key.
    tabIndex: -1,
  } as const;
  // Events bubble from the inside out, so the buttons' own click handlers have already run when
  // this element stops the event. The button for clearing appears only with an active filter,
  // while the other one stays and changes its icon.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press on the buttons doesn't reach the row
    <div
      role="presentation"
      className={joinClasses("presentation-components-node-action-buttons", isFiltered && "filtered")}
      onMouseDown={(event) => event.stopPropagation()}
      onClick={(event) => event.stopPropagation()}
    >
      <ButtonGroup>
        {isFiltered && (
          <IconButton {...button} label={translate("tree.clear-hierarchy-level-filter")} onClick={onClearFilterClick}>
            <SvgCloseSmall />
          </IconButton>
        )}
        <IconButton {...button} label={translate("tree.filter-hierarchy-level")} onClick={onFilterClick}>
          {isFiltered ? <SvgFilter /> : <SvgFilterHollow />}
        </IconButton>
      </ButtonGroup>
    </div>
  );
}
