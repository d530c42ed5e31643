/*
 * Draws a category as an expandable block, with the matches of a search marked in its heading.
 * Whether it is open is read from the category and not kept here: a toggle only calls back with
 * the name, and the block changes once its owner passes a category with another expand.
 */
import type { ReactNode } from "react";
import { ExpandableBlock, type ExpandableBlockWrapperProps } from "#ui/kit/frame/ExpandableBlock.tsx";
import { HighlightedText } from "#ui/property/text/HighlightedText.tsx";
import { getActiveMatchIndex, type HighlightInfo } from "./highlight.ts";
import type { PropertyCategory } from "./PropertyData.ts";

export interface PropertyCategoryBlockProps extends Omit<ExpandableBlockWrapperProps, "isExpanded" | "onToggle"> {
  readonly category: PropertyCategory;
  readonly highlight?: HighlightInfo;
  readonly onExpansionToggled?: (categoryName: string) => void;
  /** -1 where the keys of a row around open and close it. */
  readonly triggerTabIndex?: number;
  /**
   * Only undefined hides the content element; null or false would leave it there, empty.
   */
  readonly children?: ReactNode;
}

/** The heading of a category, with what is in it while it is open. */
export function PropertyCategoryBlock({
  category,
  highlight,
  onExpansionToggled,
  triggerTabIndex,
  children,
  ...attributes
}: PropertyCategoryBlockProps) {
  const { name, label, expand } = category;
  // The size stands before the spread, so a caller may replace it. The open state and the toggle
  // come after it and can't be replaced.
  return (
    <ExpandableBlock.Wrapper
      size="small"
      {...attributes}
      isExpanded={expand}
      onToggle={() => onExpansionToggled?.(name)}
    >
      <ExpandableBlock.Trigger
        tabIndex={triggerTabIndex}
        label={
          highlight ? (
            <span>
              <HighlightedText
                text={label}
                searchText={highlight.highlightedText}
                activeMatchIndex={getActiveMatchIndex(highlight, name)}
              />
            </span>
          ) : (
            label
          )
        }
      />
      <ExpandableBlock.Content className="components-expandable-content" hidden={children === undefined}>
        {children}
      </ExpandableBlock.Content>
    </ExpandableBlock.Wrapper>
  );
}
