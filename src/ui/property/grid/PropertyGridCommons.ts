import type { LinkRange } from "#frontend/property/PropertyRecord.ts";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { matchLinks } from "#ui/property/text/matchLinks.ts";

/** What grids and lists of properties share. */
export const PropertyGridCommons = {
  /** Returns how rows are laid out: where there is little room, values stand below their labels. */
  getCurrentOrientation(
    width: number,
    preferredOrientation: Orientation = Orientation.Horizontal,
    isOrientationFixed = false,
    horizontalOrientationMinWidth = 300,
  ): Orientation {
    return !isOrientationFixed && width < horizontalOrientationMinWidth ? Orientation.Vertical : preferredOrientation;
  },

  getLinks(text: string): LinkRange[] {
    return matchLinks(text).map(({ index, lastIndex }) => ({ start: index, end: lastIndex }));
  },
};
