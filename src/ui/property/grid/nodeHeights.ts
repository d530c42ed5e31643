import { type RefObject, useCallback, useLayoutEffect, useReducer, useRef } from "react";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { FlatGridItemType, type MutableCategorizedProperty, type MutableGridItem } from "./model/GridItem.ts";

/** The heights of rows, in pixels. */
export const CATEGORY_HEADER_HEIGHT = 36;
/** As high as with an editor in it, so that nothing moves when people begin to type. */
export const CATEGORY_PROPERTY_HEIGHT = 28;
/** With the value below the name. */
export const VERTICAL_CATEGORY_PROPERTY_HEIGHT = 48;
/** A line and the room below it. */
const bottomBorderHeight = 5;

/**
 * Keeps the heights of rows whose content may have another one than usual. `version` changes with them.
 *
 * @param isMeasured whether the height of a property's value counts. Others have one line, whatever they were before.
 */
export function useNodeHeights(
  items: readonly MutableGridItem[],
  orientation: Orientation,
  isMeasured: (item: MutableCategorizedProperty) => boolean,
) {
  const heights = useRef(new Map<string, number>());
  const [version, update] = useReducer((count: number) => count + 1, 0);
  const setHeight = useCallback(({ key }: MutableGridItem, height: number) => {
    if (heights.current.get(key) === height) return;
    heights.current.set(key, height);
    update();
  }, []);
  const getHeight = (index: number): number => {
    const item = items[index];
    const border = getBottomBorderCount(item, items[index + 1]) * bottomBorderHeight;
    const height = heights.current.get(item.key);
    const isCounted = height !== undefined && (item.type === FlatGridItemType.Category || isMeasured(item));
    return border + calculateNodeHeight(item, orientation, isCounted ? height : undefined);
  };
  return { getHeight, setHeight, version };
}

/** Tells how high the value in a row is, also when the row gets wider or narrower. Draw it behind the row. */
export function ValueHeight({ row, onChanged }: ValueHeightProps) {
  useLayoutEffect(() => {
    const value = row.current?.querySelector<HTMLElement>(".components-property-record-value > *");
    if (!value) return;
    const report = () => onChanged(value.offsetHeight);
    report();
    const observer = new (getWindow(value).ResizeObserver)(report);
    observer.observe(value);
    return () => observer.disconnect();
    // Each drawing may have put another element there.
  });
  return null;
}

export interface ValueHeightProps {
  readonly row: RefObject<HTMLElement | null>;
  /** Called with the height in pixels. */
  readonly onChanged: (height: number) => void;
}

/** @param contentHeight of the content of a category, or of a value; that of other rows is the usual one */
export function calculateNodeHeight(item: MutableGridItem, orientation: Orientation, contentHeight = 0): number {
  if (item.type === FlatGridItemType.Category) return CATEGORY_HEADER_HEIGHT + (item.isExpanded ? contentHeight : 0);
  // In a vertical row the label stands above.
  return orientation === Orientation.Vertical
    ? Math.max(VERTICAL_CATEGORY_PROPERTY_HEIGHT, contentHeight + 24)
    : Math.max(CATEGORY_PROPERTY_HEIGHT, contentHeight + 4);
}

/** Categories at the top have no frame, so that there is only one where categories are in each other. */
export function getBorderCount({ categoryDepth }: MutableGridItem): number {
  return Math.max(0, categoryDepth - 1);
}

/** Returns how many frames end with an item. */
export function getBottomBorderCount(item: MutableGridItem, next: MutableGridItem | undefined): number {
  return Math.max(0, getBorderCount(item) - (next ? getBorderCount(next) : 0));
}
