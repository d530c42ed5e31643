import { type CSSProperties, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { Icon } from "#ui/kit/icons/Icon.tsx";
import { SvgChevronRight } from "#ui/kit/icons/icons.tsx";
import "./TreeNodeParts.css";

/** How far the children of a tree node stand in, in pixels. */
const treeLevelOffset = 20;

interface PartProps {
  readonly className?: string;
  readonly style?: CSSProperties;
  readonly "data-testid"?: string;
}

export interface ExpansionToggleProps extends PartProps {
  readonly isExpanded?: boolean;
  readonly onClick?: () => void;
}

/** Expands and collapses a tree node. The tree itself does so with the arrow keys. */
export function ExpansionToggle({ isExpanded, onClick, className, ...attributes }: ExpansionToggleProps) {
  const { translate } = useTranslation();
  return (
    <button
      type="button"
      {...attributes}
      tabIndex={-1}
      aria-label={translate(isExpanded ? "tree.collapse" : "tree.expand")}
      className={joinClasses("core-tree-expansionToggle", isExpanded && "is-expanded", className)}
      onClick={onClick}
      // It would select the node.
      onMouseDown={(event) => event.stopPropagation()}
    >
      <Icon className="toggle icon">
        <SvgChevronRight />
      </Icon>
    </button>
  );
}

export interface TreeNodePlaceholderProps extends PartProps {
  readonly level: number;
  /** In pixels. */
  readonly minWidth?: number;
  readonly maxWidth?: number;
}

/** Stands for a tree node whose label is being loaded. */
export function TreeNodePlaceholder({
  level,
  minWidth,
  maxWidth,
  className,
  style,
  ...attributes
}: TreeNodePlaceholderProps) {
  const [fraction] = useState(Math.random);
  const low = minWidth || 50;
  const width = Math.floor(low + fraction * ((maxWidth || 200) - low));
  return (
    <div
      {...attributes}
      className={joinClasses("core-tree-placeholder", className)}
      style={{ paddingInlineStart: level * treeLevelOffset, ...style }}
    >
      <div className="contents" style={{ width }} />
    </div>
  );
}
