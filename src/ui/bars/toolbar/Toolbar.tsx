import { type MouseEvent, useMemo, useRef, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { OverflowContainer } from "#ui/kit/frame/OverflowContainer.tsx";
import type { ToolbarItem } from "#ui/stage/items/ToolbarItem.ts";
import { Direction, getToolbarOrientation, ToolbarPanelAlignment } from "./Direction.ts";
import { OverflowButton } from "./OverflowButton.tsx";
import { ToolbarContext, type ToolbarState } from "./ToolbarContext.ts";
import { ItemRenderer } from "./ToolbarItems.tsx";
import "./Toolbar.css";

export interface ToolbarProps {
  /** Drawn in this order. */
  readonly items: readonly ToolbarItem[];
  /** The side to which menus and names open. The toolbar lies across it. */
  readonly expandsTo?: Direction;
  readonly panelAlignment?: ToolbarPanelAlignment;
  /** Whether groups run their active tool when clicked, and open when held or dragged. */
  readonly useDragInteraction?: boolean;
  /** Called after an item has run. */
  readonly onItemExecuted?: (item: ToolbarItem) => void;
  readonly "aria-label"?: string;
  readonly className?: string;
}

/**
 * A row or column of buttons that lies over the view. It takes the room that it is given: what doesn't fit goes into a
 * menu. For the keyboard it is one stop.
 */
export function Toolbar({
  items,
  expandsTo = Direction.Bottom,
  panelAlignment = ToolbarPanelAlignment.Start,
  useDragInteraction = false,
  onItemExecuted,
  "aria-label": label,
  className,
}: ToolbarProps) {
  const [isPopoverOpen, setPopoverOpen] = useState(false);
  const reportExecuted = useUnreactiveCallback((item: ToolbarItem) => onItemExecuted?.(item));
  const state = useMemo<ToolbarState>(
    () => ({
      expandsTo,
      panelAlignment,
      useDragInteraction,
      isPopoverOpen,
      setPopoverOpen,
      onItemExecuted: reportExecuted,
    }),
    [expandsTo, panelAlignment, useDragInteraction, isPopoverOpen, reportExecuted],
  );
  const surface = useRef<HTMLDivElement>(null);
  const orientation = getToolbarOrientation(expandsTo);
  const moveFocus = useRovingFocus(surface, { orientation });
  return (
    <ToolbarContext value={state}>
      <OverflowContainer
        itemsCount={items.length}
        overflowOrientation={orientation}
        className={joinClasses("uifw-toolbar-room", className)}
        data-orientation={orientation}
        data-alignment={panelAlignment}
      >
        <div
          ref={surface}
          role="toolbar"
          aria-label={label}
          aria-orientation={orientation}
          className="uifw-toolbar"
          onKeyDown={moveFocus}
          onClick={leaveToView}
        >
          <FittingItems items={items} />
        </div>
      </OverflowContainer>
    </ToolbarContext>
  );
}

/** An item that fails, such as in a condition of its app, leaves the others. */
function FittingItems({ items }: Pick<ToolbarProps, "items">) {
  const { visibleCount } = OverflowContainer.useContext();
  // What opens the menu takes the place of one.
  const shownCount = visibleCount < items.length ? Math.max(visibleCount - 1, 0) : items.length;
  return (
    <>
      {items.slice(0, shownCount).map((item, index) => (
        <FailureGuard key={item.id} fallback={null} resetKey={item}>
          <ItemRenderer item={item} renderSeparator={endsGroup(items, index)} />
        </FailureGuard>
      ))}
      {shownCount < items.length && <OverflowButton items={items.slice(shownCount)} />}
    </>
  );
}

function endsGroup(items: readonly ToolbarItem[], index: number): boolean {
  const next = items[index + 1];
  return next !== undefined && next.groupPriority !== items[index].groupPriority;
}

/** After a button was pressed with the pointer, people go on in the view: keys such as Escape belong to the tool. */
function leaveToView({ detail, currentTarget, target }: MouseEvent<HTMLElement>): void {
  const button = (target as Element).closest("button");
  // Clicks in menus that a button has opened come by here too.
  if (detail > 0 && button && currentTarget.contains(button)) button.blur();
}
