import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";

/** How far a level is moved in, in pixels. */
const levelOffset = 16;

/**
 * Returns how far the label of a nested property is moved in, in pixels. Beside a value, a label keeps its least width,
 * as far as the column has it.
 */
export function getLabelOffset(
  indentation = 0,
  orientation: Orientation = Orientation.Horizontal,
  width?: number,
  columnRatio?: number,
  minColumnLabelWidth = 0,
): number {
  const offset = indentation * levelOffset;
  if (orientation === Orientation.Vertical || width === undefined || columnRatio === undefined) return offset;
  return Math.round(Math.min(offset, Math.max(0, width * columnRatio - minColumnLabelWidth)));
}
