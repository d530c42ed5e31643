/*
 * Lays out one row whose label can be opened and closed. The sizes are taken out of the props to
 * work out the offset of the label, and the rest goes on to PropertyView. Whether the row is open
 * is decided by the caller.
 */
import type { GridRowProps } from "./CustomizablePropertyRenderer.tsx";
import { getLabelOffset } from "./rows/getLabelOffset.ts";
import { NonPrimitivePropertyLabelRenderer } from "./rows/labels.tsx";
import { getNonPrimitiveLabel } from "./rows/PropertyRows.tsx";
import { PropertyView } from "./rows/PropertyView.tsx";

export interface FlatNonPrimitivePropertyRendererProps extends GridRowProps {
  readonly isExpanded: boolean;
  readonly onExpandToggled: () => void;
}

/** The row of an array or a struct. What is in it has rows of its own. */
export function FlatNonPrimitivePropertyRenderer({
  isExpanded,
  onExpandToggled,
  indentation,
  width,
  columnRatio,
  minLabelWidth,
  ...view
}: FlatNonPrimitivePropertyRendererProps) {
  // Opening and closing share one handler, so the caller has to work out the new state from the
  // old one.
  return (
    <PropertyView
      {...view}
      labelElement={
        <NonPrimitivePropertyLabelRenderer
          isExpanded={isExpanded}
          onExpand={onExpandToggled}
          onCollapse={onExpandToggled}
          tabIndex={-1}
          offset={getLabelOffset(indentation, view.orientation, width, columnRatio, minLabelWidth)}
        >
          {getNonPrimitiveLabel(view.propertyRecord)}
        </NonPrimitivePropertyLabelRenderer>
      }
    />
  );
}
