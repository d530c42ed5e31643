import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { HighlightedText } from "#ui/property/text/HighlightedText.tsx";
import { getActiveMatchIndex, type HighlightInfo } from "./highlight.ts";
import { getLabelOffset } from "./rows/getLabelOffset.ts";
import { PrimitivePropertyLabelRenderer } from "./rows/labels.tsx";
import { PropertyView, type PropertyViewProps } from "./rows/PropertyView.tsx";

export interface GridRowProps extends Omit<PropertyViewProps, "labelElement"> {
  /** How deep the row is nested. */
  readonly indentation?: number;
  /** The width of the whole row, in pixels. */
  readonly width?: number;
  /** The part of the width that labels have, from 0 to 1. */
  readonly columnRatio?: number;
  /** In pixels. */
  readonly minLabelWidth?: number;
}

export interface CustomizablePropertyRendererProps extends GridRowProps {
  readonly highlight?: HighlightInfo;
}

/** The row of a property that has no members or items. */
export function CustomizablePropertyRenderer({
  indentation,
  width,
  columnRatio,
  minLabelWidth,
  highlight,
  ...view
}: CustomizablePropertyRendererProps) {
  const { orientation } = view;
  const { name, displayLabel } = view.propertyRecord.property;
  // Long grids draw many of these at once: what has no state needs no component of its own.
  return PropertyView({
    ...view,
    labelElement: PrimitivePropertyLabelRenderer({
      offset: getLabelOffset(indentation, orientation, width, columnRatio, minLabelWidth),
      renderColon: orientation === Orientation.Horizontal,
      tooltip: displayLabel,
      children: highlight ? (
        <HighlightedText
          text={displayLabel}
          searchText={highlight.highlightedText}
          activeMatchIndex={getActiveMatchIndex(highlight, name)}
        />
      ) : (
        displayLabel
      ),
    }),
  });
}
