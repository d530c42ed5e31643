import type { ReactNode } from "react";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import "./TreeRowContent.css";

export interface TreeRowContentProps {
  /** `undefined` for a row that has nothing below it. */
  readonly isExpanded: boolean | undefined;
  readonly isLoading?: boolean;
  readonly onToggle: (isExpanded: boolean) => void;
  readonly checkbox?: ReactNode;
  readonly icon?: IconSpec;
  readonly description?: ReactNode;
  /** What stands at the end of the row, such as buttons. */
  readonly actions?: ReactNode;
  /** The label. */
  readonly children?: ReactNode;
}

/** What is in a row of a tree, in one look for all trees. */
export function TreeRowContent(props: TreeRowContentProps) {
  const { isExpanded, isLoading, onToggle, checkbox, icon, description, actions, children } = props;
  return (
    <>
      {/* The row itself tells whether it is open, and the arrow keys change that. */}
      <div className="dxu-tree-fold" aria-hidden="true">
        {isExpanded !== undefined && (
          <button type="button" tabIndex={-1} className="dxu-tree-toggle" onClick={() => onToggle(!isExpanded)}>
            {chevron}
          </button>
        )}
        {isLoading && <ProgressRadial size="x-small" />}
      </div>
      {checkbox}
      {icon !== undefined && <SpecIcon iconSpec={icon} className="dxu-tree-icon" />}
      <div className="dxu-tree-label">
        <div>{children}</div>
        {description && <div className="description">{description}</div>}
      </div>
      {actions}
    </>
  );
}

/** Drawn in each row: a component of its own would cost more than all the rest. */
const chevron = (
  <svg viewBox="0 0 12 12" aria-hidden="true">
    <path d="m4.5 3 3 3-3 3" />
  </svg>
);
