import type { Placement } from "@floating-ui/react";
import { createContext } from "react";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import type { ToolbarItem } from "#ui/stage/items/ToolbarItem.ts";
import type { Direction, ToolbarPanelAlignment } from "./Direction.ts";

/** What a toolbar tells its items. */
export interface ToolbarState {
  readonly expandsTo: Direction;
  readonly panelAlignment: ToolbarPanelAlignment;
  /** Whether a menu or panel of the toolbar is open: meanwhile no button shows its name. */
  readonly isPopoverOpen: boolean;
  readonly setPopoverOpen: (isOpen: boolean) => void;
  /** Whether groups run their active tool when clicked, and open when held or dragged. */
  readonly useDragInteraction: boolean;
  readonly onItemExecuted: (item: ToolbarItem) => void;
}

export const ToolbarContext = createContext<ToolbarState | undefined>(undefined);
ToolbarContext.displayName = "Toolbar";

export const useToolbar = (): ToolbarState => useSafeContext(ToolbarContext);

/** Pixels between a button and what it opens: beside the toolbar, not over its edge. */
export const popupOffset = 9;

/** Returns where the menus and panels of a toolbar open. */
export function getPopupPlace({ expandsTo, panelAlignment }: ToolbarState): {
  readonly placement: Placement;
  readonly middleware: { readonly offset: number };
} {
  return { placement: `${expandsTo}-${panelAlignment}`, middleware: { offset: popupOffset } };
}
