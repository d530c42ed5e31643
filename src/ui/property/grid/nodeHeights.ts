import { useCallback, useReducer, useRef } from "react";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { FlatGridItemType, type MutableGridItem } from "./model/GridItem.ts";

export const CATEGORY_HEADER_HEIGHT = 36;
/** As high as with an editor in it, so that nothing moves when people begin to type. */
export const CATEGORY_PROPERTY_HEIGHT = 28;
export const VERTICAL_CATEGORY_PROPERTY_HEIGHT = 48;
/** A line and the room below it. */
const bottomBorderHeight = 5;

/** Keeps the heights of rows whose content has another one than usual. `version` changes with them. */
export function useNodeHeights(items: readonly MutableGridItem[], orientation: Orientation) {
  const heights = useRef<ReadonlyMap<string, number>>(new Map());
  const [version, update] = useReducer((count: number) => count + 1, 0);
  const setHeight = useCallback(({ key }: MutableGridItem, height: number | undefined) => {
    if (heights.current.get(key) === height) return;
    const next = new Map(heights.current);
    if (height === undefined) next.delete(key);
    else next.set(key, height);
    heights.current = next;
    update();
  }, []);
  const getHeight = (index: number): number => {
    const item = items[index];
    const border = getBottomBorderCount(item, items[index + 1]) * bottomBorderHeight;
    return border + calculateNodeHeight(item, orientation, heights.current.get(item.key));
  };
  return { getHeight, setHeight, version };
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
